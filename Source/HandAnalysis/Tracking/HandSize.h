#pragma once

// The extents of a hand's outline, in mm.
struct HandSize {
  float width = 0;
  float height = 0;
};
