#include "UlvBody/SharedMemoryScenePoints.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>

#include "SensorUtilities/Reports/Log.h"

namespace {

// A scene point as it lies in the memory.
struct Point {
  int32_t x, y, z;
};

constexpr uint32_t Visited = 1;      // flag: the node was here
constexpr XnUInt32 MaxWaitMs = 100;  // for the mutex

}  // namespace

// How the memory begins; the points follow.
struct SharedMemoryScenePoints::Block {
  uint64_t timestamp;  // microseconds, of the frame that the points are from
  uint32_t count;
  uint32_t flags;

  Point* Points() { return reinterpret_cast<Point*>(this + 1); }
};

// The mutex for as long as this lives, unless somebody else keeps it too long.
struct SharedMemoryScenePoints::Lock {
  explicit Lock(XN_MUTEX_HANDLE mutex) : m_hMutex(mutex), m_bOwned(xnOSLockMutex(mutex, MaxWaitMs) == XN_STATUS_OK) {}
  ~Lock() {
    if (m_bOwned) xnOSUnLockMutex(m_hMutex);
  }
  Lock(const Lock&) = delete;
  Lock& operator=(const Lock&) = delete;
  explicit operator bool() const { return m_bOwned; }

private:
  XN_MUTEX_HANDLE m_hMutex;
  bool m_bOwned;
};

SharedMemoryScenePoints::~SharedMemoryScenePoints() {
  if (m_pBlock) munmap(m_pBlock, m_nSize);
  if (m_hMutex) xnOSCloseMutex(&m_hMutex);
}

bool SharedMemoryScenePoints::Init(const std::string& identifier) {
  // The framework's name for shared memory: one that is no path.
  m_strMemoryName = identifier + "-SM";
  std::replace(m_strMemoryName.begin(), m_strMemoryName.end(), '/', '.');
  if (xnOSCreateNamedMutex(&m_hMutex, (identifier + "-Mutex").c_str()) != XN_STATUS_OK) m_hMutex = nullptr;
  return IsReady();
}

// The framework's own function for shared memory would not do: it does not tell how much there is.
bool SharedMemoryScenePoints::Open() {
  const int file = shm_open(("/" + m_strMemoryName).c_str(), O_RDWR, 0);
  if (file < 0) return IsOpen();
  struct stat status;
  const bool isNew = fstat(file, &status) == 0 && status.st_size >= static_cast<off_t>(sizeof(Block)) &&
                     !(IsOpen() && status.st_ino == m_nFileNumber);
  if (isNew) {
    const std::size_t size = static_cast<std::size_t>(status.st_size);
    void* memory = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
    if (memory != MAP_FAILED) {
      if (IsOpen()) munmap(m_pBlock, m_nSize);
      m_pBlock = static_cast<Block*>(memory);
      m_nSize = size;
      m_nFileNumber = status.st_ino;
    }
  }
  close(file);
  return IsOpen();
}

std::optional<ScenePoints> SharedMemoryScenePoints::Read() const {
  const Lock lock(m_hMutex);
  if (!lock || !IsOpen()) return std::nullopt;
  const uint32_t count = m_pBlock->count;  // read once: not everybody may keep to the mutex
  if (count > (m_nSize - sizeof(Block)) / sizeof(Point)) return std::nullopt;
  ScenePoints points;
  for (uint32_t i = 0; i < count; ++i) {
    const Point point = m_pBlock->Points()[i];
    LogLine("ScenePoints", XN_LOG_INFO) << "Read point from shared memory: (" << point.x << "," << point.y << ")";
    points.push_back({point.x, point.y});
  }
  return points;
}

void SharedMemoryScenePoints::Write(uint64_t timestamp, const ScenePoints& points) {
  const Lock lock(m_hMutex);
  if (!lock || !IsOpen()) return;
  if (m_pBlock->timestamp < timestamp && points.size() <= (m_nSize - sizeof(Block)) / sizeof(Point)) {
    m_pBlock->timestamp = timestamp;
    std::transform(points.begin(), points.end(), m_pBlock->Points(), [](const ScenePoint& point) {
      return Point{point.x, point.y, 0};
    });
    m_pBlock->count = static_cast<uint32_t>(points.size());
  }
  m_pBlock->flags |= Visited;
}
