/*
 * Keeps the outline that last frame's leg would have in the image, and tells how far an edge point
 * is from it. Update treats each half of the leg as a capsule and stores its two borders, both as
 * lines in the image with normals that point outwards and as segments in space. DistanceToEdge
 * picks borders by their normals in the image, but measures in space. It relies on an earlier
 * Update.
 */
#include "Research/NewFeatureExtraction/Limbs/LegOutline.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

// A quarter turn: {1, 0} becomes {0, 1}, which is down in the image.
constexpr ImagePoint Turned(ImagePoint direction) {
  return {-direction.y, direction.x};
}

// Widening before the products lets places far outside the image pass without overflow.
int64_t Along(const Pixel& normal, const Pixel& step) {
  return int64_t{normal.x} * step.x + int64_t{normal.y} * step.y;
}

// The outer tangents of the circles around a segment's ends, the one on the turned side of its direction first. None
// when one circle lies inside the other.
std::optional<std::array<Segment2D, 2>> ProjectCapsuleOutline(const WorldPointConverter& converter,
                                                              const Segment3D& axis, float startRadiusMm,
                                                              float endRadiusMm) {
  const ImagePoint start = converter.Project(axis.start), end = converter.Project(axis.end);
  const float startRadius = converter.LengthToPixels(axis.start.Z, startRadiusMm);
  const float endRadius = converter.LengthToPixels(axis.end.Z, endRadiusMm);
  const float length = Length(end - start);
  // Circles further apart in radius than in place have no outer tangent, and the root below would
  // be of a negative number. Written as a negation, the condition also turns down values that are
  // not numbers.
  if (!(length >= 1e-8f && std::abs(startRadius - endRadius) <= length)) return std::nullopt;

  const ImagePoint direction = (end - start) * (1 / length);
  // The normal leans along the axis by the difference of the radii. Radii of 10 and 6 pixels at a
  // distance of 8 give a sine of 0.5 and a cosine of 0.87.
  const float sine = (startRadius - endRadius) / length, cosine = std::sqrt(1 - sine * sine);
  const auto tangent = [&](float across) {
    const ImagePoint normal = direction * sine + Turned(direction) * across;
    return Segment2D{start + normal * startRadius, end + normal * endRadius};
  };
  return std::array{tangent(cosine), tangent(-cosine)};
}

// What a place between the pixels shows at this depth.
Vector3DFP LiftToWorldQ4(const WorldPointConverter& converter, const Pixel& placeQ4, float depth) {
  const int32_t depthQ4 = std::max(ToFixedPoint(depth, LegPointBits), 1);
  const int64_t sizeQ11 = converter.PixelSizeQ11(converter.ClampDepth(RoundShift(depthQ4, LegPointBits)));
  const auto scaled = [&](int32_t offsetQ4) {
    const int64_t lengthQ4 = offsetQ4 * sizeQ11 / (1 << WorldPointConverter::SizeBits);
    // A place far outside the image is held at the limit instead of wrapping around.
    return static_cast<int32_t>(std::clamp<int64_t>(lengthQ4, -MaxWholeNumber, MaxWholeNumber));
  };
  const Pixel centerQ4{converter.Width() / 2 << LegPointBits, converter.Height() / 2 << LegPointBits};
  // Rows count downwards but Y points up, so the vertical offset is taken the other way round.
  return {scaled(placeQ4.x - centerQ4.x), scaled(centerQ4.y - placeQ4.y), depthQ4};
}

}  // namespace

void LegOutline::Update(const LegInput& input, const PreviousLimb& leg) {
  UpdateHalf(input, {leg.root, leg.middle}, m_halves[0]);
  UpdateHalf(input, {leg.middle, leg.end}, m_halves[1]);
}

void LegOutline::UpdateHalf(const LegInput& input, const Segment3D& half, Borders& borders) {
  const WorldPointConverter& converter = input.Converter();
  const BodyParameters& body = input.body;
  const auto lines =
      ProjectCapsuleOutline(converter, half, body.upperLegRadius, (body.upperLegRadius + body.lowerLegRadius) / 2);
  for (const int index : {0, 1}) {
    Border& border = borders[index];
    // Without tangents the border keeps its earlier line, and the values below are worked out from
    // that.
    if (lines) border.line = (*lines)[index];
    const ImagePoint turned = Turned(border.line.GetDirection());
    // The first line lies on the turned side of the axis and the second on the other, so negating
    // the second normal makes both point outwards.
    border.normalQ14 = ToFixedPoint(Normalized(index == 0 ? turned : -turned), LegDirectionBits);
    border.startQ4 = ToFixedPoint(border.line.start, LegPointBits);
    border.inWorldQ4 = {LiftToWorldQ4(converter, border.startQ4, half.start.Z),
                        LiftToWorldQ4(converter, ToFixedPoint(border.line.end, LegPointBits), half.end.Z),
                        LegPointBits};
  }
}

// The result is a squared distance, or NoDistance if no border qualifies. Borders whose normal is
// within a right angle of the edge's outward direction are measured.
int32_t LegOutline::DistanceToEdge(const Pixel& pixel, const Vector3DFP& pointQ4, const Pixel& outwards) const {
  const Pixel pixelQ4{pixel.x << LegPointBits, pixel.y << LegPointBits};
  const auto facesAlike = [&](const Border& border) { return Along(border.normalQ14, outwards) >= 0; };
  // An edge that faces left cannot belong to a half whose right border it lies beyond. With that
  // border at column 100 and the pixel at 103, the product comes to 48 sixteenths of a pixel, and
  // the whole half is passed over.
  const auto excludes = [&](const Border& border) {
    return !facesAlike(border) && RoundShift(Along(border.normalQ14, pixelQ4 - border.startQ4), LegDirectionBits) > 0;
  };
  int32_t nearest = NoDistance;
  for (const Borders& borders : m_halves) {
    if (std::ranges::any_of(borders, excludes)) continue;
    for (const Border& border : borders)
      if (facesAlike(border)) nearest = std::min(nearest, border.inWorldQ4.DistanceSquared(pointQ4));
  }
  return nearest;
}
