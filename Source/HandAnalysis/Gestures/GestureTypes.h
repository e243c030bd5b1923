#pragma once

#include <cstddef>
#include <cstdint>

// A gesture's id: the index of its recognizer in the engine and of its progress in a trajectory.
enum class GestureType : uint32_t {
  Click,
  Wave,
  RaiseHand,
  SwipePlusX,
  SwipeMinusX,
  MovingHand,
  Unknown,
};
inline constexpr std::size_t GestureCount = 6;

// What a recognizer says about a hand in a frame.
enum class GestureEventStatus : uint32_t {
  Nothing,
  InProgress,
  Recognized,
  IntermediateStageCompleted,
  ReadyForNextIntermediateStage,
};
