#pragma once

#include <fstream>
#include <string>

#include "SceneAnalysis/Records/SAOutput.h"
#include "SceneAnalysis/SceneAnalyzerSettings.h"

class SceneAnalyzer;

// What the analyzer writes down to compare two runs over a recording: its results in a file for programs, and
// everything it found out in one for people. Only where the settings ask for it.
class SceneRecords {
public:
  void Init(const SceneAnalyzerSettings& settings, const std::string& recordingSource);

  // The analyzer's last frame.
  void Write(SceneAnalyzer& analyzer, int frameNumber);

private:
  SAOutput m_output;
  std::string m_strTextDumpFileName;
  std::ofstream m_textDump;
};
