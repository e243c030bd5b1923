#include "SceneAnalysis/Segmentation/HoleFilling.h"

#include <algorithm>

#include "SceneAnalysis/Components/ComponentMeasures.h"

namespace {

// The user whose pixels are around the component, 0 when there is none or more than one.
int FindOwner(const SegmentationFrame& frame, const ComponentTable& components, int label) {
  const Rect2D window = ToRect(components[label].bounds).ClippedTo(frame.labels.Bounds().WidenedBy(-1));
  int owner = 0, contacts = 0, userContacts = 0;
  Rect2D extent;
  const bool hasSeveral = frame.VisitEdge(label, window, 1, [&](int pixel, int y) {
    for (int neighbour : {pixel - 1, pixel + 1, pixel - frame.width, pixel + frame.width}) {
      if (frame.labels[neighbour] == label || !frame.AreInContact(pixel, neighbour)) continue;
      ++contacts;
      if (const int user = components.UserOf(frame.labels[neighbour]); user != 0) {
        if (owner != 0 && owner != user) return true;
        owner = user;
        ++userContacts;
        extent.Add(pixel - y * frame.width, y);
      }
      break;
    }
    return false;
  });
  if (hasSeveral) return 0;
  const bool isEnclosed = userContacts > 0 && userContacts * 10 > contacts * 7 &&
                          (extent.maxX - extent.minX) * 10 >= (window.maxX - window.minX) * 7 &&
                          (extent.maxY - extent.minY) * 10 >= (window.maxY - window.minY) * 7;
  return isEnclosed ? owner : 0;
}

}  // namespace

void FillHoles(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users) {
  PerUser<Box3D<int>> boxes;
  for (const SceneUser& user : users)
    if (user.alive)
      for (int label : user.ccs)
        boxes[user.id].Add(components[label].bounds);

  const auto isWithin = [](const Box3D<int>& hole, const Box3D<int>& user) {
    return hole.minX >= user.minX && hole.maxX <= user.maxX &&
           int64_t{std::min(hole.maxY, user.maxY)} - std::max(hole.minY, user.minY) >= -1;
  };
  for (int label = 1; label <= components.Count(); ++label) {
    const Component& c = components[label];
    if (c.isPositive || c.noDepth || c.userId != 0 ||
        std::none_of(boxes.begin(), boxes.end(), [&](const Box3D<int>& box) { return isWithin(c.bounds, box); }))
      continue;
    const int owner = FindOwner(frame, components, label);
    if (owner != 0 && users.AttachComponent(users[owner], label, components))
      MeasureComponent(frame, components, label);
  }
}
