#include "SceneAnalysis/Users/RobustCenter.h"

#include <algorithm>
#include <numeric>
#include <optional>

#include "SceneAnalysis/Users/BodySize.h"

namespace {

using Point = SceneUser::Point;

constexpr int MinBinBits = 3;      // 8 mm
constexpr int NeckLength = 100;    // mm that a column through a neck holds, at most
constexpr int64_t GapArea = 7000;  // mm2 that a gap in depth holds, at most
constexpr int GapWidth = 50;       // mm, at least

// Bins as wide as the device's depth steps where the user is.
int BinBits(const ShiftTables& tables, int depth) {
  const int shift = tables.DepthToShift(depth);
  const int step = tables.ShiftToDepth(shift + 1) - tables.ShiftToDepth(shift);
  int bits = MinBinBits;
  while ((1 << bits) < step)
    ++bits;
  return bits;
}

struct Range {
  int first, last;
};

// The first run of columns between the outer fifths of the user that hold hardly anything.
std::optional<Range> FindNeck(const UserHistograms& h) {
  const int count = static_cast<int>(h.columnArea.size());
  int low = -1, high = -1;
  int64_t sum = 0;
  for (int i = 0; i < count && high < 0; ++i) {
    sum += h.columnArea[i];
    if (low < 0) {
      if (sum > h.total / 5) low = i;
    } else if (sum > h.total * 4 / 5) {
      high = i;
    }
  }
  if (low < 0 || high < 0) return {};

  const auto isNarrow = [&](int i) { return 0 < h.columnLength[i] && h.columnLength[i] < NeckLength; };
  int first = low;
  while (first < high && !isNarrow(first))
    ++first;
  if (first == high) return {};
  int last = first;
  while (last + 1 < high && isNarrow(last + 1))
    ++last;
  if (std::accumulate(h.columnArea.begin() + first, h.columnArea.begin() + last + 1, int64_t{0}) >= h.total / 5)
    return {};
  return Range{h.firstColumn + first, h.firstColumn + last};
}

// Looks for a gap in depth between the nearest and the farthest hump of the user's pixels, from far to near.
class GapSearch {
public:
  GapSearch(const UserHistograms& histograms, const SegmentationFrame& frame, const SceneUser& user)
      : m_h(histograms), m_frame(frame), m_user(user) {}

  // The bins at the gap's near and far end.
  std::optional<Range> Find() {
    std::optional<Range> humps = BetweenHumps();
    if (!humps || humps->last - humps->first <= 1) return {};
    humps->first = std::max(humps->first, NearEdgeOfBody().value_or(humps->first));
    if (humps->last - humps->first <= 1) return {};
    return Scan(humps->first, humps->last);
  }

private:
  int64_t Area(int bin) const { return m_h.binArea[bin - m_h.firstBin]; }
  int64_t Area(int first, int last) const {
    int64_t sum = 0;
    for (int bin = std::max(first, m_h.firstBin); bin <= last; ++bin)
      sum += Area(bin);
    return sum;
  }

  std::optional<Range> BetweenHumps() const {
    const auto firstFall = [&](int from, int to, int step) -> std::optional<int> {
      int64_t previous = Area(from);
      for (int bin = from; bin != to;) {
        bin += step;
        if (Area(bin) == 0) continue;
        if (Area(bin) < previous) return bin;
        previous = Area(bin);
      }
      return {};
    };
    const std::optional<int> far = firstFall(m_h.LastBin(), m_h.firstBin, -1);
    const std::optional<int> near = firstFall(m_h.firstBin, m_h.LastBin(), 1);
    if (!far || !near) return {};
    return Range{*near, *far};
  }

  // Where the pixels from the front are enough for a body of the user's height.
  std::optional<int> NearEdgeOfBody() const {
    const int64_t height =
        std::max(m_frame.room.Length(m_user.box.maxY - m_user.box.minY, m_user.Center().z), MinPersonHeight);
    const int64_t needed = std::min(m_h.total / 2, height * height / 5);
    int64_t sum = 0;
    for (int bin = m_h.firstBin; bin <= m_h.LastBin(); ++bin)
      if ((sum += Area(bin)) > needed) return bin;
    return {};
  }

  // The bin in front of this one by the width of a gap, and by a step of the device at least.
  int FrontOf(int bin) const {
    const int depth = bin << m_h.binBits;
    const ShiftTables& tables = *m_frame.tables;
    const int nextNearer = tables.ShiftToDepth(tables.DepthToShift(std::min(depth, tables.MaxDepth())) - 1);
    return std::min(depth - GapWidth, nextNearer) >> m_h.binBits;
  }

