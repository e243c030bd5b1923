#pragma once

#include <XnCppWrapper.h>

#include <cstdint>

#include "SensorUtilities/Maps/Array2D.h"
#include "SensorUtilities/Maps/EquivalenceTable.h"
#include "SensorUtilities/Maps/PixelRunKernels.h"
#include "SensorUtilities/Maps/Rect2D.h"

// Splits a 16-bit map into regions of connected, similar values: labels 1 to n in the raster order of the regions'
// first pixels, 0 where the map is 0. Two pixels are connected when they are neighbours left to right or top to
// bottom, both have a value, and the values differ by at most a threshold. Regions after the 65535th, which only noise
// can make, get label 0. An object keeps its buffers for the next frame.
class ConnectedComponentDetector {
public:
  void UseSSE(bool use) { m_bUseSSE = use; }

  // Labels the part of the map inside the region. False when nothing of it lies inside the map: nothing is written.
  // Pixels outside the region are unspecified.
  bool Run(const uint16_t* values, int width, int height, const Rect2D& region, xn::SceneMetaData& labels,
           int threshold);
  void RunWithMask(const uint16_t* values, int width, int height, xn::SceneMetaData& labels, int threshold) {
    Run(values, width, height, Rect2D::Whole(width, height), labels, threshold);
  }
  // Labels a whole depth map. Neighbours are also connected when their shifts differ by at most the shift threshold.
  void RunDepthShift(const uint16_t* depth, const uint16_t* shift, uint16_t* labels, int width, int height,
                     int depthThreshold, int shiftThreshold);

  // Labels of the last run, the background's 0 included.
  int LabelCount() const { return m_nLabelCount; }

private:
  void Label(const LinkedMap& map, uint16_t* labels);
  void FindRuns(const LinkedMap& map);
  void NumberRuns(int y);  // gives every run of the row a label of its own
  void MergeRuns(int y);   // joins the row's runs to those that they touch in the row above
  void Relabel(const LinkedMap& map, uint16_t* labels);

  bool m_bUseSSE = true;
  int m_nLabelCount = 0;

  // What is known of the region's pixels, in padded rows. Row 0 of the links and of the labels stands above the region.
  Array2D<uint8_t> m_links;
  Array2D<uint8_t> m_marks;
  Array2D<int32_t> m_provisional;  // each run's own label; anything between the runs
  EquivalenceTable m_equivalences;
};
