#pragma once

#include <fstream>
#include <functional>
#include <string>
#include <utility>

#include "SensorUtilities/Reports/Stopwatch.h"

// A table of the seconds that the steps of a frame took: a row a frame, a column a step, and the whole frame last.
// While no file is open, which is the rule, every call does nothing.
class ProfileFile {
public:
  void Open(const std::string& path, const std::string& header) {
    m_file.open(path);
    if (m_file) m_file << header << '\n';
  }

  void BeginRow() {
    if (m_file.is_open()) m_stopwatch.Restart();
  }
  void Lap() {  // the time since the lap before
    if (m_file.is_open()) m_file << m_stopwatch.Elapsed(true) << ",  ";
  }
  // A step and its lap: Run(FillHoles, frame, components, users). Answers what the step does.
  template <class Step, class... Arguments>
  decltype(auto) Run(Step&& step, Arguments&&... arguments) {
    const LapAtEnd lap{*this};
    return std::invoke(std::forward<Step>(step), std::forward<Arguments>(arguments)...);
  }
  void Skip(int steps) {  // that did not run in this frame
    if (!m_file.is_open()) return;
    while (steps-- > 0)
      m_file << "0,  ";
  }
  void EndRow(bool result) {  // with a result in place of the time
    if (m_file.is_open()) m_file << result << std::endl;
  }
  void EndRow() {
    if (m_file.is_open()) m_file << m_stopwatch.ElapsedSinceStart() << std::endl;
  }

private:
  // Ends the lap when the step has returned.
  struct LapAtEnd {
    ProfileFile& profile;
    ~LapAtEnd() { profile.Lap(); }
  };

  std::ofstream m_file;
  Stopwatch m_stopwatch;
};
