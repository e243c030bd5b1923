#pragma once

#include <string>
#include <vector>

// Red, green and blue.
struct Color {
  unsigned char r, g, b;
  bool operator==(const Color&) const = default;
};

// In pixels of a screen.
struct ScreenPoint {
  float x, y;
};

// The terminal as a picture: each character shows two pixels, one above the other, with a line of text below.
class Screen {
public:
  Screen();   // clears the terminal and hides the cursor
  ~Screen();  // and gives it back
  Screen(const Screen&) = delete;
  Screen& operator=(const Screen&) = delete;

  static bool CanShow();           // in a terminal with 24-bit colors
  static void GiveBackTerminal();  // if a screen has it; for signal handlers too

  // Takes the terminal's present size, for pictures of this shape; true as long as there is room for one.
  bool Fit(int pictureWidth, int pictureHeight);
  int Width() const { return m_nWidth; }
  int Height() const { return m_nHeight; }
  Color& At(int x, int y) { return m_pixels[static_cast<std::size_t>(y) * m_nWidth + x]; }
  // A line with round ends and soft edges, in pixels; it may leave the picture. With an opacity of 1 it covers all.
  void Stroke(ScreenPoint from, ScreenPoint to, float thickness, Color color, float opacity = 1);

  void Show(const std::string& facts, const std::string& hint);  // a narrow terminal cuts the facts

private:
  int m_nWidth = 0;
  int m_nHeight = 0;
  int m_nColumns = 0;
  std::vector<Color> m_pixels;
};
