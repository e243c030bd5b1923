#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <istream>
#include <string>
#include <vector>

// Section "MotionCaptureData" of a ground-truth file: how the capture's clock and coordinates relate to the
// recording's. They are for whoever compares the two; the markers stay as their file has them.
struct MotionCaptureSettings {
  using Triple = std::array<double, 3>;

  double ViconFrameRate = 120;  // frames per second
  double TimeOffset = 0;
  std::string LastMarkerName;  // the columns behind this marker are not read
  Triple Translation{};
  double UnitsScale = 1000;
  Triple XYZRotationRad{};  // about x, then y, then z

  // Row by row, the transpose of Rz * Ry * Rx.
  std::array<Triple, 3> Rotation() const;
};

// Three columns of the capture: where a point of the body is, or how a part of it is turned.
struct MocapMarker {
  enum class Type { Position = 0, Rotation = 2 };  // the numbers are printed

  std::string name;  // that of a rotation ends in "Rot"
  Type type;

  bool operator==(const MocapMarker&) const = default;
};

// One line of the capture.
struct MocapFrame {
  double timestamp = 0;
  int32_t frameNumber = 0;
  std::vector<std::array<double, 3>> markers;  // in the header's order
};

// What a motion-capture system saw, from a text with three columns for each marker:
//
//   TimeStamp FrameNumber Hand.X Hand.Y Hand.Z Hand.RotX Hand.RotY Hand.RotZ
//   0.0083 1 10 20 30 0 0 1.5
class MotionCaptureData {
public:
  static constexpr std::size_t MaxMarkers = 120;  // further ones are dropped

  // What the file does not set goes back to its default.
  void ReadINIParams(const std::string& path);
  // False, and no data, for a file without such a header. The frames end where the numbers do; the last one keeps what
  // it got. Tells of its progress on the standard output.
  bool ReadFile(const std::string& path);

  const MotionCaptureSettings& Settings() const { return m_settings; }
  const std::vector<MocapMarker>& Markers() const { return m_markers; }
  const std::vector<MocapFrame>& Frames() const { return m_frames; }

private:
  bool ReadHeader(std::istream& file);
  void PrintMarkers() const;
  void ReadFrames(std::istream& file, std::size_t markersPerLine);

  MotionCaptureSettings m_settings;
  std::vector<MocapMarker> m_markers;
  std::vector<MocapFrame> m_frames;
};
