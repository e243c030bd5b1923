/*
 * Plays frames with persons and balls through a reporter and checks its points and events. The
 * fixture's reporter is not initialized and so may not search by itself: See first lets the shared
 * hand detector search the frame, then runs Update and FindNewCandidates in the order that the
 * reporter needs. The detector lives on from test to test, so frame numbers must not repeat by
 * accident.
 */
#include "HandAnalysis/Detection/ZorExtremePointsReporter.h"

#include <gtest/gtest.h>

#include "HandAnalysis/Detection/ZorHandDetector.h"
#include "HandAnalysis/TestPerson.h"

namespace {

class ZorExtremePointsReporterTest : public testing::Test, ZoEventListener<ZorNewCandidateEvent> {
protected:
  // The listener is a private base, so only code inside the class can pass this as one.
  ZorExtremePointsReporterTest() { m_reporter.AddListener(this); }

  // One frame of the gesture engine.
  void See(ExtremePointKind kind, std::span<const Box3D<float>> excluded = {}) {
    static int frameId = 0;  // the detector is shared
    const ZoDepthMapContainer frame = m_scene.Frame(++frameId);
    ZoPointBox hands;
    // The hands are not used. The call is there for the search, without which FindNewCandidates
    // would find nothing.
    ZorHandDetector::Instance().FindHandCandidates(frame, frame.Bounds(), nullptr, 1, false, hands);
    m_reporter.Update(frame);
    m_reporter.FindNewCandidates(frame, kind, excluded);
  }
  void OnEvent(const ZorNewCandidateEvent& event) override { m_events.push_back(event); }

  TestDepthScene m_scene{160, 120, 4000};
  ZorExtremePointsReporter m_reporter;
  std::vector<ZorNewCandidateEvent> m_events;
};

TEST_F(ZorExtremePointsReporterTest, FindsAHeadAndFollowsIt) {
  TestPerson person;
  for (int i = 0; i < 10; ++i) {
    m_scene.Clear();
    person.head.X += 20;
    person.AddTo(m_scene);
    // The arm goes along 350 mm beside the head and must not be reported in a search for heads.
    AddArm(m_scene, {person.head.X - 350, 250, 1500}, {person.head.X - 350, -50, 1600});
    See(ExtremePointKind::Head);
    // Must stop the test on failure, as the next line reads the first point.
    ASSERT_EQ(m_reporter.GetPoints().size(), 1u) << i;
    const ZorReportedPoint& point = m_reporter.GetPoints()[0];
    EXPECT_EQ(point.followed, i > 0);
    EXPECT_EQ(point.kind, ExtremePointKind::Head);
    EXPECT_LT(Distance3(point.position, person.head), 130) << point.position;
  }
  ASSERT_EQ(m_events.size(), 1u);
  EXPECT_EQ(m_events[0].kind, ExtremePointKind::Head);
  // The event dates from the first frame, and the head has moved 9 times 20 mm, that is 180 mm,
  // since then. Hence the wider limit than above.
  EXPECT_LT(Distance3(m_events[0].position, person.head), 300);
}

TEST_F(ZorExtremePointsReporterTest, FindsAnythingButWhatIsExcluded) {
  const XnPoint3D hands[] = {{-300, 100, 1500}, {300, 100, 1500}};
  for (const XnPoint3D& hand : hands)
    m_scene.AddBall(hand, 60);
  See(ExtremePointKind::Head);
  EXPECT_TRUE(m_reporter.GetPoints().empty());

  // The box lies around the ball at x = 300, so only the one at -300 is taken up.
  const Box3D<float> excluded[] = {{200, 0, 1400, 400, 200, 1600}};
  See(ExtremePointKind::Other, excluded);
  ASSERT_EQ(m_reporter.GetPoints().size(), 1u);
  EXPECT_LT(m_reporter.GetPoints()[0].position.X, 0);

  See(ExtremePointKind::Other);
  EXPECT_EQ(m_reporter.GetPoints().size(), 2u);
  // Update adds followed objects before new ones are found, so the first point is the ball at
  // -300, followed since the last call.
  m_reporter.ResetHeadTrackerNear(m_reporter.GetPoints()[0]);
  m_scene.Clear();
  m_scene.AddBall(hands[1], 60);
  See(ExtremePointKind::Other);
  ASSERT_EQ(m_reporter.GetPoints().size(), 1u);
  EXPECT_GT(m_reporter.GetPoints()[0].position.X, 0);
}

TEST_F(ZorExtremePointsReporterTest, SearchesByItselfOnlyWhenAllowed) {
  m_scene.AddBall({-300, 100, 1500}, 60);
  m_scene.AddBall({300, 100, 1500}, 60);
  const auto countFound = [&](int frameId, bool allowDetection, const std::optional<Rect2D>& region) {
    ZorExtremePointsReporter reporter;
    reporter.Init("", allowDetection);
    reporter.FindNewCandidates(m_scene.Frame(frameId), ExtremePointKind::Other, {}, region);
    return reporter.GetPoints().size();
  };
  // The refused call must come first: it leaves frame 1001 unsearched. After the allowed one, even
  // this reporter would get the stored regions.
  EXPECT_EQ(countFound(1001, false, {}), 0u);
  EXPECT_EQ(countFound(1001, true, {}), 2u);
  // Needs a new frame number. With 1001 again, the regions of the whole frame would come back and
  // the left half would not count.
  EXPECT_EQ(countFound(1002, true, Rect2D{0, 0, 79, 119}), 1u);
}

TEST_F(ZorExtremePointsReporterTest, LeavesOneTrackerOnAnObject) {
  m_scene.AddBall({-100, 0, 1500}, 60);
  m_scene.AddBall({100, 0, 1500}, 60);
  See(ExtremePointKind::Other);
  ASSERT_EQ(m_reporter.GetPoints().size(), 2u);
  m_scene.Clear();
  // Both trackers started in the same frame, so the one that is updated first stays when their
  // bounds meet.
  m_scene.AddBall({0, 0, 1500}, 100);
  See(ExtremePointKind::Other);
  See(ExtremePointKind::Other);
  EXPECT_EQ(m_reporter.GetPoints().size(), 1u);
}

TEST_F(ZorExtremePointsReporterTest, ReportsNoMoreThanThereIsRoomFor) {
  for (int y = -1; y <= 1; ++y)
    for (int x = -6; x <= 6; ++x)
      m_scene.AddBall({x * 180.0f, y * 700.0f, 3000}, 60);
  See(ExtremePointKind::Other);
  // 3 rows of 13 balls make 39 events, though there are places for only 20 trackers. The points
  // end at MaxPoints.
  EXPECT_EQ(m_events.size(), 39u);
  EXPECT_EQ(m_reporter.GetPoints().size(), 30u);
}

}  // namespace
