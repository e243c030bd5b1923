// Shows in the terminal what the modules see: people in colour, the floor in green, hands as white dots.

#include <algorithm>
#include <chrono>
#include <csignal>
#include <iostream>
#include <stdexcept>

#include "SceneView.h"
#include "Screen.h"

namespace {

using Clock = std::chrono::steady_clock;

constexpr int FarthestShade = 6000;  // mm
constexpr Colour Background = {255, 255, 255}, Floor = {190, 255, 190}, Hand = {255, 255, 255};
constexpr Colour People[] = {{255, 160, 60}, {80, 170, 255}, {255, 110, 150}, {150, 220, 70}, {190, 130, 255}};

volatile std::sig_atomic_t g_stop = 0;

Colour ColourAt(const SceneView& view, XnUInt32 x, XnUInt32 y) {
  const int depth = view.Depth()(x, y);
  if (depth == 0) return {0, 0, 0};
  const int user = view.UserAt(x, y);
  const Colour colour = user != 0 ? People[user % std::size(People)] : view.IsFloor(x, y) ? Floor : Background;
  const int light = 100 - std::min(depth, FarthestShade) * 80 / FarthestShade;
  const auto shade = [&](int part) { return static_cast<unsigned char>(part * light / 100); };
  return {shade(colour.r), shade(colour.g), shade(colour.b)};
}

void Draw(const SceneView& view, Screen& screen) {
  const XnUInt32 width = view.Depth().XRes(), height = view.Depth().YRes();
  for (int y = 0; y < screen.Height(); ++y)
    for (int x = 0; x < screen.Width(); ++x)
      screen.At(x, y) = ColourAt(view, x * width / screen.Width(), y * height / screen.Height());
  for (const XnPoint3D& hand : view.Hands()) {
    const int x = static_cast<int>(hand.X) * screen.Width() / static_cast<int>(width);
    const int y = static_cast<int>(hand.Y) * screen.Height() / static_cast<int>(height);
    if (0 <= x && x < screen.Width() && 0 <= y && y < screen.Height()) screen.At(x, y) = Hand;
  }
}

void ShowPicture(SceneView& view) {
  Screen screen;
  while (!g_stop) {
    view.NextFrame();
    if (!screen.Fit(view.Depth().XRes(), view.Depth().YRes())) continue;
    Draw(view, screen);
    screen.Show(view.Facts() + " (Ctrl+C ends)");
  }
}

// For a log or a pipe: a line a second, for ten seconds.
void PrintFacts(SceneView& view) {
  const auto start = Clock::now();
  for (int second = 1; second <= 10 && !g_stop;) {
    view.NextFrame();
    if (Clock::now() - start < std::chrono::seconds(second)) continue;
    std::cout << view.Facts() << std::endl;
    ++second;
  }
}

}  // namespace

int main(int argc, char** argv) {
  std::signal(SIGINT, [](int) { g_stop = 1; });
  std::signal(SIGTERM, [](int) { g_stop = 1; });
  try {
    SceneView view(argc > 1 ? argv[1] : nullptr);
    if (Screen::IsTerminal())
      ShowPicture(view);
    else
      PrintFacts(view);
    return 0;
  } catch (const std::exception& error) {
    std::cerr << error.what() << std::endl;
    return 1;
  }
}
