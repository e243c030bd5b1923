#pragma once

// How good a pose candidate is, in logarithms of likelihoods: 0 is perfect, and lower is worse.
struct PoseScores {
  float imageLikelihood = 0;  // the depth map shows something where the limbs are
  float depthCoverage = 0;    // the body is where the depth map shows the user
  float transition = 0;       // little has changed since the previous pose

  float PoseScore() const { return depthCoverage + imageLikelihood; }
};
