#include "SceneAnalysis/Segmentation/HoleFilling.h"

#include <algorithm>

#include "SceneAnalysis/Components/ComponentMeasures.h"
#include "SceneAnalysis/Users/UserExtent.h"

namespace {

// The user's share of what a hole touches, and of the hole's width and height along which he does.
constexpr int EnclosedTenths = 7;
constexpr int MaxRowStep = 1;  // from the hole's rows to the user's

// What a component without an owner touches at nearly its own depth.
struct HoleContacts {
  int count = 0;      // of the component's edge pixels
  int userCount = 0;  // with a user
  int userId = 0;     // whom it touches, 0 for nobody
  bool hasSeveralUsers = false;
  Rect2D userExtent;  // around the contacts with the user
};

HoleContacts FindContacts(const SegmentationFrame& frame, const ComponentTable& components, int label,
                          const Rect2D& window) {
  HoleContacts contacts;
  contacts.hasSeveralUsers = frame.VisitEdge(label, window, 1, [&](int pixel, int row) {
    for (int neighbour : frame.Neighbours(pixel)) {
      const int other = frame.labels[neighbour];
      if (other == label || !frame.AreInContact(pixel, neighbour)) continue;
      ++contacts.count;
      const int userId = components.UserOf(other);
      if (userId == 0) return false;
      if (contacts.userId != 0 && contacts.userId != userId) return true;
      contacts.userId = userId;
      ++contacts.userCount;
      contacts.userExtent.Add(pixel - row * frame.width, row);
      return false;
    }
    return false;
  });
  return contacts;
}

// The user whose pixels are around the component, 0 when there is none or more than one.
int FindOwner(const SegmentationFrame& frame, const ComponentTable& components, int label) {
  const Rect2D window = ToRect(components[label].bounds).ClippedTo(frame.labels.Bounds().WidenedBy(-1));
  const HoleContacts contacts = FindContacts(frame, components, label, window);
  if (contacts.hasSeveralUsers || contacts.userCount == 0) return 0;
  const Rect2D& extent = contacts.userExtent;
  const bool isEnclosed = contacts.userCount * 10 > contacts.count * EnclosedTenths &&
                          (extent.maxX - extent.minX) * 10 >= (window.maxX - window.minX) * EnclosedTenths &&
                          (extent.maxY - extent.minY) * 10 >= (window.maxY - window.minY) * EnclosedTenths;
  return isEnclosed ? contacts.userId : 0;
}

// Is the hole between the user's outer columns, and does it meet his rows?
bool IsWithin(const Box3D<int>& hole, const Box3D<int>& user) {
  return hole.minX >= user.minX && hole.maxX <= user.maxX &&
         int64_t{std::min(hole.maxY, user.maxY)} - std::max(hole.minY, user.minY) >= -MaxRowStep;
}

}  // namespace

void FillHoles(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users) {
  PerUser<Box3D<int>> boxes;
  for (const SceneUser& user : users)
    if (user.alive) boxes[user.id] = BoundsOf(user, components);

  for (int label = 1; label <= components.Count(); ++label) {
    const Component& component = components[label];
    if (component.isPositive || component.noDepth || component.userId != 0) continue;
    const auto hasWithin = [&](const Box3D<int>& box) { return IsWithin(component.bounds, box); };
    if (std::none_of(boxes.begin(), boxes.end(), hasWithin)) continue;
    const int owner = FindOwner(frame, components, label);
    if (owner != 0 && users.AttachComponent(users[owner], label, components))
      MeasureComponent(frame, components, label);
  }
}
