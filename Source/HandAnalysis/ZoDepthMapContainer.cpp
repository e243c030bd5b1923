/*
 * Decides in which frames hands are searched for and brings a device's depth frames to the working
 * resolution. The resolution of a node and the filling of a map both go through one check, which
 * rejects sizes outside the hand resolutions.
 */
#include "HandAnalysis/ZoDepthMapContainer.h"

#include "SensorUtilities/Frames/FrameKernels.h"
#include "SensorUtilities/Maps/DownscaleKernels.h"
#include "SensorUtilities/Reports/SensorError.h"

namespace {

int HandResolutionOf(const xn::DepthMetaData& frame) {
  const int resolution = ResolutionOfSize(static_cast<int>(frame.XRes()), static_cast<int>(frame.YRes()));
  if (resolution < LowestHandResolution || resolution > HighestHandResolution)
    throw SensorError("Hands need depth maps of 80x60, 160x120, 320x240 or 640x480");
  return resolution;
}

}  // namespace

bool IsSearchFrame(const ZoDepthMapContainer& current, const ZoDepthMapContainer& previous) {
  constexpr uint32_t Interval = 5;
  if (current.frameId % Interval == 0) return true;
  // Frame 12 after frame 9 is searched, as 12 / 5 = 2 but 9 / 5 = 1: frame 10 was missed. Frame 13
  // after 12 is not.
  return !previous.depth.Empty() && current.frameId / Interval != previous.frameId / Interval;
}

int HandResolutionOf(const xn::DepthGenerator& depth) {
  xn::DepthMetaData frame;
  depth.GetMetaData(frame);
  return HandResolutionOf(frame);
}

void FillDepthMap(const xn::DepthMetaData& frame, int resolution, int maxDepth, Array2D<uint16_t>& depth) {
  const int width = ResolutionWidths[resolution];
  const int height = ResolutionHeights[resolution];
  depth.Resize(height, width);
  const uint16_t* source = frame.Data();
  // Comes before the check of the size, so that a frame without data gives a map of zeros and no
  // error.
  if (source == nullptr) {
    depth.Fill(0);
    return;
  }
  // From 640 to 160 pixels the factor is 4; from 320 to 640 the division gives 0.
  const int factor = ResolutionWidths[HandResolutionOf(frame)] / width;
  if (factor == 0) throw SensorError("The depth map is smaller than the working resolution");
  if (factor > 1) {
    VectorPath::DownscaleDepth(source, depth.Data(), width * factor, height * factor, factor, height);
    // The reduced map is already in its place, so the copy below, which gets maxDepth, runs from
    // the map onto itself.
    source = depth.Data();
  }
  VectorPath::CopyDepth(source, depth.Data(), depth.Count(), static_cast<uint16_t>(maxDepth));
}
