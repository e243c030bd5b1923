/*
 * Compares each depth with its right neighbour's and writes the sign of the steps that are steep
 * and near enough. Missing depths are replaced first, so that an object before a hole has an edge
 * while two holes side by side have none.
 */
#include "SceneAnalysis/Motion/EdgeKernels.h"

namespace KERNEL_PATH {

namespace {

constexpr int MinStep = 100;             // mm of depth that an edge must exceed
constexpr uint16_t FarthestEdge = 4500;  // mm

}  // namespace

KERNEL void Derivate(const EdgeInputs& in, uint16_t* depth, int16_t* edges) {
  for (int i = 0; i < in.width * in.height; ++i)
    depth[i] = in.depth[i] != 0 ? in.depth[i] : NoDepthDistance;

  for (int y = 0; y < in.height; ++y) {
    const uint16_t* d = depth + y * in.width;
    const uint16_t* shift = in.shift + y * in.width;
    const uint16_t* shadow = in.shadow + y * in.width;
    int16_t* edge = edges + y * in.width;
    if (in.isMirrored) {
      for (int x = 0; x < in.width - 1; ++x) {
        const int step = d[x] - d[x + 1];
        // The shadow lies on the farther pixel x. It is the object's own if its caster's shift is
        // that of the near pixel x + 1; a larger one belongs to something farther away.
        const bool isLit = (shadow[x] == 0) | (shadow[x] > shift[x + 1]);
        const bool rises = (step > MinStep) & (d[x + 1] <= FarthestEdge) & isLit;
        const bool falls = (step < -MinStep) & (d[x] <= FarthestEdge);
        edge[x] = static_cast<int16_t>(rises - falls);
      }
    } else {
      for (int x = 0; x < in.width - 1; ++x) {
        const int step = d[x] - d[x + 1];
        const bool isLit = (shadow[x + 1] == 0) | (shadow[x + 1] > shift[x]);
        const bool rises = (step > MinStep) & (d[x + 1] <= FarthestEdge);
        const bool falls = (step < -MinStep) & (d[x] <= FarthestEdge) & isLit;
        edge[x] = static_cast<int16_t>(rises - falls);
      }
      edge[0] = RisingEdge;  // somebody may come in from the side
    }
    // The loops stop before this pixel, which has no right neighbour, so it must be set here.
    edge[in.width - 1] = NoEdge;  // nobody looks at it
  }
}

}  // namespace KERNEL_PATH
