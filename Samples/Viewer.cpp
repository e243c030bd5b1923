// Shows in the terminal what the modules see: people in color with their skeletons in white, the floor in green,
// followed hands as yellow dots.

#include <algorithm>
#include <csignal>
#include <cstdlib>
#include <iostream>
#include <stdexcept>

#include "SceneView.h"
#include "Screen.h"

namespace {

constexpr int FarthestShadeMm = 6000;      // whatever is farther away gets no darker
constexpr float UncertainOpacity = 0.35f;  // of a bone that the tracker only supposes
constexpr Color Background = {120, 135, 180};
constexpr Color Floor = {95, 175, 145};
constexpr Color Skeleton = {255, 255, 255};
constexpr Color Hand = {255, 225, 60};
constexpr Color People[] = {{255, 160, 60}, {50, 150, 255}, {255, 110, 150}, {150, 220, 70}, {190, 130, 255}};

volatile std::sig_atomic_t g_stop = 0;

// Ends after the present frame. A recording may hang before it comes, so the second time ends at once.
void Stop(int signal) {
  if (g_stop) {
    Screen::GiveBackTerminal();
    std::_Exit(128 + signal);
  }
  g_stop = 1;
}

Color ColorAt(const SceneView& view, XnUInt32 x, XnUInt32 y) {
  const int depth = view.Depth()(x, y);
  if (depth == 0) return {0, 0, 0};
  const int user = view.UserAt(x, y);
  const Color color = user != 0 ? People[user % std::size(People)] : view.IsFloor(x, y) ? Floor : Background;
  const int fading = user != 0 ? 40 : 80;  // percent at the farthest: people stand out from the room
  const int light = 100 - std::min(depth, FarthestShadeMm) * fading / FarthestShadeMm;
  const auto shade = [&](int part) { return static_cast<unsigned char>(part * light / 100); };
  return {shade(color.r), shade(color.g), shade(color.b)};
}

void Draw(const SceneView& view, Screen& screen) {
  const XnUInt32 width = view.Depth().XRes();
  const XnUInt32 height = view.Depth().YRes();
  for (int y = 0; y < screen.Height(); ++y)
    for (int x = 0; x < screen.Width(); ++x)
      screen.At(x, y) = ColorAt(view, x * width / screen.Width(), y * height / screen.Height());

  const float scale = static_cast<float>(screen.Width()) / static_cast<float>(width);
  const auto onScreen = [&](const XnPoint3D& pixel) { return ScreenPoint{pixel.X * scale, pixel.Y * scale}; };
  const float line = std::max(0.8f, static_cast<float>(screen.Width()) / 200);  // pixels
  for (const Bone& bone : view.Bones()) {
    const float opacity = bone.isCertain ? 1 : UncertainOpacity;
    screen.Stroke(onScreen(bone.from), onScreen(bone.to), line, Skeleton, opacity);
    for (const XnPoint3D& joint : {bone.from, bone.to})
      screen.Stroke(onScreen(joint), onScreen(joint), 2 * line, Skeleton, opacity);
  }
  for (const XnPoint3D& hand : view.Hands())
    screen.Stroke(onScreen(hand), onScreen(hand), 3.5f * line, Hand);
}

void ShowPicture(SceneView& view) {
  Screen screen;
  while (!g_stop) {
    view.NextFrame();
    if (!screen.Fit(view.Depth().XRes(), view.Depth().YRes())) continue;
    Draw(view, screen);
    screen.Show(view.Facts(), " (Ctrl+C ends)");
  }
}

// For a log, a pipe or a terminal without colors: a line a second for ten seconds, or longer on a machine that misses
// frames.
void PrintFacts(SceneView& view) {
  constexpr int Lines = 10;
  constexpr int FramesPerLine = 30;
  for (int frame = 1; frame <= Lines * FramesPerLine && !g_stop; ++frame) {
    view.NextFrame();
    if (frame % FramesPerLine == 0) std::cout << view.Facts() << std::endl;
  }
}

}  // namespace

int main(int argc, char** argv) {
  std::signal(SIGINT, Stop);
  std::signal(SIGTERM, Stop);
  try {
    SceneView view(argc > 1 ? argv[1] : nullptr);
    if (Screen::CanShow())
      ShowPicture(view);
    else
      PrintFacts(view);
    return 0;
  } catch (const std::exception& error) {
    std::cerr << error.what() << std::endl;
    return 1;
  }
}
