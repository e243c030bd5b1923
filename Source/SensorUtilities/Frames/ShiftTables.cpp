/*
 * Loads a depth device's two lookup tables and three geometry constants, or takes them ready-made,
 * and converts between depth and shift by formula. Both constructors limit the values of each
 * table to the index range of the other, so that a value looked up in one can index the other
 * without a check. A missing or unusable property ends construction with a SensorError.
 */
#include "SensorUtilities/Frames/ShiftTables.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "SensorUtilities/Reports/SensorError.h"

namespace {

void Require(bool condition, const char* message) {
  if (!condition) throw SensorError(message);
}

void LimitValues(AlignedVector<uint16_t>& table, int largestValue) {
  for (uint16_t& value : table)
    value = static_cast<uint16_t>(std::min<int>(value, largestValue));
}

void ReadTable(const xn::DepthGenerator& depth, const char* property, AlignedVector<uint16_t>& table, int largestValue,
               const char* message) {
  // The size is passed in bytes and comes from the table, which must have its final length before
  // this call.
  const auto bytes = static_cast<XnUInt32>(table.size() * sizeof(uint16_t));
  Require(depth.GetGeneralProperty(property, bytes, table.data()) == XN_STATUS_OK, message);
  LimitValues(table, largestValue);
}

}  // namespace

ShiftTables::ShiftTables(const xn::DepthGenerator& depth) {
  XnUInt64 maxShift = 0;
  Require(
      depth.GetIntProperty("MaxShift", maxShift) == XN_STATUS_OK && maxShift <= std::numeric_limits<uint16_t>::max(),
      "Couldn't get maxShift.");
  // One more than the maximum, because 0 is an entry too.
  m_shiftToDepth.resize(maxShift + 1);
  const int maxDepth = depth.GetDeviceMaxDepth();
  m_depthToShift.resize(maxDepth + 1);
  ReadTable(depth, "S2D", m_shiftToDepth, maxDepth, "Couldn't get shift2Depth table.");
  ReadTable(depth, "D2S", m_depthToShift, static_cast<int>(maxShift), "Couldn't get depth2Depth table.");

  XnUInt64 distance = 0;
  // Zero is refused here and for the pixel size, as the conversions divide by values built from
  // them.
  Require(depth.GetIntProperty("ZPD", distance) == XN_STATUS_OK && distance > 0,
          "Couldn't load XN_MODULE_PROPERTY_ZERO_PLANE_DISTANCE.");
  XnDouble pixelSize = 0;
  Require(depth.GetRealProperty("ZPPS", pixelSize) == XN_STATUS_OK && std::isfinite(pixelSize) && pixelSize > 0,
          "Couldn't load XN_MODULE_PROPERTY_ZERO_PLANE_PIXEL_SIZE.");
  XnDouble emitterDistance = 0;
  Require(depth.GetRealProperty("LDDIS", emitterDistance) == XN_STATUS_OK && std::isfinite(emitterDistance),
          "Couldn't load XN_MODULE_PROPERTY_EMITTER_DCMOS_DISTANCE.");
  m_fZeroPlaneDistance = static_cast<float>(distance);
  m_fZeroPlanePixelSize = static_cast<float>(pixelSize);
  m_fEmitterDistance = static_cast<float>(emitterDistance);
}

ShiftTables::ShiftTables(std::span<const uint16_t> depthToShift, std::span<const uint16_t> shiftToDepth,
                         float zeroPlanePixelSize, float zeroPlaneDistance, float emitterDistance)
    : m_depthToShift(depthToShift.begin(), depthToShift.end()),
      m_shiftToDepth(shiftToDepth.begin(), shiftToDepth.end()),
      m_fZeroPlanePixelSize(zeroPlanePixelSize),
      m_fZeroPlaneDistance(zeroPlaneDistance),
      m_fEmitterDistance(emitterDistance) {
  // MaxDepth() and ShiftCount() are the tables' own sizes, so both must be filled before either is
  // limited.
  LimitValues(m_shiftToDepth, MaxDepth());
  LimitValues(m_depthToShift, ShiftCount() - 1);
}

// Both conversions come from shift = 801.5 + 4 LDDIS / ZPPS - 40 ZPD LDDIS / (ZPPS depth).
float ShiftTables::ShiftToDepthF(float shift) const {
  // Written as a negation so that NaN also ends here.
  if (!(shift > 0)) return 0;
  const float numerator = 40 * m_fZeroPlaneDistance * m_fEmitterDistance;
  const float denominator = 4 * m_fEmitterDistance + 801.5f * m_fZeroPlanePixelSize - m_fZeroPlanePixelSize * shift;
  // The denominator reaches 0 at a shift of 801.5 + 4 LDDIS / ZPPS; from there on no depth belongs
  // to the shift.
  return denominator > 0 ? numerator / denominator : 0;
}

float ShiftTables::DepthToShiftF(float depth) const {
  if (!(depth > 0)) return 0;
  const float offset = 4 * m_fEmitterDistance / m_fZeroPlanePixelSize + 801;
  // With, say, ZPD 120, ZPPS 0.1 and LDDIS 7.5, the offset is 1101 and a depth of 2000 gives 1101
  // - 360000 / 2001, about 921. Very small depths would come out negative and become 0.
  return std::max(0.0f, offset - ShiftTimesDepth() / (depth + 1));
}
