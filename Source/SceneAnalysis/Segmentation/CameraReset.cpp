/*
 * Decides after each frame which users outlive a disturbance of the camera. If the view was
 * blocked and then changed, everybody is killed. On plain motion, detected or suspected, two
 * passes follow: users who are not partially occluded are judged by how much of their last area is
 * still seen and unchanged, then hidden users follow occluders who are dead. The judgement reads
 * userMetric1 of the components, which must hold the unchanged area by user id before this runs.
 */
#include "SceneAnalysis/Segmentation/CameraReset.h"

#include <string>

#include "SensorUtilities/Reports/Log.h"

namespace {

// How much of one or two users is seen in this frame.
struct Visible {
  int64_t area = 0;        // mm2
  int64_t staticArea = 0;  // mm2 that were theirs in the frame before and did not change

  // The components may have been the user's or his partner's, 0 for none.
  void Add(const SceneUser& user, const ComponentTable& components, int userId, int partnerId) {
    for (int label : user.ccs) {
      const Component& component = components[label];
      area += component.area;
      staticArea += component.userMetric1[userId];
      if (partnerId != 0) staticArea += component.userMetric1[partnerId];
    }
  }
  // Two thirds of the last area must be seen, and four fifths of what is seen must be unchanged:
  // of 900 mm2 at least 600, and of those 480. Whole numbers avoid rounding.
  bool Covers(int64_t lastArea) const { return 3 * area >= 2 * lastArea && 10 * staticArea >= 8 * area; }
};

// Lets go of users after the camera moved or the view was blocked.
class Reset {
public:
  Reset(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users)
      : m_frame(frame), m_components(components), m_users(users) {}

  void KillEverybody() {
    for (SceneUser& user : m_users)
      Kill(user, " killed due to occlusion Kill command");
  }

  void KeepWhoDidNotMove() {
    for (SceneUser& user : m_users)
      if (user.alive && !user.partiallyOccluded) KillIfMoved(user);
    // Comes after the first loop, because only then is it known which occluders survived.
    for (SceneUser& user : m_users) {
      if (!user.alive || !user.occluded) continue;
      for (const SceneUser& occluder : m_users) {
        if (!user.occludedBy[occluder.id] || occluder.alive) continue;
        Kill(user, " killed due to the death of the occluding user (" + std::to_string(occluder.id) + ")");
        break;
      }
    }
  }

private:
  void KillIfMoved(SceneUser& user) {
    if (user.age < static_cast<uint32_t>(m_frame.background->MotionFramesBack())) {
      Kill(user, " killed due to user too young relative to the detected camera motion");
      return;
    }
    // Somebody in contact is not judged alone: the user whose contactUserId names him counts both
    // areas together, and both live or die by that sum.
    if (user.inContact) return;
    SceneUser* partner = user.contactUserId != 0 ? &m_users[user.contactUserId] : nullptr;
    Visible visible;
    int64_t lastArea = user.area;
    visible.Add(user, m_components, user.id, user.contactUserId);
    if (partner) {
      visible.Add(*partner, m_components, user.id, user.contactUserId);
      lastArea += partner->area;
    }
    if (visible.Covers(lastArea)) return;
    Kill(user, " killed due to too small area");
    if (partner) m_users.Kill(*partner, m_components);
  }

  void Kill(SceneUser& user, const std::string& reason) {
    // KillEverybody passes dead users too; they must be neither logged nor killed again.
    if (!user.alive) return;
    LogLine("UserSegmentation", XN_LOG_INFO) << m_frame.frameId << ": user " << user.id << reason;
    m_users.Kill(user, m_components);
  }

  const SegmentationFrame& m_frame;
  ComponentTable& m_components;
  SceneUsers& m_users;
};

}  // namespace

void HandleReset(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users) {
  Reset reset(frame, components, users);
  if (frame.background->MotionDuringOcclusion())
    reset.KillEverybody();
  else if (frame.background->MotionDetected() || frame.background->MotionSuspected())
    reset.KeepWhoDidNotMove();
}
