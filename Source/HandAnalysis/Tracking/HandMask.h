#pragma once

#include <XnCppWrapper.h>

#include <cstdint>

#include "HandAnalysis/ZoDepthMapContainer.h"
#include "SensorUtilities/Maps/Array2D.h"
#include "SensorUtilities/Maps/Rect2D.h"

// The pixels of the tracked hands and their forearms, which must not be learnt as background.
class HandMask {
public:
  void SetResolution(int resolution);
  void Clear();

  // Marks a hand that points in this direction, with its forearm unless that is hidden behind the hand. Answers the
  // rectangle that holds all of it.
  Rect2D Add(const ZoDepthMapContainer& frame, const XnPoint3D& position, const XnVector3D& direction);

  bool Contains(int x, int y) const { return m_labels(x, y) == m_nLabel; }

  // The pixels that carry the label are those of the mask.
  const Array2D<uint16_t>& Labels() const { return m_labels; }
  uint16_t Label() const { return m_nLabel; }

private:
  // Both answer the rectangle that holds what is marked; that of the forearm includes the hand.
  Rect2D AddHand(const ZoDepthMapContainer& frame, const XnPoint3D& position);
  Rect2D AddForearm(const ZoDepthMapContainer& frame, const XnPoint3D& position, const XnVector3D& direction,
                    const Rect2D& hand);

  Array2D<uint16_t> m_labels;
  uint16_t m_nLabel = 1;  // a new one clears the mask
};
