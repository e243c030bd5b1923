// Scene-server mode: the scene analyzer node and a program outside the application tell each other where people are.

#include "Simulation/SceneServer/SceneServer.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <memory>
#include <thread>

#include "TestCamera.h"
#include "TestRegistry.h"

namespace {

using namespace Simulation;

// Puts a scene server and a scene analyzer node into one process and checks what each learns from
// the other. They meet through an identifier, which the camera carries as its USB path and
// SceneServer receives directly. The node writes a timestamp, a count and a point for each user
// into the server's memory; in the other direction, points found there tell it where people are.
// CreateNode comes before ShowUntil, which shows frames and keeps the last one for comparison.
constexpr uint32_t Visited = 1;

class SceneServerTest : public testing::Test {
protected:
  // Both start outside the picture: at 2600 mm, 2200 mm to the side is 2200 * 570 / 2600, about
  // 482 pixels from the middle, where half a picture has 320. They stop at about 132 pixels.
  SceneServerTest() {
    Person ann(-2200, 2600), bob(2200, 2600);
    ann.Wait(Second).WalkTo(-600, 2600);
    bob.Wait(Second).WalkTo(600, 2600);
    scene.people = {ann, bob};
  }

  // The scene node of a camera that no other test knows.
  void CreateNode() {
    camera = std::make_unique<TestCamera>(scene.camera);
    Check(camera->device.SetStringProperty("USBPath", identifier.c_str()), "USBPath");
    Check(analyzer.Create(camera->context), "scene node");
  }
  // Goes on after the last frame shown: next + 1 shows one more, and an end that was already
  // reached shows none.
  void ShowUntil(int end) {
    for (; next < end; ++next)
      camera->Show(*(frame = &scene.Render(next)));
  }
  int LabelAt(const SceneServer::Point& point) const {
    return analyzer.GetLabelMap()[point.y * scene.camera.columns + point.x];
  }

