#include "UlvBody/SceneServerLink.h"

#include <dlfcn.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <filesystem>

#include "SceneAnalysis/UserPoints.h"
#include "SensorUtilities/Reports/Log.h"

namespace {

constexpr const char* LogMask = "UlvSceneAnalyzer";
constexpr const char* ServerProgram = "UlvSceneServer64_1_5_2.exe";  // beside this module
constexpr XnUInt64 RetryIntervalMicroseconds = 1'000'000;

// What tells the depth node's device from others. On failure the log has the reason.
XnStatus GetServerIdentifier(const xn::DepthGenerator& depth, std::string& identifier) {
  xn::NodeInfo info = depth.GetInfo();
  if (std::strcmp(info.GetDescription().strVendor, "Orvane") != 0) {
    LogLine(LogMask, XN_LOG_VERBOSE) << "Not QK depth: Not using server";
    return XN_STATUS_ERROR;
  }
  xn::NodeInfoList& neededNodes = info.GetNeededNodes();
  for (auto it = neededNodes.Begin(); it != neededNodes.End(); ++it) {
    xn::NodeInfo needed = *it;
    xn::ProductionNode device;
    if (needed.GetDescription().Type != XN_NODE_TYPE_DEVICE) continue;
    XnChar path[260] = "";
    XnStatus status = needed.GetInstance(device);
    // One byte less than there is: some nodes write the terminator behind the end.
    if (status == XN_STATUS_OK) status = device.GetStringProperty("USBPath", path, sizeof path - 1);
    if (status != XN_STATUS_OK)
      LogLine(LogMask, XN_LOG_VERBOSE) << "Couldn't get device's identifier: Not using server";
    identifier = path;
    return status;
  }
  LogLine(LogMask, XN_LOG_VERBOSE) << "Couldn't find a device needed node: Not using server";
  return XN_STATUS_ERROR;
}

std::filesystem::path GetModuleDirectory() {
  Dl_info module;
  if (!dladdr(reinterpret_cast<void*>(&GetModuleDirectory), &module)) return {};
  return std::filesystem::absolute(module.dli_fname).parent_path();
}

// Answers an error number. The program gets none of the application's files but the standard ones, and is no child of
// the application, which need not collect it: its parent is a process in between, which is collected here.
int StartDetached(char* const arguments[]) {
  if (access(arguments[0], X_OK) != 0) return errno;  // mostly there is no such program
  const pid_t between = fork();
  if (between < 0) return errno;
  if (between == 0) {
    // Other threads may have held any lock: nothing here takes one.
    closefrom(STDERR_FILENO + 1);
    pid_t program;
    _exit(posix_spawn(&program, arguments[0], nullptr, nullptr, arguments, environ));
  }
  int status = 0;
  while (waitpid(between, &status, 0) < 0 && errno == EINTR)
    continue;
  return WIFEXITED(status) ? WEXITSTATUS(status) : 0;
}

}  // namespace

void SceneServerLink::Init(const xn::DepthGenerator& depth, const std::string& configPath, bool wanted) {
  m_strServerIniPath = configPath;
  m_bUseServer = Connect(depth) == XN_STATUS_OK && wanted;
}

XnStatus SceneServerLink::Connect(const xn::DepthGenerator& depth) {
  if (m_scenePoints.IsReady()) return XN_STATUS_OK;
  if (const XnStatus status = GetServerIdentifier(depth, m_strIdentifier); status != XN_STATUS_OK) return status;
  LogLine(LogMask, XN_LOG_VERBOSE) << "Initializing shared memory with identifier: '" << m_strIdentifier << "'";
  if (m_scenePoints.Init(m_strIdentifier)) return XN_STATUS_OK;
  LogLine(LogMask, XN_LOG_VERBOSE) << "Failed to initialize shared memory: Not using server";
  return XN_STATUS_ERROR;
}

XnStatus SceneServerLink::Switch(bool on) {
  if (on && !m_scenePoints.IsReady()) return XN_STATUS_ERROR;
  m_bUseServer = on;
  return XN_STATUS_OK;
}

std::optional<ScenePoints> SceneServerLink::FirstPoints() {
  if (m_scenePoints.Open()) {
    LogLine(LogMask, XN_LOG_VERBOSE) << "Starting from shared memory";
    return m_scenePoints.Read();
  }
  LogLine(LogMask, XN_LOG_VERBOSE) << "Failed to open shared memory";
  if (!m_bServerStarted) StartServer();
  return std::nullopt;
}

void SceneServerLink::StartServer() {
  m_bServerStarted = true;
  std::string program = GetModuleDirectory() / ServerProgram;
  char* const arguments[] = {program.data(), m_strIdentifier.data(), m_strServerIniPath.data(), nullptr};
  if (const int error = StartDetached(arguments))
    LogLine(LogMask, XN_LOG_WARNING) << "CreateProcess failed '" << program << "': " << std::strerror(error) << "\n";
}

void SceneServerLink::Publish(XnUInt64 timestamp, ConstMap labels) {
  if (timestamp - m_nLastServerAttempt > RetryIntervalMicroseconds) {
    m_nLastServerAttempt = timestamp;
    m_scenePoints.Open();
  }
  if (m_scenePoints.IsOpen()) m_scenePoints.Write(timestamp, FindUserPoints(labels));
}

XnStatus SceneServerLink::Open(const xn::DepthGenerator& depth) {
  if (const XnStatus status = Connect(depth); status != XN_STATUS_OK) return status;
  if (!m_scenePoints.Open()) return XN_STATUS_ERROR;
  return XN_STATUS_OK;
}

XnStatus SceneServerLink::ReadPoints(ScenePoints& points) const {
  std::optional<ScenePoints> found = m_scenePoints.Read();
  if (!found) return XN_STATUS_ERROR;
  points = *std::move(found);
  return XN_STATUS_OK;
}
