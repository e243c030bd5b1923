/*
 * Drives TorsoModelJob frame by frame on an unchanging picture and watches the calibration state,
 * the data and the returned results. The fixture's Update and UpdateFromSkeleton each stand for
 * one frame, so the tests count calls to learn when a job starts and ends. State and data belong
 * to the fixture and can be changed between frames, as a tracker would do. Settings have to be
 * changed before the first frame, which creates the job.
 */
#include "Research/NewFeatureExtraction/Torso/TorsoModelJob.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Torso/DefaultTorsoModel.h"
#include "Research/NewFeatureExtraction/Torso/TestTorsoScene.h"

namespace {

// A user whose body is measured and whose calibration has started. The picture stays the same.
class TorsoModelJobTest : public testing::Test {
protected:
  // Made on first use, because the job copies settings in its constructor: a later change would
  // not reach it.
  TorsoModelJob& Job() { return m_job ? *m_job : m_job.emplace(settings); }

  TorsoModelJob::Result Update(bool inPose, bool hasLearnedSearch = false) {
    const CalibrationPose pose{scene.frame->id, true, inPose};
    return Job().Update(*scene.frame, pose, scene.detector.Result(), scene.heads, hasLearnedSearch, state, data);
  }
  FittedTorso UpdateFromSkeleton() {
    scene.DetectFromSkeleton();
    return Job().UpdateFromSkeleton(*scene.frame, {scene.skeleton, scene.tracker.body}, scene.detector.Result(), state,
                                    data);
  }

  // Out of the pose; the last result is kept.
  int FramesUntilValid() {
    // The limit turns a job that never ends into a wrong count instead of an endless loop.
    int frames = 0;
    for (; !data.valid && frames < 50; ++frames)
      last = Update(false);
    return frames;
  }
  bool HasWholeModel() const {
    // The flag alone would not show that the surface was built. The signed distance is negative
    // inside, so the torso's origin has to lie more than 40 mm deep.
    return data.torsoModel.valid && data.torsoModel.surface.GetSignedDistance({0, 0, 0}) < -40;
  }

