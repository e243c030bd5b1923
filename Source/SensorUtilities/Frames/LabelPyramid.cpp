/*
 * Carries user labels from one resolution to another. Going down needs only the labels, while
 * going up also reads the frame store's depth map of the finer resolution, so that depth has to
 * belong to the same frame. Each step sizes its target before it writes.
 */
#include "SensorUtilities/Frames/LabelPyramid.h"

#include <new>

#include "SensorUtilities/Frames/LabelKernels.h"
#include "SensorUtilities/Frames/MapMetaData.h"
#include "SensorUtilities/Frames/SensorDataStore.h"
#include "SensorUtilities/Reports/Log.h"

namespace {

// The callers return no status, so a failed allocation leaves as an exception.
void Resize(xn::SceneMetaData& labels, int resolution) {
  if (labels.AllocateData(ResolutionWidths[resolution], ResolutionHeights[resolution]) != XN_STATUS_OK)
    throw std::bad_alloc();
}

}  // namespace

void LabelPyramid::ResetNativeLevel() {
  Resize(m_levels[m_nNativeLevel], m_nNativeLevel);
  ClearLabelMap(m_levels[m_nNativeLevel]);
}

void LabelPyramid::DownscaleLevel(int from, int to) {
  CopySceneMetaData(m_levels[to], m_levels[from], ResolutionWidths[to], ResolutionHeights[to]);
  Downscale(from, m_levels[from].Data(), to, m_levels[to].WritableData());
}

void LabelPyramid::UpscaleLevel(int from, int to) {
  Resize(m_levels[to], to);
  UpscaleLabel(SensorDataStore::Instance().GetDepthLevel(to), m_levels[from], m_levels[to]);
}

void LabelPyramid::UpscaleLabel(const xn::DepthMetaData& fineDepth, const xn::SceneMetaData& coarse,
                                xn::SceneMetaData& fine) {
  const unsigned factor = coarse.XRes() > 0 ? fine.XRes() / coarse.XRes() : 0;
  // The kernel's corner buffers have room for MaxUpscaleFactor columns per cell, and it has a
  // single factor for both directions. The check comes before the clearing, so refused input
  // changes nothing.
  if (factor < 1 || factor > MaxUpscaleFactor || coarse.YRes() < 1 || fine.YRes() / coarse.YRes() != factor ||
      fine.XRes() != fineDepth.XRes() || fine.YRes() != fineDepth.YRes()) {
    ReportError("LabelPyramid", "invalid data in upscaleLabel");
    return;
  }
  // The kernel skips strips without any label at their corners, where old labels would otherwise
  // remain.
  ClearLabelMap(fine);
  VectorPath::UpscaleLabels(coarse.Data(), coarse.XRes(), coarse.YRes(), factor, fineDepth.Data(), fine.WritableData(),
                            fine.XRes());
}
