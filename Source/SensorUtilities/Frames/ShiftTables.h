#pragma once

#include <XnCppWrapper.h>

#include <cstdint>
#include <span>

#include "SensorUtilities/Maps/Array2D.h"

// A depth device's own conversion between depth (millimetres) and shift (disparity), with the geometry behind it.
class ShiftTables {
public:
  ShiftTables() = default;
  // Throws SensorError, with the name of what is missing, when the depth node lacks a property.
  explicit ShiftTables(const xn::DepthGenerator& depth);
  // Made without a device, from tables with an entry for every depth and every shift and the geometry's three
  // constants.
  ShiftTables(std::span<const uint16_t> depthToShift, std::span<const uint16_t> shiftToDepth, float zeroPlanePixelSize,
              float zeroPlaneDistance, float emitterDistance);

  int MaxDepth() const { return static_cast<int>(m_depthToShift.size()) - 1; }
  int ShiftCount() const { return static_cast<int>(m_shiftToDepth.size()); }
  float ZeroPlanePixelSize() const { return m_fZeroPlanePixelSize; }
  float ZeroPlaneDistance() const { return m_fZeroPlaneDistance; }
  float EmitterDistance() const { return m_fEmitterDistance; }

  // Any value is allowed. A depth above the maximum is no depth; a shift outside the table has none.
  uint16_t DepthToShift(int depth) const {
    return static_cast<unsigned>(depth) < m_depthToShift.size() ? m_depthToShift[depth] : uint16_t{0};
  }
  uint16_t ShiftToDepth(int shift) const {
    return static_cast<unsigned>(shift) < m_shiftToDepth.size() ? m_shiftToDepth[shift] : uint16_t{0};
  }
  // The tables, for loops over maps whose values are known to lie inside. They have MaxDepth() + 1 and ShiftCount()
  // entries.
  const uint16_t* DepthToShiftTable() const { return m_depthToShift.data(); }
  const uint16_t* ShiftToDepthTable() const { return m_shiftToDepth.data(); }

  // These two convert by the device's geometry, also between whole values. They answer 0 for what is not positive or
  // has no answer. They are no exact inverses, but half a shift apart.
  float ShiftToDepthF(float shift) const;
  float DepthToShiftF(float depth) const;
  // Shifts fall with this over the depth, so a millimetre at depth z is this over z squared in shifts.
  float ShiftTimesDepth() const { return 40 * m_fZeroPlaneDistance * m_fEmitterDistance / m_fZeroPlanePixelSize; }

private:
  AlignedVector<uint16_t> m_depthToShift;
  AlignedVector<uint16_t> m_shiftToDepth;
  float m_fZeroPlanePixelSize = 0;  // "ZPPS"
  float m_fZeroPlaneDistance = 0;   // "ZPD"
  float m_fEmitterDistance = 0;     // "LDDIS"
};
