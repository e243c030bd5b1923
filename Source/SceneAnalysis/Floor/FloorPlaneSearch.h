#pragma once

#include <array>
#include <optional>
#include <vector>

#include "Floor/FloorGeometry.h"
#include "Floor/FloorPlane.h"
#include "Floor/RegionMask.h"
#include "MapView.h"

// Finds a floor of which nothing is known yet: looks for small patches in the lower third of the background that face
// up, takes those at the most common distance below the camera, and fits a plane to them.
class FloorPlaneSearch {
public:
  // The grid converter is that of pictures of 80x60.
  void Init(const ShiftTables& tables, const WorldPointConverter& gridConverter, bool useSSE);

  // Fills in plane, point and normal. False when there is no floor.
  bool FindPlane(ConstMap background, const FloorGeometry& geometry, const RegionMask& region, FloorPlane& floor);

private:
  // A patch that faces up.
  struct Candidate {
    int offset;  // how far below the camera its plane lies, in units of its own
    int x, y;    // pixels of the background
    int shift;
    bool selected = false;
  };
  struct Range {
    int low, high;
  };

  void ComputeCandidates(ConstMap background, const FloorGeometry& geometry, const RegionMask& region);
  std::optional<Range> FindPeak() const;
  bool TrimmedFit(const FloorGeometry& geometry, Range offsets, FloorPlane& floor);
  int64_t AreaOf(const Candidate& candidate) const;

  static constexpr int Bins = 100;
  bool m_useSSE = true;
  std::vector<int32_t> m_areaAtShift;  // of a patch, mm2 with WorldPointConverter::AreaBits fraction bits
  Array2D<uint16_t> m_background, m_offsets, m_scratch;
  std::vector<Candidate> m_candidates;
  std::vector<std::pair<int, int>> m_outliers;  // residual and candidate
  std::array<int64_t, Bins> m_histogram{};      // area by offset
};
