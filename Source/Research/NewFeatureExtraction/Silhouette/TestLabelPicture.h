#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "Research/NewFeatureExtraction/Model/BodyLabels.h"

// Small maps for tests, written as text with a letter for each pixel.
using TextPicture = std::vector<std::string>;

// By BodyLabel: T is the torso; U and F are the left upper arm and forearm, S is the left shin, ? is Unknown.
inline constexpr std::string_view LabelLetters = "THUuFfLlSs?.";

template <class T, class ValueOf>
Array2D<T> ParsePicture(const TextPicture& picture, ValueOf valueOf) {
  Array2D<T> map(static_cast<int>(picture.size()), static_cast<int>(picture[0].size()));
  for (int y = 0; y < map.Rows(); ++y)
    for (int x = 0; x < map.Columns(); ++x)
      map(x, y) = static_cast<T>(valueOf(picture[y][x]));
  return map;
}

inline BodyLabelMap ParseLabels(const TextPicture& picture) {
  BodyLabelMap labels;
  labels.map = ParsePicture<BodyLabel>(picture, [](char letter) { return LabelLetters.find(letter); });
  labels.box = Rect2D::Whole(labels.map.Columns(), labels.map.Rows());
  return labels;
}

// A digit is so many times 50 mm beyond two metres; a dot has no depth.
inline Array2D<uint16_t> ParseDepths(const TextPicture& picture) {
  return ParsePicture<uint16_t>(picture, [](char digit) { return digit == '.' ? 0 : 2000 + 50 * (digit - '0'); });
}

inline TextPicture PrintLabels(const BodyLabelMap& labels) {
  TextPicture picture(labels.map.Rows());
  for (int y = 0; y < labels.map.Rows(); ++y)
    for (int x = 0; x < labels.map.Columns(); ++x)
      picture[y] += LabelLetters[static_cast<int>(labels.At(x, y))];
  return picture;
}
