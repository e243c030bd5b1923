package com.orvane.Velk;

import org.OpenNI.Point3D;

/** A tracked hand point at one moment, in real-world millimetres. */
public final class HandPointContext {
  private final int id;
  private final Point3D position;
  private final float time;
  private final float confidence;

  public HandPointContext(int id, Point3D position, float time, float confidence) {
    this.id = id;
    this.position = position;
    this.time = time;
    this.confidence = confidence;
  }

  public int getId() {
    return id;
  }

  public Point3D getPosition() {
    return position;
  }

  public float getTime() {
    return time;
  }

  public float getConfidence() {
    return confidence;
  }
}
