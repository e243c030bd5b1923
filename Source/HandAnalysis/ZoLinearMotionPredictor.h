#pragma once

#include <XnCppWrapper.h>

#include <cstdint>
#include <limits>

// The time of what has not been seen yet.
inline constexpr int64_t NoTime = std::numeric_limits<int64_t>::max();

// Where a hand will be, on the line through the last two recorded positions, and how far off that may be.
class ZoLinearMotionPredictor {
public:
  // Where the hand was seen, and when.
  struct Sample {
    XnPoint3D position = {0, 0, 0};  // mm
    int64_t time = NoTime;           // microseconds
  };
  // Where the hand will be: up to this distance from the position on every axis.
  struct Prediction {
    XnPoint3D position;  // mm
    float radius;        // mm
  };

  ZoLinearMotionPredictor() = default;
  // Knows one position and no motion before it.
  explicit ZoLinearMotionPredictor(const Sample& last) : m_last(last) {}

  void Reset(const XnPoint3D& position, int64_t time) { m_last = m_previous = {position, time}; }
  void Update(const XnPoint3D& position, int64_t time) {
    m_previous = m_last;
    m_last = {position, time};
  }
  // Somebody else has seen the hand.
  void ReplaceLast(const Sample& last) { m_last = last; }
  Prediction Predict(int64_t time) const;

  const Sample& Last() const { return m_last; }

private:
  static constexpr float MaxSpeed = 1000.0f;  // mm per second

  Sample m_last;
  Sample m_previous;
};
