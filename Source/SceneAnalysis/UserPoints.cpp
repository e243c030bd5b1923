/*
 * Finds a pixel to stand for each user: one pass over the map sums up the coordinates by id, and a
 * search from their mean looks for a pixel that bears the id. Users without a hit are left out, so
 * an index in the result is no id.
 */
#include "SceneAnalysis/UserPoints.h"

#include <array>
#include <optional>

namespace {

constexpr int LastUser = 9;
constexpr int SearchRange = 100;  // pixels

// Goes outwards in a cross, so the first hit is the nearest on the two lines. The bounds are
// tested before the label is read, because the arms may leave the map.
std::optional<ScenePoint> FindNear(ConstMap labels, const ScenePoint& middle, int user) {
  for (int step = 0; step <= SearchRange; ++step)
    for (const ScenePoint& point : {ScenePoint{middle.x - step, middle.y}, ScenePoint{middle.x + step, middle.y},
                                    ScenePoint{middle.x, middle.y - step}, ScenePoint{middle.x, middle.y + step}})
      if (labels.Bounds().Contains(point.x, point.y) && labels(point.x, point.y) == user) return point;
  return std::nullopt;
}

}  // namespace

ScenePoints FindUserPoints(ConstMap labels) {
  struct Sums {
    int64_t x = 0, y = 0, count = 0;
  };
  std::array<Sums, LastUser + 1> sums;
  for (int y = 0; y < labels.Height(); ++y) {
    const uint16_t* row = labels.Row(y);
    for (int x = 0; x < labels.Width(); ++x) {
      if (row[x] == 0 || row[x] > LastUser) continue;
      Sums& sum = sums[row[x]];
      sum.x += x;
      sum.y += y;
      ++sum.count;
    }
  }
  ScenePoints points;
  for (int user = 1; user <= LastUser; ++user) {
    const Sums& sum = sums[user];
    if (sum.count == 0) continue;
    // Cut to whole pixels: columns 10 to 13 have the mean 11.5 and give 11.
    const ScenePoint middle = {static_cast<int>(sum.x / sum.count), static_cast<int>(sum.y / sum.count)};
    if (const std::optional<ScenePoint> point = FindNear(labels, middle, user)) points.push_back(*point);
  }
  return points;
}
