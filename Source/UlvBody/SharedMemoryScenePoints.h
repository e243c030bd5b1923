#pragma once

#include <XnOS.h>
#include <sys/types.h>

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>

#include "SceneAnalysis/ScenePoint.h"

// The memory in which a scene server program and the scene analyzer node tell each other where people are: a point for
// each, in pixels of the depth map. The server creates it, every depth device has its own.
//
// Nobody touches the points without the mutex, and nobody waits longer than 100 ms for it.
class SharedMemoryScenePoints {
public:
  SharedMemoryScenePoints() = default;
  ~SharedMemoryScenePoints();
  SharedMemoryScenePoints(const SharedMemoryScenePoints&) = delete;
  SharedMemoryScenePoints& operator=(const SharedMemoryScenePoints&) = delete;

  // Names the memory after the depth device. False when there can't be a mutex of that name.
  bool Init(const std::string& identifier);
  bool IsReady() const { return m_hMutex != nullptr; }

  // False as long as no server has created the memory. When one has created it anew, that replaces the old one.
  bool Open();
  bool IsOpen() const { return m_pBlock != nullptr; }

  // The points that are there now; none when the mutex can't be had or the memory holds nonsense.
  std::optional<ScenePoints> Read() const;
  // The points of a frame; they are left alone when they are of this frame or a later one.
  void Write(uint64_t timestamp, const ScenePoints& points);

private:
  struct Block;
  struct Lock;

  std::string m_strMemoryName;
  XN_MUTEX_HANDLE m_hMutex = nullptr;
  Block* m_pBlock = nullptr;
  std::size_t m_nSize = 0;
  ino_t m_nFileNumber = 0;  // of the memory that is open
};
