/*
 * Matches contour segments as the two edges of limbs by mutual choice. Every segment on the work
 * list picks the partner with the best score, and two that pick each other become a pair and leave
 * the list. Those that lose their choice to another pick again from what is left, until a round
 * makes no pair. This is done for the strong segments first, then again with the weak ones added.
 */
#include "Research/NewFeatureExtraction/Calibration/LimbPairs.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

namespace {

constexpr int None = ContourSegment::None;
constexpr float MaxFacingCosine = -0.70710677f;  // 135 degrees
constexpr float MinLimbWidthMm = 20;
constexpr float MaxLimbWidthMm = 250;
constexpr std::size_t MaxSegments = 4000;

// Also true across the seam of a closed contour, where the last point and the first are neighbours
// but not the same.
bool Follows(const ContourSegment& second, const ContourSegment& first, const Contours& contours) {
  if (second.firstPoint == first.lastPoint) return true;
  const Contour& contour = contours.contours[contours.points[first.lastPoint].contour];
  return contour.closed && first.lastPoint == contour.last && second.firstPoint == contour.first;
}

// How well b does as the other edge of a limb: the more of a it covers, and the nearer, the better.
std::optional<float> Score(const ContourSegment& aSegment, const ContourSegment& bSegment, const Contours& contours) {
  const LimbSegment &a = aSegment.line, &b = bSegment.line;
  // This also keeps a segment from becoming its own partner, as its cosine with itself is 1.
  if (Dot(a.direction, b.direction) > MaxFacingCosine) return std::nullopt;

  const auto [low, high] = std::minmax({a.Project(b.start), a.Project(b.end)});
  // Negative if there is a gap: with a from 0 to 300 and b from 390 to 690 it is 300 - 390 = -90,
  // within the 100 allowed.
  const float overlap = std::min(high, a.length) - std::max(low, 0.0f);
  if (overlap < -a.length / 3) return std::nullopt;

  // The edges of a forearm may meet at the fingertip. Its width is then at their other ends.
  const bool meetAtEnd = Follows(bSegment, aSegment, contours);
  const bool meetAtStart = !meetAtEnd && Follows(aSegment, bSegment, contours);
  const XnPoint3D& farEndOfA = meetAtStart ? a.end : a.start;
  const XnPoint3D& farEndOfB = meetAtStart ? b.start : b.end;

  const XnVector3D across = b.ClosestPoint(farEndOfA) - a.start;
  // With a pointing up, (0, 1), this is -across.X < 0, so b must lie at greater X.
  const bool isOnTheRight = across.Y * a.direction.X - across.X * a.direction.Y < 0;
  if (!isOnTheRight) return std::nullopt;

  // Edges that meet are no distance apart there and would fail the minimum, so their open ends
  // count.
  const float width =
      meetAtEnd || meetAtStart
          ? std::sqrt(std::min(b.DistanceSquaredToPoint(farEndOfA), a.DistanceSquaredToPoint(farEndOfB)))
          : SegmentToSegmentDistance(a.Ends(), b.Ends());
  if (width < MinLimbWidthMm || width > MaxLimbWidthMm) return std::nullopt;
  return overlap / width;
}

}  // namespace

LimbPairs::LimbPairs() {
  m_pairs.reserve(MaxPairs);
  m_workList.reserve(MaxSegments);
  m_suitors.reserve(MaxSegments);
}

std::span<LimbPair> LimbPairs::PairLimbSegments(const Contours& contours) {
  m_pairs.clear();
  m_workList.clear();
  m_suitors.assign(contours.segments.size(), {});
  // The strong segments have the first choice.
  for (const bool strong : {true, false}) {
    for (int index = 0; index < std::ssize(contours.segments); ++index)
      if (contours.segments[index].strong == strong) m_workList.push_back(index);
    // Strong segments left over from the first pass are still on the list and may take weak
    // partners.
    RunPass(contours);
  }
  return m_pairs;
}

void LimbPairs::RunPass(const Contours& contours) {
  for (const int segment : m_workList)
    m_suitors[segment].partner = FindPartner(segment, contours);

  while (true) {
    PairMutualPartners(contours);
    if (std::erase_if(m_workList, [&](int segment) { return m_suitors[segment].paired; }) == 0) return;
    for (const int segment : m_workList) {
      int& partner = m_suitors[segment].partner;
      // The others keep their choice: the list only shrinks, so nothing better can have turned up.
      if (partner != None && m_suitors[partner].paired) partner = FindPartner(segment, contours);
    }
  }
}

int LimbPairs::FindPartner(int segment, const Contours& contours) const {
  int best = None;
  float bestScore = std::numeric_limits<float>::lowest();
  for (const int other : m_workList) {
    const std::optional<float> score = Score(contours.segments[segment], contours.segments[other], contours);
    if (!score || *score <= bestScore) continue;
    bestScore = *score;
    best = other;
  }
  return best;
}

void LimbPairs::PairMutualPartners(const Contours& contours) {
  for (const int segment : m_workList) {
    Suitor& suitor = m_suitors[segment];
    if (suitor.paired || suitor.partner == None || m_suitors[suitor.partner].partner != segment) continue;
    // Keeps within the reserved room. The next round then pairs nothing, which ends the pass.
    if (m_pairs.size() == MaxPairs) return;
    suitor.paired = m_suitors[suitor.partner].paired = true;

    const ContourSegment &first = contours.segments[segment], &second = contours.segments[suitor.partner];
    LimbPair& pair = m_pairs.emplace_back();
    pair.segments = {segment, suitor.partner};
    pair.strongEdgeCount = first.strong + second.strong;
    pair.SetFromSegments(first.line, second.line);
  }
}
