#pragma once

#include <fstream>
#include <string>
#include <vector>

#include "SceneAnalysis/ScenePoint.h"

// The scene points of a recording, in a text file beside it. A recording without such a file gets one, with the points
// that are handed in while it plays.
//
// The first line of the file tells the resolution of its points: 0 for pictures 640 wide, 1 for 320 and so on. Each
// further line holds a frame number and the points' columns and rows.
class ScenePointsSource {
public:
  // For the recording with this path and pictures of this size.
  void Init(const std::string& recordingSource, int width, int height);

  bool IsRecording() const { return m_bRecording; }
  void RecordPoints(int frameId, const ScenePoints& points);

  // The points of this very frame, when there is exactly one.
  const ScenePoints& GetFramePoints(int frameId) const;
  // The last set of several points up to this frame.
  const ScenePoints& GetLatestPoints(int frameId) const;

private:
  // A line of the file.
  struct Record {
    int frameId;
    ScenePoints points;
  };
  void ReadPointFile(std::istream& file);

  std::string m_strFileName;
  int m_nWidth = 0;
  int m_nHeight = 0;
  bool m_bRecording = false;
  std::ofstream m_output;
  std::vector<Record> m_records;
  const ScenePoints m_none{};  // for frames without points
};
