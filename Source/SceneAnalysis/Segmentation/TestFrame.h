#pragma once

#include "SceneAnalysis/Components/LabellingKernels.h"
#include "SceneAnalysis/Components/SegmentationFrame.h"
#include "SceneAnalysis/Users/SceneUsers.h"
#include "SensorUtilities/Frames/TestShiftTables.h"

// For unit tests of the steps of user segmentation: a frame of 160x120 pixels without depth, into which a test puts
// components. Each is a rectangle of one depth, already measured.
class TestFrame {
public:
  static constexpr int Width = 160;
  static constexpr int Height = 120;

  TestFrame() {
    frame.width = Width;
    frame.height = Height;
    frame.activeArea = Rect2D::Whole(Width, Height);
    frame.depth = m_depth;
    frame.previousDepth = m_previousDepth;
    frame.shift = m_shift;
    frame.shadow = m_shadow;
    frame.labels = m_labels;
    frame.previousLabels = m_previousLabels;
    frame.edges = m_edges;
    frame.background = &m_background;
    frame.floor = &m_floor;
    frame.room = RoomProjection(m_converter);
    frame.tables = &m_tables;
  }
  TestFrame(const TestFrame&) = delete;

  // Empties the picture; users stay.
  void NextFrame() {
    m_previousLabels = m_labels;
    m_previousDepth = m_depth;
    for (Array2D<uint16_t>* map : {&m_depth, &m_shift, &m_labels})
      map->Fill(0);
    m_edges.Fill(0);
    components.Reset(0);
  }

  // Returns the new component's label.
  int Add(const Rect2D& area, int depth) {
    const int label = components.Count() + 1;
    Component component;
    component.pixelCount = area.Width() * area.Height();
    component.area = int64_t{component.pixelCount} * m_converter.PixelAreaQ7(depth) >> WorldPointConverter::AreaBits;
    component.fgArea = component.area;
    component.bounds = {area.minX, area.minY, depth, area.maxX, area.maxY, depth};
    component.xCenter = (area.minX + area.maxX) / 2;
    component.yCenter = (area.minY + area.maxY) / 2;
    component.zCenter = component.planZ = depth;
    component.planX = component.roomX = frame.room.WorldX(component.xCenter, depth);
    const int worldY = frame.room.WorldY(component.yCenter, depth);
    component.roomY = frame.room.RoomY(worldY, depth);
    component.roomZ = frame.room.RoomZ(worldY, depth);
    component.roomBounds.Add(frame.room.WorldX(area.minX, depth), frame.room.WorldY(area.minY, depth), depth);
    component.roomBounds.Add(frame.room.WorldX(area.maxX, depth), frame.room.WorldY(area.maxY, depth), depth);
    component.isPositive = component.isFg = true;
    components.Append(component);
    for (int y = area.minY; y <= area.maxY; ++y)
      for (int x = area.minX; x <= area.maxX; ++x) {
        m_depth(x, y) = static_cast<uint16_t>(depth);
        m_shift(x, y) = m_tables.DepthToShift(depth);
        m_labels(x, y) = static_cast<uint16_t>(label);
      }
    ScalarPath::DerivateLabels(m_labels.Data(), Width, Height, m_edges.Data());
    return label;
  }

  // A component that the labelling steps did not measure, because it does not stand out.
  int AddBackground(const Rect2D& area, int depth) {
    const int label = Add(area, depth);
    Component component;
    component.bounds.minX = area.minX;
    component.bounds.maxX = area.maxX;
    component.bounds.minY = area.minY;
    component.bounds.maxY = area.maxY;
    components[label] = component;
    return label;
  }

  // Lets the background model know a wall, in front of which the foreground stands that is there now.
  void SetWall(int depth) { m_background.Set(m_tables.DepthToShift(depth), m_labels, components); }

  SceneUser& NewUser(const Rect2D& area, int depth) {
    const int label = Add(area, depth);
    SceneUser& user = users[users.TakeFreeUserId()];
    user.InitFromBox(components[label].bounds, user.id, frame.room);
    users.AttachComponent(user, label, components);
    return user;
  }

  // From component numbers to user ids, as before the last steps of a frame.
  void RemapLabels() {
    for (uint16_t& label : m_labels)
      label = static_cast<uint16_t>(components.UserOf(label));
  }

  SegmentationFrame frame;
  ComponentTable components;
  SceneUsers users;

private:
  // An even wall, before which the foreground is what the components say.
  struct Background : Farfield {
    void Set(uint16_t wall, const Array2D<uint16_t>& labels, const ComponentTable& components) {
      m_background.Assign(Height, Width, wall);
      m_foregroundMask.Assign(Height, Width, 0);
      for (int i = 0; i < Width * Height; ++i)
        m_foregroundMask[i] = components[labels[i]].isFg;
    }
  };

  static const ShiftTables& Tables() {
    static const ShiftTables tables = TestShiftTables();
    return tables;
  }

  const ShiftTables& m_tables = Tables();
  WorldPointConverter m_converter{Width, Height, Simulation::Device::ZeroPlanePixelSize,
                                  Simulation::Device::ZeroPlaneDistance, Simulation::Device::MaxDepth};
  Background m_background;
  FloorDetector m_floor;
  Array2D<uint16_t> m_depth{Height, Width}, m_previousDepth{Height, Width}, m_shift{Height, Width},
      m_shadow{Height, Width}, m_labels{Height, Width}, m_previousLabels{Height, Width};
  Array2D<uint8_t> m_edges{Height, Width};
};
