/*
 * Hands components that belong to nobody to the user around them. A box around the components of
 * each live user sorts out cheaply what cannot be enclosed; only for the rest does FindOwner walk
 * the edge pixels and count whose pixels they touch. The boxes are complete before the loop over
 * the labels, so what is attached there does not widen them.
 */
#include "Users/HoleFilling.h"

#include <algorithm>
#include <cstdlib>

#include "Users/ComponentMeasures.h"

namespace {

constexpr int MaxContactShift = 4;  // neighbours whose shifts differ by less touch each other

// The user whose pixels are around the component, 0 when there is none or more than one.
int FindOwner(const SegmentationFrame& frame, const ComponentTable& components, int label) {
  const Box3D<int>& bounds = components[label].bounds;
  // Stays one pixel inside the picture, because all four neighbours of a pixel are read without a
  // further check.
  const Rect2D window = {std::max(bounds.minX, 1), std::max(bounds.minY, 1), std::min(bounds.maxX, frame.width - 2),
                         std::min(bounds.maxY, frame.height - 2)};
  int owner = 0, contacts = 0, userContacts = 0;
  Rect2D extent;
  for (int y = window.minY; y <= window.maxY; ++y)
    for (int x = window.minX; x <= window.maxX; ++x) {
      const int pixel = y * frame.width + x;
      if (!frame.edges[pixel] || frame.labels[pixel] != label) continue;
      for (int neighbour : {pixel - 1, pixel + 1, pixel - frame.width, pixel + frame.width}) {
        if (frame.labels[neighbour] == label ||
            std::abs(frame.shift[pixel] - frame.shift[neighbour]) >= MaxContactShift)
          continue;
        ++contacts;
        if (const int user = components.UserOf(frame.labels[neighbour]); user != 0) {
          if (owner != 0 && owner != user) return 0;
          owner = user;
          ++userContacts;
          extent.Add(x, y);
        }
        // A pixel counts once, by the first neighbour that fits in the order left, right, above,
        // below.
        break;
      }
    }
  // More than 70% of the contacts must be with the user: of 10, 7 are too few and 8 enough. They
  // must also spread over 70% of the window both ways, so a wide component that he touches only at
  // one end stays free.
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

  // The columns must lie wholly inside the user's, while the rows need only overlap or adjoin: a
  // hole that begins in the row right below the user gives -1. The 64-bit difference cannot
  // overflow, whatever limits an empty box has.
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
