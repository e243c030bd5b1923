#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "SensorUtilities/Geometry/LineFit.h"

// The points of a user's lowest rows, strung along the line that fits them: one lump, or two feet with a gap between.
class LegChain {
public:
  static constexpr int PointBits = 8;

  // Where the line is cut between two feet.
  struct Gap {
    int32_t splitQ4;    // a place along the line; points up to it are the first foot
    int widthMm;        // between the nearest points of the two feet
    Vector3DFP middle;  // the split in the world, mm
  };

  LegChain();

  void Reset();
  void AddPoint(const Vector3DFP& pointQ8);
  int Count() const { return static_cast<int>(m_pointsQ8.size()); }

  // To be called after the last point, and before all that follows. The line is turned to agree with the direction.
  void FitLine(const XnVector3D& rightwards);

  // The longest stretch of the line without points.
  std::optional<Gap> FindGap();

  // The mean points before and behind a gap.
  std::array<XnPoint3D, 2> MeansAround(const Gap& gap) const;

  float LengthMm() const;
  // The points of the line that lie this far inside its two ends.
  std::array<XnPoint3D, 2> Ends(float insetMm) const;

private:
  std::optional<int32_t> FindSplitQ4();

  std::vector<Vector3DFP> m_pointsQ8;
  LineFitAccumulator m_moments;
  Line3D<float> m_line;
  Line3DFP m_lineQ8;
  std::vector<int32_t> m_placesQ4;  // of each point along the line
  int32_t m_nFirstQ4 = 0;
  int32_t m_nLastQ4 = 0;
  std::vector<uint8_t> m_isBinUsed;
};
