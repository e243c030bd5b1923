/*
 * Keeps the record of one person. It is started from a box or from a suspect's history, and then
 * Update takes in one frame at a time: it moves the history on, judges how far the user is hidden,
 * and measures the body only if enough of him shows. The judgement uses the height known from
 * earlier frames, so it comes before the measuring, which may raise that height. SetRobustCenter
 * works apart from this on the tracking center, its velocity and the prediction.
 */
#include "SceneAnalysis/Users/SceneUser.h"

#include <algorithm>

#include "SceneAnalysis/Users/BodySize.h"

namespace {

constexpr int MaxVelocityChange = 20;  // mm a frame, on each axis

// A body is 50 wide and 30 deep where it is 175 tall.
constexpr int WidthOf(int height) {
  // Multiplying first matters in whole numbers: 1750 * 50 / 175 is 500, whereas 50 / 175 alone
  // would be 0.
  return height * 50 / 175;
}
constexpr int DepthOf(int height) {
  return height * 30 / 175;
}

int BottomOf(const Box3D<int>& imageBox, const RoomProjection& room) {
  return room.WorldY(imageBox.maxY, imageBox.maxZ);
}
int HeightOf(const Box3D<int>& imageBox, const RoomProjection& room) {
  return room.WorldY(imageBox.minY, imageBox.maxZ) - BottomOf(imageBox, room);
}

}  // namespace

void SceneUser::Reset(int newId) {
  // One count for all records; it is raised before use, so 0 remains the number of a record that
  // was never started.
  static uint32_t people = 0;
  alive = true;
  id = newId;
  person = ++people;
  age = 0;
  isNew = true;
  ccs.Clear();
  historyFull = false;
  robustCenter = velocity = predictedCenter = Point();
  robustArea = 0;
  robustPart = false;
  splitColumn = splitFarDepth = splitNearDepth = -1;
  referenceLost = false;
  referenceFresh = true;
  occluded = false;
  occludedByNoDepth = false;
  occludedBy.fill(false);
  occludes.fill(false);
  isRedetected = false;
  takenOverBy = 0;
}

void SceneUser::InitFromBox(const Box3D<int>& imageBox, int newId, const RoomProjection& room) {
  Reset(newId);
  historyIndex = 0;
  bottomHistory[0] = BottomOf(imageBox, room);
  height = HeightOf(imageBox, room);
  referenceBox = imageBox;
  occludedByLeftSide = occludedByRightSide = false;
}

void SceneUser::InitFromSuspect(const Suspect& suspect, int newId, const RoomProjection& room) {
  Reset(newId);
  historyIndex = suspect.current;
  height = 0;
  // Entries keep their index in the ring, so bottomHistory must be at least as long as the
  // suspect's history. Before the ring has wrapped, only 0 to current are filled.
  const int count = suspect.wrapped ? Suspect::HistoryLength : suspect.current + 1;
  for (int i = 0; i < count; ++i) {
    const Box3D<int>& imageBox = suspect.history[i].depthBox;
    height = std::max(height, HeightOf(imageBox, room));
    bottomHistory[i] = BottomOf(imageBox, room);
  }
  referenceBox = suspect.history[suspect.current > 0 ? suspect.current - 1 : Suspect::HistoryLength - 1].depthBox;
}

void SceneUser::Update(const Point& center, const Box3D<int>& imageBox, const Box3D<int>& roomBox, int64_t newArea,
                       int64_t newFgArea, int occludedRows, const RoomProjection& room) {
  ++age;
  // The last known height of the feet is carried on, and stands unless MeasureBody replaces it in
  // this frame.
  const int previousBottom = bottomHistory[historyIndex];
  if (++historyIndex == HistoryLength) {
    historyIndex = 0;
    historyFull = true;
  }
  bottomHistory[historyIndex] = previousBottom;
  comHistory[historyIndex] = center;
  box = imageBox;
  worldBox = roomBox;
  area = newArea;
  fgArea = newFgArea;
  ccs.Clear();

  const int64_t visibleArea = MinVisibleArea(height);
  UpdateOcclusion(visibleArea, occludedRows, room);
  // A new user is measured even if partly hidden, a redetected one as soon as enough of him shows.
  // Without pixels there is no center to measure from.
  if (area > 0 && (isNew || !partiallyOccluded || (isRedetected && area >= visibleArea))) MeasureBody(room);
  isNew = false;
}

void SceneUser::UpdateOcclusion(int64_t visibleArea, int occludedRows, const RoomProjection& room) {
  // Whoever is touched may have lost his pixels to the other user, so a small area doesn't prove
  // him hidden.
  if (area < HiddenArea && !inContact) {
    occluded = true;
    ++occlusionTime;
  } else {
    occlusionTime = 0;
    // Once hidden, he remains so until the larger visibleArea shows, though occlusionTime has
    // already started over.
    occluded = occluded && area < visibleArea;
  }

  if (occluded || area < visibleArea) {
    partiallyOccluded = true;
  } else {
    const int expectedRows = static_cast<int>(static_cast<float>(height) * room.Converter().PixelsPerMm(Center().z));
    const int rows = std::min(box.maxY - box.minY, expectedRows);
    // More than two thirds of the rows must be cut off: of 90 rows, 61 are enough and 60 are not.
    partiallyOccluded = 3 * occludedRows > 2 * rows;
  }
  if (!partiallyOccluded) isRedetected = false;
}

// Measures the body by what is seen of the user when hardly anything hides him.
void SceneUser::MeasureBody(const RoomProjection& room) {
  const Point& center = Center();
  const int bottom = room.WorldY(box.maxY, center.z);
  bottomHistory[historyIndex] = bottom;
  height = std::max(height, room.WorldY(box.minY, center.z) - bottom);
  widthEstimate = WidthOf(height);
  depthEstimate = DepthOf(height);
  stableX = center.x;
  stableZ = center.z;
  // Built from the estimates and not from what is seen, so an arm held out sideways doesn't widen
  // the box.
  stableBox.minX = room.Column(center.x - widthEstimate / 2, center.z);
  stableBox.maxX = room.Column(center.x + widthEstimate / 2, center.z);
  stableBox.minY = std::max(room.Row(bottom + height, center.z), 0);
  stableBox.maxY = room.Row(bottom, center.z);
  stableBox.minZ = center.z - depthEstimate / 2;
  stableBox.maxZ = center.z + depthEstimate / 2;
}

void SceneUser::SetRobustCenter(const Point& center, int64_t centerArea, bool isPart) {
  constexpr Point none;
  if (robustCenter == none) {
    // When the center passes from the whole to a part or back, its jump is no movement, and the
    // velocity is kept.
    velocity = none;
  } else if (robustPart == isPart) {
    const Point change{center.x - robustCenter.x, center.y - robustCenter.y, center.z - robustCenter.z};
    const auto smooth = [](int old, int now) {
      // With 28 before and 100 now, 100 is cut to 48 and the mean is 38.
      return (old + std::clamp(now, old - MaxVelocityChange, old + MaxVelocityChange)) / 2;
    };
    velocity = velocity == none
                   ? change
                   : Point{smooth(velocity.x, change.x), smooth(velocity.y, change.y), smooth(velocity.z, change.z)};
  }
  robustCenter = center;
  predictedCenter = {center.x + velocity.x, center.y + velocity.y, center.z + velocity.z};
  robustArea = centerArea;
  robustPart = isPart;
}
