/*
 * Checks a camera's optics and turns them into tables of a pixel's size, area and inverse size,
 * one entry per millimetre of depth, in floats and in fixed point. The constructor that takes a
 * depth node reads its properties and delegates to the other one, so both kinds of input pass the
 * same checks. Bad optics end in a SensorError before a table is filled.
 */
#include "SensorUtilities/Frames/WorldPointConverter.h"

#include <cmath>
#include <string>

#include "SensorUtilities/Reports/SensorError.h"

namespace {

// "ZPPS" / "ZPD" for fields of view from 7 to 162 degrees. Beyond them sizes and areas overflow their whole numbers.
constexpr float MinPixelAngle = 1e-4f;
// Half of 1280 columns times 1e-2 is 6.4, and twice its arctangent is about 162 degrees.
constexpr float MaxPixelAngle = 1e-2f;

constexpr int ZeroPlaneColumns = 1280;  // of the image whose pixels have the size "ZPPS"

// Also serves for values that were read but are unusable, with XN_STATUS_BAD_PARAM as the status.
[[noreturn]] void Fail(const char* property, XnStatus status) {
  throw SensorError(std::string("GetProperty: ") + property + " ERROR: " + xnGetStatusString(status));
}

float ReadPixelSize(const xn::DepthGenerator& depth) {
  XnDouble value = 0;
  const XnStatus status = depth.GetRealProperty("ZPPS", value);
  if (status != XN_STATUS_OK) Fail("zero plane pixel size", status);
  return static_cast<float>(value);
}

float ReadDistance(const xn::DepthGenerator& depth) {
  XnUInt64 value = 0;
  const XnStatus status = depth.GetIntProperty("ZPD", value);
  if (status != XN_STATUS_OK) Fail("zero plane distance", status);
  return static_cast<float>(value);
}

// ToFixedPoint for a size or an area, with the half added in double precision: it is not lost on a large value.
int32_t ToFixedPointInDouble(float value, int bits) {
  // Cutting off the fraction rounds to the nearest only because table values are never negative:
  // 10.75 with 11 bits gives 22016.
  return static_cast<int32_t>(value * (1 << bits) + 0.5);
}

}  // namespace

WorldPointConverter::WorldPointConverter(int width, int height, const xn::DepthGenerator& depth)
    : WorldPointConverter(width, height, ReadPixelSize(depth), ReadDistance(depth), depth.GetDeviceMaxDepth()) {}

// The pixel size belongs to 1280 columns, so at a width of 640 it is doubled: 0.1042 at a distance
// of 120 gives a factor of about 0.00174. The factor is computed before the checks but not used
// until they have passed.
WorldPointConverter::WorldPointConverter(int width, int height, float zeroPlanePixelSize, float zeroPlaneDistance,
                                         int maxDepth)
    : m_nWidth(width),
      m_nHeight(height),
      m_nMaxIndex(maxDepth + 1),
      m_fCenterX(0.5f * width),
      m_fCenterY(0.5f * height),
      m_fFactor(zeroPlanePixelSize * (ZeroPlaneColumns / static_cast<float>(width)) / zeroPlaneDistance) {
  // NaN would pass the comparison with 0, hence the test for finite values.
  if (!std::isfinite(zeroPlanePixelSize) || zeroPlanePixelSize <= 0) Fail("zero plane pixel size", XN_STATUS_BAD_PARAM);
  if (!std::isfinite(zeroPlaneDistance) || zeroPlaneDistance <= 0) Fail("zero plane distance", XN_STATUS_BAD_PARAM);
  const float pixelAngle = zeroPlanePixelSize / zeroPlaneDistance;
  if (pixelAngle < MinPixelAngle || pixelAngle > MaxPixelAngle)
    throw SensorError("The depth node's \"ZPPS\" and \"ZPD\" give no possible field of view");

  // With the factor above this is about 575.8: the whole part is 575, while the Q14 value holds
  // 576 with no fraction.
  const float focalLength = 1 / m_fFactor;
  m_nFocalLength = Truncate(focalLength);
  m_nFocalLengthQ14 = ToFixedPoint(focalLength, 0) << PixelsPerMmBits;

  // A maximum depth of 10000 makes 10002 entries; the last one serves all depths that ClampDepth
  // cuts to 10001.
  const int count = m_nMaxIndex + 1;
  for (auto* table : {&m_pixelSize, &m_pixelArea, &m_pixelsPerMm})
    table->resize(count);
  for (auto* table : {&m_pixelSizeQ11, &m_pixelAreaQ7, &m_pixelsPerMmQ14})
    table->resize(count);
  for (int depth = 0; depth < count; ++depth) {
    const float size = m_fFactor * depth;
    m_pixelSize[depth] = size;
    m_pixelArea[depth] = size * size;
    // At depth 0 the size is 0, and an infinite inverse could not be converted to a whole number.
    m_pixelsPerMm[depth] = depth > 0 ? 1 / size : 0;
    m_pixelSizeQ11[depth] = ToFixedPointInDouble(m_pixelSize[depth], SizeBits);
    m_pixelAreaQ7[depth] = ToFixedPointInDouble(m_pixelArea[depth], AreaBits);
    m_pixelsPerMmQ14[depth] = ToFixedPointInDouble(m_pixelsPerMm[depth], PixelsPerMmBits);
  }
}
