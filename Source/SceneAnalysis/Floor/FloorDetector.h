#pragma once

#include <string>

#include "SceneAnalysis/Floor/FloorGeometry.h"
#include "SceneAnalysis/Floor/FloorPlane.h"
#include "SceneAnalysis/Floor/FloorPlaneSearch.h"
#include "SceneAnalysis/Floor/RegionMask.h"
#include "SceneAnalysis/ScenePoint.h"
#include "SensorUtilities/Maps/MapView.h"
#include "SensorUtilities/Reports/ProfileFile.h"

// Finds the floor as a plane in the background and keeps it from frame to frame, better with every one.
class FloorDetector {
public:
  // For maps of the converter's size; the grid converter is that of pictures of 80x60. Nothing of them is kept.
  void Init(const ShiftTables& tables, const WorldPointConverter& converter, const WorldPointConverter& gridConverter,
            bool useSSE);
  void OpenProfile(const std::string& path);

  // One frame: the background, in shifts, and the frame's own shifts. The background was learnt anew in this frame when
  // backgroundReset is set; three and more scene points bound the part of the picture in which the floor lies.
  void Update(ConstMap background, ConstMap shift, bool backgroundReset, const ScenePoints& points);

  bool IsValid() const { return m_bValid; }
  const XnPoint3D& Point() const { return m_floor.point; }     // on the floor, mm
  const XnVector3D& Normal() const { return m_floor.normal; }  // up, of length 1
  ConstMap Mask() const { return m_floor.mask; }               // not 0 on this frame's pixels of the floor
  const ShiftPlane& Plane() const { return m_floor.plane; }

private:
  bool FullSearch(ConstMap background);
  void SecondFit(ConstMap background);
  void Improve(ConstMap background);
  void MarkFloor(ConstMap background, FloorPlane& floor) const;
  void RefitPlane(ConstMap background, const FloorPlane& from, FloorPlane& floor) const;
  void MarkFrame(ConstMap shift);

  FloorGeometry m_geometry;
  FloorPlaneSearch m_search;
  RegionMask m_region;
  FloorPlane m_floor;      // the current one
  FloorPlane m_candidate;  // found by a search
  FloorPlane m_refit;      // may take the place of one of these
  bool m_bUseSSE = true;
  bool m_bValid = false;
  float m_fBestScore = 0;  // that the current floor had so far
  ProfileFile m_profile;
};