  const std::string identifier = "bus/" + std::to_string(getpid());  // a path, as cameras have it
  Scene scene;
  std::unique_ptr<TestCamera> camera;
  xn::SceneAnalyzer analyzer;
  const Frame* frame = nullptr;
  int next = 0;
};

TEST_F(SceneServerTest, GetsAPointForEachUser) {
  SceneServer server(identifier);
  CreateNode();
  ShowUntil(2 * Second);
  const SceneServer::Block& memory = server.Memory();
  EXPECT_EQ(memory.timestamp, frame->timestamp);
  EXPECT_EQ(memory.flags, Visited);
  ASSERT_EQ(memory.count, 2u);
  for (int user = 0; user < 2; ++user)
    EXPECT_EQ(LabelAt(memory.points[user]), user + 1);

  // Newer points are somebody else's.
  server.Memory() = {frame->timestamp + 50000, 0, 0, {}};
  // The timestamp written above lies between one and two frames ahead. The next frame is older and
  // leaves the count at 0, the one after it is newer and writes again. The flag comes back at
  // once, whatever the timestamps say.
  ShowUntil(next + 1);
  EXPECT_EQ(memory.count, 0u);
  EXPECT_EQ(memory.flags, Visited);
  ShowUntil(next + 1);
  EXPECT_EQ(memory.count, 2u);

  server.Lock();
  // While the mutex is held, this zero has to survive a frame, and the node has to get through
  // that frame without the mutex.
  server.Memory().timestamp = 0;
  ShowUntil(next + 1);
  EXPECT_EQ(memory.timestamp, 0u) << "written without the mutex";
  server.Unlock();
}

TEST_F(SceneServerTest, AServerThatStartsLaterIsFoundWithinASecond) {
  CreateNode();
  ShowUntil(2 * Second);
  for (const char* server : {"the first", "one that was started after the first had ended"}) {
    SceneServer newServer(identifier);
    ShowUntil(next + Second + 5);
    EXPECT_EQ(newServer.Memory().timestamp, frame->timestamp) << server;
  }
}

// Without a server, whoever is there from the start belongs to the background. The camera's mode may change between the
// making of the node and its first frame.
TEST_F(SceneServerTest, SomebodyItKnowsIsAUserFromTheStart) {
  SceneServer server(identifier);
  scene.people = {Person(-600, 2600)};
  const XnPoint3D chest = scene.Render(0).people[0].joints[XN_SKEL_NECK];
  for (const int scale : {1, 2}) {
    // Projects the neck into the picture: with X = -600 and Z = 2600 the column is 320 - 600 * 570
    // / 2600, about 188, or 94 at half size. Rows count downwards, and 250 instead of the middle
    // row 240 moves the point a little below the neck.
    const float pixels = 570 / chest.Z / scale;  // per millimetre
    const SceneServer::Point point = {static_cast<int>(320 / scale + chest.X * pixels),
                                      static_cast<int>(250 / scale - chest.Y * pixels), 0};
    server.Memory() = {0, 1, 0, {point}};
    scene.camera = {};
    CreateNode();
    scene.camera.columns = 640 / scale;
    scene.camera.rows = 480 / scale;
    Check(camera->depth.SetMapOutputMode({XnUInt32(scene.camera.columns), XnUInt32(scene.camera.rows), 30}), "mode");
    next = 0;
    ShowUntil(5);
    int wrong = 0;
    for (std::size_t i = 0; i < frame->labels.size(); ++i)
      wrong += analyzer.GetLabelMap()[i] != frame->labels[i];
    EXPECT_LT(wrong, frame->people[0].pixels / 20) << scene.camera.columns << " columns";
    analyzer.Release();
  }
}

TEST_F(SceneServerTest, NonsenseInTheMemoryDoesNoHarm) {
  SceneServer server(identifier);
  // One count is far beyond the points there are; the other block has points just outside the
  // picture or at the limits of the integers. Both users still have to be found.
  for (const SceneServer::Block& nonsense :
       {SceneServer::Block{0, 4000000000, 0, {}}, {0, 3, 0, {{-1, -1, 0}, {640, 480, 0}, {INT32_MIN, INT32_MAX, 0}}}}) {
    server.Memory() = nonsense;
    CreateNode();
    next = 0;
    ShowUntil(2 * Second);
    EXPECT_EQ(server.Memory().count, 2u);
    server.Memory().count = 4000000000;
    EXPECT_NE(analyzer.SetIntProperty("InitFromSM", 1), XN_STATUS_OK);
    analyzer.Release();
  }
}

TEST_F(SceneServerTest, ItsPointsGoToAFileAndBack) {
  const std::filesystem::path file = std::filesystem::temp_directory_path() / ("points" + std::to_string(getpid()));
  CreateNode();
  EXPECT_NE(analyzer.SetStringProperty("DumpToFile", file.c_str()), XN_STATUS_OK) << "no server yet";
  EXPECT_NE(analyzer.SetStringProperty("InitFromFile", file.c_str()), XN_STATUS_OK) << "no file yet";
  SceneServer server(identifier);
  EXPECT_NE(analyzer.SetIntProperty("InitFromSM", 1), XN_STATUS_OK) << "no frame yet";
  ShowUntil(1);
  server.Memory() = {0, 3, 0, {{101, 41, 7}, {639, 479, 7}, {640, 0, 7}}};
  ASSERT_EQ(analyzer.SetStringProperty("DumpToFile", file.c_str()), XN_STATUS_OK);
  std::ostringstream text;
  text << std::ifstream(file).rdbuf();
  // The file has the coordinates divided by 4 without the remainder: 101 and 41 become 25 and 10,
  // 639 and 479 become 159 and 119. The third point, with x = 640, is one past the edge and gets
  // no section, but stays in the number of users.
  EXPECT_EQ(text.str(), "[1]\nX=25\nY=10\nZ=0\n[2]\nX=159\nY=119\nZ=0\n[General]\nUsers=3\n");
  EXPECT_EQ(analyzer.SetStringProperty("InitFromFile", file.c_str()), XN_STATUS_OK);

  EXPECT_EQ(analyzer.SetIntProperty("UseServer", 0), XN_STATUS_OK);
  EXPECT_NE(analyzer.SetStringProperty("DumpToFile", file.c_str()), XN_STATUS_OK);
  std::filesystem::remove(file);
}

TEST_F(SceneServerTest, IsStartedOnceOnItsOwnWithTheDeviceAndItsConfiguration) {
  TestRegistry registry;
  const std::filesystem::path folder = registry.CopyModule("UlvBody");
  const std::filesystem::path program = folder / "UlvSceneServer64_1_5_2.exe";
  // The script notes the number of its arguments, the first two of them, and how many of its open
  // files are /dev/full.
  std::ofstream(program) << "#!/bin/sh\necho \"$#|$1|$2|\"$(ls -l /proc/$$/fd | grep -c /dev/full) >> \"$0.started\"\n";
  std::filesystem::permissions(program, std::filesystem::perms::owner_all);
  // Stays open while the program is started; if the program inherited it, the last number of its
  // line would not be 0.
  const int fileOfApplication = open("/dev/full", O_RDONLY);
  CreateNode();
  ShowUntil(2 * Second);
  close(fileOfApplication);
  std::string line;
  // The program runs at its own pace, so its line is awaited for up to 500 times 10 ms, five
  // seconds.
  for (int i = 0; i < 500 && line.empty(); ++i) {
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
    std::getline(std::ifstream(program.string() + ".started"), line);
  }
  EXPECT_EQ(line, "2|" + identifier + "|" + folder.string() + "/SceneServer.ini|0");
  // With WNOHANG, -1 means that there is no child at all; one that was still running would give 0.
  EXPECT_EQ(waitpid(-1, nullptr, WNOHANG), -1) << "the application has a child to collect";
}

// Without an identifier the node is still made and takes frames; what is refused are the requests
// that concern the server.
TEST_F(SceneServerTest, NeedsADeviceWithAnIdentifier) {
  camera = std::make_unique<TestCamera>(scene.camera);
  Check(camera->device.SetStringProperty("RemoveProperty", "USBPath"), "USBPath");
  Check(analyzer.Create(camera->context), "scene node");
  EXPECT_NE(analyzer.SetIntProperty("UseServer", 1), XN_STATUS_OK);
  ShowUntil(2 * Second);
  EXPECT_NE(analyzer.SetIntProperty("InitFromSM", 1), XN_STATUS_OK);
}

}  // namespace
