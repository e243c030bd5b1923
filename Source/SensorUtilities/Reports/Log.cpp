/*
 * Collects a log line's text only if its mask is enabled at construction, and hands it to the
 * framework on destruction.
 */
#include "SensorUtilities/Reports/Log.h"

#include <iostream>

LogLine::LogLine(const char* mask, XnLogSeverity severity) : m_strMask(mask), m_nSeverity(severity) {
  if (xnLogIsEnabled(mask, severity)) m_text.emplace() << mask << " (" << static_cast<int>(severity) << "): ";
}

LogLine::~LogLine() {
  // The text is passed as an argument, so percent signs in it are not read as formats.
  if (m_text) xnLogWriteNoEntry(m_strMask, m_nSeverity, "%s", m_text->str().c_str());
}

void ReportError(const char* mask, std::string_view message) {
  std::cerr << message << std::endl;
  LogLine(mask, XN_LOG_ERROR) << message;
}

// The stopwatch is read even while the mask is off, so the next step is still timed from here.
void StageTimer::Step(std::string_view text, XnLogSeverity severity) {
  LogLine(m_strMask, severity) << m_strComponent << text << m_stopwatch.Elapsed(true) * 1000;
}

void StageTimer::Total(std::string_view text) {
  LogLine(m_strMask, XN_LOG_INFO) << m_strComponent << text << m_stopwatch.ElapsedSinceStart() * 1000;
}
