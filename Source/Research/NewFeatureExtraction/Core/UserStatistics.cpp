#include "Research/NewFeatureExtraction/Core/UserStatistics.h"

#include <algorithm>

#include "SensorUtilities/Geometry/FixedPoint.h"
#include "SensorUtilities/Maps/LabelledColumns.h"

namespace {

struct PixelSums {
  int count = 0;
  int64_t x = 0, y = 0, z = 0;
  Rect2D pixels;
  Box3D<int> world;
};

Rect2D WholePicture(int resolution) {
  return Rect2D::Whole(ResolutionWidths[resolution], ResolutionHeights[resolution]);
}

void PropagateLevelBounds(std::array<Rect2D, ResolutionCount>& bounds, int measured, int highest) {
  for (int l = measured + 1; l <= highest; ++l) {
    const Rect2D& b = bounds[l - 1];
    bounds[l] = Rect2D{2 * b.minX, 2 * b.minY, 2 * b.maxX + 1, 2 * b.maxY + 1}.ClippedTo(WholePicture(l));
  }
  for (int l = measured - 1; l >= QQQVGA; --l) {
    const Rect2D& b = bounds[l + 1];
    bounds[l] = Rect2D{b.minX / 2, b.minY / 2, (b.maxX + 1) / 2, (b.maxY + 1) / 2}.ClippedTo(WholePicture(l));
  }
}

UserInfo Summarize(int id, const PixelSums& sums, int workLevel, int fullLevel) {
  UserInfo user;
  user.id = id;
  if (sums.count == 0) return user;
  const auto toFloat = [](int64_t value) { return static_cast<float>(value); };
  user.com = XnPoint3D{toFloat(sums.x), toFloat(sums.y), toFloat(sums.z)} * (1 / toFloat(sums.count));
  const Box3D<int>& b = sums.world;
  user.boundsRW = {toFloat(b.minX), toFloat(b.minY), toFloat(b.minZ),
                   toFloat(b.maxX), toFloat(b.maxY), toFloat(b.maxZ)};
  user.boundsPix[workLevel] = sums.pixels;
  PropagateLevelBounds(user.boundsPix, workLevel, fullLevel);
  return user;
}

}  // namespace

void UserStatistics::Update(const MultiResContainer& levels, int workLevel, const UserFlags& present) {
  const MultiResLevel& level = levels[workLevel];
  std::array<PixelSums, UserIdCount> sums;
  for (int y = 0; y < level.labels.Height(); ++y) {
    const LabelledColumns columns(&level.labels(0, y), level.labels.Width());
    for (int x = columns.begin; x < columns.end; ++x) {
      const int id = level.labels(x, y);
      if (id == 0 || id >= UserIdCount || !present[id]) continue;
      const Vector3DFP p = level.converter->PixelToWorldRounded(x, y, level.depth(x, y));
      PixelSums& user = sums[id];
      ++user.count;
      user.x += p.X, user.y += p.Y, user.z += p.Z;
      user.pixels.Add(x, y);
      user.world.Add(p.X, p.Y, p.Z);
    }
  }
  for (int id = 0; id < UserIdCount; ++id)
    if (present[id]) m_users[id] = Summarize(id, sums[id], workLevel, levels.FullLevel());
}
