#pragma once

#include <cstdint>
#include <string>

#include "Research/NewFeatureExtraction/Model/BodyLabels.h"
#include "Research/NewFeatureExtraction/Records/BSOutput.h"

// Records a user's body labels before their clean-up in NAMEInitial.ver1.bs, and after it in NAME.ver1.bs. The files
// are begun with the first frame and complete when the recorder goes.
class BodyLabelRecorder {
public:
  // The name must have a folder.
  explicit BodyLabelRecorder(std::string name) : m_strName(std::move(name)) {}

  void WriteRecordedFrame(uint32_t frameId, const BodyLabelMap& initial, const BodyLabelMap& clean);

private:
  void Open(int resolution);
  ConstMap WholePicture(const BodyLabelMap& labels);

  std::string m_strName;
  bool m_bSetUp = false;
  BSOutput m_initial;
  BSOutput m_clean;
  Array2D<uint16_t> m_picture;
};
