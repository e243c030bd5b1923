/*
 * Fills a torso model with identical slices made from the body's measures, then derives bounds,
 * surface and point samples from it.
 */
#include "Research/NewFeatureExtraction/Torso/DefaultTorsoModel.h"

#include <algorithm>

#include "Research/NewFeatureExtraction/Settings/FeatureExtractorSettings.h"
#include "Research/NewFeatureExtraction/Torso/ImplicitSurfaceBuilder.h"

void BuildDefaultTorsoModel(const BodyParameters& body, const FeatureExtractorSettings& settings, TorsoModel& model) {
  constexpr XnVector3D CellSizeMm{10, 10, 10};

  // Heights count from the torso's center: a torso of 500 mm and a neck of 100 mm span -250 to
  // 350. The count comes first because the fill below covers only existing slices.
  model.SetSliceCount(TorsoModel::SliceCount, -body.torsoHeight / 2, body.neckHeight + body.torsoHeight / 2);
  std::ranges::fill(model.slices,
                    TorsoSlice{body.defaultTorsoWidth / 2, body.defaultTorsoFrontRadius, body.defaultTorsoBackRadius});
  model.ComputeBounds();
  ImplicitSurfaceBuilder(settings, CellSizeMm).BuildAll(model);
  model.ComputePointSamples(settings.torsoFitting.TorsoModelPointSamplesNumVerticalDivisions,
                            settings.torsoFitting.TorsoModelPointSamplesNumAngleDivisions);
  model.valid = true;
}
