/*
 * Checks what the trackers write to disk and load from it: the comparison of a calibration with
 * the true body, the recorded body labels, the debug log and the motion capture. The fixture
 * renders a synthetic man, feeds each picture to a mock camera and lets the scene analyzer and
 * then the trackers work on it. A test calls Start with its settings, adds users, runs more frames
 * and reads the files back. The frame counter is shared by the camera, the truth and the expected
 * texts, so a test can name the exact frame that a file must show.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <iterator>
#include <sstream>

#include "Research/NewFeatureExtraction/Core/MultiUserFeatureExtractor.h"
#include "Research/NewFeatureExtraction/Model/TrackerDebugLog.h"
#include "Research/NewFeatureExtraction/Records/TestTable.h"
#include "SceneAnalysis/SceneAnalyzer.h"
#include "SensorUtilities/Files/TestFolder.h"
#include "Simulation/Scene/MockDepth.h"
#include "Simulation/Scene/SyntheticScene.h"

namespace {

constexpr XnUserID User = 1;

// The trackers on a man who walks in and holds the calibration pose, with their data in the current folder.
class TrackerRecordsTest : public testing::Test {
protected:
  // The length of the walk is taken before the pose is appended, so it counts only the frames of
  // waiting and walking. The pose therefore begins where Start leaves off.
  TrackerRecordsTest() {
    scene.camera.columns = 320;
    scene.camera.rows = 240;
    scene.sensor.noise = 0.5f;
    scene.people = {Simulation::Person(-2200, 3000).Wait(30).WalkTo(0, 3000)};
    arrival = scene.people[0].Length();
    scene.people[0].Take(Simulation::Psi(), 60);
    // The trackers get "." as their data directory, and their Init throws if the joint limits are
    // not there, so the files must be in place before Start.
    for (const std::string name : {"s.dat", "h.dat"})
      std::filesystem::copy(ULV_CONFIG_DIR "/" + name, name);
  }

  // Runs up to the frame in which the man has arrived; he has no tracker yet.
  void Start(const std::string& settings) {
    // The camera counts frames from 1 and the scene from 0, so camera frame 1 shows scene frame 0.
    // When Start returns, the counter stands at arrival + 1.
    camera.Feed(++frameId, scene.Render(0).depth);
    ASSERT_TRUE(analyzer.Init(camera.Node(), {}));
    trackers.Init(camera.Node(), analyzer, ".");
    trackers.LoadConfig(folder.Write("FeatureExtraction.ini", settings));
    Run(arrival);
  }
  void Run(int frames) {
    for (int i = 0; i < frames; ++i) {
      // Rendered before the counter goes up, which keeps the scene one behind the camera: scene
      // frame 40 is fed as camera frame 41.
      const Simulation::Frame& frame = scene.Render(frameId);
      camera.Feed(++frameId, frame.depth);
      analyzer.Update();
      trackers.Update();
    }
  }

  // Takes a camera frame number, hence the step back by one to the scene's.
  XnPoint3D TrueJoint(int frame, XnSkeletonJoint joint) { return scene.Render(frame - 1).people[0].joints[joint]; }
  // A live camera is the recording without a name.
  void WriteTruth(int lastFrame) {
    TestTable dump = TestTable::OfArms();
    // Covers at most 91 frames: a last frame of 150 gives 60 to 150. The lower limit of 1 keeps
    // the scene's frame number from going below 0.
    for (int frame = std::max(1, lastFrame - 90); frame <= lastFrame; ++frame) {
      // A row has 20 numbers: the user, the camera's frame number, and X, Y and Z of six joints in
      // the order listed below.
      std::vector<double>& row = dump.rows.emplace_back(std::vector<double>{User, static_cast<double>(frame)});
      const Simulation::PersonTruth& truth = scene.Render(frame - 1).people[0];
      for (const XnSkeletonJoint joint : {XN_SKEL_LEFT_SHOULDER, XN_SKEL_RIGHT_SHOULDER, XN_SKEL_LEFT_ELBOW,
                                          XN_SKEL_RIGHT_ELBOW, XN_SKEL_LEFT_HAND, XN_SKEL_RIGHT_HAND})
        row.insert(row.end(), {truth.joints[joint].X, truth.joints[joint].Y, truth.joints[joint].Z});
    }
    folder.Write("truth/.truth.out", dump.Text());
  }
  std::string Comparison() const { return folder.Read("calibrationOutput.txt"); }

  static constexpr const char* CompareMode = "[Calibration]\nCompareToGroundTruthMode=1\nPathToGroundTruth=truth\n";

  // Members are destroyed in reverse order. The trackers come after the analyzer because they keep
  // a pointer to it, and the folder comes first so that it outlives all that works with files.
  const TestFolder folder;
  Simulation::Scene scene;
  int arrival = 0;
  int frameId = 0;
  MockDepth camera{320, 240};
  SensorDataStoreReference storeReference;
  SceneAnalyzer analyzer;
  MultiUserFeatureExtractor trackers;
};

TEST_F(TrackerRecordsTest, ACalibrationIsSetBesideTheTrueBodyOnceAndGoesOn) {
  WriteTruth(arrival + 60);
  Start(CompareMode);
  FeatureExtractor& tracker = trackers.AddUser(User);
  tracker.RequestCalibration();
  Run(60);
  EXPECT_TRUE(tracker.IsCalibrated());
  const BodyParameters body = tracker.Body();
  // Read while the tracker still exists, so the line must be written at calibration. The second
  // reading, after the removal, shows that no further line follows.
  const std::string line = Comparison();
  trackers.RemoveUser(User);
  EXPECT_EQ(Comparison(), line);

  std::istringstream words(line);
  const std::vector<float> numbers(std::istream_iterator<float>(words), {});
  const auto near = [](float value, float tolerance) { return testing::FloatNear(value, tolerance); };
  const auto trueLength = [&](XnSkeletonJoint from, XnSkeletonJoint to) {
    return near(Distance3(TrueJoint(frameId, from), TrueJoint(frameId, to)), 0.01f);
  };
  // The match also demands exactly twelve numbers. Lengths that repeat the tracker's body or the
  // scene's bones may differ by only 0.01, while the frame numbers and the position get wide
  // margins.
  EXPECT_THAT(numbers, testing::ElementsAre(near(arrival + 12, 8), near(arrival + 25, 12), near(0, 50), near(200, 200),
                                            near(2950, 100), near(body.shoulderWidth, 0.01f), testing::Lt(30),
                                            near(body.height, 0.01f), testing::Lt(30), near(body.lowerArmLength, 0.01f),
                                            trueLength(XN_SKEL_LEFT_SHOULDER, XN_SKEL_RIGHT_SHOULDER),
                                            trueLength(XN_SKEL_LEFT_ELBOW, XN_SKEL_LEFT_HAND)));
}

TEST_F(TrackerRecordsTest, HeightsThatStillDisagreeWhenTheTruthEndsAreNoCalibration) {
  // The truth stops one frame earlier, so this is the first frame without any.
  const int end = arrival + 40;
  WriteTruth(end - 1);
  Start(CompareMode);
  trackers.AddUser(User).RequestCalibration();
  Run(8);  // he faces the camera, and his arms are on their way up
  // The man's height changes with every frame, in steps of 35 from 1650 up to 1825 and back, so
  // that the measured heights do not settle. The loop runs five frames past the end, yet the text
  // must name the end itself: the search is given up there and not reported again.
  while (frameId < end + 5) {
    scene.people = {Simulation::Person(0, 3000, 1650 + frameId % 6 * 35.0f).Take(Simulation::Psi(), 15)};
    Run(1);
  }
  trackers.RemoveUser(User);
  const std::string frame = std::to_string(end);
  EXPECT_EQ(Comparison(), "\n No calibration found, current frame=" + frame + ", m_maxFrame=" + frame);
}

TEST_F(TrackerRecordsTest, AUserWhoIsNeverMeasuredGetsHisLineWhenHeGoes) {
  // With no walk to wait for, Start feeds a single frame.
  arrival = 0;
  Start(CompareMode);
  trackers.AddUser(User);
  EXPECT_EQ(Comparison(), "");
  trackers.RemoveUser(User);
  EXPECT_THAT(Comparison(), testing::MatchesRegex("\n -1 -1 0 0 0 0 200 0 200 [0-9]+ 0"));
}

TEST_F(TrackerRecordsTest, NewUsersLoadTheMotionCaptureAndNothingIsWrittenUnasked) {
  arrival = 0;
  Start("");
  folder.Write("walk.txt", "TimeStamp FrameNumber\n0.5 1\n");
  // The users are kept in a std::map, so this reference stays valid when the second user is added.
  // The name is set between the two, and only the later user may have loaded the one frame.
  const FeatureExtractor& earlier = trackers.AddUser(1);
  trackers.SetGroundTruthName("walk.truth.ini");
  EXPECT_EQ(trackers.AddUser(2).GetGroundTruth().MotionCapture().Frames().size(), 1u);
  EXPECT_TRUE(earlier.GetGroundTruth().MotionCapture().Frames().empty());
  // Removing a user is what writes the line in comparison mode, so the absence of the file is
  // checked only after this.
  trackers.RemoveAllUsers();
  EXPECT_FALSE(std::filesystem::exists("calibrationOutput.txt"));
}

TEST_F(TrackerRecordsTest, TheBodyLabelsOfOneUserAreRecorded) {
  // Each file's last frame, which must show a head.
  const auto lastFrames = [] {
    std::vector<int> frames;
    for (const char* name : {"AlgoInitial.ver1.bs", "Algo.ver1.bs"}) {
      // Overwritten by every frame, so a last frame without a head gives 0 even if earlier ones
      // had one.
      int last = 0;
      BSOutput recording;
      for (recording.Play(name); recording.ReadFrame();)
        last = std::ranges::count(recording.Map(), uint16_t(BodyLabel::Head)) > 0 ? recording.FrameNumber() : 0;
      frames.push_back(last);
    }
    return frames;
  };
  Start("");
  trackers.SetRecordedUser(User);
  FeatureExtractor& tracker = trackers.AddUser(User);
  tracker.RequestCalibration();
  Run(60);
  tracker.StartTracking();
  Run(3);
  // Recording stops while the tracker lives on. The two frames that follow must not be in the
  // files, so their last frame is the current one less two.
  trackers.SetRecordedUser(0);
  Run(2);
  EXPECT_THAT(lastFrames(), testing::Each(frameId - 2));

  trackers.SetRecordedUser(User);
  Run(1);
  // The files must be complete once the tracker is gone, including the frame just run.
  trackers.RemoveUser(User);
  EXPECT_THAT(lastFrames(), testing::Each(frameId));
}

TEST_F(TrackerRecordsTest, TheDebugLogTellsForEachFrameWhatBecameOfTheLimbs) {
  Start("");
  FeatureExtractor& tracker = trackers.AddUser(User);
  tracker.RequestCalibration();
  Run(60);
  tracker.StartTracking();
  Run(2);
  // Opened only now, so that the log begins with the one frame that follows and not with the
  // calibration.
  TrackerDebugLog::Open("tracker.log");
  Run(1);
  // Closing writes out what is still buffered; without it the text read below could be cut short.
  TrackerDebugLog::Stream().close();
  const std::string log = folder.Read("tracker.log");
  EXPECT_THAT(log, testing::StartsWith("Frame " + std::to_string(frameId) + ", user 1\n"));
  for (const char* limb : {"left arm", "right arm", "left leg", "right leg"})
    EXPECT_THAT(log, testing::HasSubstr(std::string("\n") + limb + " by Tracker: "));
}

}  // namespace
