#include "SceneAnalysis/Segmentation/BackgroundNeighbours.h"

#include "SceneAnalysis/Components/ComponentMeasures.h"
#include "SceneAnalysis/PersonSize.h"
#include "SceneAnalysis/Users/UserExtent.h"

void AddBackgroundNeighbours(ComponentTable& components, int label, ComponentList& neighbours) {
  for (int other = 1; other <= components.Count(); ++other) {
    Component& component = components[other];
    if (other == label || component.isFg || !OverlapInImage(component.bounds, components[label].bounds)) continue;
    component.firstContactRow = Box3D<int>::Highest;
    component.lastContactRow = Box3D<int>::Lowest;
    neighbours.Add(other);
  }
}

bool IsOneBody(const SegmentationFrame& frame, ComponentTable& components, const ComponentList& neighbours,
               Box3D<int>& extent) {
  for (int label : neighbours) {
    Component& component = components[label];
    component.bounds.minZ = Box3D<int>::Highest;
    component.bounds.maxZ = Box3D<int>::Lowest;
    component.roomBounds = {};
    MeasureDepthAndRoomBox(frame, components, label);
    extent.minZ = std::min(extent.minZ, component.bounds.minZ);
    extent.maxZ = std::max(extent.maxZ, component.bounds.maxZ);
  }
  const WorldPointConverter& converter = frame.room.Converter();
  const float width =
      static_cast<float>(extent.maxX - extent.minX) * converter.PixelSize(converter.ClampDepth(extent.maxZ));
  return width <= MaxBodyWidth && extent.maxZ - extent.minZ <= MaxBodyDepth;
}
