/*
 * Gives the thigh and shank of a leg each a line in space where their samples allow it.
 * FitLegSegments deals the edge samples out to two member buffers by their distance to last
 * frame's leg, takes the foot's samples out of the shank's buffer, and then fits a line to each.
 * The order matters, since each step works on what the one before left in the buffers. The cuts
 * compare places along a line, so fitted lines are first turned to point the way last frame's did.
 * Points are in sixteenths of a millimetre, moments in whole ones.
 */
#include "Research/NewFeatureExtraction/Limbs/LegFitting.h"

#include <algorithm>
#include <span>

#include "Research/NewFeatureExtraction/Limbs/LabelProbes.h"
#include "SensorUtilities/Geometry/FixedPointSegment.h"
#include "SensorUtilities/Geometry/LineFit.h"

namespace {

using PointsQ4 = std::span<const Vector3DFP>;

constexpr float MaxSampleDistanceInRadii = 8;
constexpr size_t MinSegmentSamples = 3;

constexpr float FootFraction = 0.2f;  // of the shank's length, at its end
constexpr int MinShankAxisPixels = 4;
constexpr float MinShankDeviationFraction = 0.1f;  // of its length
constexpr float MinShankElongation = 1.6899998f;   // the variance along it against those across it

void AddInWholeMm(LineFitAccumulator& moments, const Vector3DFP& pointQ4) {
  moments.AddPoint(ToFloat(RoundShift(pointQ4, LegPointBits)));
}

LineFitAccumulator MomentsOf(PointsQ4 points) {
  LineFitAccumulator moments;
  for (const Vector3DFP& point : points)
    AddInWholeMm(moments, point);
  return moments;
}

// A fit leaves the sign of the direction open. Without this turn, the last place along a shank's
// line could lie at the knee instead of the foot.
Line3D<float> PointingLike(const Line3D<float>& line, const Line3D<float>& model) {
  return {line.origin, Dot(line.direction, model.direction) < 0 ? -line.direction : line.direction};
}

// These give a point's place along a line, from an offset that has lost all its fraction bits, or two of them.
int32_t PlaceMm(const Line3DFP& line, const Vector3DFP& pointQ4) {
  return line.ProjectOnDirection(RoundShift(pointQ4 - line.origin, LegPointBits));
}
// Two fraction bits left in the offset and 14 in the direction make the 16 of the result.
int64_t PlaceQ16(const Line3DFP& line, const Vector3DFP& pointQ4) {
  return Dot(RoundShift(pointQ4 - line.origin, 2), line.direction);
}

// The place of the last point along a line. There must be at least one.
int32_t LastPlaceQ4(const Line3DFP& line, PointsQ4 points) {
  int32_t last = line.Project(points.front());
  for (const Vector3DFP& point : points)
    last = std::max(last, line.Project(point));
  return last;
}

// The axis of the shank's pixels without those of the foot, if they are clearly oblong.
std::optional<Line3DFP> FitShankAxis(PointsQ4 pixels, const Line3D<float>& previousShank, float shankLength) {
  // This also makes sure that LastPlaceQ4 gets a point.
  if (pixels.size() < MinShankAxisPixels) return std::nullopt;
  const Line3DFP rough = ToLegLine(PointingLike(MomentsOf(pixels).FitLine(), previousShank));
  // The foot still bends this first line, but it is good enough to tell where the foot begins. If
  // the pixels of a 400 mm shank end at 400 mm, those before 320 mm go into the second fit.
  const int32_t ankleQ4 = LastPlaceQ4(rough, pixels) - ToFixedPoint(FootFraction * shankLength, LegPointBits);
  LineFitAccumulator moments;
  for (const Vector3DFP& pixel : pixels)
    if (rough.Project(pixel) < ankleQ4) AddInWholeMm(moments, pixel);
  if (moments.count < MinShankAxisPixels) return std::nullopt;

  const auto [axes, variances] = ZoPrincipalAxes::Compute(moments);
  // For a shank of 400 mm the deviation along the axis must be at least 40 mm, which takes pixels
  // spread evenly over some 139 mm. The second condition turns down lumps, whose longest axis says
  // little about the leg's direction.
  if (variances[0] < Square(MinShankDeviationFraction * shankLength) ||
      variances[0] < MinShankElongation * (variances[1] + variances[2]))
    return std::nullopt;
  return ToLegLine(PointingLike({moments.Mean(), GetColumn(axes, 0)}, previousShank));
}

// Nothing unless the samples are enough and reach far enough along the line.
std::optional<Line3D<float>> FitSegment(PointsQ4 samples, const std::optional<XnPoint3D>& through,
                                        const Line3D<float>& previous, float minLength) {
  if (samples.size() < MinSegmentSamples) return std::nullopt;
  const LineFitAccumulator moments = MomentsOf(samples);
  const Line3D<float> line = PointingLike(through ? moments.FitLineThrough(*through) : moments.FitLine(), previous);
  const Line3DFP lineQ4 = ToLegLine(line);
  int32_t first = PlaceMm(lineQ4, samples.front()), last = first;
  for (const Vector3DFP& sample : samples) {
    const int32_t place = PlaceMm(lineQ4, sample);
    first = std::min(first, place);
    last = std::max(last, place);
  }
  // The length lies between the outermost samples, so a gap between them and the point the line
  // runs through does not count. In 64 bits its square cannot overflow.
  const int64_t length = last - first;
  if (length * length < ToFixedPoint(Square(minLength), 0)) return std::nullopt;
  return line;
}

// A single probe that shows this side's lower leg is enough.
bool ShankHidesHip(const LegInput& input, const LegEvidence& evidence) {
  const ProbedLabels hiding =
      SampleLabelsAroundPoint(input.level, &input.labels, ToFixedPoint(evidence.hipFromTorso, 0));
  return std::ranges::count(hiding, LowerLegLabel(evidence.side)) > 0;
}

}  // namespace

