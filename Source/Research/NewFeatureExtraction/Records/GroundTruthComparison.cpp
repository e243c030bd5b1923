/*
 * Reads a user's true shoulder width and forearm length per frame from a skeleton dump, and
 * appends them to the output file beside the last noted measurement. Both ways of writing go
 * through BeginLine, which sets the flag that stops any second line. The destructor writes the
 * summary if nothing was written before.
 */
#include "Research/NewFeatureExtraction/Records/GroundTruthComparison.h"

#include <algorithm>
#include <cmath>
#include <locale>

#include "Research/NewFeatureExtraction/Records/SkeletonOutputDump.h"
#include "SensorUtilities/Frames/RecordingSource.h"
#include "SensorUtilities/Geometry/Vector3.h"

namespace {

constexpr const char* OutputFileName = "calibrationOutput.txt";
// With the measurement's own frame the window spans 31 frames.
constexpr int ComparedFrames = 30;  // before that of the measurement

}  // namespace

GroundTruthComparison::GroundTruthComparison(const std::string& directory, const std::string& recordingSource,
                                             int userId, const BodyParameters& estimate)
    : m_strRecordingSource(recordingSource), m_last{.body = estimate} {
  ReadTruthOut(JoinPath(directory, SplitPath(FileNameOf(recordingSource)) + ".truth.out"), userId);
}

void GroundTruthComparison::ReadTruthOut(const std::string& path, int userId) {
  SkeletonOutputDump dump;
  if (!dump.Load(path)) return;
  for (const SkeletonOutputDump::FrameRow& entry : dump.FindUser(userId)) {
    const auto distance = [&](const char* from, const char* to) {
      return Distance3(dump.Position(entry.row, from), dump.Position(entry.row, to));
    };
    const TrueBody body{entry.frame, distance("LShoulder", "RShoulder"),
                        (distance("RElbow", "RWrist") + distance("LElbow", "LWrist")) * 0.5f};
    // A frame that is left out here becomes a gap in the truth.
    if (body.frame > 0 && std::isfinite(body.shoulderWidth) && std::isfinite(body.lowerArmLength))
      m_truth.push_back(body);
    // Skipped frames count too: a dump of frames 0 to 49 gives 50.
    m_maxFrame = entry.frame + 1;
  }
}

void GroundTruthComparison::WriteGroundTruthSummary() {
  if (m_bWritten) return;
  const auto& [firstPoseFrame, frame, center, body] = m_last;
  std::ofstream line = BeginLine();
  line << firstPoseFrame << ' ' << frame << ' ' << center.X << ' ' << center.Y << ' ' << center.Z << ' '
       << body.shoulderWidth << ' ' << body.shoulderWidthStd << ' ' << body.height << ' ' << body.heightStd << ' '
       << body.lowerArmLength << ' ';
  WriteTrueBody(line);
}

void GroundTruthComparison::GiveUpAfterLastFrame() {
  // The start value 1 also stands for a dump without this user.
  if (m_bWritten || m_maxFrame <= 1 || m_last.frame < m_maxFrame) return;
  BeginLine() << "No calibration found, current frame=" << m_last.frame << ", m_maxFrame=" << m_maxFrame;
}

// The medians over the last frames. The truth may have gaps, but not at either end of them.
void GroundTruthComparison::WriteTrueBody(std::ostream& line) const {
  // Both ends must be found exactly. As the frames rise, first can't lie behind last.
  const auto first = std::ranges::find(m_truth, m_last.frame - ComparedFrames, &TrueBody::frame);
  const auto last = std::ranges::find(m_truth, m_last.frame, &TrueBody::frame);
  if (first == m_truth.end() || last == m_truth.end()) {
    line << 0;
    return;
  }
  std::vector<TrueBody> bodies(first, last + 1);
  // Each call sorts the copy anew by its own length, so the two medians may come from different
  // frames. An even count takes the upper of the middle two.
  const auto median = [&](float TrueBody::*length) {
    std::ranges::sort(bodies, {}, length);
    return bodies[bodies.size() / 2].*length;
  };
  line << median(&TrueBody::shoulderWidth) << ' ' << median(&TrueBody::lowerArmLength);
}

// The file is open for one line only, so that those of several users don't run into each other.
std::ofstream GroundTruthComparison::BeginLine() {
  m_bWritten = true;
  std::ofstream file(OutputFileName, std::ios::app);
  // Keeps the decimal point whatever the global locale is.
  file.imbue(std::locale::classic());
  file << '\n' << m_strRecordingSource << ' ';
  return file;
}
