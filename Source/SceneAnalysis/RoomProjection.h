#pragma once

#include <cstdint>

#include "SensorUtilities/Frames/WorldPointConverter.h"
#include "SensorUtilities/Geometry/FixedPoint.h"

// From pixels with depth to whole millimetres of the camera's world (x right, y up, z away), and on to the room, which
// is the same world turned about the x axis until the floor is level. Depths beyond the device's range are read as its
// end.
class RoomProjection {
public:
  RoomProjection() = default;
  explicit RoomProjection(const WorldPointConverter& converter)
      : m_converter(&converter), m_centerX(converter.Width() / 2), m_centerY(converter.Height() / 2) {}

  // The turn, as cosine and sine with 10 fraction bits.
  static constexpr int TiltBits = 10;
  void SetTilt(int cosine, int sine) { m_cosine = cosine, m_sine = sine; }

  const WorldPointConverter& Converter() const { return *m_converter; }

  int WorldX(int column, int depth) const { return Length(column - m_centerX, depth); }
  int WorldY(int row, int depth) const { return Length(m_centerY - row, depth); }
  int Length(int pixels, int depth) const {
    return RoundShift(int64_t{pixels} * m_converter->PixelSizeQ11(m_converter->ClampDepth(depth)),
                      WorldPointConverter::SizeBits);
  }

  int Column(int worldX, int depth) const { return Pixels(worldX, depth) + m_centerX; }
  int Row(int worldY, int depth) const { return m_centerY - Pixels(worldY, depth); }
  int Pixels(int length, int depth) const {
    return RoundShift(int64_t{length} * m_converter->PixelsPerMmQ14(m_converter->ClampDepth(depth)),
                      WorldPointConverter::PixelsPerMmBits);
  }

  int RoomY(int worldY, int depth) const { return RoomYQ10(worldY, depth) >> TiltBits; }
  int RoomZ(int worldY, int depth) const { return RoomZQ10(worldY, depth) >> TiltBits; }
  int RoomYQ10(int worldY, int depth) const { return m_cosine * worldY + m_sine * depth; }
  int RoomZQ10(int worldY, int depth) const { return m_cosine * depth - m_sine * worldY; }

private:
  const WorldPointConverter* m_converter = nullptr;
  int m_centerX = 0;
  int m_centerY = 0;
  int m_cosine = 1 << TiltBits;
  int m_sine = 0;
};
