#pragma once

#include <vector>

// A pixel that somebody outside named as part of a person or of the floor. Of the analysis resolution, unless the
// place where it is used says otherwise.
struct ScenePoint {
  int x = 0;
  int y = 0;
  bool operator==(const ScenePoint&) const = default;
};

using ScenePoints = std::vector<ScenePoint>;
