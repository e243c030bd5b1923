#pragma once

#include <XnCppWrapper.h>

#include <array>
#include <cstdint>
#include <span>
#include <utility>
#include <vector>

#include "HandAnalysis/ZoDepthMapContainer.h"
#include "SensorUtilities/Containers/BoundedList.h"
#include "SensorUtilities/Geometry/Vector2.h"
#include "SensorUtilities/Maps/Array2D.h"
#include "SensorUtilities/Maps/ConnectedComponentDetector.h"
#include "SensorUtilities/Maps/MapView.h"
#include "SensorUtilities/Maps/Rect2D.h"

// Hands that are followed at the same time.
inline constexpr int MaxHands = 5;

// What the partition has to know of a tracked hand.
struct HandTrackerSummary {
  uint32_t id = 0;
  Rect2D pixelBox;                   // where its tracker looks, with 150 mm around it
  XnPoint3D position = {0, 0, 0};    // mm
  XnVector3D direction = {0, 0, 0};  // from the arm towards the hand
};

// Hands whose pixel boxes overlap, with the box around all of them.
struct HandGroup {
  Rect2D pixelBox;
  BoundedList<HandTrackerSummary, MaxHands> members;
};
// Groups of two and more hands. A hand alone has the pixels around it for itself.
using HandGroups = BoundedList<HandGroup, MaxHands / 2>;

HandGroups GroupOverlappingHands(std::span<const HandTrackerSummary> hands);

// Which pixels belong to which of several hands that are close to each other.
class ZorHandPartition {
public:
  // The ids of hands that touch each other.
  using HandPairs = std::vector<std::pair<uint32_t, uint32_t>>;

  // Divides the foreground (pixels with a probability above 0) inside every group among its hands. Writes to "touching"
  // the hands that cannot be told apart.
  void Update(const ZoDepthMapContainer& frame, const HandGroups& groups, const Array2D<uint16_t>& foreground,
              HandPairs& touching);

  // Every hand may have every pixel.
  void Clear() { m_region = Rect2D(); }
  bool IsActive() const { return !m_region.IsEmpty(); }

  // The pixel may be part of this hand: it is the hand's own, or nobody has looked whose it is.
  bool MayBelongTo(uint32_t handId, int x, int y) const {
    if (!m_region.Contains(x, y)) return true;
    const int owner = m_owners(x, y);
    return owner == static_cast<int>(handId) || owner < 0;
  }
  bool BelongsToOtherThan(uint32_t handId, int x, int y) const {
    if (!m_region.Contains(x, y)) return false;
    const int owner = m_owners(x, y);
    return owner > 0 && owner != static_cast<int>(handId);
  }

private:
  // Which members of a group touch which others.
  using HandContacts = std::array<std::array<bool, MaxHands>, MaxHands>;

  // Connected foreground of a group.
  struct Component {
    int pixels = 0;
    int64_t depthSum = 0;
    bool isLarge = false;             // hands that meet in it touch
    std::array<int, MaxHands> own{};  // its pixels that belong to each member
    int divided = 0;                  // to all members together
    uint32_t owner = 0;               // the hand that gets all of it
  };

  void ExtractGroup(const ZoDepthMapContainer& frame, const HandGroup& group, const Array2D<uint16_t>& foreground,
                    HandPairs& touching);
  void FindComponents(const ZoDepthMapContainer& frame, const Rect2D& box, const Array2D<uint16_t>& foreground);
  void AssignPixels(const ZoDepthMapContainer& frame, const HandGroup& group);
  void AssignWholeComponents(const ZoDepthMapContainer& frame, const HandGroup& group);
  void FindTouchingHands(const HandGroup& group, HandPairs& touching) const;
  // Two hands touch between these pixels when they are of one component and each belongs to another hand.
  void AddContact(const HandGroup& group, const ConstMap& labels, Pixel pixel, Pixel neighbour,
                  HandContacts& contacts) const;

  Rect2D m_region;            // around all groups; empty when there is none
  Array2D<int32_t> m_owners;  // hand ids; 0: of no hand, -1: outside every group

  Array2D<uint16_t> m_foregroundDepth;
  ConnectedComponentDetector m_componentDetector;
  xn::SceneMetaData m_labels;
  std::vector<Component> m_components;  // of the current group, by label; 0 is the background
};