LegFitting::LegFitting() {
  // Clearing the buffers for each fit keeps this capacity, so they rarely have to grow.
  m_thighSamplesQ4.reserve(UsualLegPointCount);
  m_shankSamplesQ4.reserve(UsualLegPointCount);
}

void LegFitting::FitLegSegments(const LegInput& input, const TrackedLeg& leg, LegEvidence& evidence) {
  AssignSamples(input, leg.previous, evidence);
  TrimFoot(input, leg, evidence);

  const float fraction = input.settings.minReliableFitSegmentLengthFraction;
  // When the shank covers the hip, thighLine stays as it came in, so evidence that is used again
  // must be cleared first.
  if (!ShankHidesHip(input, evidence))
    evidence.thighLine = FitSegment(m_thighSamplesQ4, evidence.hipFromTorso, leg.previous.upperLine,
                                    input.body.upperLegLength * fraction);
  // A followed foot goes before a followed knee as the point to run through. With neither, the
  // samples alone place the line.
  evidence.shankLine = FitSegment(m_shankSamplesQ4, evidence.trackedFoot ? evidence.trackedFoot : evidence.trackedKnee,
                                  leg.previous.lowerLine, input.body.lowerLegLength * fraction);
}

// Each sample goes to the nearer half of the previous leg. Those above the hip are left out.
void LegFitting::AssignSamples(const LegInput& input, const PreviousLimb& previous, const LegEvidence& evidence) {
  const FixedPointSegment thigh(ToLegPoint(previous.root), ToLegPoint(previous.middle), LegPointBits);
  const FixedPointSegment shank(ToLegPoint(previous.middle), ToLegPoint(previous.end), LegPointBits);
  const Line3DFP fromHip = ToLegLine(previous.upperLine);
  // The thigh's radius sets the limit for both halves: 60 mm gives 480 mm, compared as its square,
  // 230400.
  const int32_t limit = ToFixedPoint(Square(MaxSampleDistanceInRadii * input.body.upperLegRadius), 0);

  m_thighSamplesQ4.clear();
  m_shankSamplesQ4.clear();
  for (const Vector3DFP& sample : evidence.edgeSamplesQ4) {
    const int32_t toThigh = thigh.DistanceSquared(sample), toShank = shank.DistanceSquared(sample);
    if (std::min(toThigh, toShank) >= limit) continue;
    // Samples equally near to both halves, such as those whose nearest point on either is the
    // knee, go to the shank.
    if (toThigh >= toShank)
      m_shankSamplesQ4.push_back(sample);
    else if (PlaceQ16(fromHip, sample) >= 0)
      m_thighSamplesQ4.push_back(sample);
  }
}

// A foot stands at an angle to the shank and would bend its line.
void LegFitting::TrimFoot(const LegInput& input, const TrackedLeg& leg, const LegEvidence& evidence) {
  const bool isFootVisible = leg.footVisibility != LimbVisibility::Hidden;
  // With an empty buffer there would be no front() to start from below.
  if (m_shankSamplesQ4.empty() || !(isFootVisible || evidence.trackedFoot)) return;
  const float shankLength = input.body.lowerLegLength;

  if (const auto axis = FitShankAxis(evidence.shankPixelsQ4, leg.previous.lowerLine, shankLength)) {
    const float end = static_cast<float>(LastPlaceQ4(*axis, evidence.shankPixelsQ4)) / (1 << LegPointBits);
    // Places count from the mean of the pixels that were kept. If that lies 140 mm below the knee
    // and the last pixel at 400 mm, the end is at 260 and the ankle at 180, which is 320 mm below
    // the knee.
    const int32_t ankle = ToFixedPoint(end - FootFraction * shankLength, 0);
    std::erase_if(m_shankSamplesQ4, [&](const Vector3DFP& sample) { return PlaceMm(*axis, sample) > ankle; });
  } else if (leg.legFacingSensor && isFootVisible) {
    const auto placeQ4 = [fromKnee = ToLegLine(leg.previous.lowerLine)](const Vector3DFP& sample) {
      return RoundShift(PlaceQ16(fromKnee, sample), 16 - LegPointBits);
    };
    int32_t endQ4 = placeQ4(m_shankSamplesQ4.front());
    for (const Vector3DFP& sample : m_shankSamplesQ4)
      endQ4 = std::max(endQ4, placeQ4(sample));
    // The samples up to half the shank's length are kept in any case. For 400 mm, samples that end
    // at 400 are cut at 320, but those that end at 250 are cut at 200 instead of 170.
    const int32_t ankleQ4 = std::max(endQ4 - ToFixedPoint(FootFraction * shankLength, LegPointBits),
                                     RoundShift(ToFixedPoint(shankLength, LegPointBits), 1));
    std::erase_if(m_shankSamplesQ4, [&](const Vector3DFP& sample) { return placeQ4(sample) > ankleQ4; });
  }
}
