/*
 * Reduces a chain of points to its corners, with at most one reference point for the piece between
 * two of them. Simplify marks the ends, lets one of two splitting methods mark corners in
 * m_isCorner, and then prunes corners that turn out straight until none is left to remove. The
 * chain gives two point lists under the same indices, and the tests may use either or both. Only
 * SplitIterative marks references.
 */
#include "SensorUtilities/Geometry/PolylineSimplifier.h"

#include "SensorUtilities/Geometry/Segment3D.h"

namespace {

constexpr float NoTurn = 2;  // blunter than every turn

// The distance is squared, so a threshold compared with it must be a squared distance too.
float SquaredDistanceToChord(std::span<const XnPoint3D> points, int i, int from, int to) {
  return Segment3D{points[from], points[to]}.DistanceSquaredToPoint(points[i]);
}

// 1 for straight on, 0 for a right angle, -1 for turning back. Not a number where points coincide.
float Turn(std::span<const XnPoint3D> points, int from, int i, int to) {
  const XnVector3D u = points[i] - points[from];
  const XnVector3D v = points[to] - points[i];
  const float dot = Dot(u, v);
  // The squared cosine needs no root, and the sign put back below keeps the order of the angles. A
  // turn of 45 degrees gives 0.5, one of 135 degrees -0.5.
  const float squaredCosine = dot * dot / (SquaredLength(u) * SquaredLength(v));
  return dot > 0 ? squaredCosine : -squaredCosine;
}

void CollectSet(const std::vector<uint8_t>& flags, std::vector<int>& indices) {
  indices.clear();
  for (std::size_t i = 0; i < flags.size(); ++i)
    if (flags[i]) indices.push_back(static_cast<int>(i));
}

}  // namespace

void PolylineSimplifier::Simplify(const Chain& chain, std::vector<int>& corners, std::vector<int>& references) {
  const int last = chain.Count() - 1;
  m_isCorner.assign(chain.Count(), 0);
  m_isReference.assign(chain.Count(), 0);
  m_donePieces.clear();
  // A single point is both ends at once; an empty chain has no corner.
  if (last >= 0) m_isCorner[0] = m_isCorner[last] = 1;
  if (last >= 1) {
    if (m_nMode == Mode::Recursive)
      SplitRecursive(chain, 0, last);
    else
      SplitIterative(chain, 0, last);
  }
  // Removing a corner changes the neighbours of others, so the lists are collected anew and
  // checked again. Each repeat has lost a corner, which ends the loop, and the last lists match
  // the flags.
  do {
    CollectSet(m_isCorner, corners);
    CollectSet(m_isReference, references);
  } while (Prune(chain, corners, references));
}

// Recursion handles the part before a new corner and the loop goes on with the part after it. A
// piece without a further corner gets its reference point at the end.
void PolylineSimplifier::SplitIterative(const Chain& chain, int first, int last) {
  Split split = FindFarthestPoint(chain, first, last);
  while (split.isCorner) {
    m_isCorner[split.index] = 1;
    SplitIterative(chain, first, split.index);
    first = split.index;
    split = FindFarthestPoint(chain, first, last);
  }
  if (split.index >= 0) m_isReference[split.index] = 1;
}

PolylineSimplifier::Split PolylineSimplifier::FindFarthestPoint(const Chain& chain, int first, int last) const {
  // With no point in between, the first end serves as the reference.
  if (first + 1 == last) return {first, false};
  float sharpestTurn = NoTurn;
  float largestDistance = -1;
  int sharpest = -1;
  int farthest = -1;
  bool markSeen = false;
  for (int i = first + 1; i < last; ++i) {
    // The first marked point discards the corner candidate found so far, and from then on unmarked
    // points are passed over. A marked point thus wins over a sharper unmarked one.
    if (chain.IsMarked(i) && !markSeen) {
      markSeen = true;
      sharpest = -1;
      sharpestTurn = NoTurn;
    } else if (!chain.IsMarked(i) && markSeen) {
      continue;
    }
    const float distance = SquaredDistanceToChord(chain.second, i, first, last);
    if (distance >= m_fSecondThreshold) {
      const float turn = Turn(chain.first, first, i, last);
      // False when the turn is not a number, so a point that coincides with an end never becomes
      // the corner.
      if (turn < sharpestTurn) {
        sharpestTurn = turn;
        sharpest = i;
      }
    } else if (sharpest == -1 && distance > largestDistance) {
      largestDistance = distance;
      farthest = i;
    }
  }
  if (sharpest == -1) return {farthest, false};
  // Here the first threshold is a squared cosine, whereas IsFar compares it with a squared
  // distance.
  return {sharpest, sharpestTurn <= m_fFirstThreshold};
}

