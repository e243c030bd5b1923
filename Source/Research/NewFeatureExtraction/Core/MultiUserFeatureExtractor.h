#pragma once

#include <XnCppWrapper.h>

#include <map>
#include <string>

#include "Research/NewFeatureExtraction/Core/FeatureExtractor.h"
#include "Research/NewFeatureExtraction/Core/FeatureExtractorSharedData.h"
#include "Research/NewFeatureExtraction/Core/UserStatistics.h"

// The skeleton tracker as a whole: one tracker for each user, and what they share of a frame.
//
//   trackers.Init(depth, sceneAnalyzer, folder);
//   trackers.LoadConfig(folder + "/FeatureExtraction.ini");
//   trackers.InitLbs();
//   trackers.AddUser(1).RequestCalibration();
//   trackers.Update();  // after the scene analyzer, for every frame
class MultiUserFeatureExtractor {
public:
  // Works at the resolution of the analyzer's labels. Throws SensorError when the frame store cannot serve the depth
  // node or the data directory lacks the joint limits.
  void Init(const xn::DepthGenerator& depth, SceneAnalyzer& sceneAnalyzer, const std::string& dataDirectory);
  // To be called before the first user is added, and before InitLbs.
  void LoadConfig(const std::string& iniPath);
  // To be called before the first user is added. Loads the learned search if the settings ask for it and its files are
  // sound.
  void InitLbs();
  bool HasLbs() const { return m_shared.lbsModel != nullptr; }

  FeatureExtractorEvents& Events() { return m_shared.events; }
  // Goes on with a new analyzer, which must have the same settings.
  void SetSceneAnalyzer(SceneAnalyzer& sceneAnalyzer) { m_shared.sceneAnalyzer = &sceneAnalyzer; }

  // These two are for evaluation. Users who are added from now on load the motion capture that this INI file names.
  void SetGroundTruthName(const std::string& iniPath) { m_strGroundTruthName = iniPath; }
  // The body labels of this user, 0 for nobody, are recorded in the data directory. There is one pair of files: each
  // new tracker of the id writes them anew.
  void SetRecordedUser(XnUserID id);

  // Users are added and removed between frames. The ids are those of the scene's users. If the id has a tracker
  // already, that is replaced.
  FeatureExtractor& AddUser(XnUserID id);
  bool RemoveUser(XnUserID id);
  void RemoveAllUsers();

  FeatureExtractor* FindUser(XnUserID id);
  const FeatureExtractor* FindUser(XnUserID id) const;

  // Runs the trackers on the frame that the scene analyzer has just analysed, in the order of their ids. That is the
  // frame store's, even if the depth node has moved on.
  void Update();

private:
  void UpdateMultiResContainer(SensorDataStore& store);
  void ComputeFrameStatistics();
  void CopySceneAnalyzerState();

  FeatureExtractorSharedData m_shared;
  std::string m_strDataDirectory;
  std::string m_strGroundTruthName;
  XnUserID m_nRecordedUser = 0;
  std::map<XnUserID, FeatureExtractor> m_users;
  UserStatistics m_statistics;
  FrameStamp m_lastFrame;
};
