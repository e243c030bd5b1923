#pragma once

#include <optional>

#include "SceneAnalysis/Users/UserHistograms.h"

// Finds out by a user's histograms whether two things have got his label: a person and somebody beside or behind him,
// or a piece of furniture.

// Columns, or bins of depth, from the first to the last.
struct HistogramRange {
  int first, last;
};

// The columns of a narrow neck between two things side by side. None when the user is in one piece.
std::optional<HistogramRange> FindNeck(const UserHistograms& histograms);

// The bins at the near and at the far end of a gap between two things one behind the other. None when the user is in
// one piece.
std::optional<HistogramRange> FindDepthGap(const UserHistograms& histograms, const SegmentationFrame& frame,
                                           const SceneUser& user);
