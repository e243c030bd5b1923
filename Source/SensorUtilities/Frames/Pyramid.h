#pragma once

#include <XnCppWrapper.h>

#include <array>
#include <cstdint>

#include "SensorUtilities/Frames/Resolution.h"
#include "SensorUtilities/Maps/Array2D.h"

// One map at the six internal resolutions. The native level is filled from outside; the others are derived from it
// when somebody asks for them, and kept until the native level is filled again.
template <class T>
class Pyramid {
public:
  virtual ~Pyramid() = default;

  // The map at this resolution, derived from the nearest finer level, else from the nearest coarser one.
  // Throws SensorError when the native level was never filled or the level would have to be invented.
  T& GetLevel(int resolution);

  // To fill the pyramid: choose the level once, then write BeginFill() and call EndFill() for every frame. A chosen
  // level of shifts or labels is all 0: EndFill() alone makes it an empty map.
  void SetNativeLevel(int resolution);
  T& BeginFill() {
    m_upToDate.fill(false);
    return m_levels[m_nNativeLevel];
  }
  void EndFill() { m_upToDate[m_nNativeLevel] = true; }

protected:
  explicit Pyramid(bool canUpscale) : m_bCanUpscale(canUpscale) {}

  virtual void ResetNativeLevel() {}
  virtual void DownscaleLevel(int from, int to) = 0;
  virtual void UpscaleLevel(int /*from*/, int /*to*/) {}

  // Fills the pixels of one level with the top-left pixels of the blocks of a finer one.
  static void Downscale(int from, const uint16_t* source, int to, uint16_t* target);

  int m_nNativeLevel = NoResolution;
  std::array<T, ResolutionCount> m_levels;
  std::array<bool, ResolutionCount> m_upToDate{};

private:
  bool m_bCanUpscale;
};

// The depth maps of one frame, in millimetres.
class DepthPyramid : public Pyramid<xn::DepthMetaData> {
public:
  DepthPyramid() : Pyramid(false) {}

private:
  void DownscaleLevel(int from, int to) override;
};

// The maps of device shift values of one frame; a larger value is farther away.
class ShiftPyramid : public Pyramid<Array2D<uint16_t>> {
public:
  ShiftPyramid() : Pyramid(false) {}

private:
  void ResetNativeLevel() override;
  void DownscaleLevel(int from, int to) override;
};

extern template class Pyramid<xn::DepthMetaData>;
extern template class Pyramid<Array2D<uint16_t>>;
extern template class Pyramid<xn::SceneMetaData>;
