#pragma once

#include <cstdint>
#include <vector>

#include "SceneAnalysis/Components/ComponentTable.h"

// For two user ids, the area (mm2) of the first one's components that did not change and was the second one's in the
// frame before. Users touch where it is above TouchingArea.
using ContactMatrix = PerUser<PerUser<int64_t>>;
inline constexpr int64_t TouchingArea = 100000;

// Somebody of whom less is left (mm2) is with a user who has more of him.
inline constexpr int64_t TakenOverArea = 1500;

// Two users in contact, with the boundary that keeps their pixels apart.
struct TouchingPair {
  bool seen = false;  // confirmed in this frame
  int firstId = 0;
  int secondId = 0;
  int rightId = 0;         // who stood further right when they met
  int boundaryOffset = 0;  // world x of the boundary, from centerX (mm)
  int boundaryColumn = 0;
  int centerX = 0;      // of both together, world mm
  int centerDepth = 0;  // mm
  int columnShift = 0;  // how far the center went since the frame before, in columns
  int heightIdA = 0, heightIdB = 0;
  int heightA = 0, heightB = 0;  // the largest seen, mm
  int64_t pairArea = 0;          // of the larger one when they met, mm2

  int& HeightOf(int id) { return id == heightIdA ? heightA : heightB; }
};

using TouchingPairs = std::vector<TouchingPair>;
