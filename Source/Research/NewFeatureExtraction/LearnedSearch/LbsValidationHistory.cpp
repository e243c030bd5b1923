/*
 * Keeps the torso corners and the scores of recent frames and judges from them whether the output
 * looks like a person. Update has to run once for each frame; the two questions then count how
 * many of the stored scores exceed a threshold that depends on how far the user faces the camera.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/LbsValidationHistory.h"

#include "Research/NewFeatureExtraction/LearnedSearch/PostureScores.h"
#include "Research/NewFeatureExtraction/LearnedSearch/Ramps.h"

namespace {

constexpr int MinFramesToJudge = 10;
constexpr int MinHumanPercent = 80;
constexpr int MinPlausiblePercent = 10;
constexpr int AccelerationCount = 4;  // of the newest frames
constexpr ScoreRamp SquaredAcceleration{100'000, 200'000};

// What a frame's score must exceed: this for a user who faces the camera, and a share of it for one seen from the side.
constexpr float FrontalThreshold = 0.5f;
// A facing score of 0 gives a threshold of 0.1, 0.5 gives 0.3 and 1 gives 0.5.
constexpr float ShareFromTheSide = 0.2f;

}  // namespace

void LbsValidationHistory::Update(const TrackerFrame& frame, const PoseWithOrientations& output) {
  // Pushed before the scoring, which starts at the newest frame, index 0.
  m_torsos.Push({output.GetShoulder(LeftSide).position, output.GetHip(LeftSide).position,
                 output.GetShoulder(RightSide).position, output.GetHip(RightSide).position});
  m_fFacingScore = TorsoFacingScore(output);

  LbsValidationMeasures measures = MeasureSkeleton(frame, output);
  measures.m_fSmoothness = ScoreSmoothness();
  m_measures.Push(measures);
}

// Until there are ten frames the answer is no; of ten, eight must pass.
bool LbsValidationHistory::IsConsistentlyValid() const {
  return m_measures.Count() >= MinFramesToJudge &&
         100 * CountAboveThreshold(&LbsValidationMeasures::Humanness) >= MinHumanPercent * m_measures.Count();
}

// Too few frames count in the user's favour here, and of ten a single plausible one is enough.
bool LbsValidationHistory::IsRecentOutputValid() const {
  return m_measures.Count() < MinFramesToJudge ||
         100 * CountAboveThreshold(&LbsValidationMeasures::Plausibility) >= MinPlausiblePercent * m_measures.Count();
}

// Judges the squared accelerations of shoulders and hips, in millimetres and frames.
float LbsValidationHistory::ScoreSmoothness() const {
  if (m_torsos.Count() < SmoothnessFrames) return 1;
  float sum = 0;
  // Takes the change between successive steps: positions 0, 10 and 30 give 20 - 10 = 10, squared
  // 100. The oldest frame needed is index 5.
  for (int k = 0; k < AccelerationCount; ++k) {
    const TorsoCorners &after = m_torsos[k], &at = m_torsos[k + 1], &before = m_torsos[k + 2];
    for (size_t corner = 0; corner < at.size(); ++corner)
      sum += SquaredDistance3(after[corner] - at[corner], at[corner] - before[corner]);
  }
  // The mean is over frames, not corners, so the ramp applies to the sum of all four corners.
  return Fall(sum / AccelerationCount, SquaredAcceleration);
}

int LbsValidationHistory::CountAboveThreshold(float (LbsValidationMeasures::*score)() const) const {
  // The newest facing score sets the threshold for older frames as well.
  const float threshold = FrontalThreshold * (ShareFromTheSide + (1 - ShareFromTheSide) * m_fFacingScore);
  int count = 0;
  for (int k = 0; k < m_measures.Count(); ++k)
    count += (m_measures[k].*score)() > threshold;
  return count;
}
