#pragma once

#include "SceneAnalysis/Components/ComponentTable.h"
#include "SceneAnalysis/Components/SegmentationFrame.h"
#include "SceneAnalysis/Segmentation/BackgroundNeighbours.h"
#include "SceneAnalysis/Segmentation/GluingClusters.h"

// A cluster of loose foreground that may be a person, on the way to becoming a user.
class ForegroundPerson {
public:
  ForegroundPerson(const SegmentationFrame& frame, ComponentTable& components, const GluingClusters& clusters,
                   int cluster);

  // Adds the background that belongs to the body. Is the whole still like one?
  bool Complete();

  const Box3D<int>& Extent() const { return m_extent; }
  const ComponentList& Body() const { return m_body; }
  const ComponentList& Neighbours() const { return m_neighbours; }

private:
  bool IsBeforeKnownBackground(int label) const;
  bool StandsOutEnough() const;
  bool KeepTouchingNeighbours();
  bool IsPartOf(const Component& neighbour) const;
  bool Includes(const Component& neighbour) const;

  const SegmentationFrame& m_frame;
  ComponentTable& m_components;
  const GluingClusters::Cluster& m_cluster;
  const bool m_bStrong;
  ComponentList m_body;        // in front of a known background
  ComponentList m_neighbours;  // background that touches it
  Box3D<int> m_extent;         // of both: columns, rows, depth (mm)
  int m_nHeight = 0;           // rows of the body's components, one above the other
  bool m_bPartlyUnknown = false;
};
