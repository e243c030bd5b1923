/*
 * Corrects a map of body labels piece by piece instead of pixel by pixel. The map is split into
 * connected components of one label, and their borders become a sorted list of links that say
 * whether two components touch or one lies in front of the other. From these links, lower-limb
 * pieces that do not fit the limb's main piece lose their label, and unknown pieces surrounded by
 * one forearm or shin take its label. Each step reads what the one before it stored in the
 * members, so their order is fixed.
 */
#include "Research/NewFeatureExtraction/Silhouette/LabelCleanup.h"

#include <algorithm>
#include <cstdlib>

#include "Research/NewFeatureExtraction/Model/Joint.h"

namespace {

constexpr int MaxDepthStepMm = 80;  // between neighbours on one surface
constexpr int MinAnchorPixels = 3;
constexpr int Background = 0;
constexpr int NoComponent = -1;

bool IsLowerLimb(BodyLabel label) {
  return label == BodyLabel::LLArm || label == BodyLabel::RLArm || label == BodyLabel::LLLeg ||
         label == BodyLabel::RLLeg;
}

}  // namespace

void LabelCleanup::Run(const BodyLabelMap& poseLabels, ConstMap depth, int minDepth, int maxDepth,
                       BodyLabelMap& cleanLabels) {
  const Rect2D box = poseLabels.box;
  cleanLabels.box = box;
  // An empty box is passed on, but the map keeps its old content.
  if (box.IsEmpty()) return;

  FindComponents(poseLabels, depth, minDepth, maxDepth);
  BuildComponents(poseLabels);
  BuildAdjacency(box, depth);
  ResolveComponents();

  const ConstMap componentMap = m_componentMap;
  cleanLabels.map.Resize(depth.Height(), depth.Width());
  for (int y = box.minY; y <= box.maxY; ++y)
    for (int x = box.minX; x <= box.maxX; ++x)
      cleanLabels.map(x, y) = m_components[componentMap(x, y)].currentLabel;
}

// Each label gets a band of values for the user's depths, too far from the next band for the detector to join them.
void LabelCleanup::FindComponents(const BodyLabelMap& poseLabels, ConstMap depth, int minDepth, int maxDepth) {
  const Rect2D box = poseLabels.box;
  // For depths from 2000 to 3000 a band is 1082 wide: label 1 has the codes 1083 to 2083 and label
  // 2 starts at 2165. The 82 between them exceeds the step of 80. A depth outside the given range
  // would run into a neighbouring band.
  const int64_t bandWidth = int64_t{maxDepth} - minDepth + MaxDepthStepMm + 2;
  m_codes.Resize(depth.Height(), depth.Width());
  for (int y = box.minY; y <= box.maxY; ++y) {
    for (int x = box.minX; x <= box.maxX; ++x) {
      const BodyLabel label = poseLabels.map(x, y);
      // The 1 at the end keeps even label 0 at the nearest depth apart from the code 0 of invalid
      // pixels. The highest label's band must still fit into 16 bits.
      const int64_t code = static_cast<int>(label) * bandWidth + depth(x, y) - minDepth + 1;
      m_codes(x, y) = label == BodyLabel::Invalid ? 0 : static_cast<uint16_t>(code);
    }
  }
  m_detector.Run(m_codes.Data(), depth.Width(), depth.Height(), box, m_componentMap, MaxDepthStepMm);
}

void LabelCleanup::BuildComponents(const BodyLabelMap& poseLabels) {
  const Rect2D box = poseLabels.box;
  const ConstMap componentMap = m_componentMap;
  m_components.assign(m_detector.LabelCount(), {});
  for (int y = box.minY; y <= box.maxY; ++y) {
    for (int x = box.minX; x <= box.maxX; ++x) {
      if (componentMap(x, y) == Background) continue;
      BodySegmentComponent& component = m_components[componentMap(x, y)];
      // The pixels of a component share one label, so writing it again changes nothing. From here
      // on "label" stays as it was found, while "currentLabel" follows the corrections.
      component.label = component.currentLabel = poseLabels.map(x, y);
      ++component.pixelCount;
    }
  }
}

void LabelCleanup::BuildAdjacency(const Rect2D& box, ConstMap depth) {
  const ConstMap componentMap = m_componentMap;
  m_links.clear();
  for (int y = box.minY + 1; y <= box.maxY; ++y) {
    for (int x = box.minX + 1; x <= box.maxX; ++x) {
      const uint16_t here = componentMap(x, y), left = componentMap(x - 1, y), above = componentMap(x, y - 1);
      if (left != here) LinkComponents(here, left, depth(x - 1, y) - depth(x, y));
      if (above != here) LinkComponents(here, above, depth(x, y - 1) - depth(x, y));
    }
  }
  // LinksOf and AreLinked search by bisection and need this order; erasing the repeats needs it
  // too.
  std::ranges::sort(m_links);
  m_links.erase(std::unique(m_links.begin(), m_links.end()), m_links.end());
}

// The step is how far the second lies behind the first.
void LabelCleanup::LinkComponents(uint16_t first, uint16_t second, int depthStep) {
  const auto add = [&](const Link& link) {
    // Along a border the same few links come again and again; most need not reach the sorting.
    constexpr size_t RecentLinks = 8;
    // This only saves work. A repeat that is older than the last eight links gets in and is erased
    // after the sorting.
    const auto recent = std::span(m_links).last(std::min(m_links.size(), RecentLinks));
    if (link.from != Background && std::ranges::find(recent, link) == recent.end()) m_links.push_back(link);
  };
  // Touching is stored in both directions, but nothing is stored from the background, so its own
  // list of links is empty. With depths of 2000 and 2200 the step is 200, and the first occludes
  // the second; this is stored once, from front to back. Two components can have both relations at
  // different parts of their border.
  if (first == Background || second == Background || std::abs(depthStep) <= MaxDepthStepMm) {
    add({first, Relation::Adjacent, second});
    add({second, Relation::Adjacent, first});
  } else {
    add(depthStep > 0 ? Link{first, Relation::Occludes, second} : Link{second, Relation::Occludes, first});
  }
}

