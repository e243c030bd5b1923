package com.orvane.Velk;

import java.util.ArrayList;
import java.util.Arrays;
import java.util.Collections;
import java.util.List;
import org.OpenNI.Point3D;

/** Keeps what it hears. All callbacks can go to its method "on": the bridge chooses the overload. */
public class Listener {
  final List<String> heard = Collections.synchronizedList(new ArrayList<>());

  protected void hear(Object... values) {
    String[] texts = Arrays.stream(values).map(Listener::describe).toArray(String[]::new);
    heard.add(String.join(" ", texts));
  }

  private static String describe(Object value) {
    if (value instanceof Point3D) {
      Point3D point = (Point3D) value;
      return "(" + point.getX() + " " + point.getY() + " " + point.getZ() + ")";
    }
    if (value instanceof HandPointContext) {
      HandPointContext hand = (HandPointContext) value;
      return "hand " + hand.getId() + " " + describe(hand.getPosition()) + " " + hand.getTime() + " "
          + hand.getConfidence();
    }
    return value.toString();
  }

  public void on() {
    hear("event");
  }

  public void on(long value) {
    hear("long", value);
  }

  public void on(int value) {
    hear("int", value);
  }

  public void on(HandPointContext hand) {
    hear(hand);
  }

  public void on(HandPointContext hand, Point3D point) {
    hear(hand, point);
  }

  public void on(HandPointContext hand, int id) {
    hear(hand, id);
  }

  public void on(float value) {
    hear(value);
  }

  public void on(float first, float second) {
    hear(first, second);
  }

  public void on(int first, int second) {
    hear(first, second);
  }

  public void on(int first, int second, int third) {
    hear(first, second, third);
  }

  public void on(Point3D point) {
    hear(point);
  }

  public void on(String focus, Point3D point, float progress) {
    hear(focus, point, progress);
  }

  public void on(int first, float second) {
    hear(first, second);
  }

  public void on(int first, float second, float third) {
    hear(first, second, third);
  }

  public void on(float times, boolean confident, Point3D center, float radius) {
    hear(times, confident, center, radius);
  }

  public void on(float first, int second) {
    hear(first, second);
  }
}
