#pragma once

#include "Maps/Array2D.h"
#include "Maps/ConnectedComponentDetector.h"
#include "Reports/ProfileFile.h"
#include "Users/ComponentTable.h"
#include "Users/SceneUsers.h"
#include "Users/SegmentationFrame.h"

// The first steps of user segmentation: join the pixels of a frame to components, measure those that may belong to
// people, and give each to the user who was there in the frame before.
class ComponentLabelling {
public:
  // Writes the frame's labels and edges.
  void LabelFrame(const SegmentationFrame& frame, ProfileFile& profile);

  // Fills the table from the labels. Users get their components.
  void MeasureComponents(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users);

private:
  void AccumulateComponents(const SegmentationFrame& frame, ComponentTable& components) const;

  ConnectedComponentDetector m_ccDetector;
  Array2D<uint16_t> m_depth;  // by which pixels are joined
  Array2D<uint16_t> m_shift;
  Array2D<uint8_t> m_change;  // PixelChange since the frame before
};
