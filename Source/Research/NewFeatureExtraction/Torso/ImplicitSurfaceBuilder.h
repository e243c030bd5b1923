#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "Research/NewFeatureExtraction/Model/TorsoModel.h"
#include "Research/NewFeatureExtraction/Torso/DistanceTransform3D.h"

struct FeatureExtractorSettings;

// Fills a torso model's implicit surface from its slices and its bounding box, at once or a little in each frame.
class ImplicitSurfaceBuilder {
public:
  static constexpr XnVector3D UsualCellSizeMm{30, 30, 25};

  explicit ImplicitSurfaceBuilder(const FeatureExtractorSettings& settings,
                                  const XnVector3D& cellSizeMm = UsualCellSizeMm);

  // True when the surface is complete: at the 13th call, or without "AsyncCalibrationEnabled" at the second. Until
  // then the model must stay as it is, and its surface is of no use. The next call starts another build.
  bool BuildStep(TorsoModel& model);
  void Restart() { m_nNextStep = SetUp; }

  // Also gives up a build that is under way.
  void BuildAll(TorsoModel& model);

private:
  // The steps of a build. Each of the two distance transforms takes one for every axis.
  enum Step {
    SetUp,
    Rasterise,
    Seed,
    InsidePasses,
    OutsidePasses = InsidePasses + DistanceTransform3D::AxisCount,
    Convert = OutsidePasses + DistanceTransform3D::AxisCount,
    Rest,
    FirstNormals,
    LastNormals,
    StepCount
  };

  void RunStep(int step, TorsoModel& model);
  CellGrid GridAround(const Box3D<float>& boundingBox) const;
  void SeedDistances(const ImplicitSurface& surface);
  void ConvertToMillimetres(ImplicitSurface& surface) const;

  XnVector3D m_cellSizeMm;
  float m_fMarginMm;
  std::array<int32_t, 3> m_maxCellCounts;
  bool m_bAsync;

  int m_nNextStep = SetUp;
  DistanceTransform3D m_transform;
  std::vector<int32_t> m_insideDistances;  // squared, in cells, to the nearest cell of the other side
  std::vector<int32_t> m_outsideDistances;
};
