/*
 * Checks the detector against rooms whose floor height and tilt are known. Render turns a room, or
 * a scene of the simulation, into a map of shifts, Show passes it as both background and frame,
 * and the plane found is compared by its height and normal. Init comes first, since it sets the
 * picture size for Render and clears an earlier floor; without it the detector carries its floor
 * from one Show to the next.
 */
#include "SceneAnalysis/Floor/FloorDetector.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "SensorUtilities/Frames/Resolution.h"
#include "Simulation/Scene/MockDepth.h"
#include "Simulation/Scene/SyntheticScene.h"

namespace {

// A room as a camera sees it that looks along the floor or down at it.
struct Room {
  double height = 800;     // of the camera above the floor, mm
  double pitch = 0;        // degrees down
  double wall = 4500;      // mm away
  bool hasFloor = true;    // or a wall without end
  double tableHeight = 0;  // of a table that fills the left half of the picture, mm
};

class FloorDetectorTest : public testing::Test {
protected:
  void Init(int resolution, bool useSSE) {
    m_converter = Converter(resolution);
    m_detector.Init(m_tables, m_converter, Converter(QQQVGA), useSSE);
  }

  Array2D<uint16_t> Render(Simulation::Scene scene) const {
    scene.camera.columns = m_converter.Width();
    scene.camera.rows = m_converter.Height();
    const Simulation::Frame& frame = scene.Render(0);
    Array2D<uint16_t> shift(frame.height, frame.width);
    std::ranges::transform(frame.depth, shift.Data(), [&](int depth) { return m_tables.DepthToShift(depth); });
    return shift;
  }

  Array2D<uint16_t> Render(const Room& room) const {
    const double down = room.pitch * M_PI / 180;
    const int width = m_converter.Width(), height = m_converter.Height();
    Array2D<uint16_t> shift(height, width);
    for (int y = 0; y < height; ++y) {
      // What the pixel's ray gains in height per mm along the camera's axis, before the tilt.
      const double slope = (height / 2.0 - y) * m_converter.PixelSizeFactor();
      const double rise = slope * std::cos(down) - std::sin(down);  // of the pixel's ray, per mm of depth
      const double reach = slope * std::sin(down) + std::cos(down);
      for (int x = 0; x < width; ++x) {
        double depth = room.wall / reach;
        const double drop = room.height - (x < width / 2 ? room.tableHeight : 0);
        // From a level camera 800 mm up, a ray that falls 0.2 mm per mm meets the floor at 4000
        // mm, before the wall at 4500. Rays that rise meet only the wall.
        if (room.hasFloor && rise < 0) depth = std::min(depth, drop / -rise);
        shift(x, y) = m_tables.DepthToShift(static_cast<int>(std::lround(depth)));
      }
    }
    return shift;
  }

  void Show(const Room& room, bool backgroundReset = false, const ScenePoints& points = {}) {
    const Array2D<uint16_t> shift = Render(room);
    m_detector.Update(shift, shift, backgroundReset, points);
  }

  // The camera is the origin and the normal has length 1, so the product is the distance to the
  // plane. It is negative for a floor below the camera: -800 gives 800.
  double HeightAboveFloor() const {
    const auto& [point, normal] = std::tie(m_detector.Point(), m_detector.Normal());
    return -(point.X * normal.X + point.Y * normal.Y + point.Z * normal.Z);
  }

  FloorDetector m_detector;

private:
  static WorldPointConverter Converter(int resolution) {
    return {ResolutionWidths[resolution], ResolutionHeights[resolution], Simulation::Device::ZeroPlanePixelSize,
            Simulation::Device::ZeroPlaneDistance, Simulation::Device::MaxDepth};
  }

