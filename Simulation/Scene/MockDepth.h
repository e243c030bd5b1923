/*
 * Sets up an OpenNI mock depth node so that it passes for the device of DeviceModel.h, then plays
 * frames into it by hand. The constructor gives the node its mode, field of view, constants and
 * shift tables and marks it ready. After that, Feed puts in one frame at a time and updates the
 * node, and readers get it through Node(). Cameras share one context, made at first use. When
 * creating the node, choosing its mode or updating it fails, a std::runtime_error is thrown.
 */
#pragma once

#include <XnCppWrapper.h>
#include <XnPropNames.h>

#include <cstdint>
#include <stdexcept>
#include <vector>

#include "Simulation/Scene/DeviceModel.h"

// For unit tests and benchmarks: a depth camera that shows exactly the frames it is fed.
//
//   MockDepth camera(640, 480);
//   camera.Feed(1, MockDepth::Flat(640, 480, 2000));
//   store.Init(camera.Node(), resolution, 20);
class MockDepth {
public:
  explicit MockDepth(int width = 640, int height = 480) {
    namespace Device = Simulation::Device;
    Check(m_depth.Create(Context()));
    SetMode(width, height);
    SetFieldOfView(Device::HorizontalView, Device::VerticalView);
    m_depth.SetIntProperty(XN_PROP_DEVICE_MAX_DEPTH, Device::MaxDepth);
    m_depth.SetIntProperty(XN_PROP_BYTES_PER_PIXEL, sizeof(XnDepthPixel));
    m_depth.SetIntProperty("ConstShift", Device::ConstShift);
    m_depth.SetIntProperty("MaxShift", Device::MaxShift);
    m_depth.SetIntProperty("ZPD", Device::ZeroPlaneDistance);
    m_depth.SetRealProperty("ZPPS", Device::ZeroPlanePixelSize);
    m_depth.SetRealProperty("LDDIS", Device::EmitterDistance);
    SetTable("S2D", Device::ShiftToDepth());
    SetTable("D2S", Device::DepthToShift());
    // Comes last, when the properties above are in place.
    m_depth.SetIntProperty(XN_PROP_STATE_READY, 1);
  }

  xn::DepthGenerator& Node() { return m_depth; }

  // One for all tests of a program. It is never released, because the framework leaks memory when it is.
  static xn::Context& Context() {
    // The lambda runs once. If Init fails, Check throws, the static stays unset and the next call
    // tries again.
    static xn::Context* context = [] {
      auto* created = new xn::Context;
      Check(created->Init());
      return created;
    }();
    return *context;
  }

  void SetMode(int width, int height) {
    const XnMapOutputMode mode{static_cast<XnUInt32>(width), static_cast<XnUInt32>(height), 30};
    // The mode is announced as the only supported one, the count before the list, and then chosen.
    m_depth.SetIntProperty(XN_PROP_SUPPORTED_MAP_OUTPUT_MODES_COUNT, 1);
    m_depth.SetGeneralProperty(XN_PROP_SUPPORTED_MAP_OUTPUT_MODES, sizeof mode, &mode);
    Check(m_depth.SetGeneralProperty(XN_PROP_MAP_OUTPUT_MODE, sizeof mode, &mode));
  }
  void SetFieldOfView(double horizontal, double vertical) {
    const XnFieldOfView view{horizontal, vertical};
    m_depth.SetGeneralProperty(XN_PROP_FIELD_OF_VIEW, sizeof view, &view);
  }
  void SetTable(const char* property, const std::vector<uint16_t>& table) {
    // The size is in bytes: 2048 shifts of 2 bytes make 4096.
    m_depth.SetGeneralProperty(property, static_cast<XnUInt32>(table.size() * sizeof table[0]), table.data());
  }

  // Shows the frame; time runs at 30 frames a second of the frame id.
  void Feed(int frameId, const std::vector<uint16_t>& pixels) {
    m_depth.SetIntProperty(XN_PROP_FRAME_ID, frameId);
    // In microseconds. The product is taken in 64 bits, as an int would overflow from frame 64426,
    // after some 36 minutes.
    m_depth.SetIntProperty(XN_PROP_TIMESTAMP, frameId * XnUInt64{33333});
    m_depth.SetGeneralProperty(XN_PROP_NEWDATA, static_cast<XnUInt32>(pixels.size() * sizeof pixels[0]), pixels.data());
    Check(m_depth.WaitAndUpdateData());
  }

  static std::vector<uint16_t> Flat(int width, int height, int depth) {
    // The depth is cut to 16 bits, so it must lie within 0 to 65535.
    return std::vector<uint16_t>(static_cast<std::size_t>(width) * height, static_cast<uint16_t>(depth));
  }

private:
  static void Check(XnStatus status) {
    if (status != XN_STATUS_OK) throw std::runtime_error(xnGetStatusString(status));
  }

  xn::MockDepthGenerator m_depth;
};
