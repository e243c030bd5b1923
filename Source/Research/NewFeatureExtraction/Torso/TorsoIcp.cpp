/*
 * Fits a torso frame to depth samples by repeated small motions. Both public runs copy the initial
 * frame and hand it to RunPass, which calls ComputeICPStep for the steps of a round until a step
 * fails, the frame comes to rest or the rounds run out. A step pairs samples with the model, lets
 * EstimateMotion find the motion that its type permits, and appends that to the current frame. The
 * center-of-mass constraint, if switched on, acts after a step that moves and again at the end of
 * a pass.
 */
#include "Research/NewFeatureExtraction/Torso/TorsoIcp.h"

#include <algorithm>

#include "Research/NewFeatureExtraction/Torso/CenterOfMassConstraint.h"

namespace {

constexpr int CoarseStride = 3;
constexpr int FineRounds = 2;
constexpr int MinSamplesPerStep = 30;  // the stride leaves no fewer
constexpr float MinTiltSine = 1e-8f;
constexpr XnVector3D UpAxis{0, 1, 0};

bool TurnsAboutHead(IcpType type) {
  return type == IcpType::FullRotation || type == IcpType::BendOnly || type == IcpType::TwistOnly;
}

// What one step does to the model, in the model's own coordinates.
struct StepMotion {
  Frame3D motion;
  bool isIdle = false;  // the frame stays exactly as it is
};

std::optional<StepMotion> EstimateMotion(std::span<const PointCorrespondence> pairs, IcpType type,
                                         const Vector3DFP& center) {
  const auto asStep = [](const std::optional<Frame3D>& motion) {
    return motion ? std::optional(StepMotion{*motion}) : std::nullopt;
  };
  const AxisMotion axisMotion = TurnsAboutHead(type) ? AxisMotion::TurnOnly : AxisMotion::TurnAndSlide;
  if (type == IcpType::TwistOnly || type == IcpType::FreeTwist)
    return asStep(ComputeTwistTransform(pairs, center, axisMotion));

  const std::optional<CorrespondenceMoments> moments = ComputeCorrespondenceMoments(pairs, center);
  if (!moments) return std::nullopt;
  if (type == IcpType::FullTransformation) return asStep(ComputeRigidTransformFromMoments(*moments));

  const std::optional<XnMatrix3X3> rotation = ComputeRotationUsingSVD(moments->products);
  if (!rotation) return std::nullopt;
  // The origin is left unset, since ComputeICPStep places such a torso by hanging it below the
  // head.
  if (type == IcpType::FullRotation) return StepMotion{{.orientation = *rotation}};

  // A bend goes the way in which the free rotation tilts the torso.
  const XnVector3D bendAxis = Cross(UpAxis, *rotation * UpAxis);
  // The cross product of two unit vectors is as long as the sine of the angle between them. A
  // rotation that is all twist leaves the up axis in place, so there is no axis to normalize. This
  // counts as a step done, not as a failure, and the round goes on.
  if (Length(bendAxis) < MinTiltSine) return StepMotion{{}, true};
  return StepMotion{ComputeAxisConstrainedTransform(*moments, Normalize3(bendAxis), axisMotion)};
}

}  // namespace

TorsoIcp::TorsoIcp(const TorsoFittingSettings& settings, const ResolutionSettings& resolutions)
    : m_settings(settings), m_fStopAngleCosine(settings.StopAngleCosine()), m_correspondences(settings, resolutions) {}

std::optional<Frame3D> TorsoIcp::RunICP(const Problem& problem, const Frame3D& initial, const Step& step) {
  if (step.samples.empty()) return std::nullopt;
  Frame3D torso = initial;
  RunPass(problem, {&step, 1}, 1, m_settings.MaxICPIterations, torso);
  return torso;
}

