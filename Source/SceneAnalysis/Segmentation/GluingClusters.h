#pragma once

#include <array>

#include "SceneAnalysis/Components/ComponentTable.h"
#include "SceneAnalysis/RoomProjection.h"
#include "SceneAnalysis/Segmentation/BackgroundNeighbours.h"
#include "SensorUtilities/Containers/BoundedList.h"

// Loose foreground, grouped by what stands over one another: a person whom the labelling cut into pieces is one
// cluster.
struct GluingClusters {
  // Components that stand over one another, together.
  struct Cluster {
    int64_t area = 0;       // mm2
    Box3D<int> box;         // columns, rows, depth (mm)
    int height = 0;         // mm
    bool isForced = false;  // holds a component that was cut off a user

    // May the cluster be a new user? A strong one needs less proof.
    enum Kind { Nobody, Candidate, Strong };
    Kind GetKind() const;
  };

  ComponentList LabelsOf(int cluster) const;

  ComponentList labels;
  std::array<int, ComponentTable::Capacity> clusterOf;  // by position in the list of labels
  BoundedList<Cluster, ComponentTable::Capacity> clusters;
};

GluingClusters BuildGluingClusters(const RoomProjection& room, const ComponentTable& components);
