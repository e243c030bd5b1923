/*
 * Draws a picture in the terminal with escape codes, two pixels to a character. The constructor
 * keeps the real standard output in g_terminal, to which everything here writes, and puts
 * /dev/null in its place. For each picture Fit sets the size first, then At and Stroke fill the
 * pixels, and Show sends them out as one text.
 */
#include "Screen.h"

#include <fcntl.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <string_view>
#include <utility>

using namespace std::literals;

namespace {

// What the terminal's codes call the colors of a character.
enum Layer { Foreground = 38, Background = 48 };

int g_terminal = -1;  // where the one screen writes; none without a screen

void Write(std::string_view text) {
  // write may take only part of the text, and the rest is tried again. An error ends it quietly,
  // as does a g_terminal of -1.
  while (!text.empty()) {
    const ssize_t count = write(g_terminal, text.data(), text.size());
    if (count <= 0) return;
    text.remove_prefix(static_cast<std::size_t>(count));
  }
}

void Paint(std::string& out, Layer layer, Color color) {
  char code[32];
  std::snprintf(code, sizeof code, "\x1b[%d;2;%d;%d;%dm", layer, color.r, color.g, color.b);
  out += code;
}

float DistanceToLine(ScreenPoint point, ScreenPoint from, ScreenPoint to) {
  const float lineX = to.x - from.x, lineY = to.y - from.y;
  const float x = point.x - from.x, y = point.y - from.y;
  const float squaredLength = lineX * lineX + lineY * lineY;
  // Clamping the share to 0..1 measures from the nearer end for points beyond it, which makes a
  // stroke's ends round. A line without length counts as a point.
  const float share = squaredLength > 0 ? std::clamp((x * lineX + y * lineY) / squaredLength, 0.0f, 1.0f) : 0;
  return std::hypot(x - share * lineX, y - share * lineY);
}

Color Blend(Color below, Color above, float share) {
  const auto blend = [=](float a, float b) { return static_cast<unsigned char>(std::lerp(a, b, share)); };
  return {blend(below.r, above.r), blend(below.g, above.g), blend(below.b, above.b)};
}

// The first and the end of the pixels, out of so many, that lie within reach of the stretch from a to b.
std::pair<int, int> PixelsAround(float a, float b, float reach, int count) {
  // Clamped while still a float, as a float too large for int cannot be converted; fmax also makes
  // 0 of a NaN.
  const auto inside = [=](float at) { return static_cast<int>(std::fmin(std::fmax(at, 0), count)); };
  return {inside(std::min(a, b) - reach), inside(std::max(a, b) + reach + 1)};
}

}  // namespace

// Modules print to the standard output now and then. It goes nowhere while the picture has the terminal.
Screen::Screen() {
  g_terminal = dup(STDOUT_FILENO);
  const int nowhere = open("/dev/null", O_WRONLY);
  dup2(nowhere, STDOUT_FILENO);
  close(nowhere);
  Write("\x1b[?1049h\x1b[?25l");
}

Screen::~Screen() {
  // The codes must go out before g_terminal is closed; once it is -1, a later GiveBackTerminal
  // writes nothing.
  GiveBackTerminal();
  dup2(g_terminal, STDOUT_FILENO);
  close(std::exchange(g_terminal, -1));
}

void Screen::GiveBackTerminal() {
  Write("\x1b[0m\x1b[?25h\x1b[?1049l");
}

bool Screen::CanShow() {
  const char* colors = std::getenv("COLORTERM");
  return isatty(STDOUT_FILENO) && colors && (colors == "truecolor"sv || colors == "24bit"sv);
}

bool Screen::Fit(int pictureWidth, int pictureHeight) {
  winsize size{};
  if (ioctl(g_terminal, TIOCGWINSZ, &size) != 0 || size.ws_col < 2 || size.ws_row < 2) size = {25, 80, 0, 0};
  // The last row is for text, and each other row holds two pixels. On 80x25, a 640x480 picture
  // gets min(80, 24 * 2 * 640 / 480) = 64 columns and 48 pixel rows, a number kept even because
  // Show takes them in pairs.
  const int width = std::min<int>(size.ws_col, (size.ws_row - 1) * 2 * pictureWidth / pictureHeight);
  const int height = width * pictureHeight / pictureWidth / 2 * 2;
  if (width != m_nWidth || height != m_nHeight || size.ws_col != m_nColumns) Write("\x1b[0m\x1b[2J");
  m_nWidth = width;
  m_nHeight = height;
  m_nColumns = size.ws_col;
  m_pixels.resize(static_cast<std::size_t>(m_nWidth) * m_nHeight);
  return m_nHeight > 0;
}

void Screen::Stroke(ScreenPoint from, ScreenPoint to, float thickness, Color color, float opacity) {
  const float reach = (thickness + 1) / 2;
  const auto [left, right] = PixelsAround(from.x, to.x, reach, m_nWidth);
  const auto [top, bottom] = PixelsAround(from.y, to.y, reach, m_nHeight);
  for (int y = top; y < bottom; ++y)
    for (int x = left; x < right; ++x) {
      // A thickness of 3 has a reach of 2: full cover up to 1 from the line, half at 1.5, none at
      // 2.
      const float cover = reach - DistanceToLine({static_cast<float>(x), static_cast<float>(y)}, from, to);
      if (cover > 0) At(x, y) = Blend(At(x, y), color, std::min(cover, 1.0f) * opacity);
    }
}

void Screen::Show(const std::string& facts, const std::string& hint) {
  std::string out = "\x1b[H";
  for (int y = 0; y + 1 < m_nHeight; y += 2) {
    for (int x = 0; x < m_nWidth; ++x) {
      // A color code is sent only where the color changes along the row, which keeps the output
      // short.
      if (x == 0 || At(x, y) != At(x - 1, y)) Paint(out, Foreground, At(x, y));
      if (x == 0 || At(x, y + 1) != At(x - 1, y + 1)) Paint(out, Background, At(x, y + 1));
      out += "▀";
    }
    out += "\x1b[0m\r\n";
  }
  // The hint has precedence: with 80 columns and a hint of 20 characters, 59 are left for the
  // facts.
  const std::size_t room = m_nColumns - 1;
  out += facts.substr(0, room - std::min(room, hint.size())) + hint.substr(0, room) + "\x1b[K";
  Write(out);
}
