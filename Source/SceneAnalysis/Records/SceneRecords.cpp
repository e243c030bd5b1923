#include "SceneAnalysis/Records/SceneRecords.h"

#include "SceneAnalysis/Records/FrameTextDump.h"
#include "SceneAnalysis/SceneAnalyzer.h"
#include "SensorUtilities/Frames/RecordingSource.h"
#include "SensorUtilities/Frames/Resolution.h"

void SceneRecords::Init(const SceneAnalyzerSettings& settings, const std::string& recordingSource) {
  const std::string source = recordingSource.empty() ? "SENSOR.oni" : recordingSource;
  if (settings.testEnabled) m_strTextDumpFileName = settings.outputFolder + "/" + FileNameOf(source) + ".bitExact";
  if (settings.bitExactEnabled)
    m_output.WriteRecord(source, settings.recorderText, true, ResolutionWidths[settings.recordResolution],
                         ResolutionHeights[settings.recordResolution]);
}

void SceneRecords::Write(SceneAnalyzer& analyzer, int frameNumber) {
  const SceneAnalyzerSettings& settings = analyzer.Settings();
  if (settings.testEnabled) {
    if (frameNumber > settings.testLastFrame) return;
    if (frameNumber >= settings.testFirstFrame) {
      if (!m_textDump.is_open()) m_textDump.open(m_strTextDumpFileName);
      DumpFrameText(m_textDump, frameNumber, analyzer.Labels().GetLevel(settings.analysisResolution),
                    analyzer.Background(), analyzer.Floor(), analyzer.Motion(), analyzer.Users());
    }
  }
  if (m_output.IsRecording())
    m_output.WriteFrame(static_cast<uint32_t>(frameNumber), analyzer.Labels().GetLevel(settings.recordResolution),
                        analyzer.Floor().IsValid() ? analyzer.Floor().Plane() : ShiftPlane(),
                        analyzer.Users().UsersBox());
}
