/*
 * Turns the label and depth maps of one resolution into each present user's centre of mass, world
 * box and pixel boxes. Update adds the world point of every pixel to the sums of its user, and
 * Summarize then makes the averages and boxes from them. The pixel box is measured at the working
 * level only and carried to the others by doubling or halving. The sums start afresh at each call,
 * but the results of users who are not present stay as they were.
 */
#include "Research/NewFeatureExtraction/Core/UserStatistics.h"

#include "SensorUtilities/Geometry/FixedPoint.h"
#include "SensorUtilities/Maps/LabelledColumns.h"

namespace {

// What one pass over the labels gathers of one user. The sums are millimetres of the world.
struct PixelSums {
  int count = 0;
  // 64 bits, because 640x480 pixels at 10000 mm add up to about 3.07 billion, more than an int
  // holds.
  int64_t x = 0, y = 0, z = 0;
  Rect2D pixels;
  Box3D<int> world;
};

Rect2D WholePicture(int resolution) {
  return Rect2D::Whole(ResolutionWidths[resolution], ResolutionHeights[resolution]);
}

// Fills in the boxes of all other levels from the measured one's.
void PropagateLevelBounds(std::array<Rect2D, ResolutionCount>& bounds, int measured, int highest) {
  // Pixel x covers 2x and 2x + 1 on the next level, so columns 10 to 30 become 20 to 61.
  for (int level = measured + 1; level <= highest; ++level) {
    const auto [minX, minY, maxX, maxY] = bounds[level - 1];
    bounds[level] = Rect2D{2 * minX, 2 * minY, 2 * maxX + 1, 2 * maxY + 1}.ClippedTo(WholePicture(level));
  }
  // The upper edge is rounded up, so the box may be a pixel too wide but does not lose any. An
  // edge at 159 becomes 80, which clipping brings back to 79.
  for (int level = measured - 1; level >= QQQVGA; --level) {
    const auto [minX, minY, maxX, maxY] = bounds[level + 1];
    bounds[level] = Rect2D{minX / 2, minY / 2, (maxX + 1) / 2, (maxY + 1) / 2}.ClippedTo(WholePicture(level));
  }
}

UserInfo Summarize(int id, const PixelSums& sums, int workLevel, int fullLevel) {
  UserInfo user;
  user.id = id;
  // Keeps the default measures, and avoids a division by zero and the scaling of an empty box.
  if (sums.count == 0) return user;
  const auto toFloat = [](int64_t value) { return static_cast<float>(value); };
  user.com = XnPoint3D{toFloat(sums.x), toFloat(sums.y), toFloat(sums.z)} * (1 / toFloat(sums.count));
  const Box3D<int>& box = sums.world;
  user.boundsRW = {toFloat(box.minX), toFloat(box.minY), toFloat(box.minZ),
                   toFloat(box.maxX), toFloat(box.maxY), toFloat(box.maxZ)};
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
      // The range is checked before the flag is looked up, as larger ids have no place in the
      // arrays.
      if (id == 0 || id >= UserIdCount || !present[id]) continue;
      const Vector3DFP point = level.converter->PixelToWorldRounded(x, y, level.depth(x, y));
      PixelSums& user = sums[id];
      ++user.count;
      user.x += point.X;
      user.y += point.Y;
      user.z += point.Z;
      user.pixels.Add(x, y);
      user.world.Add(point.X, point.Y, point.Z);
    }
  }
  // A present user without pixels is overwritten too, so that no measures of an earlier frame
  // remain.
  for (int id = 0; id < UserIdCount; ++id)
    if (present[id]) m_users[id] = Summarize(id, sums[id], workLevel, levels.FullLevel());
}
