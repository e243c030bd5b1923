#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>

#include "HandAnalysis/HandSize.h"
#include "HandAnalysis/Tracking/ZorHandTrackerBase.h"
#include "SensorUtilities/Geometry/Box3D.h"
#include "SensorUtilities/Maps/Array2D.h"

// Section "FocusTracker", beside the settings of every tracker.
struct FocusHandTrackerSettings {
  int32_t minHandArea = 1500;               // mm2 of a hand that must stand free
  int32_t useHistogramBasedHandCenter = 1;  // 1: cut off what is behind a hand's area
  // How strongly the upper and the nearer pixels, in practice the fingertips, attract the position.
  float factorY = 1.0f;
  float factorZ = 0.5f;
};

// Follows what may become a gesture: a hand that stands free and has moved of late. It gives up as soon as it follows
// anything else.
class ZorFocusHandTracker : public ZorHandTrackerBase {
public:
  // The change image is not 0 where something has moved. It has the frames' size.
  explicit ZorFocusHandTracker(const Array2D<uint16_t>& changeImage);

  void ReadConfig(const std::string& configPath) override;
  bool Activate(const ZoDepthMapContainer& frame, const XnPoint3D& position) override;

  // Heads (mm) that the hand must be told from, until others are given.
  void SetHeadBoxes(std::span<const Box3D<float>> boxes) { m_headBoxes = boxes; }

  const HandSize& HandExtents() const { return m_handExtents; }

protected:
  const char* LogName() const override { return "FocusTracker"; }
  void CheckBounds(const ZoDepthMapContainer& frame) override;
  bool ComputeHandCenter(const ZoDepthMapContainer& frame, XnPoint3D& position) override;
  void Validate(const ZoDepthMapContainer& frame) override;

private:
  // Pixels at the hand's place and depth.
  struct PixelCounts {
    int total = 0;
    int free = 0;   // those that stand free to the left, the right and above
    int moved = 0;  // the free ones that have changed of late
  };

  int FindFarEnd(const ZoDepthMapContainer& frame) const;
  std::optional<Box3D<float>> FindHeadRegion(const ZoDepthMapContainer& frame) const;
  PixelCounts CountFreePixels(const ZoDepthMapContainer& frame) const;
  bool IsHead(const ZoDepthMapContainer& frame);

  FocusHandTrackerSettings m_focusSettings;
  const Array2D<uint16_t>& m_changeImage;
  std::span<const Box3D<float>> m_headBoxes;
  int m_nHeadDetections = 0;  // in a row
  HandSize m_handExtents;
};
