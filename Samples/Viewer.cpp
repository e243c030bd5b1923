// Shows a depth stream and what the registered modules see in it: on whatever camera is registered, or on a recording.

#include <XnCppWrapper.h>

#include <chrono>
#include <csignal>
#include <cstdio>
#include <iostream>
#include <sstream>

#include "Screen.h"

namespace {

using Clock = std::chrono::steady_clock;

volatile std::sig_atomic_t g_stop = 0;

void Check(XnStatus status, const char* what) {
  if (status != XN_STATUS_OK) throw std::runtime_error(std::string(what) + ": " + xnGetStatusString(status));
}

class Viewer {
public:
  explicit Viewer(const char* recording) {
    Check(m_context.Init(), "The framework does not start");
    if (recording) {
      Check(m_context.OpenFileRecording(recording, m_player), "The recording does not open");
      Check(m_context.FindExistingNode(XN_NODE_TYPE_DEPTH, m_depth), "The recording has no depth");
    } else {
      Check(m_context.CreateAnyProductionTree(XN_NODE_TYPE_DEPTH, nullptr, m_depth), "No depth camera");
    }
    Check(m_context.StartGeneratingAll(), "The nodes do not start");
  }

  void NextFrame() {
    Check(m_context.WaitAndUpdateAll(), "No new frame");
    m_depth.GetMetaData(m_frame);
  }

  void Draw(Screen& screen) const {
    for (int y = 0; y < screen.Height(); ++y)
      for (int x = 0; x < screen.Width(); ++x)
        screen.At(x, y) = ColourAt(x * m_frame.XRes() / screen.Width(), y * m_frame.YRes() / screen.Height());
  }

  std::string Facts() const {
    std::ostringstream facts;
    facts << "frame " << m_frame.FrameID() << ", " << m_frame.XRes() << "x" << m_frame.YRes() << ", "
          << m_frame(m_frame.XRes() / 2, m_frame.YRes() / 2) << " mm ahead";
    return facts.str();
  }

  const xn::DepthMetaData& Frame() const { return m_frame; }

private:
  Colour ColourAt(XnUInt32 x, XnUInt32 y) const {
    const int depth = m_frame(x, y);
    if (depth == 0) return {0, 0, 0};
    const auto grey = static_cast<unsigned char>(255 - std::min(depth, 6000) * 215 / 6000);
    return {grey, grey, grey};
  }

  xn::Context m_context;
  xn::Player m_player;
  xn::DepthGenerator m_depth;
  xn::DepthMetaData m_frame;
};

void ShowPicture(Viewer& viewer) {
  Screen screen;
  while (!g_stop) {
    viewer.NextFrame();
    if (!screen.Fit(viewer.Frame().XRes(), viewer.Frame().YRes())) continue;
    viewer.Draw(screen);
    screen.Show(viewer.Facts() + " (Ctrl+C ends)");
  }
}

// For a log or a pipe: a line a second, for ten seconds.
void PrintFacts(Viewer& viewer) {
  const auto start = Clock::now();
  for (int second = 1; second <= 10 && !g_stop;) {
    viewer.NextFrame();
    if (Clock::now() - start < std::chrono::seconds(second)) continue;
    std::cout << viewer.Facts() << std::endl;
    ++second;
  }
}

}  // namespace

int main(int argc, char** argv) {
  std::signal(SIGINT, [](int) { g_stop = 1; });
  std::signal(SIGTERM, [](int) { g_stop = 1; });
  try {
    Viewer viewer(argc > 1 ? argv[1] : nullptr);
    if (Screen::IsTerminal())
      ShowPicture(viewer);
    else
      PrintFacts(viewer);
    return 0;
  } catch (const std::exception& error) {
    std::cerr << error.what() << std::endl;
    return 1;
  }
}
