/*
 * Keeps a ring of past positions of one followed cluster and judges from it whether the cluster is
 * confirmed. Update steps to the next entry, records the cluster there and only then judges,
 * because DetectMovement compares the newest entry with the others.
 */
#include "SceneAnalysis/Motion/Suspect.h"

#include <algorithm>
#include <cmath>

#include "SceneAnalysis/PersonSize.h"

namespace {

constexpr float MinMovement = 200;  // mm, exclusive
constexpr int DepthMargin = 100;    // mm that the box reaches nearer than what was seen

}  // namespace

Suspect::Suspect(const MotionCluster& cluster) {
  Record(cluster);
}

void Suspect::Update(const MotionCluster& cluster, const RoomProjection& room) {
  if (++current == HistoryLength) {
    current = 0;
    wrapped = true;
  }
  Record(cluster);

  const WorldPointConverter& converter = room.Converter();
  const float height = static_cast<float>(cluster.bottomRow - cluster.topRow) *
                       converter.PixelSize(converter.ClampDepth(static_cast<int>(cluster.meanDepth)));
  // Movement has to be seen only once, but a frame in which the height falls short takes the
  // confirmation back.
  confirmed = height >= MinPersonHeight && (confirmed || DetectMovement());
}

void Suspect::Record(const MotionCluster& cluster) {
  Moment& now = history[current];
  now.x = cluster.meanX;
  now.z = cluster.meanDepth;
  // A nearest depth of 2000 gives 1900; the max keeps the box from starting below 0.
  now.depthBox = {cluster.minColumn, cluster.topRow,    std::max(0, cluster.minDepth10 - DepthMargin),
                  cluster.maxColumn, cluster.bottomRow, cluster.maxDepth90};
  now.leftX = std::trunc(cluster.meanX10);
  now.leftDepth = std::trunc(cluster.meanDepthStart);
  now.rightX = std::trunc(cluster.meanX90);
  now.rightDepth = std::trunc(cluster.meanDepthEnd);
  area = cluster.area;
}

// Were both sides elsewhere in some earlier frame?
bool Suspect::DetectMovement() const {
  const Moment& now = Now();
  // Entries not yet filled are all 0 and would pass for a place far away, so they are left out
  // until the ring has wrapped.
  const int count = wrapped ? HistoryLength : current + 1;
  return std::any_of(history.begin(), history.begin() + count, [&](const Moment& then) {
    return std::min(std::hypot(now.leftX - then.leftX, now.leftDepth - then.leftDepth),
                    std::hypot(now.rightX - then.rightX, now.rightDepth - then.rightDepth)) > MinMovement;
  });
}
