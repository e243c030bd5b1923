#pragma once

#include <cstdint>
#include <set>
#include <span>
#include <utility>
#include <vector>

#include "SensorUtilities/Geometry/Vector3.h"

// Cuts a chain of points into nearly straight pieces.
class PolylineSimplifier {
public:
  // What a piece is cut at.
  enum class Mode {
    Iterative,  // the sharpest turn
    Recursive,  // the point farthest from the chord, as in the Ramer-Douglas-Peucker algorithm
  };

  // The same points in two representations, which may be one and the same. Marked points are where a piece should end:
  // as long as a piece has one inside, no other point cuts it. No marks at all means that no point is marked.
  struct Chain {
    std::span<const XnPoint3D> first;
    std::span<const XnPoint3D> second;
    std::span<const uint8_t> marks;

    int Count() const { return static_cast<int>(first.size()); }
    bool IsSameTwice() const { return first.data() == second.data(); }
    bool IsMarked(int i) const { return !marks.empty() && marks[i] != 0; }
  };

  // The second threshold is a squared distance in the second representation. The first one is a squared distance in the
  // first representation in recursive mode, and in iterative mode a turn: the squared cosine of the angle between the
  // pieces before and behind a point, negative for an angle above 90 degrees. Sharper turns are corners. In the end
  // corners with a blunter turn than that go in both modes.
  PolylineSimplifier(Mode mode, float firstThreshold, float secondThreshold)
      : m_nMode(mode), m_fFirstThreshold(firstThreshold), m_fSecondThreshold(secondThreshold) {}

  // Makes room for chains of up to this many points, which then need no new memory in iterative mode.
  void Reserve(std::size_t pointCount) {
    m_isCorner.reserve(pointCount);
    m_isReference.reserve(pointCount);
  }

  // Gives the indices of the points where pieces meet, both ends of the chain included, and in iterative mode also one
  // reference point for each piece: its sharpest turn, the point farthest from the chord when all are near it, or the
  // first point when there is none between.
  void Simplify(const Chain& chain, std::vector<int>& corners, std::vector<int>& references);

  // A point at which a piece may be cut.
  struct Split {
    int index;      // -1 when there is no such point
    bool isCorner;  // otherwise the piece is straight enough
  };
  // Where the piece between two points is best cut.
  Split FindFarthestPoint(const Chain& chain, int first, int last) const;

private:
  void SplitIterative(const Chain& chain, int first, int last);
  void SplitRecursive(const Chain& chain, int first, int last);
  void SplitAtHiddenCorners(const Chain& chain, int first, int middle, int last);
  bool IsFar(const Chain& chain, int i, int from, int to, float onlyThreshold) const;
  bool Prune(const Chain& chain, const std::vector<int>& corners, const std::vector<int>& references);

  Mode m_nMode;
  float m_fFirstThreshold;
  float m_fSecondThreshold;
  std::vector<uint8_t> m_isCorner;  // for each point of the chain at hand
  std::vector<uint8_t> m_isReference;
  std::set<std::pair<int, int>> m_donePieces;  // in recursive mode
};
