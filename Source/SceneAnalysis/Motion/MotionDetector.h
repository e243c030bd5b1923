#pragma once

#include <span>
#include <string>
#include <vector>

#include "SceneAnalysis/Motion/MotionBlocks.h"
#include "SceneAnalysis/Motion/MotionCluster.h"
#include "SceneAnalysis/Motion/Suspect.h"
#include "SceneAnalysis/RoomProjection.h"
#include "SensorUtilities/Maps/Array2D.h"
#include "SensorUtilities/Maps/MapView.h"
#include "SensorUtilities/Reports/ProfileFile.h"

// What the detector sees of a frame: maps of one size.
struct MotionFrame {
  ConstMap depth;  // mm
  ConstMap shift;
  ConstMap shadow;  // the shift of what casts the sensor's shadow on a pixel, else 0
  bool isMirrored = false;
  RoomProjection room;
};

// Looks for upright, person-sized objects that stand out from what is behind them, and follows them until it is clear
// whether they move. Confirmed suspects are the seeds of new users.
class MotionDetector {
public:
  void Init(bool useSSE) { m_bUseSSE = useSSE; }
  void OpenProfile(const std::string& path);

  void Update(const MotionFrame& frame);

  const std::vector<Suspect>& Suspects() const { return m_suspects; }
  std::span<const MotionBlock* const> Blocks() const { return m_blocks.Kept(); }

private:
  void FindEdges(const MotionFrame& frame);
  void UpdateSuspected(const RoomProjection& room);
  void EraseSuspected();
  void NewSuspects();

  std::vector<Suspect> m_suspects;
  bool m_bUseSSE = true;

  // What is found in the current frame.
  Array2D<uint16_t> m_depth;  // mm, with NoDepthDistance where there is none
  Array2D<int16_t> m_edges;
  MotionBlocks m_blocks;
  MotionClusters m_clusters;
  std::vector<int> m_clusterOf;     // each suspect's cluster, or NoCluster
  std::vector<int> m_ownerOf;       // each cluster's suspect, or NoSuspect
  std::vector<bool> m_nearSuspect;  // clusters that start no suspect of their own

  ProfileFile m_profile;
};
