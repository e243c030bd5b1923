#include "Farfield.h"

void Farfield::Init(int resolution, bool useSSE) {
  Allocate(resolution, useSSE);
  m_shadowCounters.Assign(m_yRes, m_xRes, 0);
  m_staleCounters.Assign(m_yRes, m_xRes, 0);
}

void Farfield::Update(const FarfieldFrame& frame, ConstMap shadowMask, ConstMap previousUserLabels,
                      std::span<const User> users) {
  m_shadowMask = shadowMask;
  m_previousUserLabels = previousUserLabels;
  m_users.assign(users.begin(), users.end());
  Run(frame);
}
