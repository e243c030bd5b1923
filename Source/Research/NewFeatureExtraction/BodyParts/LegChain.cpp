/*
 * Gathers 3D points, fits a line to them and turns each point into a distance along that line, so
 * that finding a gap becomes a search in one dimension. AddPoint fills the list and the moments;
 * FitLine then derives the line, the places and their extremes, which the later methods read.
 * Points and places share their indices, so a new point calls for a new FitLine.
 */
#include "Research/NewFeatureExtraction/BodyParts/LegChain.h"

#include <algorithm>

namespace {

constexpr int UsualPointCount = 500;
constexpr int UsualBinCount = 100;
constexpr int DirectionBits = 10;
constexpr int PlaceBits = 4;
constexpr int BinBits = 9;  // 32 mm
constexpr int32_t BinSizeQ4 = 1 << BinBits;

float ToMm(int32_t placeQ4) {
  return static_cast<float>(placeQ4) / (1 << PlaceBits);
}

}  // namespace

LegChain::LegChain() {
  m_pointsQ8.reserve(UsualPointCount);
  m_placesQ4.reserve(UsualPointCount);
  m_isBinUsed.reserve(UsualBinCount);
}

void LegChain::Reset() {
  m_pointsQ8.clear();
  m_moments.Reset();
}

void LegChain::AddPoint(const Vector3DFP& pointQ8) {
  m_pointsQ8.push_back(pointQ8);
  m_moments.AddPoint(ToFloat(RoundShift(pointQ8, PointBits)));
}

// Needs at least one point, because the minimum of an empty list is undefined.
void LegChain::FitLine(const XnVector3D& rightwards) {
  m_line = m_moments.FitLine();
  if (Dot(m_line.direction, rightwards) < 0) m_line.direction = -m_line.direction;
  // Made after the turn, or the places would run against m_line, which Ends uses.
  m_lineQ8 = {ToFixedPoint(m_line.origin, PointBits), ToFixedPoint(m_line.direction, DirectionBits), DirectionBits};

  m_placesQ4.clear();
  // A Q8 offset times a Q10 direction has 18 fraction bits, of which 14 are shifted away: 100 mm
  // give 25600 * 1024 >> 14 = 1600, or 100 mm in Q4.
  for (const Vector3DFP& point : m_pointsQ8)
    m_placesQ4.push_back(
        RoundShift(Dot(point - m_lineQ8.origin, m_lineQ8.direction), PointBits + DirectionBits - PlaceBits));
  m_nFirstQ4 = std::ranges::min(m_placesQ4);
  m_nLastQ4 = std::ranges::max(m_placesQ4);
}

// Points go to the nearest border between bins, not to the bin they lie in. So the split is half a bin too high.
std::optional<int32_t> LegChain::FindSplitQ4() {
  const int32_t range = m_nLastQ4 - m_nFirstQ4;
  const int binCount = (range + BinSizeQ4 - 1) / BinSizeQ4;
  if (binCount == 0) return std::nullopt;
  // Centres the bins on the range: 400 mm need 13 bins, or 416 mm, so they start 8 mm before the
  // first point.
  const int32_t start = m_nFirstQ4 - RoundShift(binCount * BinSizeQ4 - range, 1);

  m_isBinUsed.assign(binCount, false);
  for (const int32_t place : m_placesQ4)
    m_isBinUsed[std::min(RoundShift(place - start, BinBits), binCount - 1)] = true;

  std::optional<int32_t> split;
  int longest = 0, emptyFrom = 0;
  for (int bin = 0; bin < binCount; ++bin) {
    if (!m_isBinUsed[bin]) continue;
    // A run of empty bins is measured when a used bin ends it, and the first of equal runs stays.
    // With bins 4 to 11 empty, bin 12 puts the split 8 bins after the start.
    if (bin - emptyFrom > longest) {
      longest = bin - emptyFrom;
      split = start + (emptyFrom + bin) * BinSizeQ4 / 2;
    }
    emptyFrom = bin + 1;
  }
  return split;
}

std::optional<LegChain::Gap> LegChain::FindGap() {
  const std::optional<int32_t> split = FindSplitQ4();
  // A split from the first place up to just before the last leaves a point on each side, without
  // which MeansAround would divide by zero.
  if (!split || *split < m_nFirstQ4 || *split >= m_nLastQ4) return std::nullopt;

  int32_t before = m_nFirstQ4, behind = m_nLastQ4;
  for (const int32_t place : m_placesQ4) {
    if (place <= *split) {
      before = std::max(before, place);
    } else {
      behind = std::min(behind, place);
    }
  }
  const Vector3DFP middleQ8 = m_lineQ8.GetPoint(*split << (PointBits - PlaceBits));
  return Gap{*split,
             RoundShift(behind - before, PlaceBits),
             {middleQ8.X >> PointBits, middleQ8.Y >> PointBits, middleQ8.Z >> PointBits}};
}

std::array<XnPoint3D, 2> LegChain::MeansAround(const Gap& gap) const {
  struct Sum {
    // In Q8, 2500 mm are 640000, and 3400 such points would overflow 32 bits.
    int64_t x = 0, y = 0, z = 0, count = 0;

    XnPoint3D Mean() const {
      return ToFloat(
          {static_cast<int32_t>(x / count), static_cast<int32_t>(y / count), static_cast<int32_t>(z / count)},
          PointBits);
    }
  };
  std::array<Sum, 2> sums;
  for (size_t i = 0; i < m_pointsQ8.size(); ++i) {
    Sum& sum = sums[m_placesQ4[i] > gap.splitQ4];
    sum.x += m_pointsQ8[i].X;
    sum.y += m_pointsQ8[i].Y;
    sum.z += m_pointsQ8[i].Z;
    ++sum.count;
  }
  return {sums[0].Mean(), sums[1].Mean()};
}

float LegChain::LengthMm() const {
  return ToMm(m_nLastQ4) - ToMm(m_nFirstQ4);
}

std::array<XnPoint3D, 2> LegChain::Ends(float insetMm) const {
  return {m_line.GetPoint(ToMm(m_nFirstQ4) + insetMm), m_line.GetPoint(ToMm(m_nLastQ4) - insetMm)};
}
