/*
 * Reads a motion capture from text: the header line gives the markers, and the lines after it give
 * one frame each. ReadFile drops the old data, then runs the header, the marker list and the
 * frames in this order, as the frames need the marker count. ReadINIParams must come before it for
 * LastMarkerName to have an effect; the other settings don't change the data.
 */
#include "Research/NewFeatureExtraction/Records/MotionCaptureData.h"

#include <cmath>
#include <fstream>
#include <iostream>
#include <locale>
#include <sstream>

#include "SensorUtilities/Settings/SettingsTable.h"

namespace {

constexpr int FramesPerProgressLine = 1000;
constexpr std::streamsize MaxRestOfLine = 4096;  // characters

constexpr Setting<MotionCaptureSettings> MotionCaptureTable[] = {
    {"ViconFrameRate", &MotionCaptureSettings::ViconFrameRate},
    {"TimeOffset", &MotionCaptureSettings::TimeOffset},
    {"LastMarkerName", &MotionCaptureSettings::LastMarkerName},
    {"Translation", &MotionCaptureSettings::Translation},
    {"UnitsScale", &MotionCaptureSettings::UnitsScale},
    {"XYZRotationRad", &MotionCaptureSettings::XYZRotationRad},
};

}  // namespace

// For z = 90 degrees alone the rows are (0, 1, 0), (-1, 0, 0) and (0, 0, 1): the first is the x
// axis turned onto the y axis.
std::array<MotionCaptureSettings::Triple, 3> MotionCaptureSettings::Rotation() const {
  const auto [x, y, z] = XYZRotationRad;
  const double sinX = std::sin(x), cosX = std::cos(x);
  const double sinY = std::sin(y), cosY = std::cos(y);
  const double sinZ = std::sin(z), cosZ = std::cos(z);
  return {{{cosY * cosZ, cosY * sinZ, -sinY},
           {sinX * sinY * cosZ - cosX * sinZ, cosX * cosZ + sinX * sinY * sinZ, sinX * cosY},
           {cosX * sinY * cosZ + sinX * sinZ, cosX * sinY * sinZ - sinX * cosZ, cosX * cosY}}};
}

void MotionCaptureData::ReadINIParams(const std::string& path) {
  m_settings = {};
  ReadSettings(path, "MotionCaptureData", MotionCaptureTable, m_settings);
}

bool MotionCaptureData::ReadFile(const std::string& path) {
  m_markers.clear();
  m_frames.clear();
  std::ifstream file(path);
  if (!file) return false;
  file.imbue(std::locale::classic());
  std::cout << "Reading mocap data from " << path << std::endl;

  if (!ReadHeader(file)) return false;
  // The count from the header is kept because the values of dropped markers still stand in every
  // line and must be read past.
  const std::size_t markersPerLine = m_markers.size();
  if (markersPerLine > MaxMarkers) m_markers.resize(MaxMarkers);
  PrintMarkers();
  ReadFrames(file, markersPerLine);
  return true;
}

bool MotionCaptureData::ReadHeader(std::istream& file) {
  std::string line, first, second, third;
  std::getline(file, line);
  std::istringstream header(line);
  header >> first >> second;
  if (first != "TimeStamp" || second != "FrameNumber") return false;

  // Fewer than three words at the end make no marker.
  while (header >> first >> second >> third) {
    const std::string name = first.substr(0, first.find('.'));
    if (third.find("Rot") != std::string::npos)
      m_markers.push_back({name + "Rot", MocapMarker::Type::Rotation});
    else
      m_markers.push_back({name, MocapMarker::Type::Position});
    // The check follows the insertion, so the named marker itself is kept. The name is compared
    // without "Rot", so a position "Hand" ends the list before its rotation.
    if (name == m_settings.LastMarkerName) break;
  }
  return true;
}

void MotionCaptureData::PrintMarkers() const {
  std::cout << "Read " << m_markers.size() << " markers:" << std::endl;
  for (std::size_t i = 0; i < m_markers.size(); ++i)
    std::cout << i << ": '" << m_markers[i].name << "' type=" << static_cast<int>(m_markers[i].type) << std::endl;
}

// A line with too few values takes them from the next one.
void MotionCaptureData::ReadFrames(std::istream& file, std::size_t markersPerLine) {
  // Whatever follows the last value is skipped up to the line's end, within the limit. After a
  // failed read the skip does nothing and the next timestamp ends the loop.
  for (double timestamp; file >> timestamp; file.ignore(MaxRestOfLine, '\n')) {
    MocapFrame& frame = m_frames.emplace_back();
    frame.timestamp = timestamp;
    file >> frame.frameNumber;
    frame.markers.resize(markersPerLine);
    // The new triples are zero, so values behind a failed read stay 0: "5 gap 6" gives (5, 0, 0).
    for (auto& [x, y, z] : frame.markers)
      file >> x >> y >> z;
    frame.markers.resize(m_markers.size());
    if (frame.frameNumber % FramesPerProgressLine == 0) std::cout << "Got frame " << frame.frameNumber << std::endl;
  }
}
