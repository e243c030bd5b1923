#pragma once

#include <optional>
#include <vector>

#include "Research/NewFeatureExtraction/LearnedSearch/JointVotes.h"
#include "Research/NewFeatureExtraction/LearnedSearch/LbsJointState.h"
#include "Research/NewFeatureExtraction/LearnedSearch/VoteModes.h"

// Finds the joints one after the other. A vote counts the more, the better it suits the joints found before and the
// joint's own place in the last frame.
class JointSearch {
public:
  // What one frame's search goes by.
  struct Input {
    uint32_t frameId;
    XnPoint3D center;  // the user's, real
    const PerSlot<JointVotes>& votes;
    const SilhouetteWarp& warp;
    bool isAllInView;
    const PerSlot<int32_t>& boneLengths;  // mm, warped
    float motionReference;                // mm; about the most that a joint moves in a frame
  };

  JointSearch(const LbsCamera& camera, const VotingParameters& parameters);

  void FindJointModes(const Input& input, LbsJointStates& joints);
  void Reset() { m_memory = {}; }

private:
  // Where one joint was found in this frame.
  struct Finding {
    XnPoint3D position;  // warped
    int confidence;
  };
  // The last places of one joint: real, and not smoothed.
  struct Trail {
    std::optional<XnPoint3D> last;
    std::optional<XnPoint3D> beforeLast;
    int lastConfidence = 0;
  };
  // What the search knows of earlier frames.
  struct Memory {
    PerSlot<Trail> trails;
    std::optional<uint32_t> lastFrameId;
    bool lastFrameFollowed = false;
  };

  bool FollowsLastFrame(const Input& input) const { return m_memory.lastFrameId == input.frameId - 1; }
  Finding FindNeck(const LbsJointStates& joints) const;
  Finding FindJoint(int slot, const Input& input);
  std::optional<XnPoint3D> PartnerOf(int slot, const PerSlot<int32_t>& partners) const;
  std::optional<XnPoint3D> Predict(int slot, const Input& input) const;
  void WeighVotes(int slot, const Input& input);
  void Store(int slot, const Finding& finding, const Input& input, LbsJointState& joint);

  const LbsCamera& m_camera;
  const VotingParameters& m_parameters;
  Memory m_memory;

  PerSlot<std::optional<XnPoint3D>> m_warped;  // each joint's newest position
  std::vector<WeightedVote> m_weightedVotes;
};
