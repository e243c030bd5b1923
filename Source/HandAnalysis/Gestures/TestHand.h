#pragma once

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>
#include <vector>

#include "HandAnalysis/Gestures/ZorGestureRecognizerBase.h"
#include "SensorUtilities/Geometry/Vector3.h"

// A hand that is moved about in front of a recognizer, seen 30 times a second with some noise.
class TestHand {
public:
  TestHand(ZorGestureRecognizerBase& recognizer, bool useRobust, unsigned seed = 1)
      : m_recognizer(recognizer), m_bUseRobust(useRobust), m_trajectory(useRobust), m_random(seed) {}

  void SetNoise(float mm) { m_noise = std::normal_distribution<float>(0, mm); }
  void SetSize(const HandSize& size) { m_size = size; }
  void SetForearm(bool withForearm) { m_bWithForearm = withForearm; }

  // One frame.
  void See(const XnPoint3D& position) {
    m_position = position;
    ++m_nFrameId;
    m_nTime += 33333;
    m_trajectory.AddPoint(position + XnVector3D{m_noise(m_random), m_noise(m_random), m_noise(m_random)}, m_nFrameId,
                          m_nTime);
    m_trajectory.UpdateVelocity(m_nFrameId);
    m_trajectory.AddHandExtents(m_nFrameId, m_size);
    Look();
  }
  // The recognizer's turn, which every frame includes.
  void Look() { m_reports.push_back(m_recognizer.Run(m_trajectory, m_nFrameId, m_bWithForearm, m_bUseRobust)); }
  // Frames in which the hand is not seen.
  void Miss(uint32_t frames) {
    m_nFrameId += frames;
    m_nTime += 33333 * frames;
  }

  void Rest(float seconds) {
    for (int i = FramesIn(seconds); i > 0; --i)
      See(m_position);
  }
  // Speeds up and slows down like a hand.
  void MoveTo(const XnPoint3D& target, float seconds) {
    const XnPoint3D start = m_position;
    const int frames = FramesIn(seconds);
    for (int i = 1; i <= frames; ++i) {
      const float t = static_cast<float>(i) / static_cast<float>(frames);
      See(start + (target - start) * (t * t * t * (10 - 15 * t + 6 * t * t)));
    }
  }
  void MoveBy(const XnVector3D& offset, float seconds) { MoveTo(m_position + offset, seconds); }
  // From side to side in an arc, as a forearm swings.
  void Wave(float width, float period, float seconds) {
    const XnPoint3D center = m_position;
    for (int i = 1; i <= FramesIn(seconds); ++i) {
      const float x = width / 2 * std::sin(2 * std::numbers::pi_v<float> * static_cast<float>(i) / 30 / period);
      See(center + XnVector3D{x, -x * x / 600, 0});
    }
    m_position = center;
  }

  // Moves about at random, up to some 250 mm/s, and never far.
  void Wander(float seconds) {
    const XnPoint3D center = m_position;
    std::normal_distribution<float> push(0, 35);
    XnVector3D velocity = {0, 0, 0};
    for (int i = FramesIn(seconds); i > 0; --i) {
      velocity = velocity * 0.9f + XnVector3D{push(m_random), push(m_random), push(m_random)};
      See(m_position + velocity / 30 + (center - m_position) * 0.02f);
    }
  }

  // The statuses in their order, each once while it lasts, without "nothing".
  std::vector<GestureEventStatus> Stages() const {
    std::vector<GestureEventStatus> stages;
    GestureEventStatus last = GestureEventStatus::Nothing;
    for (const GestureReport& report : m_reports) {
      if (report.status != last && report.status != GestureEventStatus::Nothing) stages.push_back(report.status);
      last = report.status;
    }
    return stages;
  }
  int Recognized() const { return static_cast<int>(std::ranges::count(Stages(), GestureEventStatus::Recognized)); }
  const XnPoint3D& Position() const { return m_position; }
  const std::vector<GestureReport>& Reports() const { return m_reports; }
  ZorFocusGestureTrajectory& Trajectory() { return m_trajectory; }

private:
  static int FramesIn(float seconds) { return static_cast<int>(std::lround(seconds * 30)); }

  ZorGestureRecognizerBase& m_recognizer;
  bool m_bUseRobust;
  bool m_bWithForearm = false;
  HandSize m_size = {90, 150};
  ZorFocusGestureTrajectory m_trajectory;
  std::mt19937 m_random;
  std::normal_distribution<float> m_noise{0, 1.5f};
  XnPoint3D m_position = {150, 200, 1800};
  uint32_t m_nFrameId = 0;
  int64_t m_nTime = 1000000;
  std::vector<GestureReport> m_reports;
};
