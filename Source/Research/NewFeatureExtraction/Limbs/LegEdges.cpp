/*
 * Finds points inside the legs from steps in depth. The box around the leg pixels is scanned by
 * rows and then by columns; each scan line yields edges, which are given to the leg with the
 * nearest previous outline. Two neighbouring edges of one leg give a sample midway, a lone edge
 * one a thigh's radius inside. The samples of both scans are appended to the evidence of that leg,
 * after a check that the user's surface goes on across the line.
 */
#include "Research/NewFeatureExtraction/Limbs/LegEdges.h"

#include <algorithm>

namespace {

// Not an index: a side has to be compared with this before it selects a leg.
constexpr int NoSide = 2;
constexpr int MinEdgeStepMm = 80;  // exclusive
constexpr int BoxMarginColumns = 3, BoxMarginRows = 1;
constexpr int MinPairPixels = 2;        // between the two edges of one leg
constexpr int MinSingleEdgePixels = 4;  // between edges that are no pair
constexpr float MaxPairWidthInRadii = 3;

enum class ScanKind { Rows, Columns };

// In the direction of the scan, a surface begins at an opening edge and ends at a closing one.
enum EdgeSign { OpeningEdge = -1, NoEdge = 0, ClosingEdge = 1 };

// A step in depth along the line that is scanned.
struct LegEdge {
  // An edge without a sign stands for the start of a line, where there is no previous one.
  int sign = NoEdge;
  int position = 0;  // along the line
  int depth = 0;
  int side = NoSide;
};

// Scans one row or column after another.
template <ScanKind Kind>
class EdgeScan {
public:
  // The arguments are kept as references and must outlive the scan. The lengths are rounded to
  // whole mm once, for the integer arithmetic in ToPixels.
  EdgeScan(const LegInput& input, const EdgeDistances& distances, const PerSide<const LegOutline*>& outlines,
           PerSide<LegEvidence>& legs)
      : m_input(input),
        m_distances(distances),
        m_outlines(outlines),
        m_legs(legs),
        m_nRadiusMm(ToFixedPoint(input.body.upperLegRadius, 0)),
        m_nMaxPairWidthMm(ToFixedPoint(MaxPairWidthInRadii * input.body.upperLegRadius, 0)) {}

  // The pixels before the first and after the last must be there too.
  void ScanLine(int line, int first, int last) {
    // At and Depth read the line from here, so it is set first. The previous edge starts empty,
    // which keeps edges of different lines from pairing.
    m_nLine = line;
    LegEdge previous;
    for (int position = first; position <= last; ++position) {
      const int depth = Depth(position);
      if (depth == 0) continue;
      // A neighbour without depth counts as a fall. From 2000 mm, 2081 is one and 2080 is not.
      const auto fallsAway = [&](int neighbour) { return neighbour == 0 || neighbour > depth + MinEdgeStepMm; };
      // A fall after the pixel alone gives 1, closing; one before it alone gives -1, opening.
      // Falls on both sides cancel out, so a surface one pixel wide has no edge.
      const int sign = int{fallsAway(Depth(position + 1))} - int{fallsAway(Depth(position - 1))};
      if (sign == NoEdge) continue;
      const LegEdge edge{sign, position, depth, ClassifyEdgePoint(position, depth, sign)};
      SampleBetween(previous, edge);
      // Edges of no leg are remembered too, so a foreign edge between two of a leg prevents their
      // pairing.
      previous = edge;
    }
  }

private:
  static constexpr bool AlongRows = Kind == ScanKind::Rows;

  Pixel At(int position) const { return AlongRows ? Pixel{position, m_nLine} : Pixel{m_nLine, position}; }
  int Depth(int position) const { return m_input.level.depth(At(position).x, At(position).y); }
  // The factor has 14 fractional bits and the product 64 in all. At 0.14 pixels per mm (2294), 70
  // mm give 160580, which is rounded to 10 pixels.
  int ToPixels(int64_t lengthMm, int depth) const {
    const WorldPointConverter& converter = m_input.Converter();
    return RoundShift(lengthMm * converter.PixelsPerMmQ14(converter.ClampDepth(depth)),
                      WorldPointConverter::PixelsPerMmBits);
  }

  // The leg whose previous outline is nearest, if the pixel's label agrees.
  int ClassifyEdgePoint(int position, int depth, int sign) const {
    const Pixel pixel = At(position);
    const BodyLabel label = m_input.labels.At(pixel.x, pixel.y);
    // Pixels of other body parts and of other things are sorted out before the costlier distances.
    if (!(IsLegLabel(label) || label == BodyLabel::Unknown) || !m_input.IsUser(pixel.x, pixel.y)) return NoSide;

    const Vector3DFP pointQ4 = m_input.PointQ4(pixel.x, pixel.y, depth);
    const Pixel outwards = AlongRows ? Pixel{sign, 0} : Pixel{0, sign};
    const auto distanceTo = [&](int side) {
      return m_outlines[side] ? m_outlines[side]->DistanceToEdge(pixel, pointQ4, outwards) : LegOutline::NoDistance;
    };
    const int32_t left = distanceTo(LeftSide), right = distanceTo(RightSide);
    // This relies on NoDistance being larger than any real distance: the smaller one equals it
    // when neither outline is near. A tie goes to the left leg.
    if (std::min(left, right) == LegOutline::NoDistance) return NoSide;
    const int side = right < left ? RightSide : LeftSide;
    // An unknown pixel may well be the other leg's, if that is lost.
    const bool agrees = label == BodyLabel::Unknown ? m_outlines[OtherSide(side)] != nullptr : IsLegLabel(label, side);
    return agrees ? side : NoSide;
  }

