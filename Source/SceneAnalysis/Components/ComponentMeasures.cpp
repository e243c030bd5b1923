/*
 * Measures labelled components: pixel count, area, center, depths and room box. There are two ways
 * to the same fields. The functions for one component scan its image box and return early when
 * their value is there, so they can be called again at little cost. The pass over the whole
 * picture clears the fields, lets AddRun gather sums in them and has FinishRuns turn these into
 * means and whole millimetres. Both need the labels and the columns and rows of the bounds
 * beforehand. MarkContactRows stands apart: it walks along the edge of one component and writes to
 * its neighbours.
 */
#include "SceneAnalysis/Components/ComponentMeasures.h"

#include <algorithm>

namespace {

// Calls visit(column, row) for the component's pixels.
template <class Visit>
void ForEachPixel(const SegmentationFrame& frame, const Component& component, int label, Visit visit) {
  // The box also holds pixels of other components, hence the comparison of labels. If its minimum
  // is above its maximum, nothing is visited.
  const Box3D<int>& bounds = component.bounds;
  for (int y = bounds.minY; y <= bounds.maxY; ++y) {
    const uint16_t* labels = frame.labels.Row(y);
    for (int x = bounds.minX; x <= bounds.maxX; ++x)
      if (labels[x] == label) visit(x, y);
  }
}

// Holes are left out: without depth they have no area and no place in the room.
bool IsUnmeasured(const Component& component) {
  return !component.isPositive && !component.noDepth;
}

// The center of a component with these sums over its pixels, in the picture and in the room.
void SetCenter(const RoomProjection& room, Component& component, int64_t sumX, int64_t sumY, int64_t sumZ) {
  // The count must not be 0 here; the callers in this file that start from a component test for
  // that first or have added a run. The room position below is that of the rounded mean, not the
  // mean of the pixels' room positions.
  component.xCenter = static_cast<int>(sumX / component.pixelCount);
  component.yCenter = static_cast<int>(sumY / component.pixelCount);
  component.zCenter = static_cast<int>(sumZ / component.pixelCount);
  const int worldY = room.WorldY(component.yCenter, component.zCenter);
  component.roomX = room.WorldX(component.xCenter, component.zCenter);
  component.roomY = room.RoomY(worldY, component.zCenter);
  component.roomZ = room.RoomZ(worldY, component.zCenter);
}

// The room box around a run of pixels with depths from near to far. Its y and z still have RoomProjection::TiltBits
// fraction bits, which ToWholeMillimetres takes off when the box is complete.
Box3D<int> RunRoomBox(const RoomProjection& room, const PixelRun& run, int near, int far) {
  Box3D<int> box;
  // Along a row, world x grows with column times depth, and the other two with depth alone, so the
  // extremes lie at the ends of both ranges and four corners are enough. The nearest pixel need
  // not be at an end of the run, so the box may be somewhat larger than the pixels need.
  for (int depth : {near, far}) {
    const int y = room.WorldY(run.row, depth);
    for (int column : {run.first, run.last})
      box.Add(room.WorldX(column, depth), room.RoomYQ10(y, depth), room.RoomZQ10(y, depth));
  }
  return box;
}

void ToWholeMillimetres(Box3D<int>& roomBox) {
  // Shifting the limits of an empty box would change the values that mark it as empty.
  if (roomBox.IsEmpty()) return;
  // World x comes in whole millimetres already. The shift rounds down below zero too: -1.5 mm
  // becomes -2.
  for (int* edge : {&roomBox.minY, &roomBox.maxY, &roomBox.minZ, &roomBox.maxZ})
    *edge >>= RoomProjection::TiltBits;
}

}  // namespace

void CountPixels(const SegmentationFrame& frame, ComponentTable& components, int label) {
  Component& component = components[label];
  if (component.pixelCount != 0) return;
  ForEachPixel(frame, component, label, [&](int, int) { ++component.pixelCount; });
}

void MeasureArea(const SegmentationFrame& frame, ComponentTable& components, int label) {
  Component& component = components[label];
  if (component.area != 0) return;
  const int32_t* pixelArea = frame.room.Converter().PixelAreaQ7Table();
  int64_t area = 0;
  // The fraction bits stay until the sum is complete. Cutting them for each pixel could lose
  // almost 1 mm2 every time, out of about 193 mm2 for a pixel at 2000 mm.
  ForEachPixel(frame, component, label, [&](int x, int y) { area += pixelArea[frame.depth(x, y)]; });
  component.area = area >> WorldPointConverter::AreaBits;
}

void ComputeComponentCenter(const SegmentationFrame& frame, ComponentTable& components, int label) {
  Component& component = components[label];
  // A mean column of 0 is possible at the left edge of the picture, so the depth is asked too.
  // Without a pixel count there is nothing to divide by, and the center stays untaken.
  if (component.xCenter != 0 || component.zCenter != 0 || component.pixelCount == 0) return;
  int64_t sumX = 0, sumY = 0, sumZ = 0;
  ForEachPixel(frame, component, label, [&](int x, int y) {
    sumX += x;
    sumY += y;
    sumZ += frame.depth(x, y);
  });
  SetCenter(frame.room, component, sumX, sumY, sumZ);
}