void PolylineSimplifier::SplitRecursive(const Chain& chain, int first, int last) {
  // Hidden corners bring up the same piece time and again.
  while (last > first + 1 && m_donePieces.emplace(first, last).second) {
    int farthest = -1;
    float largestDistance = 0;
    for (int i = first + 1; i < last; ++i) {
      const float distance = SquaredDistanceToChord(chain.first, i, first, last);
      if (distance > largestDistance) {
        largestDistance = distance;
        farthest = i;
      }
    }
    // No point lies off the chord, so there is nothing to split.
    if (farthest == -1) return;
    if (!IsFar(chain, farthest, first, last, m_fFirstThreshold)) {
      SplitAtHiddenCorners(chain, first, farthest, last);
      return;
    }
    m_isCorner[farthest] = 1;
    SplitRecursive(chain, first, farthest);
    first = farthest;
  }
}

// A point near the chord of the whole piece can still be far from the chords of its two halves.
void PolylineSimplifier::SplitAtHiddenCorners(const Chain& chain, int first, int middle, int last) {
  // On the path (0, 0), (8, 0), (2, 1), (10, 0) the middle is (2, 1), only 1 from the whole chord.
  // But (8, 0), which lies on that chord, has a squared distance of 37 from the piece between (0,
  // 0) and (2, 1).
  const auto isHidden = [&](int i, int nearEnd, int farEnd) {
    return IsFar(chain, i, nearEnd, middle, m_fSecondThreshold) || IsFar(chain, middle, farEnd, i, m_fSecondThreshold);
  };
  const auto split = [&](int a, int b) {
    m_isCorner[a] = m_isCorner[b] = 1;
    SplitRecursive(chain, first, a);
    SplitRecursive(chain, a, b);
    SplitRecursive(chain, b, last);
  };
  // The search goes on after a split, so several points can each divide the piece; m_donePieces
  // stops the repeated work.
  for (int i = first + 1; i < middle; ++i)
    if (isHidden(i, first, last)) split(i, middle);
  for (int i = middle + 1; i < last; ++i)
    if (isHidden(i, last, first)) split(middle, i);
}

// onlyThreshold counts only when the chain's two lists are the same. Otherwise the point must be
// far in both lists, each by its own threshold.
bool PolylineSimplifier::IsFar(const Chain& chain, int i, int from, int to, float onlyThreshold) const {
  const float distance = SquaredDistanceToChord(chain.first, i, from, to);
  if (chain.IsSameTwice()) return distance >= onlyThreshold;
  return distance >= m_fFirstThreshold && SquaredDistanceToChord(chain.second, i, from, to) >= m_fSecondThreshold;
}

bool PolylineSimplifier::Prune(const Chain& chain, const std::vector<int>& corners,
                               const std::vector<int>& references) {
  bool pruned = false;
  // The first and last corners are left out, so the ends of the chain stay.
  for (std::size_t k = 1; k + 1 < corners.size(); ++k) {
    const int previous = corners[k - 1], corner = corners[k], next = corners[k + 1];
    const bool isStraight = SquaredDistanceToChord(chain.second, corner, next, previous) < m_fSecondThreshold ||
                            Turn(chain.first, previous, corner, next) >= m_fFirstThreshold;
    if (!isStraight) continue;
    m_isCorner[corner] = 0;
    // The two pieces become one, which keeps the reference of the first.
    if (k < references.size()) m_isReference[references[k]] = 0;
    pruned = true;
    // The next corner has just lost its previous neighbour, so it waits for the next pass, when
    // the lists are up to date.
    ++k;
  }
  return pruned;
}
