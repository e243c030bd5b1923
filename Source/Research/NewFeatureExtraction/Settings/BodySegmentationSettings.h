#pragma once

// Section "BodySegmentation": the sizes, in millimetres, of the parts that pixels are given to.
struct BodySegmentationSettings {
  float torsoThickness = 0;  // what is nearer to the torso's surface is torso
  float armRadius = 50;
  float legRadius = 100;
};
