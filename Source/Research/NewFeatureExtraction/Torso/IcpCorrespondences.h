#pragma once

#include <span>
#include <vector>

#include "Research/NewFeatureExtraction/Settings/ResolutionSettings.h"
#include "Research/NewFeatureExtraction/Settings/TorsoFittingSettings.h"
#include "Research/NewFeatureExtraction/Torso/DepthSample.h"
#include "Research/NewFeatureExtraction/Torso/RigidTransform.h"
#include "Research/NewFeatureExtraction/Torso/TorsoFittingInput.h"

// Keeps a point of the model within a range of distances from a joint.
struct TorsoConstraint {
  // Which joint holds the point.
  enum class Type { Head, Elbow };

  Type type = Type::Head;
  Vector3DFP world;       // the joint
  Vector3DFP modelPoint;  // where the head belongs, or a shoulder
  int32_t minDistanceMm = 0;
  int32_t maxDistanceMm = 0;
};

// How far it is from a point inside the model to its surface along a unit vector, by sphere tracing. Nothing when the
// ray never gets out.
std::optional<int32_t> IntersectRayWithImplicitSurface(const ImplicitSurface& surface, const Vector3DFP& start,
                                                       const Vector3DFP& directionQ12, int32_t startDistanceMm);

// Pairs what is seen with points of the torso's model, for one step of the fit.
class IcpCorrespondences {
public:
  IcpCorrespondences(const TorsoFittingSettings& settings, const ResolutionSettings& resolutions);

  // The pairs for the model at this frame: from every "stride"-th sample, from the model's own points and from the
  // constraints, in that order. They hold until the next call.
  std::span<const PointCorrespondence> Find(const TorsoFittingInput& input, const Frame3D& torso,
                                            std::span<const DepthSample> samples, int stride,
                                            std::span<const TorsoConstraint> constraints);

private:
  // How far from the surface a sample may lie on one side, in millimetres.
  struct OutlierBand {
    explicit OutlierBand(float threshold);

    bool isUsed;
    int32_t rampStart;
    int32_t limit;
  };

  // A sample that lies in the model's grid.
  struct LocatedSample {
    const DepthSample* sample;
    Vector3DFP point;  // in the model's coordinates
    int cell;
    int32_t signedDistance;
  };

  void LocateSamples(const ImplicitSurface& surface, const Frame3DFP& torso, std::span<const DepthSample> samples,
                     int stride);
  void AddSampleCorrespondences(const TorsoFittingInput& input, const Frame3DFP& torso);
  std::optional<int32_t> WeightOf(const DepthSample& sample, int32_t signedDistance) const;
  std::optional<Vector3DFP> SurfaceAlongNormal(const TorsoModel& model, const Vector3DFP& point,
                                               const Vector3DFP& normalQ12, int32_t signedDistance) const;
  void NormalizeWeights();
  void AddModelPointCorrespondences(const TorsoFittingInput& input, const Frame3DFP& torso);
  void AddConstraintCorrespondences(const MultiResLevel& level, const Frame3DFP& torso,
                                    std::span<const TorsoConstraint> constraints);
  void Add(const PointCorrespondence& pair);

  TorsoFittingSettings m_settings;
  int m_nResolution;
  int m_nDistanceResolution;
  OutlierBand m_outside, m_inside;
  int32_t m_nRampMm;  // the factor of a sample that is no outlier
  int32_t m_nInverseRampQ16;

  std::vector<LocatedSample> m_located;
  std::vector<PointCorrespondence> m_pairs;
  int64_t m_nWeightSum = 0;
};