  std::optional<Range> Scan(int near, int far) const {
    std::optional<Range> gap;
    int64_t gapArea = 0;
    int64_t farArea = Area(far + 1, m_h.LastBin());
    for (int bin = far; bin >= near; --bin) {
      const int front = FrontOf(bin);
      if (front >= near && Area(front, bin) < GapArea) {
        gap = Range{front, gap ? gap->last : bin};
        gapArea += Area(bin);
        continue;
      }
      if (gap) {
        const int64_t beyond = farArea + gapArea + Area(bin);
        if (Divides(*gap, farArea, gapArea + Area(gap->first, bin - 1), m_h.total - beyond)) return gap;
        gap.reset();
        gapArea = 0;
        farArea = beyond;
      } else {
        farArea += Area(bin);
      }
      if (front < near) return {};
    }
    return gap;
  }

  // Is what lies behind the gap too large to be a part of what is in front of it?
  bool Divides(const Range& gap, int64_t farArea, int64_t gapArea, int64_t nearArea) const {
    const int64_t lastArea = m_user.robustArea != 0 ? m_user.robustArea : m_user.area;
    if (nearArea <= lastArea / 5 || gapArea >= m_h.total / 5 || farArea <= 0) return false;
    const int64_t width = int64_t{gap.last - gap.first} << m_h.binBits;
    return !IsSmallEnoughBehind(farArea, width, m_h.total - farArea);
  }

  const UserHistograms& m_h;
  const SegmentationFrame& m_frame;
  const SceneUser& m_user;
};

// One of the two things that a user may turn out to be.
struct Part {
  int64_t area = 0;                               // mm2
  int64_t weightedColumn = 0, weightedDepth = 0;  // sums, each times the area
  int depthBits = 0;                              // of the unit of depth: 2^depthBits mm
  int64_t pixels = 0, rows = 0;
  int minColumn = std::numeric_limits<int>::max(), maxColumn = 0;

  int MeanColumn() const { return area > 0 ? static_cast<int>(weightedColumn / area) : 0; }
  int MeanDepth() const { return area > 0 ? static_cast<int>(weightedDepth / area) << depthBits : 0; }
  int64_t MeanRow() const { return pixels > 0 ? rows / pixels : 0; }
  bool Spans(int column) const { return minColumn < column && column < maxColumn; }
};

template <class Visit>
void ForEachPixel(const SegmentationFrame& frame, const SceneUser& user, Visit visit) {
  for (int y = user.box.minY; y <= user.box.maxY; ++y) {
    const uint16_t* labels = frame.labels.Row(y);
    for (int x = user.box.minX; x <= user.box.maxX; ++x)
      if (labels[x] == user.id) visit(x, y, frame.RoomDepth(x, y));
  }
}

int64_t SquaredDistance(const Point& a, const Point& b) {
  const int64_t x = a.x - b.x, y = a.y - b.y, z = a.z - b.z;
  return x * x + y * y + z * z;
}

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
  const bool takeSecond = user.predictedCenter == Point() ? second.area >= first.area
                                                          : SquaredDistance(secondCenter, user.predictedCenter) <=
                                                                SquaredDistance(firstCenter, user.predictedCenter);
  user.SetRobustCenter(takeSecond ? secondCenter : firstCenter, takeSecond ? second.area : first.area, true);
}

void SplitByColumn(const SegmentationFrame& frame, SceneUser& user, const UserHistograms& h, int column) {
  Part left, right;
  for (int x = h.firstColumn; x <= h.LastColumn(); ++x) {
    Part& part = x < column ? left : right;
    const int64_t area = h.columnArea[x - h.firstColumn];
    part.area += area;
    part.weightedColumn += x * area;
  }
  const WorldPointConverter& converter = frame.room.Converter();
  ForEachPixel(frame, user, [&](int x, int, int depth) {
    (x < column ? left : right).weightedDepth += int64_t{depth} * converter.PixelAreaQ7(converter.ClampDepth(depth));
  });
  left.weightedDepth >>= WorldPointConverter::AreaBits;
  right.weightedDepth >>= WorldPointConverter::AreaBits;
  TakePart(frame, user, left, right);
}

