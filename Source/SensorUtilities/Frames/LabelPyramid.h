#pragma once

#include "SensorUtilities/Frames/Pyramid.h"

// User labels, 0 for nobody. Finer levels follow the edges of the frame store's depth maps.
class LabelPyramid : public Pyramid<xn::SceneMetaData> {
public:
  LabelPyramid() : Pyramid(true) {}

  // Fills the fine labels from the coarse ones: a fine pixel takes the label of a coarse corner of its cell that is
  // less than 100 mm away in depth. Sizes that do not fit leave the fine labels as they are.
  static void UpscaleLabel(const xn::DepthMetaData& fineDepth, const xn::SceneMetaData& coarse,
                           xn::SceneMetaData& fine);

private:
  void ResetNativeLevel() override;
  void DownscaleLevel(int from, int to) override;
  void UpscaleLevel(int from, int to) override;
};
