#pragma once

#include <vector>

#include "Research/NewFeatureExtraction/Model/MedialAxisResult.h"
#include "Research/NewFeatureExtraction/Model/TrackerFrame.h"
#include "Research/NewFeatureExtraction/Settings/MedialAxisSettings.h"
#include "Research/NewFeatureExtraction/Silhouette/AxisLine.h"

// Traces the center lines of a user's silhouette, at the resolution of the frame's edge distances. Where a thin line
// ends in the open is an extreme point; where it is also low, long and straight, a foot.
class MedialAxis {
public:
  explicit MedialAxis(const MedialAxisSettings& settings) : m_settings(settings) {}

  const MedialAxisResult& Update(const TrackerFrame& frame);
  const MedialAxisResult& Result() const { return m_result; }

private:
  void GrowLines(const TrackerFrame& frame, AxisCourse course, std::vector<XnPoint3D>& extremes);
  void ProcessLine(const TrackerFrame& frame, AxisCourse course, std::vector<XnPoint3D>& extremes);
  void ProcessEnd(const TrackerFrame& frame, const AxisEnd& end, std::vector<XnPoint3D>& extremes);
  void MergeExtremePoints();
  bool AreOnePoint(const XnPoint3D& a, const XnPoint3D& b) const;

  MedialAxisSettings m_settings;

  std::vector<AxisPoint> m_line;
  std::vector<XnPoint3D> m_downwardExtremes;  // those of the other course are collected in the result
  MedialAxisResult m_result;
};
