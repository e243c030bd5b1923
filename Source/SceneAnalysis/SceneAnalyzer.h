#pragma once

#include <XnCppWrapper.h>

#include <vector>

#include "SceneAnalysis/Farfield.h"
#include "SceneAnalysis/Floor/FloorDetector.h"
#include "SceneAnalysis/Motion/MotionDetector.h"
#include "SceneAnalysis/Records/SceneRecords.h"
#include "SceneAnalysis/SceneAnalyzerSettings.h"
#include "SceneAnalysis/ScenePoint.h"
#include "SceneAnalysis/ScenePointsSource.h"
#include "SceneAnalysis/Segmentation/UserSegmentation.h"
#include "SensorUtilities/Reports/ProfileFile.h"

class SensorDataStore;

// Who is where, and where the floor is: runs the stages of the scene analysis on every depth frame. The results are
// read in place and hold until the next frame.
class SceneAnalyzer {
public:
  // False when the frame store cannot serve this depth node; the analyzer is of no use then.
  bool Init(const xn::DepthGenerator& depth, const SceneAnalyzerSettings& settings);

  // Analyses the depth node's newest frame.
  void Update();
  // Analyses it with points that somebody outside knows to be people.
  void Update(const ScenePoints& points);
  // Also keeps these points beside the recording that is being played, for later runs.
  void UpdateAndRecord(const ScenePoints& points);

  const SceneAnalyzerSettings& Settings() const { return m_settings; }
  LabelPyramid& Labels() { return m_segmentation.CurrentLabels(); }
  const UserSegmentation& Users() const { return m_segmentation; }
  const FloorDetector& Floor() const { return m_floor; }
  const Farfield& Background() const { return m_background; }
  const MotionDetector& Motion() const { return m_motion; }

private:
  void OpenProfiles();
  void UpdateFrame();
  void RunStages(const ScenePoints& points);
  void UpdateBackground(SensorDataStore& store);
  void CollectUsers();
  void UpdateMotion(SensorDataStore& store);
  void UpdateFloor(SensorDataStore& store);

  SceneAnalyzerSettings m_settings;
  ScenePointsSource m_points;
  Array2D<uint16_t> m_shadow;
  Farfield m_background;
  MotionDetector m_motion;
  FloorDetector m_floor;
  UserSegmentation m_segmentation;
  std::vector<Farfield::User> m_users;  // as the background model sees them
  ProfileFile m_profile;
  SceneRecords m_records;
};
