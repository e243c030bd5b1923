#pragma once

#include <utility>
#include <vector>

#include "SceneAnalysis/Components/ComponentTable.h"
#include "SceneAnalysis/Components/SegmentationFrame.h"
#include "SensorUtilities/Maps/Array2D.h"
#include "SensorUtilities/Maps/ConnectedComponentDetector.h"
#include "SensorUtilities/Reports/ProfileFile.h"

// The first steps of user segmentation: join the pixels of a frame to components, and measure those that may belong to
// people.
class ComponentLabelling {
public:
  // Writes the frame's labels and edges. The profile gets a lap for each of the four steps.
  void LabelFrame(const SegmentationFrame& frame, ProfileFile& profile);

  // Fills the table from the labels.
  void MeasureComponents(const SegmentationFrame& frame, ComponentTable& components);

private:
  void JoinPixels(const SegmentationFrame& frame);
  void NumberLargestFirst(MapView<uint16_t> labels);
  void AccumulateComponents(const SegmentationFrame& frame, ComponentTable& components) const;

  ConnectedComponentDetector m_ccDetector;
  Array2D<uint16_t> m_depth, m_shift;        // by which pixels are joined
  Array2D<uint8_t> m_change;                 // PixelChange since the frame before
  std::vector<std::pair<int, int>> m_sizes;  // a component's pixels, negative, and its label
  std::vector<uint16_t> m_newLabels;
};
