package com.orvane.Velk;

import static com.orvane.Velk.Checks.check;
import static com.orvane.Velk.Checks.checkEqual;

import java.lang.reflect.Method;
import java.lang.reflect.Modifier;
import java.lang.reflect.ParameterizedType;
import java.util.Arrays;
import java.util.List;
import java.util.Map;
import java.util.stream.Collectors;
import java.util.stream.IntStream;
import org.OpenNI.OutArg;
import org.OpenNI.Point3D;

/** Every native method, called by reflection with arguments that its signature asks for. */
public final class NativeMethodsTest {
  private static final long BIG = 1L << 62;

  /** Methods whose function has another name. */
  private static final Map<String, String> FUNCTIONS = Map.ofEntries(
      Map.entry("ulvSelectableSlider2D_GetSliderXSize", "ulvSelectableSlider2D_GetSliderSize"),
      Map.entry("ulvSelectableSlider2D_GetSliderYSize", "ulvSelectableSlider2D_GetSliderSize"),
      Map.entry("ulvSwipeDetector_RegisterGeneralSwipe", "ulvSwipeDetector_RegisterSwipe"),
      Map.entry("ulvSwipeDetector_UnregisterGeneralSwipe", "ulvSwipeDetector_UnregisterSwipe"),
      Map.entry("ulvCircleDetector_SetCloseToExistingRatio", "ulvCircleDetector_SetCloseToExistingRadius"),
      Map.entry("ulvCircleDetector_GetCloseToExistingRatio", "ulvCircleDetector_GetCloseToExistingRadius"),
      Map.entry("ulvPointArea_Create", "ulvPointArea_CreateByPoints"),
      Map.entry("ulvPointArea_ChangeArea", "ulvPointArea_ChangeAreaByPoints"),
      Map.entry("ulvPointArea_RegisterPointSilenced", "ulvPointArea_RegisterToPointSilenced"),
      Map.entry("ulvPointArea_RegisterPointRevived", "ulvPointArea_RegisterToPointRevived"),
      Map.entry("ulvPointArea_RegisterSilentPointRemoved", "ulvPointArea_RegisterToSilentPointRemoved"),
      Map.entry("ulvPointArea_UnregisterPointSilenced", "ulvPointArea_UnregisterFromPointSilenced"),
      Map.entry("ulvPointArea_UnregisterPointRevived", "ulvPointArea_UnregisterFromPointRevived"),
      Map.entry("ulvPointArea_UnregisterSilentPointRemoved", "ulvPointArea_UnregisterFromSilentPointRemoved"));

  /** Functions that take floats together, as points or boxes, or more than their method does. ID is the object. */
  private static final Map<String, String> ARGUMENTS = Map.ofEntries(
      Map.entry("ulvSelectableSlider1D_Reposition", "ID, (1.5, 2.5, 3.5)"),
      Map.entry("ulvSelectableSlider2D_Reposition", "ID, (1.5, 2.5, 3.5)"),
      Map.entry("ulvSelectableSlider2D_GetSliderXSize", "ID, out, out"),
      Map.entry("ulvSelectableSlider2D_GetSliderYSize", "ID, out, out"),
      Map.entry("ulvSessionGenerator_ForceSession", "ID, (1.5, 2.5, 3.5)"),
      Map.entry("ulvSessionGenerator_TrackPoint", "ID, (1.5, 2.5, 3.5)"),
      Map.entry("ulvSessionManager_Initialize", "ID, " + (BIG + 1) + ", \"text2\", \"text3\", null, null, null"),
      Map.entry("ulvSessionManager_SetQuickRefocusArea", "ID, [(1.5, 2.5, 3.5), (4.5, 5.5, 6.5)]"),
      Map.entry("ulvSessionManager_ForceQuickRefocus", "ID, [(1.5, 2.5, 3.5), (4.5, 5.5, 6.5)], -7"),
      Map.entry("ulvPointArea_Create", "(0.5, 1.5, 2.5), (3.5, 4.5, 5.5), 1, \"text7\""),
      Map.entry("ulvPointArea_ChangeArea", "ID, (1.5, 2.5, 3.5), (4.5, 5.5, 6.5), 1"));

