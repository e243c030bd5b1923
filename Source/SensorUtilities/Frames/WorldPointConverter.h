#pragma once

#include <XnCppWrapper.h>

#include <algorithm>
#include <cstdint>
#include <vector>

#include "SensorUtilities/Geometry/FixedPoint.h"
#include "SensorUtilities/Geometry/Vector2.h"

// Converts between pixels with depth and real-world millimetres (x right, y up, z away from the camera), for one image
// size, with tables of a pixel's size at every depth from 0 to the device's maximum.
class WorldPointConverter {
public:
  static constexpr int AreaBits = 7;          // fraction bits of PixelAreaQ7
  static constexpr int SizeBits = 11;         // fraction bits of PixelSizeQ11
  static constexpr int PixelsPerMmBits = 14;  // fraction bits of PixelsPerMmQ14

  // Throws SensorError when the depth node lacks "ZPPS" or "ZPD" or answers nonsense.
  WorldPointConverter(int width, int height, const xn::DepthGenerator& depth);
  WorldPointConverter(int width, int height, float zeroPlanePixelSize, float zeroPlaneDistance, int maxDepth);

  int Width() const { return m_nWidth; }
  int Height() const { return m_nHeight; }
  float CenterX() const { return m_fCenterX; }
  float CenterY() const { return m_fCenterY; }
  float PixelSizeFactor() const { return m_fFactor; }  // millimetres a pixel covers per millimetre of depth
  // The whole part of its inverse: a length covers FocalLength() * length / depth pixels.
  int FocalLength() const { return m_nFocalLength; }

  // Depths above the device's maximum are read as that maximum plus one, negative ones as 0.
  int ClampDepth(int depth) const { return depth < 0 ? 0 : depth > m_nMaxIndex ? m_nMaxIndex : depth; }

  // The tables. The depth must lie between 0 and the device's maximum depth + 1.
  float PixelSize(int depth) const { return m_pixelSize[depth]; }
  float PixelArea(int depth) const { return m_pixelArea[depth]; }
  float PixelsPerMm(int depth) const { return m_pixelsPerMm[depth]; }  // 0 at depth 0
  int32_t PixelSizeQ11(int depth) const { return m_pixelSizeQ11[depth]; }
  int32_t PixelAreaQ7(int depth) const { return m_pixelAreaQ7[depth]; }
  int32_t PixelsPerMmQ14(int depth) const { return m_pixelsPerMmQ14[depth]; }
  const int32_t* PixelAreaQ7Table() const { return m_pixelAreaQ7.data(); }

  XnPoint3D ProjectiveToRealWorld(float x, float y, float z) const {
    return {(x - m_fCenterX) * m_fFactor * z, (m_fCenterY - y) * m_fFactor * z, z};
  }
  // The point must have z > 0.
  XnPoint3D RealWorldToProjective(const XnPoint3D& p) const {
    return {p.X / (m_fFactor * p.Z) + m_fCenterX, m_fCenterY - p.Y / (m_fFactor * p.Z), p.Z};
  }
  float LengthToPixels(float z, float length) const { return length / (z * m_fFactor); }

  // The projections take any point; one with z <= 0 goes to (0, 0). The result may lie far outside the image.
  ImagePoint Project(const XnPoint3D& p) const {
    if (p.Z <= 0) return {};
    const XnPoint3D projected = RealWorldToProjective(p);
    return {projected.X, projected.Y};
  }
  Pixel ProjectTruncated(const XnPoint3D& p) const { return Truncate(Project(p)); }
  // The nearest pixel to a point in whole millimetres, found without floats.
  Pixel ProjectFixedPoint(const Vector3DFP& p) const {
    if (p.Z <= 0) return {};
    const int64_t pixelsPerMmQ14 = m_nFocalLengthQ14 / p.Z;
    return {m_nWidth / 2 + ToWholePixels(p.X * pixelsPerMmQ14), m_nHeight / 2 + ToWholePixels(-(p.Y * pixelsPerMmQ14))};
  }

  // What a pixel shows when it has this depth, which may be any.
  XnPoint3D PixelToWorld(int x, int y, int depth) const {
    const float size = PixelSize(ClampDepth(depth));
    return {(static_cast<float>(x) - m_fCenterX) * size, (m_fCenterY - static_cast<float>(y)) * size,
            static_cast<float>(depth)};
  }
  // What PixelToWorld answers, rounded to whole millimetres.
  Vector3DFP PixelToWorldRounded(int x, int y, int depth) const {
    const int64_t sizeQ11 = PixelSizeQ11(ClampDepth(depth));
    return {RoundShift((x - m_nWidth / 2) * sizeQ11, SizeBits), RoundShift((m_nHeight / 2 - y) * sizeQ11, SizeBits),
            depth};
  }
  // What PixelToWorld answers, truncated to whole millimetres or to so many fraction bits.
  Vector3DFP PixelToWorldFixedPoint(int x, int y, int depth, int fractionBits = 0) const {
    const int64_t size = int64_t{PixelSizeQ11(ClampDepth(depth))} << fractionBits;
    return {static_cast<int32_t>((x - m_nWidth / 2) * size / (1 << SizeBits)),
            static_cast<int32_t>((m_nHeight / 2 - y) * size / (1 << SizeBits)), depth << fractionBits};
  }

private:
  static int ToWholePixels(int64_t pixelsQ14) {
    return static_cast<int>(
        std::clamp<int64_t>(RoundShift<int64_t>(pixelsQ14, PixelsPerMmBits), -MaxWholeNumber, MaxWholeNumber));
  }

  int m_nWidth;
  int m_nHeight;
  int m_nMaxIndex;
  float m_fCenterX;
  float m_fCenterY;
  float m_fFactor;
  int m_nFocalLength = 0;
  int32_t m_nFocalLengthQ14 = 0;  // rounded to whole pixels first
  std::vector<float> m_pixelSize, m_pixelArea, m_pixelsPerMm;
  std::vector<int32_t> m_pixelSizeQ11, m_pixelAreaQ7, m_pixelsPerMmQ14;
};
