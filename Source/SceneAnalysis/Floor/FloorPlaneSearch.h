#pragma once

#include <array>
#include <optional>
#include <vector>

#include "SceneAnalysis/Floor/FloorGeometry.h"
#include "SceneAnalysis/Floor/FloorPlane.h"
#include "SceneAnalysis/Floor/RegionMask.h"
#include "SensorUtilities/Maps/MapView.h"

// Finds a floor of which nothing is known yet: looks for small patches in the lower third of the background that face
// up, and fits a plane to those that lie about equally far below the camera.
//
//   search.Start(background, geometry, region);
//   while (search.FindPlane(geometry, floor)) { ... }
class FloorPlaneSearch {
public:
  // The grid converter is that of pictures of 80x60.
  void Init(const ShiftTables& tables, const WorldPointConverter& gridConverter, bool useSSE);

  void Start(ConstMap background, const FloorGeometry& geometry, const RegionMask& region);

  // Fills in plane, point and normal of what may be the floor, the lowest first. False when there is nothing more.
  bool FindPlane(const FloorGeometry& geometry, FloorPlane& floor);

private:
  // A patch that faces up.
  struct Candidate {
    int offset;  // how far below the camera its plane lies, in units of its own
    int x, y;    // pixels of the background
    int shift;
  };
  // A maximum of the histogram, which may be a plane.
  struct Peak {
    int bin;
    int low, high;  // offsets that belong to it
  };
  // The candidates to which a plane is fitted.
  struct Selection {
    std::vector<Candidate> candidates;
    PlaneFit fit;
    int64_t area = 0;  // in the unit of m_areaAtShift
  };

  void FindPatches(const FloorGeometry& geometry);
  void DropPatches(const RegionMask& region);
  void CollectCandidates();
  std::optional<Peak> FindPeak() const;
  bool TrimmedFit(const FloorGeometry& geometry, const Peak& peak, FloorPlane& floor);
  void Select(const Peak& peak);
  void FindOutliers(const ShiftPlane& plane, int fractionBits);
  void DropWorstOutliers();
  int64_t AreaOf(const Candidate& candidate) const;

  static constexpr int Bins = 100;
  bool m_bUseSSE = true;
  std::vector<int32_t> m_areaAtShift;  // of a patch, mm2 with WorldPointConverter::AreaBits fraction bits
  int m_nStep = 1;                     // pixels of the background from cell to cell
  Array2D<uint16_t> m_background, m_offsets, m_scratch;
  std::vector<Candidate> m_candidates;
  Selection m_selection;                        // those of a peak
  std::vector<std::pair<int, int>> m_outliers;  // residual and selected candidate
  std::array<int64_t, Bins> m_histogram{};      // area by offset
  int m_nEndBin = 0;                            // peaks from here on have been tried
};
