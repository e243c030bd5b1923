package com.orvane.Velk;

import static com.orvane.Velk.Checks.check;
import static com.orvane.Velk.Checks.checkEqual;
import static com.orvane.Velk.Checks.checkThrows;

import java.util.Collections;
import java.util.List;
import org.OpenNI.OutArg;

/** Callbacks of the control library on their way to Java listeners. */
public final class CallbacksTest {
  private interface Register {
    int call(long object, Object listener, String method, OutArg<Long> registration);
  }

  private final long session = NativeMethods.ulvSessionManager_Create("session");

  private static long register(Register register, long object, Object listener) {
    OutArg<Long> registration = new OutArg<>();
    checkEqual(0, register.call(object, listener, "on", registration));
    return registration.value;
  }

  /** A kind of callback: who sends it and what a listener hears. */
  private static final class Kind {
    final String event;
    final Register register;
    final long object;
    final String heard;

    Kind(String event, Register register, long object, String heard) {
      this.event = event;
      this.register = register;
      this.object = object;
      this.heard = heard;
    }
  }

  public void everyKindArrivesFromAnyThread() {
    long slider = NativeMethods.ulvSelectableSlider2D_Create(1, 1, 0, 0, 0, "slider");
    long push = NativeMethods.ulvPushDetector_Create("push");
    long steady = NativeMethods.ulvSteadyDetector_Create(1, 1, 0, "steady");
    long swipe = NativeMethods.ulvSwipeDetector_Create(true, "swipe");
    long circle = NativeMethods.ulvCircleDetector_Create("circle");
    String point = "(10.5 20.5 30.5)";
    String hand = "hand 7 " + point + " 0.25 0.75";
    List<Kind> kinds = List.of(
        new Kind("ulvSessionGenerator_RegisterToSessionEnd",
            NativeMethods::ulvSessionGenerator_RegisterToSessionEnd, session, "event"),
        new Kind("ulvMessageListener_RegisterUpdate",
            NativeMethods::ulvMessageListener_RegisterUpdate, session, "long 1099511627776"),
        new Kind("ulvPointControl_RegisterPointDestroy",
            NativeMethods::ulvPointControl_RegisterPointDestroy, session, "int 256"),
        new Kind("ulvPointControl_RegisterPointUpdate",
            NativeMethods::ulvPointControl_RegisterPointUpdate, session, hand),
        new Kind("ulvPointControl_RegisterPrimaryPointCreate",
            NativeMethods::ulvPointControl_RegisterPrimaryPointCreate, session, hand + " " + point),
        new Kind("ulvPointControl_RegisterPrimaryPointReplace",
            NativeMethods::ulvPointControl_RegisterPrimaryPointReplace, session, hand + " -1"),
        new Kind("ulvPushDetector_RegisterStabilized",
            NativeMethods::ulvPushDetector_RegisterStabilized, push, "1.5"),
        new Kind("ulvPushDetector_RegisterPush",
            NativeMethods::ulvPushDetector_RegisterPush, push, "1.5 2.5"),
        new Kind("ulvSelectableSlider2D_RegisterItemHover",
            NativeMethods::ulvSelectableSlider2D_RegisterItemHover, slider, "-1 -2"),
        new Kind("ulvSelectableSlider2D_RegisterItemSelect",
            NativeMethods::ulvSelectableSlider2D_RegisterItemSelect, slider, "-1 -2 -3"),
        new Kind("ulvSessionGenerator_RegisterToSessionStart",
            NativeMethods::ulvSessionGenerator_RegisterToSessionStart, session, point),
        new Kind("ulvSessionGenerator_RegisterToSessionFocusProgress",
            NativeMethods::ulvSessionGenerator_RegisterToSessionFocusProgress, session, "Wave " + point + " 3.5"),
        new Kind("ulvSteadyDetector_RegisterSteady",
            NativeMethods::ulvSteadyDetector_RegisterSteady, steady, "-1 2.5"),
        new Kind("ulvSwipeDetector_RegisterSwipe",
            NativeMethods::ulvSwipeDetector_RegisterGeneralSwipe, swipe, "-1 2.5 3.5"),
        new Kind("ulvCircleDetector_RegisterToCircle",
            NativeMethods::ulvCircleDetector_RegisterToCircle, circle, "1.5 true " + point + " 40.5"),
        new Kind("ulvCircleDetector_RegisterToNoCircle",
            NativeMethods::ulvCircleDetector_RegisterToNoCircle, circle, "1.5 -2"));
    checkEqual(16, kinds.size());
    for (Kind kind : kinds) {
      Listener listener = new Listener();
      register(kind.register, kind.object, listener);
      ControlSimulation.fire(kind.object, kind.event, 1);
      ControlSimulation.fireOnForeignThread(kind.object, kind.event, 1);
      checkEqual(Collections.nCopies(2, kind.heard), listener.heard);
    }
  }

