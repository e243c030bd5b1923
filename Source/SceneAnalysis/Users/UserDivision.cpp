#include "SceneAnalysis/Users/UserDivision.h"

#include <algorithm>
#include <numeric>

#include "SceneAnalysis/Users/BodySize.h"

namespace {

constexpr int MinNeckUserColumns = 3;  // a narrower user has no neck
constexpr int MaxNeckLength = 100;     // mm that a column through a neck holds, exclusive

constexpr int64_t MaxGapArea = 7000;  // mm2 that a gap in depth holds, exclusive
constexpr int MinGapWidth = 50;       // mm

// A fifth of a user's area: a thing of its own has more, and what is between two things has less.
constexpr int64_t SmallPart(int64_t userArea) {
  return userArea / 5;
}

// The columns at which a fifth and four fifths of the user's area are passed, from the left.
std::optional<HistogramRange> FindMiddle(const UserHistograms& histograms) {
  const int count = static_cast<int>(histograms.columnArea.size());
  int first = -1;
  int64_t sum = 0;
  for (int i = 0; i < count; ++i) {
    sum += histograms.columnArea[i];
    if (first < 0) {
      if (sum > histograms.total / 5) first = i;
    } else if (sum > histograms.total * 4 / 5) {
      return HistogramRange{first, i};
    }
  }
  return {};
}

// Looks for a gap in depth between the nearest and the farthest hump of the user's pixels, from far to near.
class GapSearch {
public:
  GapSearch(const UserHistograms& histograms, const SegmentationFrame& frame, const SceneUser& user)
      : m_histograms(histograms), m_frame(frame), m_user(user) {}

  std::optional<HistogramRange> Find() const {
    std::optional<HistogramRange> humps = BetweenHumps();
    if (!humps || humps->last - humps->first <= 1) return {};
    humps->first = std::max(humps->first, NearEdgeOfBody().value_or(humps->first));
    if (humps->last - humps->first <= 1) return {};
    return Scan(humps->first, humps->last);
  }

private:
  int64_t Area(int bin) const { return m_histograms.binArea[bin - m_histograms.firstBin]; }
  int64_t Area(int first, int last) const {
    int64_t sum = 0;
    for (int bin = std::max(first, m_histograms.firstBin); bin <= last; ++bin)
      sum += Area(bin);
    return sum;
  }

  // The first bin on the way that holds less than the one before. Empty ones do not count.
  std::optional<int> FirstFall(int from, int to) const {
    const int step = from < to ? 1 : -1;
    int64_t previous = Area(from);
    for (int bin = from; bin != to;) {
      bin += step;
      if (Area(bin) == 0) continue;
      if (Area(bin) < previous) return bin;
      previous = Area(bin);
    }
    return {};
  }

  std::optional<HistogramRange> BetweenHumps() const {
    const std::optional<int> far = FirstFall(m_histograms.LastBin(), m_histograms.firstBin);
    const std::optional<int> near = FirstFall(m_histograms.firstBin, m_histograms.LastBin());
    if (!far || !near) return {};
    return HistogramRange{*near, *far};
  }

  // The bin up to which the pixels from the front are enough for a body of the user's height.
  std::optional<int> NearEdgeOfBody() const {
    const int64_t height =
        std::max(m_frame.room.Length(m_user.box.maxY - m_user.box.minY, m_user.Center().z), MinPersonHeight);
    const int64_t needed = std::min(m_histograms.total / 2, height * height / 5);
    int64_t sum = 0;
    for (int bin = m_histograms.firstBin; bin <= m_histograms.LastBin(); ++bin) {
      sum += Area(bin);
      if (sum > needed) return bin;
    }
    return {};
  }

  // The bin in front of this one by the width of a gap, and by a step of the device at least.
  int FrontOf(int bin) const {
    const int depth = bin << m_histograms.binBits;
    const ShiftTables& tables = *m_frame.tables;
    const int nextNearer = tables.ShiftToDepth(tables.DepthToShift(std::min(depth, tables.MaxDepth())) - 1);
    return std::min(depth - MinGapWidth, nextNearer) >> m_histograms.binBits;
  }

  std::optional<HistogramRange> Scan(int near, int far) const {
    std::optional<HistogramRange> gap;
    int64_t gapArea = 0;
    int64_t farArea = Area(far + 1, m_histograms.LastBin());
    for (int bin = far; bin >= near; --bin) {
      const int front = FrontOf(bin);
      if (front >= near && Area(front, bin) < MaxGapArea) {
        gap = HistogramRange{front, gap ? gap->last : bin};
        gapArea += Area(bin);
        continue;
      }
      if (gap) {
        const int64_t beyond = farArea + gapArea + Area(bin);
        if (Divides(*gap, farArea, gapArea + Area(gap->first, bin - 1), m_histograms.total - beyond)) return gap;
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

  bool Divides(const HistogramRange& gap, int64_t farArea, int64_t gapArea, int64_t nearArea) const {
    const int64_t lastArea = m_user.robustArea != 0 ? m_user.robustArea : m_user.area;
    if (nearArea <= SmallPart(lastArea) || gapArea >= SmallPart(m_histograms.total) || farArea <= 0) return false;
    const int width = (gap.last - gap.first) << m_histograms.binBits;
    return !IsSmallEnoughBehind(farArea, width, m_histograms.total - farArea);
  }

  const UserHistograms& m_histograms;
  const SegmentationFrame& m_frame;
  const SceneUser& m_user;
};

}  // namespace

std::optional<HistogramRange> FindNeck(const UserHistograms& histograms) {
  if (histograms.columnArea.size() < MinNeckUserColumns) return {};
  const std::optional<HistogramRange> middle = FindMiddle(histograms);
  if (!middle) return {};

  const auto isNarrow = [&](int i) {
    return 0 < histograms.columnLength[i] && histograms.columnLength[i] < MaxNeckLength;
  };
  int first = middle->first;
  while (first < middle->last && !isNarrow(first))
    ++first;
  if (first == middle->last) return {};
  int last = first;
  while (last + 1 < middle->last && isNarrow(last + 1))
    ++last;

  const auto areas = histograms.columnArea.begin();
  const int64_t neckArea = std::accumulate(areas + first, areas + last + 1, int64_t{0});
  if (neckArea >= SmallPart(histograms.total)) return {};
  return HistogramRange{histograms.firstColumn + first, histograms.firstColumn + last};
}

std::optional<HistogramRange> FindDepthGap(const UserHistograms& histograms, const SegmentationFrame& frame,
                                           const SceneUser& user) {
  return GapSearch(histograms, frame, user).Find();
}
