#pragma once

#include <span>
#include <vector>

#include "SensorUtilities/Background/ZoFarfield.h"
#include "SensorUtilities/Geometry/Box3D.h"

// The background of a room with people in it: it knows where they are and does not learn them, and it clears what the
// camera's projector shadow shows to be gone.
class Farfield : public ZoFarfield {
public:
  // Where somebody was in the frame before.
  struct User {
    Box3D<int> box;  // x and y in pixels, z in millimetres
    bool occluding = false;
  };

  void Init(int resolution, bool useSSE) { Allocate(resolution, useSSE); }

  // Takes in a frame. The shadow mask holds the shift of the edge that casts the projector's shadow on a pixel, else 0;
  // the labels are the user ids of the frame before. Both have the frame's size.
  void Update(const FarfieldFrame& frame, ConstMap shadowMask, ConstMap previousUserLabels,
              std::span<const User> users);

  // The last step of a frame, with its user ids: foreground that belonged to nobody for 150 frames is learnt, and
  // while the view is free the background is kept for the time after a blocked one.
  void AgeBackground(ConstMap userLabels);

protected:
  void AllocateMaps() override;
  void ClearShadowCounters() override { m_shadowCounters.Fill(0); }
  void UpdateRowCounters(int y) override;
  bool IsNearUser(int label) override;
  bool TouchesPreviousUser(int label) override;
  void ImproveFg() override;

private:
  // What Update was given, while it runs.
  ConstMap m_shadowMask;
  ConstMap m_previousUserLabels;
  std::span<const User> m_users;

  Array2D<uint16_t> m_shadowCounters;  // frames in shadow, in a row
  Array2D<uint16_t> m_staleCounters;   // frames as foreground that belongs to nobody, in a row
  std::vector<uint16_t> m_nearest;     // the nearest background of each column, in a row and those around it
};
