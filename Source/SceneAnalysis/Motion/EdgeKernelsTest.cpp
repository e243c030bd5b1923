/*
 * Checks the limits of depth and step at which Derivate reports an edge, and how shadows suppress
 * it. Both tests go through EdgeBetween, which runs the vector and the scalar kernel on the same
 * row and expects them to agree.
 */
#include "SceneAnalysis/Motion/EdgeKernels.h"

#include <gtest/gtest.h>

#include <array>

namespace {

// The edge between the middle pixels of a row of four.
int EdgeBetween(std::array<uint16_t, 2> depth, std::array<uint16_t, 2> shift, std::array<uint16_t, 2> shadow,
                bool isMirrored) {
  // Each value is doubled so that the edge in question is at index 1, away from the first and last
  // pixels, which Derivate may set regardless of depth.
  const uint16_t depths[] = {depth[0], depth[0], depth[1], depth[1]};
  const uint16_t shifts[] = {shift[0], shift[0], shift[1], shift[1]};
  const uint16_t shadows[] = {shadow[0], shadow[0], shadow[1], shadow[1]};
  const EdgeInputs in = {4, 1, depths, shifts, shadows, isMirrored};
  uint16_t filled[4];
  int16_t edges[2][4];
  VectorPath::Derivate(in, filled, edges[0]);
  ScalarPath::Derivate(in, filled, edges[1]);
  EXPECT_EQ(edges[0][1], edges[1][1]);
  return edges[0][1];
}

TEST(EdgeKernelsTest, EdgesAreNearAndSteep) {
  const struct {
    uint16_t left, right;
    int edge;
  } cases[] = {
      {2100, 2000, NoEdge},     {2101, 2000, RisingEdge}, {2000, 2100, NoEdge}, {2000, 2101, FallingEdge},
      {4700, 4500, RisingEdge}, {4700, 4501, NoEdge},     {4501, 4700, NoEdge}, {0, 2000, RisingEdge},
      {2000, 0, FallingEdge},   {0, 0, NoEdge},
  };
  // With no shadows at all, mirroring must make no difference.
  for (const auto& [left, right, edge] : cases)
    for (bool isMirrored : {false, true})
      EXPECT_EQ(EdgeBetween({left, right}, {}, {}, isMirrored), edge) << left << " mm beside " << right << " mm";
}

// What lies in an object's own shadow does not show where the object ends.
TEST(EdgeKernelsTest, AnObjectsOwnShadowHidesItsEdge) {
  constexpr uint16_t Near = 600, Caster = 700;  // shifts
  // The shadow's shift of 600 does not exceed the near pixel's 600, so the edge is dropped; the
  // 700 of the next case does, and the edge stays.
  EXPECT_EQ(EdgeBetween({2000, 0}, {Near, 0}, {0, Near}, false), NoEdge);
  EXPECT_EQ(EdgeBetween({2000, 0}, {Near, 0}, {0, Caster}, false), FallingEdge) << "the shadow of something else";
  EXPECT_EQ(EdgeBetween({0, 2000}, {0, Near}, {Near, 0}, false), RisingEdge) << "no shadow falls to the left";
  EXPECT_EQ(EdgeBetween({0, 2000}, {0, Near}, {Near, 0}, true), NoEdge);
  EXPECT_EQ(EdgeBetween({2000, 0}, {Near, 0}, {0, Near}, true), FallingEdge);
}

}  // namespace
