/*
 * Drags one smoothed position per hand behind the mean of its last inputs, as if on a leash.
 */
#include "HandAnalysis/Tracking/HandSmoothing.h"

#include "SensorUtilities/Geometry/Vector3.h"

void HandSmoothing::SetFactor(float factor) {
  constexpr float MaxDistanceMm = 100;
  m_fDistance = factor * MaxDistanceMm;
  if (!(m_fDistance > 0)) m_hands.clear();
}

XnPoint3D HandSmoothing::Smooth(uint32_t handId, const XnPoint3D& position) {
  if (!(m_fDistance > 0)) return position;
  // A new hand starts at its own position, so its first answer is the input unchanged.
  Hand& hand = m_hands.try_emplace(handId, Hand{{}, position}).first->second;
  hand.positions.Push(position);
  XnPoint3D mean = {0, 0, 0};
  for (int i = 0; i < hand.positions.Count(); ++i)
    mean += hand.positions[i];
  mean /= static_cast<float>(hand.positions.Count());

  const XnVector3D toMean = mean - hand.smoothed;
  const float distance = Length(toMean);
  // With a limit of 10 and the mean 30 mm away, it moves 20 mm and stays 10 behind.
  if (distance > m_fDistance) hand.smoothed += toMean * ((distance - m_fDistance) / distance);
  return hand.smoothed;
}
