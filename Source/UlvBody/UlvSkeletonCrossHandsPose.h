#pragma once

#include <map>
#include <optional>
#include <vector>

#include "UlvBody/UlvCrossHandsTracks.h"
#include "UlvBody/UlvSkeletonGenerator.h"

// The user node with "CrossHandsPose", which it finds in the joints of tracked users. That pose is reported in every
// frame in which it is held.
class UlvSkeletonCrossHandsPose : public UlvSkeletonGenerator {
public:
  UlvSkeletonCrossHandsPose(const xn::DepthGenerator& depth, const xn::SceneAnalyzer& scene,
                            const XnChar* configurationDir);

  // "CrossHandsPose" may be asked for before the user is there.
  XnStatus StartPoseDetection(const XnChar* pose, XnUserID user) override;
  XnStatus StopPoseDetection(XnUserID user) override;
  XnStatus StopSinglePoseDetection(XnUserID user, const XnChar* pose) override;
  XnStatus StopTracking(XnUserID user) override;

protected:
  static constexpr const char* CrossHandsPose = "CrossHandsPose";

  void UpdatePoses() override;

private:
  // A user whose hands are watched.
  struct Watch {
    UlvCrossHandsTracks tracks;
    bool isInPose = false;
  };
  // What a frame has shown of a watched user.
  struct Finding {
    XnUserID user;
    std::optional<UlvCrossHandsTracks::Verdict> verdict;  // none for a user who is not tracked
  };

  UlvCrossHandsTracks::Joints GetHandsAndElbows(XnUserID user);
  void ReportFindings();
  void LeavePose(XnUserID user, Watch& watch);

  std::map<XnUserID, Watch> m_watched;
  std::vector<Finding> m_findings;  // of this frame
};
