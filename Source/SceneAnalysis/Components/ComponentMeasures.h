#pragma once

#include "SceneAnalysis/Components/ComponentTable.h"
#include "SceneAnalysis/Components/SegmentationFrame.h"

// The labelling steps measure the components that may be part of a user. The others are measured when a step first
// needs to know; each function does nothing when its measure is there already.

void CountPixels(const SegmentationFrame& frame, ComponentTable& components, int label);
void MeasureArea(const SegmentationFrame& frame, ComponentTable& components, int label);
// The mean column, row and depth, and where that is in the room. Needs the pixel count.
void ComputeComponentCenter(const SegmentationFrame& frame, ComponentTable& components, int label);
// The depths of "bounds" and the room box.
void MeasureDepthAndRoomBox(const SegmentationFrame& frame, ComponentTable& components, int label);
// All four, for a component that was given to a user.
void MeasureComponent(const SegmentationFrame& frame, ComponentTable& components, int label);

// Measures every component that the labelling steps left out, in one pass.
void MeasureAllComponents(const SegmentationFrame& frame, ComponentTable& components);

// Neighbouring pixels of one row with the same label.
struct PixelRun {
  int row;
  int first, last;  // columns
};

// For steps that measure many components in one pass: calls visit(component, run) for all runs of the picture that
// belong to a component, row by row.
template <class Visit>
void ForEachRun(const SegmentationFrame& frame, ComponentTable& components, const Visit& visit) {
  for (int y = 0; y < frame.height; ++y) {
    const uint16_t* labels = frame.labels.Row(y);
    for (int first = 0, last; first < frame.width; first = last + 1) {
      const int label = labels[first];
      last = first;
      while (last + 1 < frame.width && labels[last + 1] == label)
        ++last;
      if (components.Contains(label)) visit(components[label], PixelRun{y, first, last});
    }
  }
}

// Adds a run to the pixel count, the center, the depths of "bounds" and the room box; the caller sums up the area.
// Until FinishRuns the center is a sum, and there are fraction bits in the area (WorldPointConverter::AreaBits) and in
// the room box.
void AddRun(const SegmentationFrame& frame, Component& component, const PixelRun& run);
void FinishRuns(const RoomProjection& room, Component& component);

// Notes in every component that is no foreground and touches this one at nearly the same depth the rows of the contact.
// With onePerRow only the first contact of each row counts.
void MarkContactRows(const SegmentationFrame& frame, ComponentTable& components, int label, bool onePerRow);
