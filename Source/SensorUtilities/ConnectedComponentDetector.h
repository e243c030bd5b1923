#pragma once

#include <XnCppWrapper.h>

#include <cstdint>
#include <vector>

#include "Array2D.h"
#include "Rect2D.h"

// Splits a 16-bit map into regions of connected, similar values: labels 1 to n in the raster order of the regions'
// first pixels, 0 where the map is 0. Two pixels are connected when they are neighbours left to right or top to
// bottom, both have a value, and the values differ by at most a threshold. An object keeps its buffers for the next
// frame.
class ConnectedComponentDetector {
public:
  // The two cores give the same labels; the one that works on runs is for maps of at most 240 rows.
  void UseTwoPassCore(bool use) { m_bUseTwoPass = use; }

  // Labels the part of the map inside the region. False when nothing of it lies inside the map: nothing is written.
  // Pixels outside the region are unspecified.
  bool Run(const uint16_t* values, int width, int height, const Rect2D& region, xn::SceneMetaData& labels,
           int threshold);
  void RunWithMask(const uint16_t* values, int width, int height, xn::SceneMetaData& labels, int threshold) {
    Run(values, width, height, Rect2D::Whole(width, height), labels, threshold);
  }

  // The core that works on runs. With a second map, neighbours are also connected when its values differ by at most
  // the second threshold. Clears the labels outside the region. Returns the number of regions, or -1 for a map that
  // it does not take (more than 240 rows).
  int RunTwoPass(const uint16_t* values, const uint16_t* second, uint16_t* labels, int width, int height, int threshold,
                 int secondThreshold, const Rect2D& region);

  // Labels of the last run, the background's 0 included.
  int LabelCount() const { return m_nLabelCount; }

private:
  struct PixelRun {
    int start, end, id;
  };

  void RunSinglePass(const uint16_t* values, int width, const Rect2D& region, uint16_t* labels, int threshold);

  bool m_bUseTwoPass = false;
  int m_nLabelCount = 0;
  std::vector<int32_t> m_parents;      // single-pass core: parent of each provisional label
  Array2D<int32_t> m_provisional;      // and the provisional labels
  Array2D<uint8_t> m_horizontalLinks;  // two-pass core: joined with the pixel to the right
  Array2D<uint8_t> m_verticalLinks;    // and with the pixel below
  std::vector<PixelRun> m_runs;
  std::vector<int32_t> m_rowStarts;
};
