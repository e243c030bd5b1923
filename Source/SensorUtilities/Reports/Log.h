#pragma once

#include <XnLog.h>

#include <functional>
#include <optional>
#include <sstream>
#include <string_view>
#include <type_traits>
#include <utility>

#include "SensorUtilities/Reports/Stopwatch.h"

// One entry of the framework's log, written when the object goes: "mask (level): text". Costs next to nothing while
// the mask is off.
//
//   LogLine("HandTracker", XN_LOG_INFO) << "Tracker ID " << id << " empty bounds";
class LogLine {
public:
  LogLine(const char* mask, XnLogSeverity severity);
  ~LogLine();
  LogLine(const LogLine&) = delete;
  LogLine& operator=(const LogLine&) = delete;

  template <class T>
  LogLine& operator<<(const T& value) {
    if (m_text) *m_text << value;
    return *this;
  }

private:
  const char* m_strMask;
  XnLogSeverity m_nSeverity;
  std::optional<std::ostringstream> m_text;
};

// Trouble that a person should see: on the error stream and as an error in the log.
void ReportError(const char* mask, std::string_view message);

// Log lines with the milliseconds that each step of a frame took: component, text, milliseconds.
//
//   StageTimer timer("ZorTiming", "HandDetector");
//   timer.Run(" - Sobel time: ", [&] { edges.ComputeSobel(frame, region); });
class StageTimer {
public:
  StageTimer(const char* mask, const char* component) : m_strMask(mask), m_strComponent(component) {}
  void Step(std::string_view text, XnLogSeverity severity = XN_LOG_INFO);  // since the step before
  void Total(std::string_view text);                                       // since the timer was made

  // A step and its line. Answers what the step does; one that throws has no line.
  template <class Action>
  decltype(auto) Run(std::string_view text, Action&& step, XnLogSeverity severity = XN_LOG_INFO) {
    if constexpr (std::is_void_v<std::invoke_result_t<Action>>) {
      std::invoke(std::forward<Action>(step));
      Step(text, severity);
    } else {
      decltype(auto) result = std::invoke(std::forward<Action>(step));
      Step(text, severity);
      return result;
    }
  }

  // A step whose text has values in it.
  template <class... Parts>
  void Step(XnLogSeverity severity, const Parts&... text) {
    ((LogLine(m_strMask, severity) << m_strComponent) << ... << text) << m_stopwatch.Elapsed(true) * 1000;
  }

private:
  const char* m_strMask;
  const char* m_strComponent;
  Stopwatch m_stopwatch;
};
