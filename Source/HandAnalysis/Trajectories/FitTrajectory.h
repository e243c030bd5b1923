#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "HandAnalysis/Trajectories/FittedTrajectory.h"

// RANSAC: the parabolas that most of the points agree with, found by trying random samples. The same seed gives the
// same fit. Nothing when too few points agree for the time they span, or when there are more than
// FittedTrajectory::MaxPoints.
std::optional<FittedTrajectory> FitTrajectory(std::span<const TimedPoint> points, uint32_t seed);
