#include "Research/NewFeatureExtraction/Torso/TorsoSamples.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "SensorUtilities/Frames/Projection.h"

namespace {

constexpr float ShoulderMarginMm = 100;

// The grid's step is the setting's between these depths, and changes by one for each further stretch.
constexpr float NearDepthMm = 2200, FarDepthMm = 3200, DepthPerStepMm = 700;

constexpr int BelowShoulderLineMm = 80;  // thin parts down to here may be the top of the body
constexpr int MinPixelsBelowTop = 3;
constexpr int HeightBins = 20;
constexpr int FullWeightQ12 = 4096;

// Tells which of the fitting's pixels show a limb that its tracker followed into the last pose.
class TrackedLimbMask {
public:
  explicit TrackedLimbMask(const TorsoSampleArea& area) : m_labels(area.input.labels.coarse) {
    if (area.input.labels.IsValid()) {
      m_bounds = Rect2D::Whole(m_labels.map.Columns(), m_labels.map.Rows());
      m_nShift = area.resolution - m_labels.resolution;
    }
    if (!area.input.previous) return;
    for (const int side : BothSides) {
      if (area.input.previous->armOrigins[side].fromTracker) {
        m_nLowerLimbs |= Bit(LowerArmLabel(side));
        m_nArms |= Bit(UpperArmLabel(side)) | Bit(LowerArmLabel(side));
      }
      if (area.input.previous->legOrigins[side].fromTracker) m_nLowerLimbs |= Bit(LowerLegLabel(side));
    }
  }

  bool IsLowerLimb(int x, int y) const { return Bit(m_labels.At(Scaled(x), Scaled(y))) & m_nLowerLimbs; }

  // True also for what may be one: a pixel that the labels missed, and an unclear one next to an arm.
  bool IsArm(int pixelX, int pixelY) const {
    const int x = Scaled(pixelX), y = Scaled(pixelY);
    if (m_bounds.IsEmpty() || !m_bounds.WidenedBy(-1).Contains(x, y)) return false;
    const BodyLabel label = m_labels.At(x, y);
    if (label != BodyLabel::Head && label != BodyLabel::Unknown)
      return label == BodyLabel::Invalid || Bit(label) & m_nArms;
    for (int row = y - 1; row <= y + 1; ++row)
      for (int column = x - 1; column <= x + 1; ++column)
        if (Bit(m_labels.At(column, row)) & m_nArms) return true;
    return false;
  }

private:
  static unsigned Bit(BodyLabel label) { return 1u << static_cast<int>(label); }
  int Scaled(int coordinate) const { return m_nShift >= 0 ? coordinate >> m_nShift : coordinate << -m_nShift; }

  const BodyLabelMap& m_labels;
  Rect2D m_bounds;
  int m_nShift = 0;
  // A bit for each label.
  unsigned m_nLowerLimbs = 0;
  unsigned m_nArms = 0;
};

// The distance between two samples, in pixels.
int ComputeSampleStep(float depth, int base) {
  auto step = static_cast<float>(base);
  if (depth < NearDepthMm) step += (NearDepthMm - depth) / DepthPerStepMm;
  if (depth > FarDepthMm) step -= (depth - FarDepthMm) / DepthPerStepMm;
  return step < 2 ? 1 : 2;
}

enum class GridPixels { OfUser, OfDetectedTorso };

// Visits a grid of the user's pixels in a box, but for tracked forearms and shanks.
template <class Visitor>
void ForEachGridSample(const TorsoSampleArea& area, const Rect2D& box, int baseStep, GridPixels pixels, Visitor visit) {
  const MultiResLevel& level = area.Level();
  const TrackedLimbMask trackedLimbs(area);
  const int step = ComputeSampleStep(area.torso.origin.Z, baseStep);
  for (int y = box.minY; y <= box.maxY; y += step) {
    for (int x = box.minX; x <= box.maxX; x += step) {
      if (level.labels(x, y) != area.input.frame.user.id) continue;
      if (pixels == GridPixels::OfDetectedTorso && area.input.detection.mask(x, y) == 0) continue;
      if (trackedLimbs.IsLowerLimb(x, y)) continue;
      visit(DepthSample{{x, y}, level.converter->PixelToWorldRounded(x, y, level.depth(x, y))});
    }
  }
}

// Half a hollow sphere around the head, on the torso's side.
class ShellBelowHead {
public:
  ShellBelowHead(const TorsoSampleArea& area, int64_t outerRadius)
      : m_center(Truncate(area.head)),
        m_down(Truncate(area.torso.origin - area.head)),
        m_nInnerRadius(Truncate(area.HeadRadius())),
        m_nOuterRadius(outerRadius) {}

