#include "SceneAnalysis/ScenePointsSource.h"

#include <algorithm>
#include <cstdlib>
#include <sstream>

#include "SensorUtilities/Reports/Log.h"

namespace {

constexpr std::size_t MaxPoints = 10000;  // of a frame
constexpr int MaxHalvings = 4;

// How often a picture 640 wide is halved to this width.
int HalvingsTo(int width) {
  for (int halvings = 0; halvings <= MaxHalvings; ++halvings)
    if (width == 640 >> halvings) return halvings;
  return 0;
}

}  // namespace

void ScenePointsSource::Init(const std::string& recordingSource, int width, int height) {
  m_nWidth = width;
  m_nHeight = height;
  m_strFileName = recordingSource + ".point";
  std::ifstream file(m_strFileName);
  m_bRecording = !file.is_open();
  if (file.is_open()) ReadPointFile(file);
}

void ScenePointsSource::ReadPointFile(std::istream& file) {
  std::string line;
  std::getline(file, line);
  // Points of coarser pictures stay as they are.
  const int halvings = std::max(HalvingsTo(m_nWidth) - std::clamp(std::atoi(line.c_str()), 0, MaxHalvings), 0);
  while (std::getline(file, line)) {
    const std::size_t blank = line.find(' ');
    if (blank == std::string::npos) continue;
    Record record{std::atoi(line.c_str()), {}};
    if (line.back() == ' ') line += '0';  // the row of a point whose row is missing
    std::istringstream numbers(line.substr(blank));
    std::string x, y;
    while (record.points.size() < MaxPoints && numbers >> x >> y) {
      const ScenePoint point = {std::atoi(x.c_str()) / (1 << halvings), std::atoi(y.c_str()) / (1 << halvings)};
      if (0 <= point.x && point.x < m_nWidth && 0 <= point.y && point.y < m_nHeight) record.points.push_back(point);
    }
    if (!record.points.empty()) m_records.push_back(std::move(record));
  }
}

void ScenePointsSource::RecordPoints(int frameId, const ScenePoints& points) {
  if (!m_bRecording || points.empty()) return;
  m_records.push_back({frameId, points});
  if (!m_output.is_open()) {
    m_output.open(m_strFileName, std::ios::app);
    if (!m_output) {
      ReportError("SceneAnalyzer", "Can't write " + m_strFileName);
      m_bRecording = false;
      return;
    }
    m_output << HalvingsTo(m_nWidth) << std::endl;
  }
  m_output << frameId << ' ';
  for (const ScenePoint& point : points)
    m_output << point.x << ' ' << point.y << ' ';
  m_output << std::endl;
}

const ScenePoints& ScenePointsSource::GetFramePoints(int frameId) const {
  const auto found = std::find_if(m_records.begin(), m_records.end(), [&](const Record& record) {
    return record.frameId == frameId && record.points.size() == 1;
  });
  return found != m_records.end() ? found->points : m_none;
}

const ScenePoints& ScenePointsSource::GetLatestPoints(int frameId) const {
  if (m_records.empty() || frameId < m_records.front().frameId) return m_none;
  const ScenePoints* last = &m_none;
  for (std::size_t i = 0; i < m_records.size(); ++i) {
    const Record& record = m_records[i];
    if (record.points.size() < 2) continue;
    if (record.frameId == frameId) return record.points;
    if (record.frameId > frameId && i > 0 && m_records[i - 1].frameId < frameId) return m_records[i - 1].points;
    last = &record.points;
  }
  return *last;
}
