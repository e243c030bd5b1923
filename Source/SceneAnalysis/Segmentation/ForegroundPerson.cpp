#include "SceneAnalysis/Segmentation/ForegroundPerson.h"

#include <algorithm>

#include "SceneAnalysis/Components/ComponentMeasures.h"
#include "SceneAnalysis/Users/BodySize.h"
#include "SceneAnalysis/Users/UserExtent.h"

ForegroundPerson::ForegroundPerson(const SegmentationFrame& frame, ComponentTable& components,
                                   const GluingClusters& clusters, int cluster)
    : m_frame(frame),
      m_components(components),
      m_cluster(clusters.clusters[cluster]),
      m_bStrong(m_cluster.GetKind() == GluingClusters::Cluster::Strong),
      m_extent(m_cluster.box) {
  for (int label : clusters.LabelsOf(cluster)) {
    if (!IsBeforeKnownBackground(label)) {
      m_bPartlyUnknown = true;
      continue;
    }
    m_body.Add(label);
    m_nHeight += components[label].bounds.maxY - components[label].bounds.minY + 1;
  }
  m_nHeight = std::min(m_nHeight, m_cluster.box.maxY - m_cluster.box.minY);
}

bool ForegroundPerson::IsBeforeKnownBackground(int label) const {
  const Box3D<int>& bounds = m_components[label].bounds;
  const Array2D<uint16_t>& foreground = m_frame.background->GetForegroundMask();
  const Array2D<uint16_t>& background = m_frame.background->Background();
  for (int y = bounds.minY; y <= bounds.maxY; ++y)
    for (int x = bounds.minX; x <= bounds.maxX; ++x)
      if (m_frame.labels(x, y) == label && foreground(x, y) != 0 && background(x, y) != ZoFarfield::NoBackground)
        return true;
  return false;
}

bool ForegroundPerson::Complete() {
  if (m_bPartlyUnknown && !StandsOutEnough()) return false;
  for (int label : m_body)
    AddBackgroundNeighbours(m_components, label, m_neighbours);
  for (int label : m_body)
    MarkContactRows(m_frame, m_components, label, false);
  return KeepTouchingNeighbours() && (m_extent.maxY - m_extent.minY) * 8 <= m_nHeight * 10 &&
         IsOneBody(m_frame, m_components, m_neighbours, m_extent);
}

// Is what stands in front of a known background enough for a person?
bool ForegroundPerson::StandsOutEnough() const {
  if (m_body.Empty()) return false;
  if (m_bStrong) return true;
  Box3D<int> box;
  for (int label : m_body)
    box.Add(m_components[label].bounds);
  return RowsToMm(m_frame.room, box.maxY - box.minY, box.maxZ) >= MinPersonHeight;
}

// False when the foreground turns out to be a part of something larger.
bool ForegroundPerson::KeepTouchingNeighbours() {
  bool isPart = false;
  m_neighbours.RemoveIf([&](int label) {
    const Component& neighbour = m_components[label];
    isPart |= !m_bStrong && IsPartOf(neighbour);
    if (!Includes(neighbour)) return true;
    m_extent.Add(neighbour.bounds);
    return false;
  });
  return !isPart;
}

// Does the neighbour touch much of the body, and yet go on far beyond?
bool ForegroundPerson::IsPartOf(const Component& neighbour) const {
  return neighbour.lastContactRow >= 0 && !TouchesAlongHeight(neighbour) &&
         3 * (neighbour.lastContactRow - neighbour.firstContactRow) > m_nHeight;
}

// Is the neighbour a part of the body: does it touch it along its own height, or stand over or under it?
bool ForegroundPerson::Includes(const Component& neighbour) const {
  if (neighbour.lastContactRow < 0 || neighbour.userId != 0 || IsPartOf(neighbour)) return false;
  return TouchesAlongHeight(neighbour) || ShareHalfTheirColumns(neighbour.bounds, m_extent);
}
