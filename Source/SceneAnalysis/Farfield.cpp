/*
 * Keeps people out of the learnt background and removes background that the projector's shadow
 * disproves. Update stores its arguments in members and calls Run of the base class; the overrides
 * take what they need from there and from the frame, and leave the work on whole rows to the
 * kernels. AgeBackground comes after Update, because it uses the frame and the foreground mask
 * left by it.
 */
#include "SceneAnalysis/Farfield.h"

#include <algorithm>

#include "SceneAnalysis/FarfieldKernels.h"

namespace {

// How near to a user something must be to count as near him, in mm: beside him, in front of him and behind him.
constexpr float ReachBeside = 100;
constexpr int ReachInFront = 1500;
constexpr int ReachBehind = 800;

// Whether two image boxes are within reach of each other in x and in y, when a pixel is that large (mm).
bool AreClose(const Box3D<int>& user, const Rect2D& box, float pixelSize) {
  // The wider of the gaps along x and y. It is negative when the boxes overlap in both, and that
  // passes too. With 17.3 mm to a pixel, 5 pixels are 87 mm and close, 6 are 104 and not.
  const int gap = std::max({user.minX - box.maxX, box.minX - user.maxX, user.minY - box.maxY, box.minY - user.maxY});
  return static_cast<float>(gap) * pixelSize <= ReachBeside;
}

bool Overlap(const Box3D<int>& user, const Rect2D& box) {
  return user.minX <= box.maxX && box.minX <= user.maxX && user.minY <= box.maxY && box.minY <= user.maxY;
}

}  // namespace

void Farfield::AllocateMaps() {
  ZoFarfield::AllocateMaps();
  m_shadowCounters.Assign(m_yRes, m_xRes, 0);
  m_staleCounters.Assign(m_yRes, m_xRes, 0);
  m_nearest.resize(m_xRes + 2);
}

void Farfield::Update(const FarfieldFrame& frame, ConstMap shadowMask, ConstMap previousUserLabels,
                      std::span<const User> users) {
  m_shadowMask = shadowMask;
  m_previousUserLabels = previousUserLabels;
  m_users = users;
  Run(frame);
}

void Farfield::UpdateRowCounters(int y) {
  KERNEL_CALL(m_useSSE, CountShadow(m_frame.shift[0].Row(y), m_shadowMask.Row(y), m_ageCounters.Row(y),
                                    m_shadowCounters.Row(y), m_background.Row(y), m_xRes));
}

void Farfield::ImproveFg() {
  for (int y = 0; y < m_yRes; ++y) {
    const uint16_t* above = m_background.Row(std::max(y - 1, 0));
    const uint16_t* below = m_background.Row(std::min(y + 1, m_yRes - 1));
    KERNEL_CALL(m_useSSE, ImproveFgRow(m_frame.shift[0].Row(y), above, m_background.Row(y), below, m_nearest.data(),
                                       m_foregroundMask.Row(y), m_xRes));
  }
}

bool Farfield::IsNearUser(int label) {
  FarfieldComponent& component = m_components[label];
  for (const User& user : m_users) {
    const Box3D<int>& box = user.box;
    // For such a user overlap in the picture is enough, at whatever depth.
    if (user.occluding && Overlap(box, component.box)) return true;
    if (component.maxDepth < 1) m_components.MeasureDepth(label, m_frame.depth);
    if (box.minZ - ReachInFront > component.maxDepth || component.minDepth > box.maxZ + ReachBehind) continue;
    // Pixels are smaller at the nearer depth, so a gap comes out narrower and doubt leans towards
    // near.
    const int nearestDepth = m_converter->ClampDepth(std::min(box.minZ, component.minDepth));
    if (AreClose(box, component.box, m_converter->PixelSize(nearestDepth))) return true;
  }
  return false;
}

bool Farfield::TouchesPreviousUser(int label) {
  const ConstMap shift = m_frame.shift[0];
  const ConstMap previousShift = m_frame.shift[1];
  return m_components.AnyInnerPixel(label, [&](int x, int y) {
    const int here = shift(x, y);
    if (IsSameSurface(here, previousShift(x, y)) && m_previousUserLabels(x, y) != 0) return true;
    // Beyond the component's edge the background is compared: a piece that continues a surface
    // labelled as a user counts as his.
    return m_components.IsEdgeBeside(x, y, [&](int besideX, int besideY) {
      return IsSameSurface(here, m_background(besideX, besideY)) && m_previousUserLabels(besideX, besideY) != 0;
    });
  });
}

void Farfield::AgeBackground(ConstMap userLabels) {
  const int count = m_background.Count();
  KERNEL_CALL(m_useSSE, LearnStaleForeground(m_frame.shift[0].Data(), m_foregroundMask.Data(), userLabels.Data(),
                                             m_staleCounters.Data(), m_background.Data(), count));
  // Learning comes first, so that the copy has its result. While the view is blocked the reference
  // keeps the room as it was before.
  if (!Occluded()) KERNEL_CALL(m_useSSE, CopyBackground(m_background.Data(), m_referenceBackground.Data(), count));
}
