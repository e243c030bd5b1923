#pragma once

#include <cstdint>
#include <fstream>
#include <string>
#include <vector>

#include "Research/NewFeatureExtraction/Model/BodyParameters.h"
#include "SensorUtilities/Geometry/FixedPoint.h"

// Sets what a calibration has measured of one user beside his true body. In its life it appends one line to
// "calibrationOutput.txt" in the current folder:
//
//   the recording, the first frame in the pose, the frame, the user's center (x y z),
//   the shoulder width and its spread, the height and its spread, the length of the forearm,
//   the true shoulder width and length of the forearm, or 0 when they are not known
class GroundTruthComparison {
public:
  static constexpr int64_t NoFrame = -1;

  // What the calibration has found up to one frame.
  struct Measurement {
    int64_t firstPoseFrame = NoFrame;
    int64_t frame = NoFrame;
    Vector3DFP center{};
    BodyParameters body;
  };

  // The true joints of the recording NAME.oni are in the skeleton dump NAME.truth.out of that directory. The estimate
  // stands in the line of a user who is never measured.
  GroundTruthComparison(const std::string& directory, const std::string& recordingSource, int userId,
                        const BodyParameters& estimate);
  ~GroundTruthComparison() { WriteGroundTruthSummary(); }
  GroundTruthComparison(const GroundTruthComparison&) = delete;
  GroundTruthComparison& operator=(const GroundTruthComparison&) = delete;

  void Note(const Measurement& measurement) { m_last = measurement; }

  // The two ways to write the line, for the measurement that was noted last. The second only says that no calibration
  // was found, and only when there is a truth and it has ended.
  void WriteGroundTruthSummary();
  void GiveUpAfterLastFrame();

private:
  // The lengths that the true joints have in one frame.
  struct TrueBody {
    int frame;
    float shoulderWidth;
    float lowerArmLength;  // the mean of both
  };

  void ReadTruthOut(const std::string& path, int userId);
  void WriteTrueBody(std::ostream& line) const;
  std::ofstream BeginLine();

  std::string m_strRecordingSource;
  std::vector<TrueBody> m_truth;  // by rising frame
  int m_maxFrame = 1;             // one more than the last frame of the truth
  Measurement m_last;
  bool m_bWritten = false;
};