std::optional<Frame3D> TorsoIcp::RunStaggeredICP(const Problem& problem, const Frame3D& initial, const Step& first,
                                                 const Step& second) {
  if (first.samples.empty()) return std::nullopt;
  const Step steps[] = {first, second};
  Frame3D torso = initial;
  const int coarseRounds = RunPass(problem, steps, CoarseStride, m_settings.MaxICPIterations, torso);
  if (coarseRounds == 0) return std::nullopt;
  // Fewer rounds than the limit mean that the pass converged, or that a step failed after a full
  // round. With a limit of 40, converging in round 40 itself also skips the fine pass.
  if (coarseRounds < m_settings.MaxICPIterations && RunPass(problem, steps, 1, FineRounds, torso) == 0)
    return std::nullopt;
  return torso;
}

// Answers how many rounds through all the steps it has finished.
int TorsoIcp::RunPass(const Problem& problem, std::span<const Step> steps, int stride, int maxRounds, Frame3D& torso) {
  const auto take = [&](const Step& step) {
    const std::optional<Frame3D> next = ComputeICPStep(problem, torso, step, stride);
    if (next) torso = *next;
    return next.has_value();
  };

  int rounds = 0;
  while (rounds < maxRounds) {
    const Frame3D previous = torso;
    // all_of stops at the first step that fails. Steps before it in that round have already moved
    // the torso and stay in effect, though the round is not counted.
    if (!std::ranges::all_of(steps, take)) break;
    ++rounds;
    if (HasConverged(previous, torso)) break;
  }
  torso = Constrained(problem, torso);
  return rounds;
}

std::optional<Frame3D> TorsoIcp::ComputeICPStep(const Problem& problem, const Frame3D& current, const Step& step,
                                                int stride) {
  const int count = static_cast<int>(step.samples.size());
  // Sixty samples at stride 3 would leave 20, so the stride becomes 60 / 30 = 2. Below 30 samples
  // the division gives 0, and the stride is held at 1.
  if (count / stride < MinSamplesPerStep) stride = std::max(count / MinSamplesPerStep, 1);
  const auto pairs = m_correspondences.Find(problem.input, current, step.samples, stride, problem.constraints);

  const bool aboutHead = TurnsAboutHead(step.type);
  const Vector3DFP center = aboutHead ? ToFixedPoint(current.ToLocal(problem.head), 0) : Vector3DFP{};
  const std::optional<StepMotion> estimate = EstimateMotion(pairs, step.type, center);
  if (!estimate) return std::nullopt;
  if (estimate->isIdle) return current;

  // The motion is given in the model's coordinates, hence on the right; on the left it would turn
  // the torso about the world's axes.
  const XnMatrix3X3 orientation = current.orientation * estimate->motion.orientation;
  return Constrained(problem, aboutHead ? HangBelowHead(orientation, problem.head, problem.input.frame.body)
                                        : Frame3D{current.ToWorld(estimate->motion.origin), orientation});
}

bool TorsoIcp::HasConverged(const Frame3D& previous, const Frame3D& next) const {
  // Either threshold at 0 switches the test off, and a pass then runs all its rounds unless a step
  // fails.
  if (m_settings.ICPStopDisplacementThreshold == 0 || m_settings.ICPStopAngleThresholdDeg == 0) return false;
  if (SquaredDistance3(previous.origin, next.origin) > m_settings.StopDisplacementSquared()) return false;
  // The trace of a rotation is 1 + 2 cos(angle): no turn gives 3, and so a cosine of 1. A larger
  // cosine means a smaller angle, hence the >=.
  return (Trace(Transpose(previous.orientation) * next.orientation) - 1) * 0.5f >= m_fStopAngleCosine;
}

Frame3D TorsoIcp::Constrained(const Problem& problem, const Frame3D& torso) const {
  if (!m_settings.ConstrainTorsoToContainApproximateCOM) return torso;
  const TorsoFittingInput& input = problem.input;
  return ConstrainToContainCenterOfMass(input.model, input.frame.body, torso, problem.head, input.detection.position);
}
