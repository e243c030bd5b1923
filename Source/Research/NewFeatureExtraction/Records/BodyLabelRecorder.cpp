/*
 * Writes two label maps per frame to two recordings, which are opened at the first frame because
 * the picture's size is known only then. Each map is expanded into the shared m_picture and
 * written before the next one is.
 */
#include "Research/NewFeatureExtraction/Records/BodyLabelRecorder.h"

#include "SensorUtilities/Reports/Log.h"

namespace {

constexpr const char* Tag = "ver1";

}  // namespace

void BodyLabelRecorder::WriteRecordedFrame(uint32_t frameId, const BodyLabelMap& initial, const BodyLabelMap& clean) {
  if (!m_bSetUp) Open(clean.resolution);
  if (m_initial.IsRecording()) m_initial.WriteFrame(frameId, WholePicture(initial));
  if (m_clean.IsRecording()) m_clean.WriteFrame(frameId, WholePicture(clean));
}

void BodyLabelRecorder::Open(int resolution) {
  // Set before opening, so a failure is reported once and not again with each frame. The
  // recordings fail independently: one can go on without the other.
  m_bSetUp = true;
  m_picture.Resize(ResolutionHeights[resolution], ResolutionWidths[resolution]);
  const auto open = [&](BSOutput& output, const std::string& name) {
    if (!output.WriteRecord(name, Tag, false, m_picture.Columns(), m_picture.Rows()))
      ReportError("BodyLabelRecorder", "Can't write " + output.MakeFileName(name, Tag, false));
  };
  open(m_initial, m_strName + "Initial");
  open(m_clean, m_strName);
}

// Outside its box, a map holds what earlier frames have left there.
ConstMap BodyLabelRecorder::WholePicture(const BodyLabelMap& labels) {
  for (int y = 0; y < m_picture.Rows(); ++y)
    for (int x = 0; x < m_picture.Columns(); ++x)
      m_picture(x, y) = static_cast<uint16_t>(labels.At(x, y));
  return m_picture;
}
