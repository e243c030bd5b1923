#pragma once

#include <string>
#include <vector>

#include "MapView.h"
#include "Motion/Suspect.h"
#include "ProfileFile.h"

// Looks for upright, person-sized objects that stand out from what is behind them, and follows them until it is clear
// whether they move. Confirmed suspects are the seeds of new users.
class MotionDetector {
public:
  void Init(int resolution, bool useSSE);
  void OpenProfile(const std::string& path);

  // One frame, which the frame store already holds, with its shadow mask.
  void Update(ConstMap shadow);

  const std::vector<Suspect>& Suspects() const { return m_suspects; }

private:
  std::vector<Suspect> m_suspects;
  ProfileFile m_profile;
};
