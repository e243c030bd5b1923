#pragma once

#include <cstdint>

#include "SensorUtilities/Frames/WorldPointConverter.h"
#include "SensorUtilities/Geometry/FixedPoint.h"

// Leads from pixels with depth to whole millimetres of the camera's world (x right, y up, z away), and on to the room,
// which is the same world turned about the x axis until the floor is level. Depths beyond the device's range are read
// as its end.
class RoomProjection {
public:
  RoomProjection() = default;
  explicit RoomProjection(const WorldPointConverter& converter)
      : m_pConverter(&converter), m_nCenterX(converter.Width() / 2), m_nCenterY(converter.Height() / 2) {}

  // The turn, as cosine and sine with 10 fraction bits.
  static constexpr int TiltBits = 10;
  void SetTilt(int cosine, int sine) {
    m_nCosine = cosine;
    m_nSine = sine;
  }

  const WorldPointConverter& Converter() const { return *m_pConverter; }

  int WorldX(int column, int depth) const { return Length(column - m_nCenterX, depth); }
  int WorldY(int row, int depth) const { return Length(m_nCenterY - row, depth); }
  int Length(int pixels, int depth) const {
    return RoundShift(int64_t{pixels} * m_pConverter->PixelSizeQ11(m_pConverter->ClampDepth(depth)),
                      WorldPointConverter::SizeBits);
  }

  int Column(int worldX, int depth) const { return Pixels(worldX, depth) + m_nCenterX; }
  int Row(int worldY, int depth) const { return m_nCenterY - Pixels(worldY, depth); }
  int Pixels(int length, int depth) const {
    return RoundShift(int64_t{length} * m_pConverter->PixelsPerMmQ14(m_pConverter->ClampDepth(depth)),
                      WorldPointConverter::PixelsPerMmBits);
  }

  int RoomY(int worldY, int depth) const { return RoomYQ10(worldY, depth) >> TiltBits; }
  int RoomZ(int worldY, int depth) const { return RoomZQ10(worldY, depth) >> TiltBits; }
  int RoomYQ10(int worldY, int depth) const { return m_nCosine * worldY + m_nSine * depth; }
  int RoomZQ10(int worldY, int depth) const { return m_nCosine * depth - m_nSine * worldY; }

private:
  const WorldPointConverter* m_pConverter = nullptr;
  int m_nCenterX = 0;
  int m_nCenterY = 0;
  int m_nCosine = 1 << TiltBits;
  int m_nSine = 0;
};