void LabelCleanup::ResolveComponents() {
  // The limbs come first, because the pieces they turn to Unknown may be adopted below.
  for (const int side : BothSides) {
    ResolveLimb(UpperArmLabel(side), LowerArmLabel(side));
    ResolveLimb(UpperLegLabel(side), LowerLegLabel(side));
  }
  for (int index = 0; index < ComponentCount(); ++index) {
    BodySegmentComponent& component = m_components[index];
    // The new labels are kept aside until all are known, so a piece cannot adopt a label that
    // another was given in this same pass, and the order of the components does not matter.
    component.newLabel = component.currentLabel == BodyLabel::Unknown ? AdoptedLabel(index) : component.currentLabel;
  }
  for (BodySegmentComponent& component : m_components)
    component.currentLabel = component.newLabel;
}

void LabelCleanup::ResolveLimb(BodyLabel upper, BodyLabel lower) {
  const int anchor = FindAnchor(upper, lower);
  // Without a clear main piece there is nothing to judge the others by, so they keep their labels.
  if (anchor == NoComponent) return;
  for (int index = 1; index < ComponentCount(); ++index)
    if (index != anchor && m_components[index].label == lower && IsStray(index, anchor, upper, lower))
      m_components[index].currentLabel = BodyLabel::Unknown;
}

// The piece of a limb's lower half that joins its upper half, if there is just one.
int LabelCleanup::FindAnchor(BodyLabel upper, BodyLabel lower) const {
  const auto leadsToUpper = [&](const Link& link) { return m_components[link.to].label == upper; };
  int anchor = NoComponent;
  for (int index = 1; index < ComponentCount(); ++index) {
    const BodySegmentComponent& component = m_components[index];
    if (component.label != lower || component.pixelCount < MinAnchorPixels) continue;
    if (std::ranges::none_of(LinksOf(index, Relation::Adjacent), leadsToUpper)) continue;
    // With two candidates neither can be trusted as the main piece.
    if (anchor != NoComponent) return NoComponent;
    anchor = index;
  }
  return anchor;
}

// A forearm piece in the middle of the torso is stray when the anchor does not touch the torso. It
// is kept when it shares a neighbour with the anchor other than the upper half, or when a step in
// depth connects it to the anchor, directly or over another piece of the limb.
bool LabelCleanup::IsStray(int component, int anchor, BodyLabel upper, BodyLabel lower) const {
  const auto isUpperOrBackground = [&](const Link& link) {
    return link.to == Background || m_components[link.to].label == upper;
  };
  // The background counts too: a piece at the outline stays when the anchor reaches the outline.
  const auto bordersOnAnchor = [&](const Link& link) {
    return m_components[link.to].label != upper && AreLinked(anchor, Relation::Adjacent, link.to);
  };
  const auto isOfLimbBeforeAnchor = [&](const Link& link) {
    const BodyLabel label = m_components[link.to].label;
    return (label == upper || label == lower) && AreLinked(link.to, Relation::Occludes, anchor);
  };
  const std::span<const Link> neighbours = LinksOf(component, Relation::Adjacent);
  // This also holds for a piece without adjacent links, which therefore stays.
  if (std::ranges::all_of(neighbours, isUpperOrBackground)) return false;
  // A step in depth splits one surface into two components, so a piece directly in front of or
  // behind the anchor may be its continuation.
  if (AreLinked(anchor, Relation::Occludes, component) || AreLinked(component, Relation::Occludes, anchor))
    return false;
  return std::ranges::none_of(neighbours, bordersOnAnchor) &&
         std::ranges::none_of(LinksOf(component, Relation::Occludes), isOfLimbBeforeAnchor);
}

// The label of the forearm or shin that is an unknown component's only neighbour.
BodyLabel LabelCleanup::AdoptedLabel(int component) const {
  BodyLabel adopted = BodyLabel::Unknown;
  for (const Link& link : LinksOf(component, Relation::Adjacent)) {
    if (link.to == Background) continue;
    const BodyLabel label = m_components[link.to].currentLabel;
    // An unknown neighbour rules out adoption as well. Several neighbours are fine if they share
    // one label: between two LLArm pieces the result is LLArm, but with the torso as a third
    // neighbour it stays Unknown.
    if (!IsLowerLimb(label) || (adopted != BodyLabel::Unknown && label != adopted)) return BodyLabel::Unknown;
    adopted = label;
  }
  return adopted;
}

std::span<const LabelCleanup::Link> LabelCleanup::LinksOf(int component, Relation relation) const {
  const auto isBefore = [](const Link& a, const Link& b) {
    return a.from != b.from ? a.from < b.from : a.relation < b.relation;
  };
  // The comparison ignores "to", so the 0 here has no meaning. The span points into m_links and
  // holds only while that list is unchanged.
  const Link wanted{static_cast<uint16_t>(component), relation, 0};
  const auto links = std::equal_range(m_links.begin(), m_links.end(), wanted, isBefore);
  return {links.first, links.second};
}

// The direction matters: for Occludes, "from" is the one in front, and a link with the background
// is found only from the component's side.
bool LabelCleanup::AreLinked(int from, Relation relation, int to) const {
  return std::ranges::binary_search(LinksOf(from, relation), to, {}, [](const Link& link) { return int{link.to}; });
}
