/*
 * Checks FindArmByCorner on artificial contours of an upright forearm followed by various upper
 * arms, each as a left arm and mirrored as a right one. Along turns corner points into linked
 * segments with evenly spaced points, the forearm's two long edges become the pair, and the elbow
 * found is compared with one worked out by hand.
 */
#include "Research/NewFeatureExtraction/Calibration/RaisedArm.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Silhouette/TestContourPicture.h"

namespace {

constexpr float DepthMm = 2000;
constexpr int PointsPerSegment = 20;

// One open contour along these corners, seen from a center at the origin.
Contours Along(const std::vector<XnPoint3D>& corners) {
  Contours contours;
  contours.center = {0, 0, static_cast<int>(DepthMm)};
  const int count = static_cast<int>(corners.size()) - 1;
  for (int i = 0; i < count; ++i) {
    const LimbSegment line(corners[i], corners[i + 1]);
    contours.segments.push_back({line, i * PointsPerSegment, (i + 1) * PointsPerSegment, i - 1,
                                 i + 1 < count ? i + 1 : ContourSegment::None, true});
    // Neighboring segments share their corner point, so only the first adds step 0: two segments
    // give 41 points, and the second spans 20 to 40.
    for (int step = i == 0 ? 0 : 1; step <= PointsPerSegment; ++step) {
      ContourPoint& point = contours.points.emplace_back();
      point.world = point.smoothedWorld = line.GetPoint(line.length * static_cast<float>(step) / PointsPerSegment);
    }
  }
  return contours;
}

// The forearm stands upright at x = -450, is 80 mm wide and reaches from y = 400 to 800.
TEST(RaisedArmTest, TheElbowIsOnTheBisectorOfTheCornerWithTheUpperArm) {
  struct Case {
    const char* name;
    std::vector<XnPoint3D> upperArm;
    std::optional<float> elbowY;
  };
  // The inner edge at x = -410 meets a level upper arm at y = 400. The bisector falls at 45
  // degrees towards the axis 40 mm away, hence 360, or 330 from a corner at 370. For a 400 mm
  // forearm the edge must be about 160 mm long, so 150 is too short, and start within 100 mm, so a
  // gap of 113 is too far.
  const Case cases[] = {
      {"level", {{-200, 400, DepthMm}}, 360},
      {"so long that it is cut", {{190, 400, DepthMm}}, 360},
      {"behind a short piece", {{-380, 370, DepthMm}, {-180, 370, DepthMm}}, 330},
      {"too short", {{-260, 400, DepthMm}}, std::nullopt},
      {"too far from the forearm", {{-330, 320, DepthMm}, {-130, 320, DepthMm}}, std::nullopt},
      {"below the center", {{-200, -10, DepthMm}}, std::nullopt},
  };
  const TestContourPicture picture;
  for (const Case& c : cases) {
    for (const float mirror : {1.0f, -1.0f}) {
      SCOPED_TRACE(testing::Message() << c.name << (mirror > 0 ? ", left" : ", right"));
      std::vector<XnPoint3D> corners{
          {-490, 400, DepthMm}, {-490, 800, DepthMm}, {-410, 800, DepthMm}, {-410, 400, DepthMm}};
      corners.insert(corners.end(), c.upperArm.begin(), c.upperArm.end());
      for (XnPoint3D& corner : corners)
        corner.X *= mirror;
      // Mirroring alone would turn the contour's direction around; reversing the corners restores
      // it, so a right arm's upper arm comes before its forearm.
      if (mirror < 0) std::ranges::reverse(corners);
      const Contours contours = Along(corners);

      // The reversed contour starts with the upper arm's segments, one per extra corner, and the
      // forearm's edges follow with the hand's end between them.
      const int first = mirror > 0 ? 0 : static_cast<int>(c.upperArm.size());
      LimbPair pair;
      pair.segments = {first, first + 2};
      pair.SetFromSegments(contours.segments[first].line, contours.segments[first + 2].line);
      // A weight of 5 is the least that FindArmByCorner accepts.
      pair.SetTip({.column = 0, .world = {-450 * mirror, 800, DepthMm}, .weight = 5});

      const std::optional<RaisedArm> arm = FindArmByCorner({contours, picture.converter, picture.tables}, false, pair);
      ASSERT_EQ(arm.has_value(), c.elbowY.has_value());
      if (!arm) continue;
      EXPECT_LT(Distance3(arm->elbowCorner, {-450 * mirror, *c.elbowY, DepthMm}), 0.1f);
      EXPECT_NEAR(arm->upperArmDirection.X, 1, 1e-4f);
    }
  }
}

}  // namespace