void MeasureDepthAndRoomBox(const SegmentationFrame& frame, ComponentTable& components, int label) {
  Component& component = components[label];
  Box3D<int>& bounds = component.bounds;
  // An untaken maximum is Box3D's lowest value, so a depth of 1 mm or more shows that this was
  // done.
  if (bounds.maxZ >= 1) return;
  for (int y = bounds.minY; y <= bounds.maxY; ++y) {
    const uint16_t* labels = frame.labels.Row(y);
    const uint16_t* depth = frame.depth.Row(y);
    // A row is taken as one run from its first to its last pixel of this label, whatever lies
    // between; near and far come from the matching pixels alone.
    int first = -1, last = -1, near = 0, far = 0;
    for (int x = bounds.minX; x <= bounds.maxX; ++x) {
      if (labels[x] != label) continue;
      if (first < 0) {
        first = x;
        near = far = depth[x];
      }
      last = x;
      near = std::min<int>(near, depth[x]);
      far = std::max<int>(far, depth[x]);
    }
    // Without this, a row that has no such pixel would bring its 0 into the minimum depth.
    if (first < 0) continue;
    bounds.minZ = std::min(bounds.minZ, near);
    bounds.maxZ = std::max(bounds.maxZ, far);
    component.roomBounds.Add(RunRoomBox(frame.room, {y, first, last}, near, far));
  }
  ToWholeMillimetres(component.roomBounds);
}

void MeasureComponent(const SegmentationFrame& frame, ComponentTable& components, int label) {
  MeasureArea(frame, components, label);
  // Has to come before the center, which is left out while the count is 0.
  CountPixels(frame, components, label);
  ComputeComponentCenter(frame, components, label);
  MeasureDepthAndRoomBox(frame, components, label);
}

void MeasureAllComponents(const SegmentationFrame& frame, ComponentTable& components) {
  // Whatever a step measured before is measured anew.
  for (int label = 1; label <= components.Count(); ++label) {
    Component& component = components[label];
    if (!IsUnmeasured(component)) continue;
    // AddRun adds to what it finds: a component of 400 pixels that was counted before would end up
    // with 800.
    component.pixelCount = 0;
    component.area = 0;
    component.xCenter = component.yCenter = component.zCenter = 0;
    // Just the depths are emptied; the columns and rows come from the labelling and are not found
    // again here.
    component.bounds.minZ = Box3D<int>::Highest;
    component.bounds.maxZ = Box3D<int>::Lowest;
    component.roomBounds = {};
  }

  const int32_t* pixelArea = frame.room.Converter().PixelAreaQ7Table();
  ForEachRun(frame, components, [&](Component& component, const PixelRun& run) {
    // The answer rests on two flags that this function does not change, so all three loops pick
    // the same components.
    if (!IsUnmeasured(component)) return;
    const uint16_t* depth = frame.depth.Row(run.row);
    for (int x = run.first; x <= run.last; ++x)
      component.area += pixelArea[depth[x]];
    AddRun(frame, component, run);
  });

  for (int label = 1; label <= components.Count(); ++label) {
    Component& component = components[label];
    // A component without pixels is passed over, as its center would be a division by 0.
    if (IsUnmeasured(component) && component.pixelCount != 0) FinishRuns(frame.room, component);
  }
}

void AddRun(const SegmentationFrame& frame, Component& component, const PixelRun& run) {
  const uint16_t* depth = frame.depth.Row(run.row);
  int near = depth[run.first], far = near, sumDepth = 0;
  for (int x = run.first; x <= run.last; ++x) {
    near = std::min<int>(near, depth[x]);
    far = std::max<int>(far, depth[x]);
    sumDepth += depth[x];
  }
  const int length = run.last - run.first + 1;
  component.pixelCount += length;
  // The sum of the columns: for 3 to 6 it is 9 * 4 / 2 = 18. Nothing is lost by halving, since
  // either the sum of the ends or the length is even.
  component.xCenter += (run.first + run.last) * length / 2;
  component.yCenter += length * run.row;
  component.zCenter += sumDepth;
  component.bounds.minZ = std::min(component.bounds.minZ, near);
  component.bounds.maxZ = std::max(component.bounds.maxZ, far);
  component.roomBounds.Add(RunRoomBox(frame.room, run, near, far));
}

void FinishRuns(const RoomProjection& room, Component& component) {
  // The center fields go in as sums and come out as means, so this may run once per component,
  // after its last run.
  SetCenter(room, component, component.xCenter, component.yCenter, component.zCenter);
  // Needs SetCenter first. The tilt turns y and z alone, so x in the room is also world x.
  component.planX = component.roomX;
  component.planZ = component.zCenter;
  component.area >>= WorldPointConverter::AreaBits;
  ToWholeMillimetres(component.roomBounds);
}

void MarkContactRows(const SegmentationFrame& frame, ComponentTable& components, int label, bool onePerRow) {
  int lastRow = -1;
  // The distance of 1 keeps the pixels visited one step inside the picture, so that all four
  // neighbours exist.
  frame.VisitEdge(label, ToRect(components[label].bounds), 1, [&](int pixel, int row) {
    for (int neighbour : frame.Neighbours(pixel)) {
      // After a contact the rest of the row is passed over, for all neighbours: if two components
      // touch in row 50, the first one found gets it.
      if (onePerRow && row == lastRow) break;
      const int otherLabel = frame.labels[neighbour];
      // Labels from Capacity on occur in the picture when there are too many components, but have
      // no entry in the table.
      if (otherLabel == label || otherLabel >= ComponentTable::Capacity) continue;
      Component& other = components[otherLabel];
      if (other.isFg || !frame.AreInContact(pixel, neighbour)) continue;
      // The rows start at the opposite extremes, so the first contact sets both. Nothing here
      // resets them; calls for several components widen the same range.
      other.firstContactRow = std::min(other.firstContactRow, row);
      other.lastContactRow = std::max(other.lastContactRow, row);
      lastRow = row;
    }
    // Goes on to the end of the edge.
    return false;
  });
}
