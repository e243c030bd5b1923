#include "Research/NewFeatureExtraction/Silhouette/BodySegmentation.h"

#include "SensorUtilities/Frames/RecordingSource.h"

BodySegmentation::BodySegmentation(const BodySegmentationSettings& settings, const ResolutionSettings& resolutions)
    : m_labelling(settings, resolutions.bodySegmentationRes) {
  m_labels.coarse.resolution = resolutions.bodySegmentationRes;
  m_labels.upscaled.resolution = resolutions.bodySegmentationUpscaledRes;
}

void BodySegmentation::Run(const TrackerFrame& frame, const SkeletonPose& previous, const MotionModel& motion,
                           const TorsoModel& torsoModel) {
  const MultiResLevel& coarse = frame.levels[m_labels.coarse.resolution];
  const MultiResLevel& fine = frame.levels[m_labels.upscaled.resolution];
  const UserInfo& user = frame.user;

  m_labelling.LabelFromPose(frame, previous, motion, torsoModel);
  m_cleanup.Run(PoseLabels(), coarse.depth, Truncate(user.boundsRW.minZ), Truncate(user.boundsRW.maxZ),
                m_labels.coarse);
  m_upscaler.Upscale(m_labels.coarse, fine.depth, fine.labels, user.id, m_labels.upscaled);
  if (m_pRecorder) m_pRecorder->WriteRecordedFrame(frame.id, PoseLabels(), m_labels.coarse);
}

void BodySegmentation::StartRecording(const std::string& dataDirectory) {
  m_pRecorder = std::make_unique<BodyLabelRecorder>(JoinPath(dataDirectory, "Algo"));
}
