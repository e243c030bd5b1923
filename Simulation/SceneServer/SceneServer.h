#pragma once

#include <XnOS.h>

#include <cstdint>
#include <string>

// What an application sees of the scene server: memory with a point for each user, and the mutex that guards it. Made
// for the depth device with this identifier, and gone with the object. Any trouble throws.
class SceneServer {
public:
  struct Point {
    int32_t x, y, z;
  };
  struct Block {
    uint64_t timestamp;
    uint32_t count;
    uint32_t flags;
    Point points[9];
  };

  explicit SceneServer(const std::string& identifier);
  ~SceneServer();
  SceneServer(const SceneServer&) = delete;
  SceneServer& operator=(const SceneServer&) = delete;

  // Between two frames of the application nobody else touches it.
  Block& Memory() { return *m_pBlock; }

  // Keeps the application from the memory.
  void Lock();
  void Unlock();

private:
  XN_SHARED_MEMORY_HANDLE m_hMemory = nullptr;
  XN_MUTEX_HANDLE m_hMutex = nullptr;
  Block* m_pBlock = nullptr;
};
