#pragma once

#include <string_view>

// The six internal image sizes. A resolution is an int: one of these, which are its places in the tables below.
inline constexpr int QQQQVGA = 0, QQQVGA = 1, QQVGA = 2, QVGA = 3, VGA = 4, SXGA = 5;
inline constexpr int ResolutionCount = 6;
inline constexpr int NoResolution = 6;

inline constexpr int ResolutionWidths[ResolutionCount] = {40, 80, 160, 320, 640, 1280};
inline constexpr int ResolutionHeights[ResolutionCount] = {30, 60, 120, 240, 480, 1024};
inline constexpr std::string_view ResolutionNames[ResolutionCount + 1] = {"QQQQVGA", "QQQVGA", "QQVGA",  "QVGA",
                                                                          "VGA",     "SXGA",   "INVALID"};

// The index of the size with this width, or NoResolution. Heights are not compared.
constexpr int ResolutionOfWidth(int width) {
  for (int index = 0; index < ResolutionCount; ++index)
    if (ResolutionWidths[index] == width) return index;
  return NoResolution;
}

// The index of the size with this width and this height, or NoResolution.
constexpr int ResolutionOfSize(int width, int height) {
  const int index = ResolutionOfWidth(width);
  return index != NoResolution && ResolutionHeights[index] == height ? index : NoResolution;
}
