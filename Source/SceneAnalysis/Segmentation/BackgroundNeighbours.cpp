#include "SceneAnalysis/Segmentation/BackgroundNeighbours.h"

#include "SceneAnalysis/Components/ComponentMeasures.h"
#include "SceneAnalysis/Users/BodySize.h"
#include "SceneAnalysis/Users/UserExtent.h"

void AddBackgroundNeighbours(ComponentTable& components, int label, ComponentList& neighbours) {
  for (int other = 1; other <= components.Count(); ++other) {
    Component& c = components[other];
    if (other == label || c.isFg || !OverlapInImage(c.bounds, components[label].bounds)) continue;
    c.firstContactRow = Box3D<int>::Highest;
    c.lastContactRow = Box3D<int>::Lowest;
    neighbours.Add(other);
  }
}

bool IsOneBody(const SegmentationFrame& frame, ComponentTable& components, const ComponentList& neighbours,
               Box3D<int>& extent) {
  for (int label : neighbours) {
    Component& c = components[label];
    c.bounds.minZ = Box3D<int>::Highest;
    c.bounds.maxZ = Box3D<int>::Lowest;
    c.roomBounds = {};
    MeasureDepthAndRoomBox(frame, components, label);
    extent.minZ = std::min(extent.minZ, c.bounds.minZ);
    extent.maxZ = std::max(extent.maxZ, c.bounds.maxZ);
  }
  const WorldPointConverter& converter = frame.room.Converter();
  const float width =
      static_cast<float>(extent.maxX - extent.minX) * converter.PixelSize(converter.ClampDepth(extent.maxZ));
  return width <= MaxBodyWidth && extent.maxZ - extent.minZ <= MaxBodyDepth;
}
