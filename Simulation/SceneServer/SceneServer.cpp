/*
 * Creates a named mutex and named shared memory, and maps the memory as a Block. A failed status
 * in the constructor, Lock or Unlock becomes an exception through Check.
 */
#include "Simulation/SceneServer/SceneServer.h"

#include <stdexcept>

namespace {

// The fields of Block add up to this: 8 + 4 + 4 + 9 * 12.
constexpr XnUInt32 MemorySize = 124;  // bytes, the least that a server offers
constexpr XnUInt32 LockTimeoutMs = 1000;

void Check(XnStatus status) {
  if (status != XN_STATUS_OK) throw std::runtime_error(std::string("scene server: ") + xnGetStatusString(status));
}

}  // namespace

SceneServer::SceneServer(const std::string& identifier) {
  Check(xnOSCreateNamedMutex(&m_hMutex, (identifier + "-Mutex").c_str()));
  Check(
      xnOSCreateSharedMemory((identifier + "-SM").c_str(), MemorySize, XN_OS_FILE_READ | XN_OS_FILE_WRITE, &m_hMemory));
  void* memory = nullptr;
  Check(xnOSSharedMemoryGetAddress(m_hMemory, &memory));
  m_pBlock = static_cast<Block*>(memory);
}

SceneServer::~SceneServer() {
  xnOSCloseSharedMemory(m_hMemory);
  xnOSCloseMutex(&m_hMutex);
}

// Throws when another holder keeps the mutex beyond the timeout.
void SceneServer::Lock() {
  Check(xnOSLockMutex(m_hMutex, LockTimeoutMs));
}

void SceneServer::Unlock() {
  Check(xnOSUnLockMutex(m_hMutex));
}
