/*
 * Checks the mask on a picture one row high, drawn with the shadows falling to the left. The
 * mirrored case reverses a copy of the row and reads the mask from the other end, so one set of
 * expected columns serves both directions.
 */
#include "SceneAnalysis/ShadowMask.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

constexpr int Width = 160;

class ShadowMaskTest : public testing::Test {
protected:
  void Draw(int first, int last, int shift) {
    std::fill(m_shift.begin() + first, m_shift.begin() + last + 1, static_cast<uint16_t>(shift));
  }
  // Column x of the mask; mirrored pictures are drawn and read the other way round.
  int MaskAt(int x, bool isMirrored) {
    Array2D<uint16_t> shift = m_shift;
    if (isMirrored) std::reverse(shift.begin(), shift.end());
    ComputeShadowMask(shift, isMirrored, m_mask);
    return m_mask(isMirrored ? Width - 1 - x : x, 0);
  }

  Array2D<uint16_t> m_shift{1, Width};
  Array2D<uint16_t> m_mask;
};

TEST_F(ShadowMaskTest, NearObjectsCastLongerShadows) {
  // At this width a pixel takes 5120 / 160 = 32 shifts out of a budget of 1116 - shift: 116 lasts
  // 3 pixels, 26 none and 616 lasts 19.
  const struct { int shift, length; } cases[] = {{1000, 3}, {1090, 0}, {500, 19}};
  for (const auto& [shift, length] : cases)
    for (bool isMirrored : {false, true}) {
      Draw(80, 89, shift);
      for (int x = 0; x < Width; ++x)
        EXPECT_EQ(MaskAt(x, isMirrored), 80 - length <= x && x < 80 ? shift : 0)
            << "column " << x << ", shift " << shift;
    }
}

TEST_F(ShadowMaskTest, ShadowsEndAtTheNextObject) {
  Draw(80, 89, 500);
  Draw(70, 74, 900);
  // Alone, the shift of 500 would reach column 61, but the object at 70 cuts it off. That one has
  // 216 shifts left, enough for 6 pixels, 69 down to 64.
  const int expected[] = {0, 900, 900, 900, 900, 900, 900, 0, 0, 0, 0, 0, 500, 500, 500, 500, 500, 0};
  for (int i = 0; i < static_cast<int>(std::size(expected)); ++i)
    EXPECT_EQ(MaskAt(63 + i, false), expected[i]) << "column " << 63 + i;
}

}  // namespace
