#pragma once

#include <cstdint>

#include "HandAnalysis/ZoDepthMapContainer.h"
#include "SensorUtilities/Maps/Array2D.h"
#include "SensorUtilities/Maps/Rect2D.h"

// What the scene looks like without the tracked hands: for every pixel of the working resolution the shift that was
// seen there. It learns only while there are hands.
class ZorHandBackgroundModel {
public:
  // Changes to another resolution and keeps what is known.
  void SetResolution(int resolution);

  // Takes one frame for the background.
  void Prime(const ZoDepthMapContainer& frame);

  // Takes in a frame, except for the pixels whose hand mask carries the label.
  void Update(const ZoDepthMapContainer& frame, const Array2D<uint16_t>& handMask, uint16_t label);

  // Nothing is known of this pixel any more.
  void Forget(int x, int y);

  // Writes into the region's pixels how surely they lie in front of the background: 0 (background), 500 (undecided)
  // to 1000. Up to 7 columns beside the region are overwritten too; the rest of the target stays as it is, unless
  // it has to change to the frame's size.
  void ComputeForegroundProbabilityMap(const ZoDepthMapContainer& frame, const Rect2D& region,
                                       Array2D<uint16_t>& probability);

  // The background's shift where it was seen often enough, else 0.
  int StableShift(int x, int y) const { return m_stability(x, y) >= MinStability ? m_background(x, y) : 0; }
  // Seen so often that no new hand can be there.
  bool IsSettled(int x, int y) const { return m_stability(x, y) > SettledStability; }

private:
  static constexpr uint16_t MinStability = 3;
  static constexpr uint16_t SettledStability = 15;

  int m_nResolution = NoResolution;
  Array2D<uint16_t> m_background;  // shifts
  Array2D<uint16_t> m_stability;   // frames that agreed with the background
  Array2D<uint16_t> m_missing;     // frames without depth, in a row
  Array2D<uint16_t> m_usable;      // work maps
  Array2D<uint16_t> m_scratch;
};