  public void manyCallbacksInOneNativeCall() {
    int[] count = {0};
    Listener listener = new Listener() {
      @Override
      public void on(HandPointContext hand) {
        count[0] += hand.getId();
      }
    };
    register(NativeMethods::ulvPointControl_RegisterPointCreate, session, listener);
    ControlSimulation.fireInNextCall(session, "ulvPointControl_RegisterPointCreate", 100_000);
    checkEqual(0, NativeMethods.ulvSessionManager_Update(session, 0));
    checkEqual(700_000, count[0]);
  }

  public void registrationsOfOneListenerAreIndependent() {
    Listener listener = new Listener();
    long first = register(NativeMethods::ulvPointControl_RegisterNoPoints, session, listener);
    long second = register(NativeMethods::ulvPointControl_RegisterNoPoints, session, listener);
    check(first != second, "one id for two registrations");
    ControlSimulation.fire(session, "ulvPointControl_RegisterNoPoints", 1);
    checkEqual(2, listener.heard.size());
    checkEqual(0, NativeMethods.ulvPointControl_UnregisterNoPoints(session, first));
    ControlSimulation.fire(session, "ulvPointControl_RegisterNoPoints", 1);
    checkEqual(3, listener.heard.size());
    checkEqual(0, NativeMethods.ulvPointControl_UnregisterNoPoints(session, second));
  }

  public void listenerUnregistersItself() {
    long wave = NativeMethods.ulvWaveDetector_Create("wave");
    OutArg<Long> registration = new OutArg<>();
    Listener listener = new Listener() {
      @Override
      public void on() {
        super.on();
        checkEqual(0, NativeMethods.ulvWaveDetector_UnregisterWave(wave, registration.value));
      }
    };
    NativeMethods.ulvWaveDetector_RegisterWave(wave, listener, "on", registration);
    ControlSimulation.fireOnForeignThread(wave, "ulvWaveDetector_RegisterWave", 3);
    checkEqual(1, listener.heard.size());
  }

  public void registrationEndsOnce() {
    long id = register(NativeMethods::ulvPointControl_RegisterNoPoints, session, new Listener());
    checkEqual(0, NativeMethods.ulvPointControl_UnregisterNoPoints(session, id));
    ControlSimulation.takeCalls();
    check(NativeMethods.ulvPointControl_UnregisterNoPoints(session, id) != 0, "unregistered twice");
    check(NativeMethods.ulvPointControl_UnregisterNoPoints(session, -1) != 0, "unregistered an unknown id");
    checkEqual("", ControlSimulation.takeCalls());
  }

  public void refusedRegistrationStillHasAnId() {
    OutArg<Long> registration = new OutArg<>();
    check(NativeMethods.ulvPointControl_RegisterNoPoints(12345, new Listener(), "on", registration) != 0, "registered");
    ControlSimulation.takeCalls();
    NativeMethods.ulvPointControl_UnregisterNoPoints(session, registration.value);
    checkEqual("ulvPointControl_UnregisterNoPoints(" + session + ", 0)\n", ControlSimulation.takeCalls());
  }

  public void missingMethodRegistersNothing() {
    ControlSimulation.takeCalls();
    OutArg<Long> registration = new OutArg<>();
    checkThrows(NoSuchMethodError.class,
        () -> NativeMethods.ulvPointControl_RegisterNoPoints(session, new Listener(), "off", registration));
    checkEqual(null, registration.value);
    checkEqual("", ControlSimulation.takeCalls());
  }

  private static final class ThrowingListener extends Listener {
    @Override
    public void on() {
      super.on();
      throw new IllegalStateException("thrown by a listener, on purpose");
    }
  }

  public void exceptionWaitsForTheNativeMethodToReturn() {
    ThrowingListener listener = new ThrowingListener();
    long id = register(NativeMethods::ulvMessageListener_RegisterActivate, session, listener);
    ControlSimulation.fireInNextCall(session, "ulvMessageListener_RegisterActivate", 3);
    OutArg<Integer> timeout = new OutArg<>();
    checkThrows(IllegalStateException.class,
        () -> NativeMethods.ulvSessionManager_GetQuickRefocusTimeout(session, timeout));
    checkEqual(1, listener.heard.size());
    checkEqual(0, timeout.value);
    checkEqual(0, NativeMethods.ulvMessageListener_UnregisterActivate(session, id));
  }

  public void exceptionOutsideNativeMethodsIsOnlyReported() {
    ThrowingListener listener = new ThrowingListener();
    register(NativeMethods::ulvMessageListener_RegisterDeactivate, session, listener);
    ControlSimulation.fire(session, "ulvMessageListener_RegisterDeactivate", 2);
    ControlSimulation.fireOnForeignThread(session, "ulvMessageListener_RegisterDeactivate", 2);
    checkEqual(4, listener.heard.size());
  }
}
