#pragma once

#include <XnCppWrapper.h>

#include <cstdint>
#include <vector>

#include "SensorUtilities/Background/DepthContinuity.h"
#include "SensorUtilities/Background/FarfieldFrame.h"
#include "SensorUtilities/Maps/Array2D.h"
#include "SensorUtilities/Maps/ConnectedComponentDetector.h"

// A connected region of the foreground.
struct FarfieldComponent {
  Rect2D box;
  int minDepth = 0, maxDepth = 0;  // mm, 0 until somebody measures them
  int pixels = 0;
  int stable = 0;                // pixels that kept their shift over the last three frames
  int interior = 0;              // pixels that are not at the component's edge
  int interiorOnBackground = 0;  // those of them where the background is known
  int edges = 0;
  int continuousEdges = 0;  // edge pixels whose depth goes on smoothly beyond the edge
  bool edgeOnBackground = false;

  // More than nine in ten of its edge pixels do.
  bool ContinuesItsSurroundings() const { return continuousEdges * 10 > edges * 9; }
  // The background is known behind hardly any of its inner pixels: less than one in a hundred, or less than one in ten
  // where that makes fewer than ten.
  bool IsOverEmptyBackground() const {
    if (interior == 0) return !edgeOnBackground;
    const bool areFew = interiorOnBackground < 10;
    return interior > interiorOnBackground * (areFew ? 10 : 100);
  }
};

// The connected regions of a frame's foreground, by their label: 1 to Count().
class FarfieldComponents {
public:
  FarfieldComponents() : m_components(Capacity) {}
  void UseSSE(bool use);

  // The three steps of a frame: find the components in the foreground's depth map, of which only the box is not empty;
  void Find(const Array2D<uint16_t>& foreground, const Rect2D& foregroundBox);
  // tell edges from interior;
  void PerformDerivative(const FarfieldFrame& frame, const Array2D<uint16_t>& background);
  // and measure.
  void AccumulateComponentStats(const FarfieldFrame& frame, const Array2D<uint16_t>& foreground,
                                const DepthContinuity& continuity);

  void MeasureDepth(int label, ConstMap depth);

  int Count() const { return m_nCount; }
  FarfieldComponent& operator[](int label) { return m_components[label]; }
  const FarfieldComponent& operator[](int label) const { return m_components[label]; }
  ConstMap Labels() const { return m_labels; }

  // Whether the test (of column and row) holds for some pixel of the component that has all four neighbours.
  template <class Test>
  bool AnyInnerPixel(int label, const Test& test) const {
    const ConstMap labels = m_labels;
    const Rect2D box = m_components[label].box.ClippedTo({1, 1, labels.Width() - 2, labels.Height() - 2});
    for (int y = box.minY; y <= box.maxY; ++y)
      for (int x = box.minX; x <= box.maxX; ++x)
        if (labels(x, y) == label && test(x, y)) return true;
    return false;
  }

  // Whether the pixel is at its component's edge and the test holds for one of its four neighbours.
  template <class Test>
  bool IsEdgeBeside(int x, int y, const Test& test) const {
    return (m_pixels(x, y) & EdgePixel) != 0 && (test(x + 1, y) || test(x - 1, y) || test(x, y + 1) || test(x, y - 1));
  }

private:
  static constexpr int Capacity = 2000;

  void AddRun(FarfieldComponent& component, int start, int end, int y, ConstMap shift,
              const Array2D<uint16_t>& foreground, const DepthContinuity& continuity) const;

  bool m_bUseSSE = true;
  ConnectedComponentDetector m_ccDetector;
  xn::SceneMetaData m_labels;  // valid inside the region
  Rect2D m_region;             // the foreground and the pixels around it
  Array2D<uint8_t> m_pixels;   // FarfieldPixel
  std::vector<FarfieldComponent> m_components;
  int m_nCount = 0;
};
