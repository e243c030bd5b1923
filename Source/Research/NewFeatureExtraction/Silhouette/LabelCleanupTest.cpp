/*
 * Checks the label cleanup on small pictures drawn as strings, one character a pixel. Each case is
 * a row of labels with its depths, set between two rows of a single label, and the middle row of
 * the clean labels is compared. Rows of '.' leave the drawn row to itself, while rows of 'T' give
 * its pieces a torso to lie on.
 */
#include "Research/NewFeatureExtraction/Silhouette/LabelCleanup.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Silhouette/TestLabelPicture.h"

namespace {

// A row of the user's, with rows around it that are all of one label and at the depth 0.
std::string Cleaned(const std::string& labels, const std::string& depths, char around) {
  const std::string labelsAround(labels.size(), around), depthsAround(labels.size(), '0');
  BodyLabelMap clean;
  const Array2D<uint16_t> depth = ParseDepths({depthsAround, depths, depthsAround});
  LabelCleanup().Run(ParseLabels({labelsAround, labels, labelsAround}), depth, 2000, 2450, clean);
  return PrintLabels(clean)[1];
}

// With the labels "TUFFFTTFT" and the depths "044440000", the arm at 4 is a step away from the
// torso at 0, but the lone F touches it and turns to '?'. With every depth at 0 both pieces touch
// the torso, and nothing changes.
TEST(LabelCleanupTest, MendsLabelsByHowTheyHangTogether) {
  const struct {
    const char *what, *labels, *depths, *expected;
    char around;
  } cases[] = {
      {"a hand joins its forearm", ".UFFF??.", "00000000", ".UFFFFF.", '.'},
      {"a foot joins its shin", ".SS??.", "000000", ".SSSS.", '.'},
      {"not across a step in depth", ".SS??.", "000220", ".SS??.", '.'},
      {"not when it touches the torso too", ".FF??T.", "0000000", ".FF??T.", '.'},
      {"not when it touches two forearms", ".FF??f.", "0000000", ".FF??f.", '.'},
      {"nothing joins an upper arm", ".UU??.", "000000", ".UU??.", '.'},
      {"a piece of forearm on the torso is dropped", "TUFFFTTFT", "044440000", "TUFFFTT?T", 'T'},
      {"not when the forearm lies on the torso too", "TUFFFTTFT", "000000000", "TUFFFTTFT", 'T'},
      {"not when both reach the outline", ".UFFFTTF.", "044440000", ".UFFFTTF.", '.'},
      {"not when it hides an upper arm that hides the forearm", "TUFFFUFT", "08888400", "TUFFFUFT", 'T'},
      {"not when the two hide each other", "TUFFFFT", "0444400", "TUFFFFT", 'T'},
      {"not when both pieces join the upper arm", "TFFFUFFFT", "033321110", "TFFFUFFFT", 'T'},
      {"not when the forearm is too small to tell", "TUFFTTFT", "04440000", "TUFFTTFT", 'T'},
  };
  for (const auto& c : cases)
    EXPECT_EQ(Cleaned(c.labels, c.depths, c.around), c.expected) << c.what;
}

}  // namespace
