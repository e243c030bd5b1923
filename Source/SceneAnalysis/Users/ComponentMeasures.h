#pragma once

#include "Users/ComponentTable.h"
#include "Users/SegmentationFrame.h"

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

// The centre of a component with these sums over its pixels, in the picture and in the room.
void SetCenter(const RoomProjection& room, Component& component, int64_t sumX, int64_t sumY, int64_t sumZ);

// The room box around a run of pixels with depths from near to far. Its y and z still have RoomProjection::TiltBits
// fraction bits, which ToWholeMillimetres takes off when the box is complete.
Box3D<int> RunRoomBox(const RoomProjection& room, int firstColumn, int lastColumn, int row, int near, int far);
void ToWholeMillimetres(Box3D<int>& roomBox);

// Notes in every component that is no foreground and touches this one at nearly the same depth the rows of the contact.
// With onePerRow only the first contact of each row counts.
void MarkContactRows(const SegmentationFrame& frame, ComponentTable& components, int label, bool onePerRow);
