#pragma once

#include <array>
#include <string>

#include "SceneAnalysis/Components/ComponentLabelling.h"
#include "SceneAnalysis/Components/ComponentTable.h"
#include "SceneAnalysis/Components/SegmentationFrame.h"
#include "SceneAnalysis/Farfield.h"
#include "SceneAnalysis/Floor/FloorDetector.h"
#include "SceneAnalysis/Motion/MotionDetector.h"
#include "SceneAnalysis/ScenePoint.h"
#include "SceneAnalysis/Users/SceneUsers.h"
#include "SceneAnalysis/Users/TouchingPair.h"
#include "SceneAnalysis/Users/UserHistograms.h"
#include "SensorUtilities/Frames/LabelPyramid.h"
#include "SensorUtilities/Reports/ProfileFile.h"

// The last stage of a frame: splits the depth map into connected components, gives each to one of at most ten users or
// to nobody, and leaves a map of user ids.
class UserSegmentation {
public:
  void Init(int resolution, bool useSSE);
  void OpenProfile(const std::string& path);

  // One frame, which the frame store and the other stages already hold.
  void Update(ConstMap shadow, const MotionDetector& motion, const FloorDetector& floor, Farfield& background,
              const ScenePoints& points);

  const SceneUser& GetUser(int id) const { return m_users[id]; }
  LabelPyramid& CurrentLabels() { return m_labelPyramids[m_nCurrentLabels]; }
  const ComponentTable& Components() const { return m_components; }
  const Box3D<int>& UsersBox() const { return m_usersBox; }  // around all users of this frame

private:
  void UpdateFrame(ConstMap shadow, const FloorDetector& floor, Farfield& background);
  void DetectUsers(const MotionDetector& motion, const ScenePoints& points);

  // Across frames.
  SceneUsers m_users;
  TouchingPairs m_touchingPairs;
  std::array<LabelPyramid, 2> m_labelPyramids;  // this frame's and the one before's, taking turns
  int m_nCurrentLabels = 0;
  uint64_t m_nTimestamp = 0;  // of the last frame, microseconds
  int m_nResolution = NoResolution;
  bool m_bUseSSE = true;

  // This frame.
  SegmentationFrame m_frame;
  ComponentTable m_components;
  Box3D<int> m_usersBox;

  // Storage of the steps.
  ComponentLabelling m_labelling;
  Array2D<uint8_t> m_edges;
  UserHistograms m_histograms;
  ProfileFile m_profile;
};
