/*
 * Works out, frame by frame, the center by which a living user is tracked. His pixels are gathered
 * into histograms, which are searched for a narrow neck and, only if there is none, for a gap in
 * depth. What is found divides him into two parts, and the one nearer to the predicted center is
 * passed to SetRobustCenter; otherwise the whole user is. That call also leaves the prediction
 * that the next frame's choice depends on. The histograms are shared by all users and built anew
 * for the one at hand.
 */
#include "SceneAnalysis/Users/RobustCenter.h"

#include <algorithm>
#include <limits>

#include "SceneAnalysis/Users/UserDivision.h"

namespace {

using Point = SceneUser::Point;

// One of the two things that a user may turn out to be.
struct Part {
  int64_t area = 0;                               // mm2
  int64_t weightedColumn = 0, weightedDepth = 0;  // sums, each times the area
  // Stays 0 where depths are summed in millimetres. With 4 bits a mean bin of 125 gives 125 << 4 =
  // 2000 mm.
  int depthBits = 0;                              // of the unit of depth: 2^depthBits mm
  int64_t pixels = 0, rows = 0;
  // An empty part starts with its limits crossed, so that Spans is false for it. Only SplitByDepth
  // fills them.
  int minColumn = std::numeric_limits<int>::max(), maxColumn = 0;

