/*
 * Serves one map at several resolutions, computing a level when it is first asked for after a
 * fill. The flags in m_upToDate steer this: a fill clears them all and sets the native one, and
 * GetLevel sets one more for each level it derives, which can then serve as a source itself.
 * Subclasses supply the scaling for their map type.
 */
#include "SensorUtilities/Frames/Pyramid.h"

#include "SensorUtilities/Frames/MapMetaData.h"
#include "SensorUtilities/Maps/DownscaleKernels.h"
#include "SensorUtilities/Reports/SensorError.h"

template <class T>
T& Pyramid<T>::GetLevel(int resolution) {
  if (m_nNativeLevel == NoResolution || !m_upToDate[m_nNativeLevel]) throw SensorError("Pyramid is not up to date.");
  const int finest = m_bCanUpscale ? ResolutionCount - 1 : m_nNativeLevel;
  if (resolution > finest) throw SensorError("Can't give upscaled resolution");

  if (!m_upToDate[resolution]) {
    int from = resolution + 1;
    while (from < ResolutionCount && !m_upToDate[from])
      ++from;
    if (from < ResolutionCount) {
      DownscaleLevel(from, resolution);
    } else {
      from = resolution - 1;
      // Ends at the native level at the latest: it is up to date and was not found among the finer
      // ones.
      while (!m_upToDate[from])
        --from;
      UpscaleLevel(from, resolution);
    }
    m_upToDate[resolution] = true;
  }
  return m_levels[resolution];
}

template <class T>
void Pyramid<T>::SetNativeLevel(int resolution) {
  m_nNativeLevel = resolution;
  m_upToDate.fill(false);
  ResetNativeLevel();
}

template <class T>
void Pyramid<T>::Downscale(int from, const uint16_t* source, int to, uint16_t* target) {
  // From 1280x1024 to 640x480 the step is 2, and the 480 target rows use source rows 0 to 958.
  VectorPath::DownscaleDepth(source, target, ResolutionWidths[from], ResolutionHeights[from],
                             ResolutionWidths[from] / ResolutionWidths[to], ResolutionHeights[to]);
}

void DepthPyramid::DownscaleLevel(int from, int to) {
  CopyDepthMetaData(m_levels[to], m_levels[from], ResolutionWidths[to], ResolutionHeights[to]);
  Downscale(from, m_levels[from].Data(), to, m_levels[to].WritableData());
}

void ShiftPyramid::ResetNativeLevel() {
  m_levels[m_nNativeLevel].Assign(ResolutionHeights[m_nNativeLevel], ResolutionWidths[m_nNativeLevel], 0);
}

void ShiftPyramid::DownscaleLevel(int from, int to) {
  m_levels[to].Resize(ResolutionHeights[to], ResolutionWidths[to]);
  Downscale(from, m_levels[from].Data(), to, m_levels[to].Data());
}

// The template's bodies are not in the header, so a new map type needs an instance here.
template class Pyramid<xn::DepthMetaData>;
template class Pyramid<Array2D<uint16_t>>;
template class Pyramid<xn::SceneMetaData>;
