#pragma once

#include <vector>

// A pixel of the analysis resolution that somebody outside named as part of a person or of the floor.
struct ScenePoint {
  int x = 0;
  int y = 0;
  bool operator==(const ScenePoint&) const = default;
};

using ScenePoints = std::vector<ScenePoint>;
