#pragma once

#include <optional>

#include "Research/NewFeatureExtraction/Calibration/MeasurementInput.h"
#include "Research/NewFeatureExtraction/Calibration/RaisedArm.h"
#include "Research/NewFeatureExtraction/Model/Joint.h"

// Where the top of the head must be: in the columns between two raised arms, well above the shoulders.
class HeadWindow {
public:
  HeadWindow(const MeasurementInput& input, const PerSide<RaisedArm>& arms, float shoulderHeight);

  bool IsEmpty() const { return m_nRightColumn <= m_nLeftColumn + 1; }
  // The highest point of the smoothed contours in the window.
  std::optional<XnPoint3D> FindHighestPoint(const Contours& contours) const;
  bool IsInTheMiddle(const XnPoint3D& headTop) const;

private:
  // The columns next to the window, which are not part of it.
  int m_nLeftColumn;
  int m_nRightColumn;

  float m_fMinHeight;
  float m_fMiddleX;
};
