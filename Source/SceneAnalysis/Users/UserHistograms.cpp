/*
 * Spreads one user's pixels over picture columns and bins of depth. Build takes the ranges from
 * the user's boxes, sums areas and lengths in fixed point, then drops the fraction bits and adds
 * up the total.
 */
#include "SceneAnalysis/Users/UserHistograms.h"

#include <algorithm>
#include <numeric>

namespace {

constexpr int MinBinBits = 3;  // 8 mm

// Bins as wide as the device's depth steps where the user is.
int BinBits(const ShiftTables& tables, int depth) {
  const int shift = tables.DepthToShift(depth);
  const int step = tables.ShiftToDepth(shift + 1) - tables.ShiftToDepth(shift);
  int bits = MinBinBits;
  // Rounded up to a power of two so that a shift finds the bin: a step of 20 mm gives 5 bits, or
  // 32 mm.
  while ((1 << bits) < step)
    ++bits;
  return bits;
}

}  // namespace

void UserHistograms::Build(const SegmentationFrame& frame, const SceneUser& user) {
  binBits = BinBits(*frame.tables, user.Center().z);
  firstColumn = user.box.minX;
  firstBin = std::max(user.worldBox.minZ, 0) >> binBits;
  const int lastBin = std::max(std::clamp(user.worldBox.maxZ, 0, 0xffff) >> binBits, firstBin);
  columnArea.assign(user.box.maxX - user.box.minX + 1, 0);
  columnLength.assign(columnArea.size(), 0);
  binArea.assign(lastBin - firstBin + 1, 0);

  // Until the end the sums have the converter's fraction bits.
  const WorldPointConverter& converter = frame.room.Converter();
  ForEachUserPixel(frame, user, [&](int x, int, int depth) {
    const int pixelDepth = converter.ClampDepth(depth);
    columnArea[x - firstColumn] += converter.PixelAreaQ7(pixelDepth);
    columnLength[x - firstColumn] += converter.PixelSizeQ11(pixelDepth);
    const int bin = depth >> binBits;
    // A pixel outside the world box's depth range gets no bin but still counts in its column, so
    // the bins can hold less than total.
    if (firstBin <= bin && bin <= lastBin) binArea[bin - firstBin] += converter.PixelAreaQ7(pixelDepth);
  });
  // Shifting after the summing loses a fraction once per entry, not once per pixel.
  for (int64_t& area : columnArea)
    area >>= WorldPointConverter::AreaBits;
  for (int64_t& length : columnLength)
    length >>= WorldPointConverter::SizeBits;
  for (int64_t& area : binArea)
    area >>= WorldPointConverter::AreaBits;
  total = std::accumulate(columnArea.begin(), columnArea.end(), int64_t{0});
}
