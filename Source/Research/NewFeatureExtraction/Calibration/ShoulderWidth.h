#pragma once

#include <optional>
#include <span>
#include <vector>

#include "Research/NewFeatureExtraction/Calibration/RaisedArm.h"
#include "Research/NewFeatureExtraction/Model/Joint.h"

// What one frame shows of a user's arms, shoulders and head.
struct UpperBody {
  // From what the shoulders were measured.
  enum class Method {
    None,         // no two arms were found, and only the head's top may be known
    Arms,         // from the elbows along the upper arms
    ArmsAndHead,  // from the elbows and the top of the head
  };

  Method method = Method::None;
  float shoulderWidth = 0;
  PerSide<RaisedArm> arms{};
  XnPoint3D shoulderCenter{0, 0, 0};  // only by the arms
  std::optional<XnPoint3D> headTop;
};

// Finds two raised arms among the limbs, and between them the shoulders of a body of the usual proportions.
class ShoulderWidth {
public:
  explicit ShoulderWidth(bool clampElbow);

  UpperBody Measure(const MeasurementInput& input, std::span<LimbPair> pairs);

private:
  UpperBody MeasureShoulderWidthFromArms(const MeasurementInput& input, std::span<LimbPair> pairs);
  UpperBody MeasureShoulderWidthFromHead(const MeasurementInput& input, std::span<LimbPair> pairs);

  bool m_bClampElbow;
  std::vector<RaisedArm> m_arms;
};
