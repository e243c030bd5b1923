/*
 * Estimates a normal for each sample from the four pixels two steps left, right, above and below
 * it. Their depths become world points, and the cross product of the horizontal and the vertical
 * tangent gives the direction. A sample that fails a check gets the zero vector, which also
 * replaces a normal it had before.
 */
#include "Research/NewFeatureExtraction/Torso/DepthNormals.h"

#include <cstdlib>

#include "Research/NewFeatureExtraction/Model/ImplicitSurface.h"

namespace {

constexpr int Reach = 2;  // pixels
constexpr int MaxDepthStepMm = 80;
constexpr int DroppedBits = 8;  // of every product

// From what one pixel shows to what another does, in eighths of a millimetre.
Vector3DFP Tangent(const MultiResLevel& level, Pixel from, Pixel to) {
  constexpr int Bits = WorldPointConverter::SizeBits;
  const auto pointQ11 = [&](Pixel p) {
    return level.converter->PixelToWorldFixedPoint(p.x, p.y, level.depth(p.x, p.y), Bits);
  };
  return RoundShift(pointQ11(to) - pointQ11(from), DroppedBits);
}

Vector3DFP NormalAt(const MultiResLevel& level, Pixel pixel) {
  const Pixel left = pixel - Pixel{Reach, 0}, right = pixel + Pixel{Reach, 0};
  const Pixel up = pixel - Pixel{0, Reach}, down = pixel + Pixel{0, Reach};
  const int depth = level.depth(pixel.x, pixel.y);
  for (const Pixel neighbour : {left, right, up, down}) {
    const int neighbourDepth = level.depth(neighbour.x, neighbour.y);
    // One missing or distant neighbour spoils the whole normal, as its tangent would bridge two
    // surfaces. A step of exactly 80 mm still passes.
    if (neighbourDepth == 0 || std::abs(neighbourDepth - depth) > MaxDepthStepMm) return {};
  }

  // The order of the factors sets the sign: rightwards (+X) times downwards (-Y) gives -Z, towards
  // the camera.
  return UnitVector(CrossAndShift(Tangent(level, left, right), Tangent(level, up, down), DroppedBits),
                    ImplicitSurface::NormalBits);
}

}  // namespace

[[gnu::flatten]] void ComputeDepthMapNormals(const MultiResLevel& level, int userId, std::span<DepthSample> samples) {
  // Keeps all four neighbours within the picture, so NormalAt reads them without a check: at a
  // width of 160, x runs from 2 to 157.
  const Rect2D inner = level.depth.Bounds().WidenedBy(-Reach);
  for (DepthSample& sample : samples) {
    const auto [x, y] = sample.pixel;
    sample.normalQ12 = inner.Contains(x, y) && level.labels(x, y) == userId ? NormalAt(level, {x, y}) : Vector3DFP{};
  }
}