  TestTorsoScene scene{{}};
  FeatureExtractorSettings settings;
  CalibrationState state{.calibrationStarted = true, .bodyMeasured = true};
  CalibrationData data;
  TorsoModelJob::Result last;

private:
  std::optional<TorsoModelJob> m_job;
};

TEST_F(TorsoModelJobTest, OneFrameInThePoseEndsTheCalibration13FramesLater) {
  Update(false);
  EXPECT_FALSE(state.torsoBuildRunning) << "the lenient pose is not enough";
  EXPECT_FALSE(Update(true).firstTorso);
  EXPECT_TRUE(state.torsoBuildRunning);
  EXPECT_FALSE(data.torsoModel.valid);

  // These frames are out of the pose, which shows that a running job no longer needs it. The
  // measuring frame above is not among the 13.
  EXPECT_EQ(FramesUntilValid(), 13);
  EXPECT_TRUE(HasWholeModel());
  EXPECT_TRUE(last.calibrationEnded);
  ASSERT_TRUE(last.firstTorso);
  EXPECT_LT(Distance3(last.firstTorso->m_frame.origin, scene.skeleton.pose.torso.origin), 100);
  EXPECT_FALSE(state.torsoBuildRunning || state.calibrationStarted);
  // The data are valid now, so a further frame in the pose starts nothing.
  EXPECT_FALSE(Update(true).firstTorso);
}

TEST_F(TorsoModelJobTest, WithoutAsyncItTakesOneMoreFrameAndALearnedSearchReportsForItself) {
  settings.calibrationControl.AsyncCalibrationEnabled = false;
  // The frame that measures also makes the first step here, and the second frame completes the
  // model.
  EXPECT_FALSE(Update(true, true).firstTorso);
  last = Update(false, true);
  EXPECT_TRUE(last.firstTorso && data.valid && HasWholeModel());
  EXPECT_FALSE(last.calibrationEnded);
  // With a learned search the flag is left for that search to clear.
  EXPECT_TRUE(state.calibrationStarted);
}

TEST_F(TorsoModelJobTest, WaitsForTheBodyAndForEnoughFramesInARow) {
  settings.calibrationControl.calibrationPoseFrameCountThreshold = 2;
  state.bodyMeasured = false;
  // Frames before the body is measured must not count. If these two did, the first frame after
  // them would already start the job. As it is, the count goes 1, 0, 1 and then 2.
  Update(true);
  Update(true);
  state.bodyMeasured = true;
  Update(true);
  Update(false);
  Update(true);
  EXPECT_FALSE(state.torsoBuildRunning);
  Update(true);
  EXPECT_TRUE(state.torsoBuildRunning);
}

TEST_F(TorsoModelJobTest, AUserCutByThePictureStartsCountingAnew) {
  settings.calibrationControl.calibrationPoseFrameCountThreshold = 2;
  Update(true);
  UserInfo cutUser = scene.frame->user;
  // A box that reaches row 0 touches the picture's edge, which makes the frame count as out of the
  // pose although the pose itself is held.
  cutUser.boundsPix[QQVGA].minY = 0;
  const TrackerFrame& whole = *scene.frame;
  const TrackerFrame cut{whole.id,          whole.timestamp, whole.workLevel, whole.levels, whole.store,
                         whole.sceneLabels, whole.edges,     whole.floor,     cutUser,      whole.body};
  Job().Update(cut, {cut.id, true, true}, scene.detector.Result(), scene.heads, false, state, data);
  Update(true);
  EXPECT_FALSE(state.torsoBuildRunning);
  Update(true);
  EXPECT_TRUE(state.torsoBuildRunning);
}

TEST_F(TorsoModelJobTest, TriesAgainAfterAFailureAndStartsAfreshAfterAnAbort) {
  scene.heads.clear();
  Update(true);
  EXPECT_EQ(data.failureBits, CalibrationFailure::HeadProb);
  EXPECT_FALSE(state.torsoBuildRunning);

  scene.Show();
  // One frame measures and five make steps, so the job is given up half way.
  for (int frame = 0; frame < 6; ++frame)
    Update(true);
  EXPECT_EQ(data.failureBits, 0u);
  state.torsoBuildRunning = false;
  Update(true);
  // The full 13 frames are needed again. If the steps from before the abort were kept, the model
  // would be ready sooner.
  EXPECT_EQ(FramesUntilValid(), 13);
  EXPECT_TRUE(HasWholeModel());
}

TEST_F(TorsoModelJobTest, TheDefaultModelStaysWholeUntilItIsReplaced) {
  BuildDefaultTorsoModel(data.body, settings, data.torsoModel);
  // One measuring frame and 12 steps leave the default model, with its half width of 200, in use.
  // The 14th frame makes the last step and swaps the models.
  for (int frame = 0; frame < 13; ++frame) {
    Update(true);
    EXPECT_TRUE(HasWholeModel());
    EXPECT_EQ(data.torsoModel.slices[7].halfWidth, 200);
  }
  Update(true);
  EXPECT_TRUE(data.valid && HasWholeModel());
  EXPECT_LT(data.torsoModel.slices[7].halfWidth, 190);
}

TEST_F(TorsoModelJobTest, FromASkeletonTheModelIsValidAtOnceAndTheCalibration13FramesLater) {
  // Clears "bodyMeasured" and "calibrationStarted" as well: this way of calibrating waits for
  // neither.
  state = {};
  for (int frame = 0; frame < 13; ++frame) {
    EXPECT_FALSE(UpdateFromSkeleton());
    EXPECT_TRUE(HasWholeModel() && state.torsoBuildRunning && !data.valid);
  }
  EXPECT_EQ(UpdateFromSkeleton().value().m_frame.origin, scene.skeleton.pose.torso.origin);
  EXPECT_TRUE(HasWholeModel() && !state.torsoBuildRunning && data.valid);
}

TEST_F(TorsoModelJobTest, BuiltInEveryFrameAFailureKeepsTheLastModel) {
  settings.lbs.BuildTorsoModelEveryFrame = true;
  EXPECT_TRUE(UpdateFromSkeleton());
  EXPECT_TRUE(UpdateFromSkeleton());
  // Moves the skeleton but not the picture, so the two no longer match and the measurement fails.
  // The data must keep the model and the validity of the frame before.
  scene.skeleton.pose.torso.origin.Y += 300;
  EXPECT_FALSE(UpdateFromSkeleton());
  EXPECT_TRUE(HasWholeModel() && !state.torsoBuildRunning && data.valid);
  EXPECT_GT(data.torsoModel.slices[7].halfWidth, 100);
}

}  // namespace
