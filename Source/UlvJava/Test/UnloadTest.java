package com.orvane.Velk;

import static com.orvane.Velk.Checks.check;
import static com.orvane.Velk.Checks.checkEqual;

import java.lang.ref.WeakReference;
import java.net.URL;
import java.net.URLClassLoader;
import java.nio.file.Path;
import org.OpenNI.OutArg;

/**
 * The virtual machine unloads the bridge with the class loader of its classes, while the control library goes on. Runs
 * without these classes on its class path; their jar is the argument.
 */
public final class UnloadTest {
  public static final class Waver {
    volatile int waves;

    public void wave() {
      ++waves;
    }
  }

  private static final String EVENT = "ulvWaveDetector_RegisterWave";

  private final URL jar;
  private long detector;

  private UnloadTest(URL jar) {
    this.jar = jar;
  }

  /** Registers a listener through classes that nothing refers to afterwards. */
  private WeakReference<ClassLoader> registerThroughNewClasses(Waver waver) throws Exception {
    ClassLoader loader = new URLClassLoader(new URL[] {jar}, UnloadTest.class.getClassLoader());
    Class<?> natives = loader.loadClass("com.orvane.Velk.NativeMethods");
    detector = (long) natives.getMethod("ulvWaveDetector_Create", String.class).invoke(null, "wave");
    natives.getMethod(EVENT, long.class, Object.class, String.class, OutArg.class)
        .invoke(null, detector, waver, "wave", new OutArg<Long>());
    return new WeakReference<>(loader);
  }

  private boolean isHeard(Waver waver) {
    int before = waver.waves;
    ControlSimulation.fireOnForeignThread(detector, EVENT, 1);
    return waver.waves > before;
  }

  public void callbackAfterUnloadDoesNothing() throws Exception {
    for (int round = 0; round < 2; ++round) {
      Waver waver = new Waver();
      WeakReference<ClassLoader> loader = registerThroughNewClasses(waver);
      check(isHeard(waver), "not heard while loaded");
      for (int i = 0; i < 100 && isHeard(waver); ++i) {
        System.gc();
        Thread.sleep(50);
      }
      checkEqual(null, loader.get());
      check(!isHeard(waver), "heard after unloading");
    }
  }

  public static void main(String[] arguments) throws Exception {
    Checks.run(new UnloadTest(Path.of(arguments[0]).toUri().toURL()));
  }
}
