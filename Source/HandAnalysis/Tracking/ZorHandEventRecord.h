#pragma once

#include <XnCppWrapper.h>

#include <cstdint>

// What has happened to a hand. The last one comes in every frame in which it is at the edge of the view.
enum class HandEvent { Created, Destroyed, Updated, TouchingFOVEdge };

// The side of the picture that a hand touches.
enum class ImageEdge { None = -1, Left, Right, Top, Bottom };

// What the hand tracker manager tells its listeners.
struct ZorHandEventRecord {
  HandEvent event;
  uint32_t frameId;
  int64_t timestamp;  // microseconds
  uint32_t handId;
  bool singleHand;     // it is the only one that is tracked
  XnPoint3D position;  // mm; (0, 0, 0) for a hand that is destroyed
  ImageEdge edge = ImageEdge::None;
};
