/*
 * Carries a calibration from one measurement to a finished model over many calls. Begin takes over
 * what the creator measured, Continue makes one step of the surface a call, and Complete copies
 * the private model into the calibration data and ends the job. Update starts this from a held
 * pose, UpdateFromSkeleton from a skeleton; both share the private model and the running flag, so
 * a user is to be served by one job object from start to end.
 */
#include "Research/NewFeatureExtraction/Torso/TorsoModelJob.h"

#include "Research/NewFeatureExtraction/Model/FrameCut.h"

TorsoModelJob::TorsoModelJob(const FeatureExtractorSettings& settings)
    : m_settings(settings.calibrationControl),
      m_bBuildEveryFrame(settings.lbs.BuildTorsoModelEveryFrame),
      m_nResolution(settings.resolutions.handFilterRes),
      m_creator(settings),
      m_surfaceBuilder(settings) {}

TorsoModelJob::Result TorsoModelJob::Update(const TrackerFrame& frame, const CalibrationPose& pose,
                                            const TorsoDetection& detection, std::span<const HeadCandidate> heads,
                                            bool hasLearnedSearch, CalibrationState& state, CalibrationData& data) {
  // IsDue also counts the frames in the pose, so it has to be called once a frame. Once the data
  // are valid the counting stops too.
  if (data.valid || !IsDue(frame, pose, state)) return {};
  // Cleared no earlier than here, so the bits of a failed attempt can still be read in later
  // frames in which nothing is due.
  data.failureBits = 0;
  if (!state.torsoBuildRunning) {
    const bool begun = Begin(m_creator.Run(frame, detection, heads, m_model), state, data);
    // With the asynchronous setting the frame that measures does no building. Without it the first
    // step follows at once.
    if (!begun || m_settings.AsyncCalibrationEnabled) return {};
  }

  Result result{Continue(state, data)};
  if (data.valid && state.calibrationStarted && !hasLearnedSearch) {
    state.calibrationStarted = false;
    result.calibrationEnded = true;
  }
  return result;
}

FittedTorso TorsoModelJob::UpdateFromSkeleton(const TrackerFrame& frame, const GuidingSkeleton& skeleton,
                                              const TorsoDetection& detection, CalibrationState& state,
                                              CalibrationData& data) {
  data.failureBits = 0;
  if (state.torsoBuildRunning) return Continue(state, data);
  if (!Begin(m_creator.Run(frame, detection, skeleton, m_model), state, data)) return {};

  if (m_bBuildEveryFrame) {
    // Begin has just set the running flag and Complete clears it within the same call, so the next
    // call measures anew.
    m_surfaceBuilder.BuildAll(m_model);
    return Complete(state, data);
  }
  if (!m_settings.AsyncCalibrationEnabled) return Continue(state, data);

  // A valid model ends the measuring of the body, which has to stay as it was when the slices were made.
  if (!data.torsoModel.valid) {
    // The published copy gets its whole surface now, while the private model is still built step
    // by step and replaces it in Complete.
    data.torsoModel = m_model;
    m_surfaceBuilder.BuildAll(data.torsoModel);
    data.torsoModel.valid = true;
  }
  return {};
}

bool TorsoModelJob::IsDue(const TrackerFrame& frame, const CalibrationPose& pose, CalibrationState& state) const {
  if (!state.bodyMeasured) return false;
  // Comes before the settings and the pose are looked at, so a job that has begun goes on when the
  // user leaves the pose.
  if (state.torsoBuildRunning) return true;
  if (!m_settings.autoCalibrate) return false;

  const bool inPose = pose.IsHeldIn(frame.id, m_settings.strictCalibrationPose) &&
                      !IsUserCutByFrame(frame.levels[m_nResolution].region, frame.user.boundsPix[m_nResolution]);
  // One frame out of the pose starts the count anew: with a threshold of 2, the frames in, out,
  // in, in count 1, 0, 1, 2, and the last is due. A failed measurement doesn't reset it, so the
  // next frame in the pose tries again.
  state.poseFrameCount = inPose ? state.poseFrameCount + 1 : 0;
  return state.poseFrameCount >= m_settings.calibrationPoseFrameCountThreshold;
}

bool TorsoModelJob::Begin(const TorsoModelCreator::Result& measurement, CalibrationState& state,
                          CalibrationData& data) {
  // Added even when there is a torso, since a measurement can succeed and still report a cut.
  data.failureBits |= measurement.failureBits;
  if (!measurement.torso) return false;
  m_torso = *measurement.torso;
  m_surfaceBuilder.Restart();
  state.torsoBuildRunning = true;
  return true;
}

FittedTorso TorsoModelJob::Continue(CalibrationState& state, CalibrationData& data) {
  return m_surfaceBuilder.BuildStep(m_model) ? Complete(state, data) : std::nullopt;
}

FittedTorso TorsoModelJob::Complete(CalibrationState& state, CalibrationData& data) const {
  data.torsoModel = m_model;
  data.torsoModel.valid = data.valid = true;
  state.torsoBuildRunning = false;
  // The torso is the one from the measuring frame, which may be many frames back.
  return MakeTorsoCandidate(m_torso, CandidateSource::Calibration, 1);
}
