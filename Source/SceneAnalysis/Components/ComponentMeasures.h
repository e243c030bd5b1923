#pragma once

#include "SceneAnalysis/Components/ComponentTable.h"
#include "SceneAnalysis/Components/SegmentationFrame.h"

// The labelling steps measure the components that may be part of a user. The others are measured when a step first
// needs to know; each function does nothing when its measure is there already.

void CountPixels(const SegmentationFrame& frame, ComponentTable& components, int label);
void MeasureArea(const SegmentationFrame& frame, ComponentTable& components, int label);
// Needs the pixel count.
void ComputeComponentCenter(const SegmentationFrame& frame, ComponentTable& components, int label);
// The depths of "bounds" and the room box.
void MeasureDepthAndRoomBox(const SegmentationFrame& frame, ComponentTable& components, int label);
// All of these, for a component that was given to a user.
void MeasureComponent(const SegmentationFrame& frame, ComponentTable& components, int label);

// Measures every component that the labelling steps left out, in one pass.
void MeasureAllComponents(const SegmentationFrame& frame, ComponentTable& components);

// Pixels of one row with the same label.
struct PixelRun {
  int first, last;  // columns
  int row;
  int near, far;  // mm
  int sumDepth;
};
// For steps that measure many components in one pass: the pixel count, the centres, the depths of "bounds" and the room
// box, run by run. The area is summed up by the caller. Until FinishRuns the centres are sums, and there are fraction
// bits in the area (WorldPointConverter::AreaBits) and in the room box.
void AddRun(const RoomProjection& room, Component& component, const PixelRun& run);
void FinishRuns(const RoomProjection& room, Component& component);

// Notes in every component that is no foreground and touches this one at nearly the same depth the rows of the contact.
// With onePerRow only the first contact of each row counts.
void MarkContactRows(const SegmentationFrame& frame, ComponentTable& components, int label, bool onePerRow);