  // Must stand before m_tables, which is built from it: members are initialised in the order of
  // their declaration.
  MockDepth m_camera;
  ShiftTables m_tables{m_camera.Node()};
  WorldPointConverter m_converter = Converter(QQVGA);
};

TEST_F(FloorDetectorTest, FindsTheFloorInTheFirstFrame) {
  const Room rooms[] = {{.height = 800},
                        {.height = 800, .pitch = 10},
                        {.height = 800, .pitch = 20},
                        {.height = 1000, .pitch = 7},
                        {.height = 1800, .pitch = 15}};
  for (const Room& room : rooms)
    for (int resolution : {QQQVGA, QQVGA})
      for (bool useSSE : {false, true}) {
        SCOPED_TRACE(testing::Message() << "camera at " << room.height << " mm, " << room.pitch << " degrees down, "
                                        << ResolutionWidths[resolution] << " columns, vectorised " << useSSE);
        Init(resolution, useSSE);
        Show(room);
        ASSERT_TRUE(m_detector.IsValid());
        const double down = room.pitch * M_PI / 180;
        EXPECT_NEAR(m_detector.Normal().X, 0, 0.02);
        EXPECT_NEAR(m_detector.Normal().Y, std::cos(down), 0.02);
        // Seen from a camera tilted down, up leans towards it: at 20 degrees the normal is (0,
        // 0.94, -0.34).
        EXPECT_NEAR(m_detector.Normal().Z, -std::sin(down), 0.02);
        EXPECT_NEAR(HeightAboveFloor(), room.height, 0.04 * room.height);
      }
}

// Between the wall's foot and the floor there seems to be another floor, deeper down.
TEST_F(FloorDetectorTest, FindsTheFloorBeforeAnyWall) {
  for (double height : {600, 800})
    for (double wall = 3300; wall < 5700; wall += 50) {
      // A new start for each wall, or the detector would improve the floor it has instead of
      // searching.
      Init(QQVGA, true);
      Show({.height = height, .wall = wall});
      EXPECT_TRUE(m_detector.IsValid()) << wall << " mm away";
      EXPECT_NEAR(HeightAboveFloor(), height, 0.04 * height) << wall << " mm away";
    }
}

// The bed fills most of the picture's lowest third.
TEST_F(FloorDetectorTest, ABedIsNoFloor) {
  Simulation::Scene scene;
  scene.camera = {.height = 1300, .pitch = 15};
  scene.boxes = {{.x = 0, .z = 1900, .width = 1800, .height = 450, .depth = 1600}};
  Init(QQVGA, true);
  const Array2D<uint16_t> shift = Render(scene);
  m_detector.Update(shift, shift, false, {});
  ASSERT_TRUE(m_detector.IsValid());
  // The bed's top is only 850 mm below the camera, far outside the tolerance.
  EXPECT_NEAR(HeightAboveFloor(), 1300, 50);
}

TEST_F(FloorDetectorTest, MarksTheFloorOfTheFrame) {
  Init(QQVGA, true);
  const Array2D<uint16_t> background = Render(Room());
  Array2D<uint16_t> shift = background;
  // Only the frame changes: the plane comes from the background, the mask from the frame. 500 is a
  // shift, not mm.
  shift.Fill({70, 20, 89, 119}, 500);  // somebody in front of it
  m_detector.Update(background, shift, false, {});
  EXPECT_EQ(m_detector.Mask()(30, 110), 1);
  EXPECT_EQ(m_detector.Mask()(80, 110), 0) << "a person";
  // Row 40 is above the horizon at row 60, where a level camera sees no floor.
  EXPECT_EQ(m_detector.Mask()(30, 40), 0) << "the wall";
}

TEST_F(FloorDetectorTest, AWallIsNoFloor) {
  // Once is enough, because without a valid floor every Update searches from the beginning.
  Init(QQVGA, true);
  for (double wall : {1500, 3000})
    for (double pitch : {0, 20}) {
      Show({.pitch = pitch, .wall = wall, .hasFloor = false});
      EXPECT_FALSE(m_detector.IsValid()) << wall << " mm away, " << pitch << " degrees down";
    }
}

TEST_F(FloorDetectorTest, KeepsTheFloorUntilTheBackgroundIsLearntAnew) {
  Init(QQVGA, true);
  Show({});
  // Update then only tries to improve the floor, and a plane that scores no better leaves it
  // standing.
  Show({.wall = 1500, .hasFloor = false});
  EXPECT_TRUE(m_detector.IsValid());
  // With the flag, a floor that this background does not support leads to a new search, which
  // finds none.
  Show({.wall = 1500, .hasFloor = false}, true);
  EXPECT_FALSE(m_detector.IsValid());
  Show({.height = 1000, .pitch = 10});
  EXPECT_TRUE(m_detector.IsValid());
  EXPECT_NEAR(HeightAboveFloor(), 1000, 40);
}

TEST_F(FloorDetectorTest, ScenePointsBoundTheFloor) {
  const Room room = {.pitch = 10, .tableHeight = 300};
  // Both areas stay clear of column 80, where the table ends and the floor begins.
  const ScenePoints left = {{0, 60}, {78, 60}, {78, 119}, {0, 119}},
                    right = {{81, 60}, {159, 60}, {159, 119}, {81, 119}};
  const struct {
    ScenePoints points;
    double height;
  } cases[] = {{left, 500}, {right, 800}};
  for (const auto& [points, height] : cases) {
    Init(QQVGA, true);
    Show(room, false, points);
    ASSERT_TRUE(m_detector.IsValid());
    // Where only the left half counts, the table top passes for the floor, 800 - 300 = 500 mm
    // below the camera.
    EXPECT_NEAR(HeightAboveFloor(), height, 0.04 * height);
  }
}

}  // namespace