  private static final List<Method> METHODS = Arrays.stream(NativeMethods.class.getDeclaredMethods())
      .filter(method -> Modifier.isNative(method.getModifiers()))
      .collect(Collectors.toList());

  private static Method find(String name) {
    return METHODS.stream().filter(method -> method.getName().equals(name)).findFirst().orElse(null);
  }

  private static boolean createsObject(Method method) {
    return method.getReturnType() == long.class;
  }

  /** Arguments that differ by type and place; the first long is the object's id. */
  private static Object[] makeArguments(Method method, long object) {
    Class<?>[] types = method.getParameterTypes();
    return IntStream.range(0, types.length).mapToObj(i -> {
      Class<?> type = types[i];
      return type == long.class ? (Object) (i == 0 ? object : BIG + i)
          : type == int.class ? (Object) (-i)
          : type == float.class ? (Object) (i + 0.5f)
          : type == boolean.class ? (Object) true
          : type == String.class ? "text" + i
          : type == OutArg.class ? new OutArg<Object>()
          : new Listener();
    }).toArray();
  }

  private static String describe(Object argument) {
    return argument instanceof String ? "\"" + argument + "\""
        : argument instanceof OutArg ? "out"
        : argument instanceof Boolean ? "1"
        : argument.toString();
  }

  /** An object for the methods of a family; some families work on the objects of others. */
  private static long createObject(String family) throws Exception {
    Method create = find(family + "_Create");
    Method creator = create != null ? create : find("ulvSessionManager_Create");
    return (long) creator.invoke(null, makeArguments(creator, 0));
  }

  /** Registers a listener and returns the registration's id. */
  private static long register(Method method, long object) throws Exception {
    OutArg<Long> registration = new OutArg<>();
    checkEqual(0, method.invoke(null, object, new Listener(), "on", registration));
    return registration.value;
  }

  public void everyMethodReachesItsFunction() throws Exception {
    checkEqual(239, METHODS.size());
    for (Method method : METHODS) {
      String name = method.getName();
      long object = createObject(name.substring(0, name.indexOf('_')));
      Object[] arguments = makeArguments(method, object);
      String expected = Arrays.stream(arguments).map(NativeMethodsTest::describe).collect(Collectors.joining(", "));
      if (name.contains("_Register")) {
        arguments[2] = "on";
      }
      if (name.contains("_Unregister")) {
        // The library's own handle, which ends the record of the call that registered the listener.
        ControlSimulation.takeCalls();
        arguments[1] = register(find(name.replace("_UnregisterFrom", "_RegisterTo").replace("_Unre", "_Re")), object);
        expected = object + ", " + ControlSimulation.takeCalls().replaceAll(".*, |\\)\n", "");
      }
      ControlSimulation.takeCalls();
      Object result = method.invoke(null, arguments);
      String call = ControlSimulation.takeCalls();
      if (name.contains("_Register")) {
        expected = object + call.substring(call.indexOf(','), call.indexOf(')'));
      }
      expected = ARGUMENTS.getOrDefault(name, expected).replace("ID", Long.toString(object));
      checkEqual(FUNCTIONS.getOrDefault(name, name) + "(" + expected + ")\n", call);
      check(createsObject(method) ? (long) result > object : (int) result == 0, name + " returned " + result);
      checkBoxes(method, arguments);
    }
  }

  /** An OutArg holds the type that the method declares. */
  private static void checkBoxes(Method method, Object[] arguments) {
    for (int i = 0; i < arguments.length; ++i) {
      if (arguments[i] instanceof OutArg) {
        ParameterizedType type = (ParameterizedType) method.getGenericParameterTypes()[i];
        checkEqual(type.getActualTypeArguments()[0], ((OutArg<?>) arguments[i]).value.getClass());
      }
    }
  }

