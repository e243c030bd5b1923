#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>

#include "HandAnalysis/HandSize.h"
#include "HandAnalysis/Tracking/ZorHandTrackerBase.h"
#include "SensorUtilities/Geometry/Box3D.h"
#include "SensorUtilities/Maps/Array2D.h"

struct FocusHandTrackerSettings {
  int32_t minHandArea = 1500;  // mm2 that must stand free
  int32_t useHistogramBasedHandCenter = 1;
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
  struct PixelCounts {
    int total = 0;
    int free = 0;   // that stand free to the left, the right and above
    int moved = 0;  // of these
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
