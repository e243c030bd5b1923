#include "HandAnalysis/Tracking/HandSmoothing.h"

#include <algorithm>

#include "SensorUtilities/Geometry/Vector3.h"

void HandSmoothing::SetFactor(float factor) {
  m_fDistance = factor * 100;
  if (!(m_fDistance > 0)) m_hands.clear();
}

XnPoint3D HandSmoothing::Smooth(uint32_t handId, const XnPoint3D& position) {
  if (!(m_fDistance > 0)) return position;
  Hand& hand = m_hands.try_emplace(handId, Hand{{}, position}).first->second;
  hand.positions.Push(position);
  XnPoint3D mean = {0, 0, 0};
  for (int i = 0; i < hand.positions.Count(); ++i)
    mean += hand.positions[i];
  mean /= static_cast<float>(hand.positions.Count());

  const XnVector3D way = mean - hand.smoothed;
  const float length = Length(way);
  if (length > m_fDistance) hand.smoothed += way * ((length - m_fDistance) / length);
  return hand.smoothed;
}
