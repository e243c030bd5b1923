#pragma once

#include <string>

#include "Research/NewFeatureExtraction/Records/MotionCaptureData.h"

// The motion capture that belongs to a recording, for whoever evaluates the tracker. No stage reads it.
class GroundTruth {
public:
  // The capture of the INI file NAME.truth.ini is NAME.txt, or else the file that its key "MocapFilename" names: as
  // written, or in the INI file's folder. Without one, and for the one that is loaded, only the settings are read.
  void Load(const std::string& iniPath);

  const MotionCaptureData& MotionCapture() const { return m_motionCapture; }

private:
  std::string m_strMocapFileName;  // of the one that was read last
  MotionCaptureData m_motionCapture;
};
