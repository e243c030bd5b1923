#include "HandAnalysis/ZoLinearMotionPredictor.h"

#include <algorithm>

ZoLinearMotionPredictor::Prediction ZoLinearMotionPredictor::Predict(int64_t time) const {
  // Differences of times as unsigned numbers: one that is not known yet is the largest there is.
  const auto seconds = [](int64_t from, int64_t to) {
    return static_cast<float>(static_cast<int64_t>(static_cast<uint64_t>(to) - static_cast<uint64_t>(from))) * 1e-6f;
  };
  constexpr float OneFrame = 1.0f / 30.0f;

  XnPoint3D position = m_last.position;
  if (m_previous.time != m_last.time) {
    const XnPoint3D& p = m_previous.position;
    const float ratio = seconds(m_previous.time, time) / seconds(m_previous.time, m_last.time);
    position = {p.X + (position.X - p.X) * ratio, p.Y + (position.Y - p.Y) * ratio, p.Z + (position.Z - p.Z) * ratio};
  }
  return {position, std::max(seconds(m_last.time, time), OneFrame) * MaxSpeed};
}