  bool Contains(const Vector3DFP& point) const {
    const Vector3DFP offset = point - m_center;
    const int64_t squared = SquaredLength(offset);
    return Dot(offset, m_down) >= 0 && m_nInnerRadius * m_nInnerRadius <= squared &&
           squared <= m_nOuterRadius * m_nOuterRadius;
  }

private:
  Vector3DFP m_center, m_down;
  int64_t m_nInnerRadius, m_nOuterRadius;
};

void SampleTorsoGrid(const TorsoSampleArea& area, int baseStep, DepthSampleArray& samples) {
  Rect2D box = area.input.detection.box;
  if (box.IsEmpty()) return;
  box.minX += box.minX % baseStep;
  box.minY += box.minY % baseStep;
  const BodyParameters& body = area.Body();
  const ShellBelowHead shell(area, Truncate(body.torsoHeight / 2) + Truncate(body.TorsoToHeadDistance()));
  ForEachGridSample(area, box, baseStep, GridPixels::OfDetectedTorso, [&](const DepthSample& sample) {
    if (shell.Contains(sample.world)) samples.push_back(sample);
  });
}

void SampleShoulderGrid(const TorsoSampleArea& area, int baseStep, DepthSampleArray& samples) {
  Rect2D box = area.UserBox();
  if (box.IsEmpty()) return;
  box.minX -= box.minX % baseStep;
  box.minY -= box.minY % baseStep;
  const float radius = std::trunc(area.ShoulderRadius());
  box = box.ClippedTo(SegmentImageBox(*area.Level().converter, {area.head, area.head}, radius));
  const ShellBelowHead shell(area, Truncate(radius));
  ForEachGridSample(area, box, baseStep, GridPixels::OfUser, [&](const DepthSample& sample) {
    if (shell.Contains(sample.world)) samples.push_back(sample);
  });
}

// Along the torso's axis, in millimetres from the camera. Without any pixel the top is far below the bottom.
struct HeightRange {
  int top;
  int bottom;
};

// A thin part that is no edge of the silhouette and goes on downwards, as a head or a neck does.
bool MayBeTopOfBody(const EdgeDistances& edges, int x, int y) {
  return edges.leftDistance(x, y) > 0 && edges.rightDistance(x, y) > 0 && edges.downDistance(x, y) >= MinPixelsBelowTop;
}

// The height range of the torso with its head.
HeightRange ComputeTorsoHeightRange(const TorsoSampleArea& area, int columnStep) {
  constexpr int Bits = 8;
  constexpr int64_t Unreached = 10'000'000;
  const TorsoFittingInput& input = area.input;
  const MultiResLevel& level = area.Level();
  const TrackedLimbMask trackedLimbs(area);
  const Vector3DFP upQ8 = ToFixedPoint(area.torso.Axis(1), Bits);
  const XnPoint3D shoulderLine = area.torso.ToWorld({0, area.Body().torsoHeight / 2, 0});
  const int64_t lowestThinTop = Dot(ToFixedPoint(shoulderLine, 0), upQ8) - (BelowShoulderLineMm << Bits);

  int64_t top = -Unreached, torsoTop = -Unreached, bottom = Unreached;
  const Rect2D& box = area.UserBox();
  for (int y = box.minY & ~1; y <= box.maxY; ++y) {
    for (int x = box.minX & ~1; x <= box.maxX; x += columnStep) {
      if (level.labels(x, y) != input.frame.user.id) continue;
      const bool isTorso = input.detection.Contains(x, y);
      if (!isTorso && trackedLimbs.IsArm(x, y)) continue;
      const int64_t height = Dot(level.converter->PixelToWorldRounded(x, y, level.depth(x, y)), upQ8);
      const bool isThin = input.narrowParts.mask(x, y) != 0;
      if (!isThin || (height >= lowestThinTop && MayBeTopOfBody(input.frame.edges, x, y))) top = std::max(top, height);
      if (!isThin && isTorso) {
        torsoTop = std::max(torsoTop, height);
        bottom = std::min(bottom, height);
      }
    }
  }

  const int aboveTorso = RoundShift(torsoTop, Bits) + Truncate(area.Body().headHeight);
  return {input.headVisibility.cutByTop ? aboveTorso : std::min(RoundShift(top, Bits), aboveTorso),
          RoundShift(bottom, Bits)};
}

// Full weight at the top, two fifths at the torso's length below it, and none at the bottom.
int32_t RampWeightQ12(int belowTop, int totalLength, int torsoLength) {
  const int upperLength = std::min(torsoLength, totalLength);
  if (belowTop < upperLength) return (5 * upperLength - 3 * belowTop) * FullWeightQ12 / (5 * upperLength);
  if (belowTop < totalLength)
    return static_cast<int32_t>(int64_t{totalLength - belowTop} * 2 * FullWeightQ12 /
                                (5 * (totalLength - upperLength)));
  return 0;
}

void ComputeHeightWeightedSamples(const TorsoSampleArea& area, int baseStep, DepthSampleArray& whole,
                                  DepthSampleArray& upper) {
  constexpr int Bits = 16;
  if (area.input.detection.box.IsEmpty() || area.UserBox().IsEmpty()) return;
  const HeightRange range = ComputeTorsoHeightRange(area, baseStep);
  const int top = range.top - Truncate(area.Body().headHeight);
  const int length = top - range.bottom;
  if (length < 0) return;

  const Vector3DFP upQ16 = ToFixedPoint(area.torso.Axis(1), Bits);
  const int64_t binsPerMmQ16 = Truncate(static_cast<float>(HeightBins << Bits) / static_cast<float>(length + 1));
  const auto belowTop = [&](const DepthSample& sample) { return top - RoundShift(Dot(sample.world, upQ16), Bits); };
  const auto binOf = [&](int below) { return std::min(RoundShift(below * binsPerMmQ16, Bits), HeightBins - 1); };

  std::array<size_t, HeightBins> counts{};
  ForEachGridSample(area, area.input.detection.box, baseStep, GridPixels::OfDetectedTorso, [&](DepthSample sample) {
    const int below = belowTop(sample);
    if (below < 0 || below > length) return;
    sample.weight = RampWeightQ12(below, length, Truncate(area.Body().torsoHeight));
    whole.push_back(sample);
    ++counts[binOf(below)];
  });

  // The upper part reaches down to the bin that completes a third of the samples.
  int lastBin = 0;
  for (size_t count = counts[0]; 3 * count <= whole.size() && lastBin < HeightBins - 1;)
    count += counts[++lastBin];
  for (const DepthSample& sample : whole)
    if (binOf(belowTop(sample)) <= lastBin) upper.push_back(sample);
}

}  // namespace

float TorsoSampleArea::ShoulderRadius() const {
  const BodyParameters& body = Body();
  return Length(XnVector3D{body.shoulderWidth / 2, body.headHeight / 2 + body.neckHeight, 0}) + ShoulderMarginMm;
}

void ComputeDepthMapPointSamples(const TorsoSampleArea& area, const TorsoFittingSettings& settings,
                                 DepthSampleArray& whole, DepthSampleArray& upper) {
  whole.clear();
  upper.clear();
  const HeadVisibility& head = area.input.headVisibility;
  if (head.cutByTop || head.lostAfterCut || head.lost) {
    ComputeHeightWeightedSamples(area, settings.DepthMapSampleDownscale, whole, upper);
  } else {
    SampleTorsoGrid(area, settings.DepthMapSampleDownscale, whole);
    SampleShoulderGrid(area, settings.DepthMapSampleDownscale2, upper);
  }
}
