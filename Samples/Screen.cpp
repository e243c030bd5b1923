#include "Screen.h"

#include <fcntl.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <utility>

namespace {

void Paint(std::string& out, int layer, Colour c) {
  char code[32];
  std::snprintf(code, sizeof code, "\x1b[%d;2;%d;%d;%dm", layer, c.r, c.g, c.b);
  out += code;
}

float DistanceToLine(ScreenPoint point, ScreenPoint from, ScreenPoint to) {
  const float wayX = to.x - from.x, wayY = to.y - from.y;
  const float x = point.x - from.x, y = point.y - from.y;
  const float squaredLength = wayX * wayX + wayY * wayY;
  const float share = squaredLength > 0 ? std::clamp((x * wayX + y * wayY) / squaredLength, 0.0f, 1.0f) : 0;
  return std::hypot(x - share * wayX, y - share * wayY);
}

Colour Blend(Colour below, Colour above, float share) {
  const auto blend = [=](float a, float b) { return static_cast<unsigned char>(std::lerp(a, b, share)); };
  return {blend(below.r, above.r), blend(below.g, above.g), blend(below.b, above.b)};
}

// The first and the end of the pixels, out of so many, that lie within reach of the stretch from a to b.
std::pair<int, int> PixelsAround(float a, float b, float reach, int count) {
  const auto inside = [=](float at) { return static_cast<int>(std::fmin(std::fmax(at, 0), count)); };
  return {inside(std::min(a, b) - reach), inside(std::max(a, b) + reach + 1)};
}

}  // namespace

// Modules print to the standard output now and then. It goes nowhere while the picture has the terminal.
Screen::Screen() : m_terminal(dup(STDOUT_FILENO)) {
  const int nowhere = open("/dev/null", O_WRONLY);
  dup2(nowhere, STDOUT_FILENO);
  close(nowhere);
  Write("\x1b[?1049h\x1b[?25l");
}

Screen::~Screen() {
  Write("\x1b[0m\x1b[?25h\x1b[?1049l");
  dup2(m_terminal, STDOUT_FILENO);
  close(m_terminal);
}

void Screen::Write(const std::string& text) const {
  for (std::size_t done = 0; done < text.size();) {
    const ssize_t count = write(m_terminal, text.data() + done, text.size() - done);
    if (count <= 0) return;
    done += static_cast<std::size_t>(count);
  }
}

bool Screen::IsTerminal() {
  return isatty(STDOUT_FILENO);
}

bool Screen::Fit(int pictureWidth, int pictureHeight) {
  winsize size{};
  if (ioctl(m_terminal, TIOCGWINSZ, &size) != 0 || size.ws_col < 2 || size.ws_row < 2) size = {25, 80, 0, 0};
  const int width = std::min<int>(size.ws_col, (size.ws_row - 1) * 2 * pictureWidth / pictureHeight);
  const int height = width * pictureHeight / pictureWidth / 2 * 2;
  if (width != m_width || height != m_height || size.ws_col != m_columns) Write("\x1b[0m\x1b[2J");
  m_width = width, m_height = height, m_columns = size.ws_col;
  m_pixels.resize(static_cast<std::size_t>(m_width) * m_height);
  return m_height > 0;
}

void Screen::Stroke(ScreenPoint from, ScreenPoint to, float thickness, Colour colour, float opacity) {
  const float reach = (thickness + 1) / 2;
  const auto [left, right] = PixelsAround(from.x, to.x, reach, m_width);
  const auto [top, bottom] = PixelsAround(from.y, to.y, reach, m_height);
  for (int y = top; y < bottom; ++y)
    for (int x = left; x < right; ++x) {
      const float cover = reach - DistanceToLine({static_cast<float>(x), static_cast<float>(y)}, from, to);
      if (cover > 0) At(x, y) = Blend(At(x, y), colour, std::min(cover, 1.0f) * opacity);
    }
}

void Screen::Show(const std::string& line) {
  std::string out = "\x1b[H";
  for (int y = 0; y + 1 < m_height; y += 2) {
    for (int x = 0; x < m_width; ++x) {
      if (x == 0 || At(x, y) != At(x - 1, y)) Paint(out, 38, At(x, y));
      if (x == 0 || At(x, y + 1) != At(x - 1, y + 1)) Paint(out, 48, At(x, y + 1));
      out += "▀";
    }
    out += "\x1b[0m\r\n";
  }
  out += line.substr(0, m_columns - 1) + "\x1b[K";
  Write(out);
}
