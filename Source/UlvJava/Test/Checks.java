package com.orvane.Velk;

import java.lang.reflect.InvocationTargetException;
import java.lang.reflect.Method;
import java.lang.reflect.Modifier;
import java.util.Objects;

/** The little that the tests need to run: every public method of a test object is a test. */
final class Checks {
  private Checks() {}

  static void check(boolean isRight, String message) {
    if (!isRight) {
      throw new AssertionError(message);
    }
  }

  static void checkEqual(Object expected, Object actual) {
    check(Objects.equals(expected, actual), "expected <" + expected + "> but got <" + actual + ">");
  }

  static void checkThrows(Class<? extends Throwable> type, Runnable call) {
    try {
      call.run();
    } catch (Throwable thrown) {
      checkEqual(type, thrown.getClass());
      return;
    }
    throw new AssertionError("no " + type.getSimpleName());
  }

  static void run(Object... tests) throws IllegalAccessException {
    int failures = 0;
    for (Object test : tests) {
      for (Method method : test.getClass().getDeclaredMethods()) {
        if (!Modifier.isPublic(method.getModifiers()) || Modifier.isStatic(method.getModifiers())) {
          continue;
        }
        System.out.println(method.getName());
        try {
          method.invoke(test);
        } catch (InvocationTargetException exception) {
          exception.getCause().printStackTrace(System.out);
          ++failures;
        }
      }
    }
    System.out.println(failures == 0 ? "all passed" : failures + " failed");
    System.exit(failures == 0 ? 0 : 1);
  }
}
