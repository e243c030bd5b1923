/*
 * Takes one frame from depth map to suspects. FindEdges fills m_depth and m_edges, blocks and
 * clusters are built from them, and UpdateSuspected matches the suspects of earlier frames with
 * the new clusters. EraseSuspected and NewSuspects act on what it leaves in m_clusterOf and
 * m_nearSuspect, so the order in Update is fixed. A suspect without a cluster in a single frame is
 * gone, and its history with it.
 */
#include "SceneAnalysis/Motion/MotionDetector.h"

#include <algorithm>
#include <cmath>

#include "SceneAnalysis/Motion/EdgeKernels.h"

namespace {

constexpr float MaxStep = 100;  // mm from one frame to the next
constexpr int NoCluster = -1;
constexpr int NoSuspect = -1;

// Do both share at least half of the taller one's rows?
bool OverlapInHeight(const MotionCluster& cluster, const Box3D<int>& box) {
  // Rows 20 to 109 and 48 to 106 share 58 of 89, and 116 >= 89 passes. Ranges that lie apart give
  // a negative number and fail.
  const int common = std::min(cluster.bottomRow, box.maxY) - std::max(cluster.topRow, box.minY);
  return 2 * common >= std::max(cluster.bottomRow - cluster.topRow, box.maxY - box.minY);
}

}  // namespace

// The Skip and Run calls in Update fill these columns in order up to Total, so a step added there
// needs a heading here.
void MotionDetector::OpenProfile(const std::string& path) {
  m_profile.Open(
      path,
      "---,  ---,  Derivate,  CreateBlocks,  UpdateBlocks,  MergeBlocks,  UpdateClusters,  UpdateSuspected,  "
      "EraseSuspected,  NewSuspects,  Total");
}

void MotionDetector::Update(const MotionFrame& frame) {
  m_profile.BeginRow();
  m_profile.Skip(2);
  m_profile.Run(&MotionDetector::FindEdges, this, frame);
  m_profile.Run(&MotionBlocks::Find, m_blocks, m_edges, m_depth, frame.room);
  m_profile.Skip(1);  // blocks are measured where they are made
  m_profile.Run(&MotionClusters::Build, m_clusters, m_blocks.Kept());
  m_profile.Skip(1);  // and so are clusters
  m_profile.Run(&MotionDetector::UpdateSuspected, this, frame.room);
  m_profile.Run(&MotionDetector::EraseSuspected, this);
  m_profile.Run(&MotionDetector::NewSuspects, this);
  m_profile.EndRow();
}

void MotionDetector::FindEdges(const MotionFrame& frame) {
  m_depth.Resize(frame.depth.Height(), frame.depth.Width());
  m_edges.Resize(frame.depth.Height(), frame.depth.Width());
  const EdgeInputs in = {frame.depth.Width(), frame.depth.Height(), frame.depth.Data(),
                         frame.shift.Data(),  frame.shadow.Data(),  frame.isMirrored};
  KERNEL_CALL(m_bUseSSE, Derivate(in, m_depth.Data(), m_edges.Data()));
}

// Every suspect goes on as the largest cluster near it. Of two suspects with one cluster the larger one has the claim.
void MotionDetector::UpdateSuspected(const RoomProjection& room) {
  const std::vector<MotionCluster>& clusters = m_clusters.All();
  m_clusterOf.assign(m_suspects.size(), NoCluster);
  m_ownerOf.assign(clusters.size(), NoSuspect);
  m_nearSuspect.assign(clusters.size(), false);
  for (int s = 0; s < static_cast<int>(m_suspects.size()); ++s) {
    const Suspect& suspect = m_suspects[s];
    int64_t largest = 0;
    for (int c = 0; c < static_cast<int>(clusters.size()); ++c) {
      const MotionCluster& cluster = clusters[c];
      if (std::hypot(suspect.Now().x - cluster.meanX, suspect.Now().z - cluster.meanDepth) > MaxStep) continue;
      // Set before the heights are compared: a cluster close to a suspect starts no new one, even
      // if its rows do not fit.
      m_nearSuspect[c] = true;
      if (!OverlapInHeight(cluster, suspect.Now().depthBox)) continue;
      if (m_ownerOf[c] == NoSuspect) {
        m_ownerOf[c] = s;
      } else if (suspect.area > m_suspects[m_ownerOf[c]].area) {
        m_clusterOf[m_ownerOf[c]] = NoCluster;
        m_ownerOf[c] = s;
      }
      if (cluster.area > largest) {
        largest = cluster.area;
        m_clusterOf[s] = c;
      }
    }
  }
  // This waits until all suspects are matched, because Update changes the area and the position
  // that the loop above compares.
  for (std::size_t s = 0; s < m_suspects.size(); ++s)
    if (m_clusterOf[s] != NoCluster) m_suspects[s].Update(clusters[m_clusterOf[s]], room);
}

void MotionDetector::EraseSuspected() {
  // A suspect's place in m_suspects is its index in m_clusterOf, so none may be added or removed
  // between UpdateSuspected and here.
  std::erase_if(m_suspects,
                [&](const Suspect& suspect) { return m_clusterOf[&suspect - m_suspects.data()] == NoCluster; });
}

void MotionDetector::NewSuspects() {
  // The flags are by cluster. While there are no suspects, none is set and every cluster starts
  // one.
  for (std::size_t c = 0; c < m_nearSuspect.size(); ++c)
    if (!m_nearSuspect[c]) m_suspects.emplace_back(m_clusters.All()[c]);
}