void SplitByDepth(const SegmentationFrame& frame, SceneUser& user, const UserHistograms& h, int splitDepth) {
  Part near, far;
  near.depthBits = far.depthBits = h.binBits;
  for (int bin = h.firstBin; bin <= h.LastBin(); ++bin) {
    Part& part = bin <= splitDepth >> h.binBits ? near : far;
    const int64_t area = h.binArea[bin - h.firstBin];
    part.area += area;
    part.weightedDepth += bin * area;
  }
  const WorldPointConverter& converter = frame.room.Converter();
  ForEachPixel(frame, user, [&](int x, int y, int depth) {
    Part& part = depth < splitDepth ? near : far;
    part.weightedColumn += int64_t{x} * converter.PixelAreaQ7(converter.ClampDepth(depth));
    ++part.pixels;
    part.rows += y;
    part.minColumn = std::min(part.minColumn, x);
    part.maxColumn = std::max(part.maxColumn, x);
  });
  near.weightedColumn >>= WorldPointConverter::AreaBits;
  far.weightedColumn >>= WorldPointConverter::AreaBits;

  // An arm or a head that is stretched out is part of the same body.
  if (far.Spans(near.MeanColumn()) && near.Spans(far.MeanColumn()) && near.MeanRow() < far.MeanRow()) {
    user.SetRobustCenter(WholeCenter(frame, user), near.area + far.area, false);
    user.splitColumn = user.splitFarDepth = user.splitNearDepth = -1;
    return;
  }
  TakePart(frame, user, near, far);
}

void UpdateRobustCenter(const SegmentationFrame& frame, SceneUser& user, UserHistograms& histograms) {
  user.splitColumn = user.splitFarDepth = user.splitNearDepth = -1;
  if (user.area == 0 || user.inContact || user.contactUserId != 0) {
    user.robustCenter = user.velocity = user.predictedCenter = Point();
    user.robustArea = user.area;
    user.robustPart = false;
    return;
  }
  histograms.Build(frame, user, BinBits(*frame.tables, user.Center().z));
  if (user.box.maxX - user.box.minX >= 2) {
    if (const std::optional<Range> neck = FindNeck(histograms)) {
      user.splitColumn = (neck->first + neck->last) / 2;
      SplitByColumn(frame, user, histograms, user.splitColumn);
      return;
    }
  }
  if (const std::optional<Range> gap = GapSearch(histograms, frame, user).Find()) {
    user.splitFarDepth = gap->last << histograms.binBits;
    user.splitNearDepth = gap->first << histograms.binBits;
    SplitByDepth(frame, user, histograms, (user.splitFarDepth + user.splitNearDepth) / 2);
    return;
  }
  user.SetRobustCenter(WholeCenter(frame, user), histograms.total, false);
}

}  // namespace

void UserHistograms::Build(const SegmentationFrame& frame, const SceneUser& user, int newBinBits) {
  binBits = newBinBits;
  firstColumn = user.box.minX;
  firstBin = std::max(user.worldBox.minZ, 0) >> binBits;
  const int lastBin = std::max(std::clamp(user.worldBox.maxZ, 0, 0xffff) >> binBits, firstBin);
  columnArea.assign(user.box.maxX - user.box.minX + 1, 0);
  columnLength.assign(columnArea.size(), 0);
  binArea.assign(lastBin - firstBin + 1, 0);

  const WorldPointConverter& converter = frame.room.Converter();
  ForEachPixel(frame, user, [&](int x, int, int depth) {
    const int index = converter.ClampDepth(depth);
    columnArea[x - firstColumn] += converter.PixelAreaQ7(index);
    columnLength[x - firstColumn] += converter.PixelSizeQ11(index);
    const int bin = depth >> binBits;
    if (firstBin <= bin && bin <= lastBin) binArea[bin - firstBin] += converter.PixelAreaQ7(index);
  });
  for (int64_t& area : columnArea)
    area >>= WorldPointConverter::AreaBits;
  for (int64_t& length : columnLength)
    length >>= WorldPointConverter::SizeBits;
  for (int64_t& area : binArea)
    area >>= WorldPointConverter::AreaBits;
  total = std::accumulate(columnArea.begin(), columnArea.end(), int64_t{0});
}

void UpdateRobustCenters(const SegmentationFrame& frame, SceneUsers& users, UserHistograms& histograms) {
  for (SceneUser& user : users)
    if (user.alive) UpdateRobustCenter(frame, user, histograms);
}
