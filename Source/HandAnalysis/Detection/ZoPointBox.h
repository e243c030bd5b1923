#pragma once

#include <XnCppWrapper.h>

#include <vector>

#include "SensorUtilities/Geometry/Box3D.h"
#include "SensorUtilities/Maps/Rect2D.h"

// One connected region of a depth frame that may be a hand or a head.
struct ZoCandidate {
  int pixelCount = 0;
  float area = 0;                  // mm2
  Rect2D pixelBox;                 // where it lies in the image
  Box3D<float> worldBox;           // where it lies in the world, mm
  XnPoint3D position = {0, 0, 0};  // center of mass, mm; (0, 0, 0) means that the label holds no candidate

  float SizeX() const { return worldBox.maxX - worldBox.minX; }
  float SizeY() const { return worldBox.maxY - worldBox.minY; }
  bool Exists() const { return position.X != 0 || position.Y != 0 || position.Z != 0; }
};

// The candidates of a frame by their label in the frame's label map. Label 0 is the background and never holds one.
// A removed candidate leaves its label empty: the others keep theirs.
class ZoPointBox {
public:
  static constexpr int MaxLabels = 2000;  // regions beyond them are no candidates

  // Number of labels, the background's included.
  int Count() const { return static_cast<int>(m_candidates.size()); }
  void Reset(int count) { m_candidates.assign(count < MaxLabels ? count : MaxLabels, ZoCandidate()); }
  void RemoveCandidate(int label) { m_candidates[label] = ZoCandidate(); }

  ZoCandidate& operator[](int label) { return m_candidates[label]; }
  const ZoCandidate& operator[](int label) const { return m_candidates[label]; }

private:
  std::vector<ZoCandidate> m_candidates;
};
