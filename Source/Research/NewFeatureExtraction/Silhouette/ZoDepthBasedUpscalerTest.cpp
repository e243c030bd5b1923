/*
 * Draws small coarse label pictures and fine depth pictures as rows of characters, upscales the
 * labels and compares the printed result with a drawn one. Each case isolates one rule: the depth
 * choice, ties, the depth limit, equal labels, the silhouette's border or equal sizes. A separate
 * test covers sizes in the wrong order.
 */
#include "Research/NewFeatureExtraction/Silhouette/ZoDepthBasedUpscaler.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Silhouette/TestLabelPicture.h"

namespace {

// All that has depth is the user's.
BodyLabelMap Upscaled(const TextPicture& coarse, const TextPicture& depths) {
  const Array2D<uint16_t> depth = ParseDepths(depths);
  // A '.' gives id 0 and all else 1, the id that is passed to the upscaler; the digit 0 is thus
  // the user's too.
  const auto userIds = ParsePicture<uint16_t>(depths, [](char digit) { return digit != '.'; });
  BodyLabelMap fine;
  ZoDepthBasedUpscaler().Upscale(ParseLabels(coarse), depth, userIds, 1, fine);
  return fine;
}

TEST(ZoDepthBasedUpscalerTest, FinePixelsFollowTheirDepth) {
  const struct {
    const char* what;
    // In the row "0366" the 3 is as far from the 0 as from the 6, yet becomes T since both coarse
    // neighbours are T.
    TextPicture coarse, depths, expected;
  } cases[] = {
      {"the nearest in depth", {"TF", "TF"}, {"4000", "4400", "4400", "4000"}, {"TFFF", "TTFF", "TTFF", "TFFF"}},
      {"of two as near, the first", {"TF", "TF"}, {"2100", "2100", "2100", "2100"}, {"TTFF", "TTFF", "TTFF", "TTFF"}},
      {"none within 100 mm", {"TF", "TF"}, {"4200", "4.00", "4402", "4400"}, {"T?FF", "T.FF", "TTF?", "TTFF"}},
      {"all between equal labels", {"TT", "TT"}, {"0366", "7866", "0366", "0066"}, {"TTTT", "T?TT", "TTTT", "TTTT"}},
      {"beside the silhouette", {"T.", ".."}, {"00..", "0...", ".0..", "...."}, {"TT..", "T...", ".?..", "...."}},
      {"the same size", {"TF", "?."}, {"00", "0."}, {"TF", "?."}},
  };
  for (const auto& c : cases)
    EXPECT_EQ(PrintLabels(Upscaled(c.coarse, c.depths)), c.expected) << c.what;
}

TEST(ZoDepthBasedUpscalerTest, RefusesToScaleDown) {
  testing::internal::CaptureStderr();
  // One fine pixel against two by two coarse ones is the wrong way round.
  EXPECT_TRUE(Upscaled({"TT", "TT"}, {"0"}).box.IsEmpty());
  EXPECT_NE(testing::internal::GetCapturedStderr().find("ZoDepthBasedUpscaler: Invalid data"), std::string::npos);
}

}  // namespace