  void SampleBetween(const LegEdge& previous, const LegEdge& edge) {
    const bool opensLeg = previous.sign == OpeningEdge && previous.side != NoSide;
    const bool closesLeg = edge.sign == ClosingEdge && edge.side != NoSide;
    // A pair ends here even when SamplePair rejects it, so it is not tried again as two lone
    // edges.
    if (opensLeg && closesLeg && previous.side == edge.side) return SamplePair(previous, edge);
    // The first edge of a line has no distance to keep. Otherwise edges less than 4 pixels apart
    // give no sample.
    if (previous.sign != NoEdge && edge.position - previous.position < MinSingleEdgePixels) return;
    if (opensLeg) SampleInside(previous);
    // If a left leg opens at 10 and a right one closes at 30, both are sampled. In a column a lone
    // closing edge, the lower end of a surface, is passed over.
    if (closesLeg && AlongRows) SampleInside(edge);
  }

  void SamplePair(const LegEdge& opening, const LegEdge& closing) {
    const int width = closing.position - opening.position;
    const int middle = (opening.position + closing.position) / 2;
    if (width < MinPairPixels || !IsWellInside(middle)) return;
    // The farther of the two depths: edges at 2000 and 2040 with 1990 between them give 2020, so
    // something nearer at the middle does not pull the sample forward.
    const int depth = std::max((opening.depth + closing.depth) / 2, Depth(middle));
    // The limit of three radii depends on the depth and is exclusive. A wider pair gives nothing.
    if (width < ToPixels(m_nMaxPairWidthMm, depth)) AddEdgeSample(closing.side, middle, depth);
  }

  void SampleInside(const LegEdge& edge) {
    // Against the sign is inwards: with a radius of 5 pixels, an opening edge at 10 leads to 15
    // and a closing one at 30 to 25.
    const int position = edge.position - edge.sign * ToPixels(m_nRadiusMm, edge.depth);
    // The position may lie beyond the scanned box, so it is tested before its depth is read.
    if (IsWellInside(position)) AddEdgeSample(edge.side, position, std::max(Depth(position), edge.depth));
  }

  void AddEdgeSample(int side, int position, int depth) {
    m_legs[side].edgeSamplesQ4.push_back(m_input.PointQ4(At(position).x, At(position).y, depth));
  }

  // The pixel is the user's, and his surface goes on to both sides of the line.
  bool IsWellInside(int position) const {
    const Pixel pixel = At(position);
    if (!m_input.IsUser(pixel.x, pixel.y)) return false;
    // The run must be longer than 2 pixels, or than 1 at the coarsest resolution used here.
    const int maxRunAtEdge = m_input.labels.resolution == QQQVGA ? 1 : 2;
    const int before = RunLength(AlongRows ? m_distances.upDistance : m_distances.leftDistance, pixel);
    const int after = RunLength(AlongRows ? m_distances.downDistance : m_distances.rightDistance, pixel);
    const int lastLine = (AlongRows ? m_input.level.depth.Height() : m_input.level.depth.Width()) - 1;
    return before > maxRunAtEdge && (after > maxRunAtEdge || m_nLine + after >= lastLine);
  }

  // The length is in the tracker's pixels. A run that is not known stays very long.
  int RunLength(const Array2D<int32_t>& runs, const Pixel& pixel) const {
    // If the runs are one level finer, pixel (10, 20) reads (20, 40) and a length of 6 becomes 3.
    // If they are one level coarser, it reads (5, 10) and the length is doubled.
    const int finerBy = m_distances.resolution - m_input.labels.resolution;
    return finerBy >= 0 ? runs(pixel.x << finerBy, pixel.y << finerBy) >> finerBy
                        : runs(pixel.x >> -finerBy, pixel.y >> -finerBy) << -finerBy;
  }

  const LegInput& m_input;
  const EdgeDistances& m_distances;
  const PerSide<const LegOutline*>& m_outlines;
  PerSide<LegEvidence>& m_legs;
  int32_t m_nRadiusMm;
  int32_t m_nMaxPairWidthMm;
  int m_nLine = 0;
};

}  // namespace

void CollectEdgeSamples(const LegInput& input, const EdgeDistances& distances, const Rect2D& legPixelBox,
                        const PerSide<const LegOutline*>& outlines, PerSide<LegEvidence>& legs) {
  // An empty box must not be widened, or it might become one with pixels in it.
  if (legPixelBox.IsEmpty()) return;
  const Rect2D widened{legPixelBox.minX - BoxMarginColumns, legPixelBox.minY - BoxMarginRows,
                       legPixelBox.maxX + BoxMarginColumns, legPixelBox.maxY + BoxMarginRows};
  // Shrinking after the clipping leaves a pixel around the scan for the neighbours that ScanLine
  // reads. Away from the borders, columns 20 to 40 and rows 50 to 90 become columns 18 to 42 and
  // the same rows.
  const Rect2D inner = widened.ClippedTo(input.level.depth.Bounds()).WidenedBy(-1);

  EdgeScan<ScanKind::Rows> rows(input, distances, outlines, legs);
  for (int y = inner.minY; y <= inner.maxY; ++y)
    rows.ScanLine(y, inner.minX, inner.maxX);
  EdgeScan<ScanKind::Columns> columns(input, distances, outlines, legs);
  for (int x = inner.minX; x <= inner.maxX; ++x)
    columns.ScanLine(x, inner.minY, inner.maxY);
}