  public void gettersReturnWhatSettersStored() throws Exception {
    int pairs = 0;
    for (Method getter : METHODS) {
      Method setter = find(getter.getName().replace("_Get", "_Set"));
      if (!getter.getName().contains("_Get") || setter == null || setter.getParameterCount() != 2) {
        continue;
      }
      long object = createObject(getter.getName().substring(0, getter.getName().indexOf('_')));
      Object[] stored = makeArguments(setter, object);
      setter.invoke(null, stored);
      OutArg<Object> value = new OutArg<>();
      checkEqual(0, getter.invoke(null, object, value));
      boolean isCount = getter.getName().equals("ulvSelectableSlider1D_GetValueChangeOnOffAxis");
      checkEqual(isCount ? 1 : stored[1], value.value);
      ++pairs;
    }
    check(pairs > 40, "only " + pairs + " pairs of setter and getter");
  }

  public void gettersOfSeveralValuesKeepThemApart() {
    long slider = NativeMethods.ulvSelectableSlider2D_Create(1, 1, 0, 0, 0, "slider");
    NativeMethods.ulvSelectableSlider2D_SetSliderSize(slider, 3, 4);
    OutArg<Float> x = new OutArg<>();
    OutArg<Float> y = new OutArg<>();
    OutArg<Float> z = new OutArg<>();
    NativeMethods.ulvSelectableSlider2D_GetSliderXSize(slider, x);
    NativeMethods.ulvSelectableSlider2D_GetSliderYSize(slider, y);
    checkEqual("3.0 4.0", x.value + " " + y.value);

    long session = NativeMethods.ulvSessionManager_Create("session");
    NativeMethods.ulvSessionManager_SetPrimaryStaticBoundingBox(session, 5, 6, 7);
    NativeMethods.ulvSessionManager_GetPrimaryStaticBoundingBox(session, x, y, z);
    checkEqual("5.0 6.0 7.0", x.value + " " + y.value + " " + z.value);

    NativeMethods.ulvSessionManager_SetQuickRefocusAreaByLength(session, 8, 9, 10);
    NativeMethods.ulvSessionManager_GetQuickRefocusArea(session, x, y, z);
    checkEqual("8.0 9.0 10.0", x.value + " " + y.value + " " + z.value);

    OutArg<Point3D> center = new OutArg<>();
    NativeMethods.ulvSelectableSlider2D_Reposition(slider, 1, 2, 3);
    NativeMethods.ulvSelectableSlider2D_GetCenter(slider, center);
    checkEqual("1.0 2.0 3.0", center.value.getX() + " " + center.value.getY() + " " + center.value.getZ());
  }

  public void failedGetterFillsItsOutArg() {
    OutArg<Integer> value = new OutArg<>();
    check(NativeMethods.ulvWaveDetector_GetFlipCount(12345, value) != 0, "an unknown object has a flip count");
    checkEqual(0, value.value);
  }

  public void nullArgumentsThrow() {
    long object = NativeMethods.ulvSessionManager_Create("session");
    OutArg<Long> out = new OutArg<>();
    ControlSimulation.takeCalls();
    List<Runnable> calls = List.of(
        () -> NativeMethods.ulvBroadcaster_Create(null),
        () -> NativeMethods.ulvSessionManager_Initialize(object, 0, "first", null),
        () -> NativeMethods.ulvSessionManager_GetQuickRefocusTimeout(object, null),
        () -> NativeMethods.ulvSessionGenerator_GetFocusPoint(object, null),
        () -> NativeMethods.ulvSessionGenerator_RegisterToSessionEnd(object, null, "on", out),
        () -> NativeMethods.ulvSessionGenerator_RegisterToSessionEnd(object, new Listener(), null, out),
        () -> NativeMethods.ulvSessionGenerator_RegisterToSessionEnd(object, new Listener(), "on", null));
    for (Runnable call : calls) {
      Checks.checkThrows(NullPointerException.class, call);
    }
    checkEqual("", ControlSimulation.takeCalls());
  }

  public static void main(String[] arguments) throws Exception {
    Checks.run(new NativeMethodsTest(), new CallbacksTest());
  }
}
