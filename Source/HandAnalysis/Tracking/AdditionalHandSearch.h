#pragma once

#include <XnCppWrapper.h>

#include <cstdint>
#include <optional>
#include <span>

#include "HandAnalysis/Detection/ZoPointBox.h"
#include "HandAnalysis/Tracking/HandMask.h"
#include "HandAnalysis/Tracking/ZorHandBackgroundModel.h"
#include "HandAnalysis/ZoDepthMapContainer.h"
#include "SensorUtilities/Geometry/Box3D.h"
#include "SensorUtilities/Maps/Array2D.h"
#include "SensorUtilities/Maps/Rect2D.h"

// Looks for further hands beside those that are followed already.
class AdditionalHandSearch {
public:
  // The frame may be smaller than the background and the mask of the followed hands, of which there must be one. The
  // offsets (mm) tell how far from a followed hand another one may be. Answers the one that is nearest to any.
  std::optional<XnPoint3D> Search(const ZoDepthMapContainer& frame, const ZorHandBackgroundModel& background,
                                  const HandMask& followed, std::span<const XnPoint3D> hands,
                                  const Box3D<float>& offsets);

private:
  Array2D<uint16_t> m_searchMask;  // 1 where a further hand may be
  ZoPointBox m_candidates;
};

// The pixels of a region in the world (mm).
Rect2D ProjectBoxToImage(const WorldPointConverter& converter, const Box3D<float>& box);
