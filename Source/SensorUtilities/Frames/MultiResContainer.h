#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "SensorUtilities/Frames/Resolution.h"
#include "SensorUtilities/Frames/SensorDataStore.h"
#include "SensorUtilities/Maps/Array2D.h"
#include "SensorUtilities/Maps/MapView.h"
#include "SensorUtilities/Maps/Rect2D.h"

// What the skeleton tracker sees of the current frame at one resolution. Maps that are not there are empty.
struct MultiResLevel {
  ConstMap depth;
  Rect2D region;  // where the frame has depth, but never its top row
  const WorldPointConverter* converter = nullptr;
  ConstMap labels;                  // user ids, from the resolution of the scene's label map downwards
  Array2D<uint8_t> mask;            // 255 on tracked users, at the same resolutions
  ConstMap dilated;                 // see BuildDilatedMap
  MapView<const int32_t> distance;  // see BuildDistanceTransform
};

// The current frame at all resolutions that the skeleton tracker works on, once for all users.
class MultiResContainer {
public:
  // Stands in the distance map where there is no user in the pixel's row and column.
  static constexpr int32_t NoDistance = 0x01010101;

  // The resolutions of the two derived maps, at most the label map's; NoResolution for none.
  int dilatedRes = NoResolution;
  int distanceTransformRes = NoResolution;

  MultiResContainer() = default;
  MultiResContainer(const MultiResContainer&) = delete;
  MultiResContainer& operator=(const MultiResContainer&) = delete;

  // Takes the store's frame. The label maps to come have the resolution "workLevel". Levels above the finest one stay
  // empty, whatever the camera has.
  void Init(SensorDataStore& store, int workLevel, int finestLevel = SXGA);

  // Takes the store's frame and the scene's label map for it, which may be empty: then no user is tracked, and the
  // coarser label maps stay as they are. A label's flag tells whether that user is tracked.
  void Update(SensorDataStore& store, const ConstMap& labels, std::span<const uint8_t> userFlags);

  // The smallest depth of a tracked user in the 5x5 pixels around each pixel, 0 where there is none.
  void BuildDilatedMap(bool useSSE);

  // How many pixels it is from each pixel to the nearest one of a tracked user straight to the left, right, up or down.
  void BuildDistanceTransform();

  const MultiResLevel& operator[](int resolution) const { return m_levels[resolution]; }
  int FullLevel() const { return m_nFullLevel; }

private:
  void MaskUsers(const ConstMap& labels, std::span<const uint8_t> userFlags);
  void BuildLevelEntry(const SensorDataStore& store);

  std::array<MultiResLevel, ResolutionCount> m_levels;
  int m_nFinestLevel = SXGA;
  int m_nFullLevel = NoResolution;  // of the depth camera, up to the finest
  int m_nWorkLevel = NoResolution;  // of the scene's label map

  std::array<Array2D<uint16_t>, ResolutionCount> m_coarseLabels;
  Array2D<uint16_t> m_maskedDepth;
  Array2D<uint16_t> m_dilatedMap;
  Array2D<int32_t> m_distanceMap;
  Array2D<int32_t> m_stepsInColumn;
};
