#pragma once

#include <chrono>

// Seconds since it was made or restarted, and since the last lap.
class Stopwatch {
public:
  Stopwatch() { Restart(); }
  void Restart() { m_start = m_last = Clock::now(); }

  // Since the last lap; with restart the next lap begins.
  double Elapsed(bool restart = false) {
    const Clock::time_point now = Clock::now();
    const double seconds = std::chrono::duration<double>(now - m_last).count();
    if (restart) m_last = now;
    return seconds;
  }
  double ElapsedSinceStart() const { return std::chrono::duration<double>(Clock::now() - m_start).count(); }

private:
  using Clock = std::chrono::steady_clock;
  Clock::time_point m_start;
  Clock::time_point m_last;
};
