/*
 * Works out where to look for a hand, first as offsets in mm around its position and then as
 * pixels and depths of the frame, and turns pixels and depths back into a box in the world. World
 * y points up while rows count downwards, so the upper bound in y gives the first row and the
 * lower bound the last.
 */
#include "HandAnalysis/SearchRegion.h"

#include <algorithm>

SearchRegion ComputeSearchRegion(const ZoDepthMapContainer& frame, const XnPoint3D& position, float uncertainty,
                                 const XnPoint3D& lastSeen, const SearchSize& search) {
  const XnPoint3D& p = position;
  // For a hand at 100 last seen at 20, with a size of -40, an uncertainty of 10 and a limit of
  // -120, this is min(20, 60) - 100 - 10 = -90.
  const auto lower = [&](float at, float seen, float size, float limit) {
    return std::max(std::min(seen, at + size) - at - uncertainty, limit);
  };
  const auto upper = [&](float at, float seen, float size, float limit) {
    return std::min(std::max(seen, at + size) - at + uncertainty, limit);
  };
  SearchRegion region;
  Box3D<float>& box = region.offsets;
  box.minX = lower(p.X, lastSeen.X, search.size.minX, search.limit.minX);
  box.minY = lower(p.Y, lastSeen.Y, search.size.minY, search.limit.minY);
  box.minZ = lower(p.Z, lastSeen.Z, search.size.minZ, search.limit.minZ);
  box.maxX = upper(p.X, lastSeen.X, search.size.maxX, search.limit.maxX);
  box.maxY = upper(p.Y, lastSeen.Y, search.size.maxY, search.limit.maxY);
  box.maxZ = upper(p.Z, lastSeen.Z, search.size.maxZ, search.limit.maxZ);
  // The offsets are filled in by now, but the default depth range makes the region empty.
  if (!(p.Z > 0)) return region;

  const float pixel = frame.converter->PixelSizeFactor() * p.Z;  // mm
  const XnPoint3D center = frame.converter->RealWorldToProjective(p);
  // Values outside the image stay just outside it, at -1 or at the size, so a region wholly beside
  // the image ends up empty instead of keeping its border column. Clamping before the cast also
  // keeps huge values within int.
  const auto toPixel = [](float value, int size) {
    return static_cast<int>(std::clamp(value, -1.0f, static_cast<float>(size)));
  };
  const int width = frame.Width();
  const int height = frame.Height();
  region.pixels = {std::max(toPixel(center.X + box.minX / pixel, width), 0),
                   std::max(toPixel(center.Y - box.maxY / pixel, height), 0),
                   std::min(toPixel(center.X + box.maxX / pixel, width), width - 1),
                   std::min(toPixel(center.Y - box.minY / pixel, height), height - 1)};
  // Starting at 1 keeps out 0, the depth given outside the map. A region wholly beyond the
  // greatest depth gets min above max and is empty.
  region.depths = {std::max(static_cast<int>(p.Z + box.minZ), 1),
                   std::min(static_cast<int>(p.Z + box.maxZ), frame.MaxDepth())};
  return region;
}

Box3D<float> ToWorldBounds(const ZoDepthMapContainer& frame, const Rect2D& pixels, const DepthRange& depths) {
  const WorldPointConverter& converter = *frame.converter;
  const float nearPixel = converter.PixelSize(converter.ClampDepth(depths.min));
  const float farPixel = converter.PixelSize(converter.ClampDepth(depths.max));
  // One pixel further, to take in the last pixel's whole width, but not past the last column or
  // row.
  const float right = static_cast<float>(std::min(pixels.maxX + 1, frame.Width() - 1));
  const float bottom = static_cast<float>(std::min(pixels.maxY + 1, frame.Height() - 1));
  Box3D<float> box;
  box.minX = (static_cast<float>(pixels.minX) - converter.CenterX()) * nearPixel;
  box.minY = (converter.CenterY() - bottom) * nearPixel;
  box.minZ = static_cast<float>(depths.min);
  box.maxX = (right - converter.CenterX()) * farPixel;
  box.maxY = (converter.CenterY() - static_cast<float>(pixels.minY)) * farPixel;
  box.maxZ = static_cast<float>(depths.max);
  return box;
}
