#pragma once

#include <XnCppWrapper.h>

#include <compare>
#include <span>
#include <vector>

#include "Research/NewFeatureExtraction/Model/BodyLabels.h"
#include "SensorUtilities/Maps/ConnectedComponentDetector.h"
#include "SensorUtilities/Maps/MapView.h"

// Mends body labels by how their regions hang together: a stray piece of a forearm or shin becomes "Unknown", and an
// unknown piece that hangs on nothing but one of these joins it.
class LabelCleanup {
public:
  // The depths are the user's smallest and largest. The clean labels get the others' size and box.
  void Run(const BodyLabelMap& poseLabels, ConstMap depth, int minDepth, int maxDepth, BodyLabelMap& cleanLabels);

private:
  // Pixels of one label without a step in depth between them. Component 0 is all that is not the user's.
  struct BodySegmentComponent {
    BodyLabel label = BodyLabel::Invalid;  // by the pose
    BodyLabel currentLabel = BodyLabel::Invalid;
    BodyLabel newLabel = BodyLabel::Invalid;
    int pixelCount = 0;
  };

  // How two components that touch in the picture lie to each other.
  enum class Relation : uint16_t { Adjacent, Occludes };
  // How one component lies to another.
  struct Link {
    uint16_t from;
    Relation relation;
    uint16_t to;
    auto operator<=>(const Link&) const = default;
  };

  void FindComponents(const BodyLabelMap& poseLabels, ConstMap depth, int minDepth, int maxDepth);
  void BuildComponents(const BodyLabelMap& poseLabels);
  void BuildAdjacency(const Rect2D& box, ConstMap depth);
  void LinkComponents(uint16_t first, uint16_t second, int depthStep);
  void ResolveComponents();
  void ResolveLimb(BodyLabel upper, BodyLabel lower);
  int FindAnchor(BodyLabel upper, BodyLabel lower) const;
  bool IsStray(int component, int anchor, BodyLabel upper, BodyLabel lower) const;
  BodyLabel AdoptedLabel(int component) const;

  std::span<const Link> LinksOf(int component, Relation relation) const;
  bool AreLinked(int from, Relation relation, int to) const;
  int ComponentCount() const { return static_cast<int>(m_components.size()); }

  Array2D<uint16_t> m_codes;
  ConnectedComponentDetector m_detector;
  xn::SceneMetaData m_componentMap;
  std::vector<BodySegmentComponent> m_components;
  std::vector<Link> m_links;  // sorted, each once
};
