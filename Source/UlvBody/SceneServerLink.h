#pragma once

#include <XnCppWrapper.h>

#include <optional>
#include <string>

#include "SensorUtilities/Maps/MapView.h"
#include "UlvBody/SharedMemoryScenePoints.h"

// Scene-server mode: a program outside the application remembers where the users are, so that an application that
// starts later finds them again. The points that go back and forth are pixels of the depth map.
class SceneServerLink {
public:
  // The mode is on if wanted and possible: the depth node needs a device with an identifier.
  void Init(const xn::DepthGenerator& depth, const std::string& configPath, bool wanted);

  bool IsOn() const { return m_bUseServer; }
  XnStatus Switch(bool on);

  // The points that the server holds, with which the first frame begins. Starts the server if there is none.
  std::optional<ScenePoints> FirstPoints();

  // Tells the server where the users are, in every later frame.
  void Publish(XnUInt64 timestamp, ConstMap labels);

  // Looks for the server's memory at once, also while the mode is off.
  XnStatus Open(const xn::DepthGenerator& depth);
  // The points that the server holds.
  XnStatus ReadPoints(ScenePoints& points) const;

private:
  XnStatus Connect(const xn::DepthGenerator& depth);
  void StartServer();

  std::string m_strIdentifier;
  std::string m_strServerIniPath;
  SharedMemoryScenePoints m_scenePoints;
  bool m_bUseServer = false;
  bool m_bServerStarted = false;
  XnUInt64 m_nLastServerAttempt = 0;  // time stamp of the frame in which a server was last looked for
};