  int MeanColumn() const { return area > 0 ? static_cast<int>(weightedColumn / area) : 0; }
  int MeanDepth() const { return area > 0 ? static_cast<int>(weightedDepth / area) << depthBits : 0; }
  int64_t MeanRow() const { return pixels > 0 ? rows / pixels : 0; }
  bool Spans(int column) const { return minColumn < column && column < maxColumn; }
};

int64_t SquaredDistance(const Point& a, const Point& b) {
  const int64_t x = a.x - b.x, y = a.y - b.y, z = a.z - b.z;
  return x * x + y * y + z * z;
}

// Both parts get the height of the whole user, so only x and z tell them apart in TakePart.
Point CenterOf(const Part& part, const SegmentationFrame& frame, const SceneUser& user) {
  const int depth = part.MeanDepth();
  return {frame.room.WorldX(part.MeanColumn(), depth), user.Center().y, depth};
}

Point WholeCenter(const SegmentationFrame& frame, const SceneUser& user) {
  const Point& center = user.Center();
  return {center.x, frame.room.RoomY(center.y, center.z), frame.room.RoomZ(center.y, center.z)};
}

// The part that is where the user was predicted, or else the larger one, goes on as the user.
void TakePart(const SegmentationFrame& frame, SceneUser& user, const Part& first, const Part& second) {
  const Point firstCenter = CenterOf(first, frame, user);
  const Point secondCenter = CenterOf(second, frame, user);
  // A prediction of (0, 0, 0) means none, as after a contact; then the area decides. A tie goes to
  // the second part either way.
  const bool takeSecond = user.predictedCenter == Point() ? second.area >= first.area
                                                          : SquaredDistance(secondCenter, user.predictedCenter) <=
                                                                SquaredDistance(firstCenter, user.predictedCenter);
  user.SetRobustCenter(takeSecond ? secondCenter : firstCenter, takeSecond ? second.area : first.area, true);
}

void SplitByColumn(const SegmentationFrame& frame, SceneUser& user, const UserHistograms& histograms, int column) {
  Part left, right;
  for (int x = histograms.firstColumn; x <= histograms.LastColumn(); ++x) {
    Part& part = x < column ? left : right;
    const int64_t area = histograms.columnArea[x - histograms.firstColumn];
    part.area += area;
    part.weightedColumn += x * area;
  }
  const WorldPointConverter& converter = frame.room.Converter();
  // The column histogram knows no depths, so the pixels are gone through once more. Their areas
  // have fraction bits, which are dropped from the finished sum and not from every pixel, where
  // the loss would add up.
  ForEachUserPixel(frame, user, [&](int x, int, int depth) {
    Part& part = x < column ? left : right;
    part.weightedDepth += int64_t{depth} * converter.PixelAreaQ7(converter.ClampDepth(depth));
  });
  left.weightedDepth >>= WorldPointConverter::AreaBits;
  right.weightedDepth >>= WorldPointConverter::AreaBits;
  TakePart(frame, user, left, right);
}

// Is one of the parts an arm or a head that is stretched out to the front?
bool AreOneBody(const Part& near, const Part& far) {
  // Each part must have its mean column strictly within the other's columns, and the near one must
  // be higher in the picture, where rows are smaller. Something near that is low, or off to the
  // side, remains a thing of its own.
  return far.Spans(near.MeanColumn()) && near.Spans(far.MeanColumn()) && near.MeanRow() < far.MeanRow();
}

void SplitByDepth(const SegmentationFrame& frame, SceneUser& user, const UserHistograms& histograms, int splitDepth) {
  Part near, far;
  near.depthBits = far.depthBits = histograms.binBits;
  for (int bin = histograms.firstBin; bin <= histograms.LastBin(); ++bin) {
    // The shift binds before the comparison: with 4 bits a split at 2500 mm is bin 156, and bins
    // up to 156 are near.
    Part& part = bin <= splitDepth >> histograms.binBits ? near : far;
    const int64_t area = histograms.binArea[bin - histograms.firstBin];
    part.area += area;
    part.weightedDepth += bin * area;
  }
  const WorldPointConverter& converter = frame.room.Converter();
  ForEachUserPixel(frame, user, [&](int x, int y, int depth) {
    Part& part = depth < splitDepth ? near : far;
    part.weightedColumn += int64_t{x} * converter.PixelAreaQ7(converter.ClampDepth(depth));
    ++part.pixels;
    part.rows += y;
    part.minColumn = std::min(part.minColumn, x);
    part.maxColumn = std::max(part.maxColumn, x);
  });
  near.weightedColumn >>= WorldPointConverter::AreaBits;
  far.weightedColumn >>= WorldPointConverter::AreaBits;

  if (AreOneBody(near, far)) {
    // The division is taken back: the center is that of the whole, and the split values return to
    // -1 so that they tell of no split.
    user.SetRobustCenter(WholeCenter(frame, user), near.area + far.area, false);
    user.splitColumn = user.splitFarDepth = user.splitNearDepth = -1;
    return;
  }
  TakePart(frame, user, near, far);
}

void UpdateRobustCenter(const SegmentationFrame& frame, SceneUser& user, UserHistograms& histograms) {
  user.splitColumn = user.splitFarDepth = user.splitNearDepth = -1;
  // Without pixels there is no center, and in a contact it may not be his alone. Zeroing all three
  // points lets tracking start afresh afterwards, without a velocity from before.
  if (user.area == 0 || user.inContact || user.contactUserId != 0) {
    user.robustCenter = user.velocity = user.predictedCenter = Point();
    user.robustArea = user.area;
    user.robustPart = false;
    return;
  }
  histograms.Build(frame, user);
  if (const std::optional<HistogramRange> neck = FindNeck(histograms)) {
    user.splitColumn = (neck->first + neck->last) / 2;
    SplitByColumn(frame, user, histograms, user.splitColumn);
  } else if (const std::optional<HistogramRange> gap = FindDepthGap(histograms, frame, user)) {
    // Bins become millimetres: with 4 bits, bins 130 and 170 give 2080 and 2720, and the split
    // goes through 2400.
    user.splitFarDepth = gap->last << histograms.binBits;
    user.splitNearDepth = gap->first << histograms.binBits;
    SplitByDepth(frame, user, histograms, (user.splitFarDepth + user.splitNearDepth) / 2);
  } else {
    user.SetRobustCenter(WholeCenter(frame, user), histograms.total, false);
  }
}

}  // namespace

void UpdateRobustCenters(const SegmentationFrame& frame, SceneUsers& users, UserHistograms& histograms) {
  for (SceneUser& user : users)
    if (user.alive) UpdateRobustCenter(frame, user, histograms);
}
