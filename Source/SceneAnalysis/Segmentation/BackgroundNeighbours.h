#pragma once

#include "SceneAnalysis/Components/ComponentTable.h"
#include "SceneAnalysis/Components/SegmentationFrame.h"
#include "SensorUtilities/Containers/BoundedList.h"

// Labels of components.
using ComponentList = BoundedList<int, ComponentTable::Capacity>;

// Background that may be the rest of a body of which the component is a part: every component that is no foreground
// and meets it in the picture is added to the list, its contact rows emptied.
void AddBackgroundNeighbours(ComponentTable& components, int label, ComponentList& neighbours);

// Does the component touch the one that it was marked against along most of its height?
inline bool TouchesAlongHeight(const Component& component) {
  return (component.lastContactRow - component.firstContactRow) * 10 >=
         (component.bounds.maxY - component.bounds.minY) * 8;
}

// Measures the neighbours' depths anew and adds them to the extent. Is it still no larger than a body?
bool IsOneBody(const SegmentationFrame& frame, ComponentTable& components, const ComponentList& neighbours,
               Box3D<int>& extent);
