package com.orvane.Velk;

/** What a test sees and steers of the control library's stand-in. */
final class ControlSimulation {
  static {
    System.loadLibrary("ControlSimulation");
  }

  private ControlSimulation() {}

  /** The calls since the last time, a line for each. */
  static native String takeCalls();

  /** Calls what was registered with the library's function {@code event}, on this thread. */
  static native void fire(long object, String event, int times);

  /** Does the same as fire, on a thread that the virtual machine does not know. */
  static native void fireOnForeignThread(long object, String event, int times);

  /** Does the same as fire, from inside the library's next function. */
  static native void fireInNextCall(long object, String event, int times);
}
