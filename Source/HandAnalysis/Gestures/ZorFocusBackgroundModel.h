#pragma once

#include <cstdint>
#include <span>

#include "HandAnalysis/Gestures/DepthHistory.h"
#include "SensorUtilities/Background/ZoFarfield.h"
#include "SensorUtilities/Maps/Array2D.h"
#include "SensorUtilities/Maps/Rect2D.h"

// The background of the gesture engine. It does not learn followed hands, and it knows where the foreground has changed
// of late: only there is a gesture.
class ZorFocusBackgroundModel : public ZoFarfield {
public:
  // For frames of this history.
  explicit ZorFocusBackgroundModel(const DepthHistory& frames);

  // Takes in the current frame. The occupancy mask is 1 where hands are followed, the rectangles are theirs.
  void UpdateFrame(const DepthHistory& frames, const Array2D<uint16_t>& occupancyMask,
                   std::span<const Rect2D> trackedRects);

  // Where it is not 0, the foreground has changed in the last frames.
  const Array2D<uint16_t>& GetDiffFgImage() const { return m_changeImage; }

  // Afterwards everything counts as just changed.
  void Reset() override;

protected:
  void AllocateMaps() override;
  bool TouchesPreviousUser(int label) override;

private:
  Array2D<uint16_t> m_smoothedShift;
  Array2D<uint16_t> m_changeImage;
  std::span<const Rect2D> m_trackedRects;  // during an update
};
