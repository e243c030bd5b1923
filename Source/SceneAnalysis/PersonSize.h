#pragma once

// What size a person has, in millimetres.
inline constexpr int MinPersonHeight = 800;
inline constexpr int MaxPersonHeight = 2500;
inline constexpr int MaxBodyWidth = 800;
inline constexpr int MaxBodyDepth = 800;
