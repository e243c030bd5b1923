/*
 * Wraps the framework's mock depth generator so that tests can play frames to code that expects a
 * camera. The constructor creates the node, gives it a mode, a field of view and the conversion
 * tables, and marks it ready last. After that each Feed sets the frame's id, time and pixels and
 * updates the node, so that its readers see the new frame. Failures of creating, choosing a mode
 * and updating are thrown as exceptions.
 */
#pragma once

#include <XnCppWrapper.h>
#include <XnPropNames.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <stdexcept>
#include <vector>

// For unit tests and benchmarks: a depth camera that shows exactly the frames it is fed.
//
//   MockDepth camera(640, 480);
//   camera.Feed(1, MockDepth::Flat(640, 480, 2000));
//   store.Init(camera.Node(), resolution, 20);
class MockDepth {
public:
  // The properties and both tables are made from these constants, so a change here keeps them
  // consistent.
  static constexpr int MaxShift = 2047;
  static constexpr int MaxDepth = 10000;
  static constexpr double ZeroPlanePixelSize = 0.1042;
  static constexpr int ZeroPlaneDistance = 120;
  static constexpr double EmitterDistance = 7.5;

  explicit MockDepth(int width = 640, int height = 480) {
    Check(m_depth.Create(Context()));
    SetMode(width, height);
    SetFieldOfView(1.01447, 0.78981);
    m_depth.SetIntProperty(XN_PROP_DEVICE_MAX_DEPTH, MaxDepth);
    m_depth.SetIntProperty(XN_PROP_BYTES_PER_PIXEL, sizeof(XnDepthPixel));
    m_depth.SetIntProperty("ConstShift", 200);
    m_depth.SetIntProperty("MaxShift", MaxShift);
    m_depth.SetIntProperty("ZPD", ZeroPlaneDistance);
    m_depth.SetRealProperty("ZPPS", ZeroPlanePixelSize);
    m_depth.SetRealProperty("LDDIS", EmitterDistance);
    SetTable("S2D", ShiftToDepthTable());
    SetTable("D2S", DepthToShiftTable());
    m_depth.SetIntProperty(XN_PROP_STATE_READY, 1);
  }

  xn::DepthGenerator& Node() { return m_depth; }

  // One for all tests of a program. It is never released, because the framework leaks memory when it is.
  static xn::Context& Context() {
    // The initializer runs once, at the first call, and later cameras share its context.
    static xn::Context* context = [] {
      auto* created = new xn::Context;
      Check(created->Init());
      return created;
    }();
    return *context;
  }

  // The one mode is announced as supported before it is chosen. Frames fed afterwards should have
  // width * height pixels, as Feed does not compare the sizes.
  void SetMode(int width, int height) {
    const XnMapOutputMode mode{static_cast<XnUInt32>(width), static_cast<XnUInt32>(height), 30};
    m_depth.SetIntProperty(XN_PROP_SUPPORTED_MAP_OUTPUT_MODES_COUNT, 1);
    m_depth.SetGeneralProperty(XN_PROP_SUPPORTED_MAP_OUTPUT_MODES, sizeof mode, &mode);
    Check(m_depth.SetGeneralProperty(XN_PROP_MAP_OUTPUT_MODE, sizeof mode, &mode));
  }
  void SetFieldOfView(double horizontal, double vertical) {
    const XnFieldOfView view{horizontal, vertical};
    m_depth.SetGeneralProperty(XN_PROP_FIELD_OF_VIEW, sizeof view, &view);
  }
  void SetTable(const char* property, const std::vector<uint16_t>& table) {
    m_depth.SetGeneralProperty(property, static_cast<XnUInt32>(table.size() * sizeof table[0]), table.data());
  }

  // Shows the frame; time runs at 30 frames a second of the frame id.
  void Feed(int frameId, const std::vector<uint16_t>& pixels) {
    m_depth.SetIntProperty(XN_PROP_FRAME_ID, frameId);
    // In microseconds. The 64-bit factor matters, as an int would overflow from frame 64426 on.
    m_depth.SetIntProperty(XN_PROP_TIMESTAMP, frameId * XnUInt64{33333});
    m_depth.SetGeneralProperty(XN_PROP_NEWDATA, static_cast<XnUInt32>(pixels.size() * sizeof pixels[0]), pixels.data());
    Check(m_depth.WaitAndUpdateData());
  }

  static std::vector<uint16_t> Flat(int width, int height, int depth) {
    return std::vector<uint16_t>(static_cast<std::size_t>(width) * height, static_cast<uint16_t>(depth));
  }

  // Depth is 36000 / (113.5163 - 0.1042 * shift), so shift 1000 gives 3864. From shift 1055 on the
  // result exceeds MaxDepth or turns negative, and the entry stays 0, as does entry 0.
  static std::vector<uint16_t> ShiftToDepthTable() {
    const double numerator = 40 * ZeroPlaneDistance * EmitterDistance;
    const double denominator = 4 * EmitterDistance + 801.5 * ZeroPlanePixelSize;
    std::vector<uint16_t> table(MaxShift + 1);
    for (int shift = 1; shift <= MaxShift; ++shift) {
      const double depth = std::round(numerator / (denominator - ZeroPlanePixelSize * shift));
      if (depth > 0 && depth <= MaxDepth) table[shift] = static_cast<uint16_t>(depth);
    }
    return table;
  }
  // Roughly the inverse of the other table: depth 3864 gives 1000 again. Adding 1 to the depth
  // avoids a division by zero, and the lower limit of 0 catches the negative results of depths up
  // to 316, which must not be cast to an unsigned type.
  static std::vector<uint16_t> DepthToShiftTable() {
    const double numerator = 40 * ZeroPlaneDistance * EmitterDistance / ZeroPlanePixelSize;
    std::vector<uint16_t> table(MaxDepth + 1);
    for (int depth = 0; depth <= MaxDepth; ++depth)
      table[depth] = static_cast<uint16_t>(
          std::max(0.0, std::round(4 * EmitterDistance / ZeroPlanePixelSize + 801 - numerator / (depth + 1))));
    return table;
  }

private:
  static void Check(XnStatus status) {
    if (status != XN_STATUS_OK) throw std::runtime_error(xnGetStatusString(status));
  }

  xn::MockDepthGenerator m_depth;
};
