#include "Research/NewFeatureExtraction/Silhouette/ContourJoining.h"

#include <algorithm>
#include <cstdlib>
#include <limits>

namespace {

constexpr int None = EdgeChain::None;
constexpr int MinOrientedPoints = 4;
constexpr int MinStrongPoints = 3;
constexpr int MinWeakPoints = 10;

// Positive where a chain that goes from a over b to c has the near side on its left; 0 where that cannot be told.
int SideOf(const EdgePixel& a, const EdgePixel& b, const EdgePixel& c) {
  return (c.column - a.column) * b.verticalSide - (c.row - a.row) * b.horizontalSide;
}

// The chain keeps its pixels up to this one; the others are the result.
EdgeChain CutBehind(int pixel, EdgeChain& chain, EdgeChains& edges) {
  EdgeChain rest{.first = edges.next[pixel], .last = chain.last, .pointCount = 0, .strongCount = 0};
  for (int moved = rest.first; moved != None; moved = edges.next[moved]) {
    ++rest.pointCount;
    rest.strongCount += edges.pixels[moved].strong;
  }
  edges.next[pixel] = None;
  chain.last = pixel;
  chain.pointCount -= rest.pointCount;
  chain.strongCount -= rest.strongCount;
  chain.closed = false;
  return rest;
}

void TakeOverCounts(EdgeChain& chain, EdgeChain& other) {
  chain.pointCount += other.pointCount;
  chain.strongCount += other.strongCount;
  other.valid = false;
}

void PruneContours(std::vector<EdgeChain>& chains) {
  for (std::size_t i = 0; i < chains.size();) {
    const EdgeChain& chain = chains[i];
    if (chain.valid && chain.pointCount >= (chain.IsMostlyStrong() ? MinStrongPoints : MinWeakPoints)) {
      ++i;
    } else {
      chains[i] = chains.back();
      chains.pop_back();
    }
  }
}

}  // namespace

ContourJoining::ContourJoining(const ContourParameters& parameters)
    : m_matchRadius(parameters.matchRadius), m_maxChains(parameters.maxContours), m_maxEnds(parameters.maxEnds) {
  m_ends.reserve(m_maxEnds);
  m_longestFirst.reserve(m_maxChains);
  m_chainOfEnd.reserve(parameters.maxPoints);
}

void ContourJoining::Run(int edgeThreshold, EdgeChains& edges) {
  m_maxValueGap = 2 * edgeThreshold;
  Join(Pass::MostlyStrong, edges);
  Join(Pass::Open, edges);
  SplitAtSideChanges(edges);
  Join(Pass::StartToEnd, edges);
  PruneContours(edges.chains);
}

void ContourJoining::Join(Pass pass, EdgeChains& edges) {
  CollectEnds(pass, edges);
  // An end that lost its partner to another looks again among those that are left.
  do {
    FindPartners(pass == Pass::StartToEnd);
  } while (LinkMutualPartners(edges));
  MergeLinkedContours(pass != Pass::StartToEnd, edges);
}

void ContourJoining::CollectEnds(Pass pass, EdgeChains& edges) {
  m_chainOfEnd.assign(edges.pixels.size(), None);
  std::size_t endCount = 0;
  for (int index = 0; index < std::ssize(edges.chains); ++index) {
    EdgeChain& chain = edges.chains[index];
    chain.startLink = chain.endLink = None;
    const bool takesPart = pass == Pass::MostlyStrong ? chain.IsMostlyStrong() : chain.IsOpen();
    if (!takesPart || endCount + 2 > m_maxEnds) continue;
    m_chainOfEnd[chain.first] = m_chainOfEnd[chain.last] = index;
    endCount += 2;
  }

  // The pixels are in the order that the ends need.
  m_ends.clear();
  for (int index = 0; index < std::ssize(m_chainOfEnd); ++index) {
    const int owner = m_chainOfEnd[index];
    if (owner == None) continue;
    const EdgeChain& chain = edges.chains[owner];
    const EdgePixel& pixel = edges.pixels[index];
    using enum ContourEnd::Kind;
    const ContourEnd::Kind kind = chain.pointCount == 1 ? Only : index == chain.first ? First : Last;
    const ContourEnd end{pixel.column, pixel.row, pixel.value, kind, false, index, owner, None, 0};
    m_ends.push_back(end);
    if (kind == Only) m_ends.push_back(end);
  }
}

// Among equally good partners an end takes the nearest in the list before it, else the nearest behind it.
void ContourJoining::FindPartners(bool startEndOnly) {
  for (ContourEnd& end : m_ends) {
    end.partner = None;
    end.cost = std::numeric_limits<int>::max();
  }
  const int count = static_cast<int>(m_ends.size());
  const int valueWeight = m_matchRadius * m_matchRadius, pixelWeight = m_maxValueGap * m_maxValueGap;
  for (int i = 0; i < count; ++i) {
    ContourEnd& end = m_ends[i];
    for (int k = i + 1; k < count && m_ends[k].row <= end.row + m_matchRadius; ++k) {
      ContourEnd& later = m_ends[k];
      const int dx = later.column - end.column;
      if (std::abs(dx) > m_matchRadius) continue;
      const int dy = later.row - end.row, gap = later.value - end.value;
      if (std::abs(gap) > m_maxValueGap || later.chain == end.chain) continue;
      if (startEndOnly && later.kind == end.kind && end.kind != ContourEnd::Kind::Only) continue;

      const int cost = valueWeight * gap * gap + pixelWeight * (dx * dx + dy * dy);
      if (cost < end.cost) end.cost = cost, end.partner = k;
      if (cost <= later.cost) later.cost = cost, later.partner = i;
    }
  }
}

// True when some ends were linked and others, which stay in the list, still hope for a partner.
bool ContourJoining::LinkMutualPartners(EdgeChains& edges) {
  const auto link = [&](ContourEnd& end, const ContourEnd& other) {
    EdgeChain& chain = edges.chains[end.chain];
    (end.pixel == chain.first && chain.startLink == None ? chain.startLink : chain.endLink) = other.pixel;
    end.matched = true;
  };
  bool anyLinked = false;
  for (ContourEnd& end : m_ends) {
    if (end.matched || end.partner == None) continue;
    ContourEnd& partner = m_ends[end.partner];
    if (partner.matched || m_ends[partner.partner].pixel != end.pixel) continue;
    link(end, partner);
    link(partner, end);
    anyLinked = true;
  }
  std::erase_if(m_ends, [](const ContourEnd& end) { return end.matched || end.partner == None; });
  return anyLinked && !m_ends.empty();
}

// The longest piece gives a contour its direction.
void ContourJoining::MergeLinkedContours(bool reverseAllowed, EdgeChains& edges) {
  m_longestFirst.clear();
  for (int index = 0; index < std::ssize(edges.chains); ++index) {
    const EdgeChain& chain = edges.chains[index];
    if (chain.startLink != None || chain.endLink != None) m_longestFirst.push_back({-chain.pointCount, index});
  }
  std::ranges::sort(m_longestFirst);

  for (const auto& [order, index] : m_longestFirst) {
    EdgeChain& chain = edges.chains[index];
    if (!chain.valid) continue;
    AppendLinked(chain, reverseAllowed, edges);
    if (!chain.closed) PrependLinked(chain, reverseAllowed, edges);
  }
}

void ContourJoining::AppendLinked(EdgeChain& chain, bool reverseAllowed, EdgeChains& edges) const {
  for (int link = chain.endLink; link != None;) {
    EdgeChain& other = edges.chains[m_chainOfEnd[link]];
    chain.closed = &other == &chain;
    if (chain.closed || !other.valid) return;
    if (reverseAllowed && other.endLink == chain.last) edges.Reverse(other);
    edges.next[chain.last] = other.first;
    chain.last = other.last;
    TakeOverCounts(chain, other);
    link = other.endLink;
  }
}

void ContourJoining::PrependLinked(EdgeChain& chain, bool reverseAllowed, EdgeChains& edges) const {
  for (int link = chain.startLink; link != None;) {
    EdgeChain& other = edges.chains[m_chainOfEnd[link]];
    chain.closed = &other == &chain;
    if (chain.closed || !other.valid) return;
    if (reverseAllowed && other.startLink == chain.first) edges.Reverse(other);
    edges.next[other.last] = chain.first;
    chain.first = other.first;
    TakeOverCounts(chain, other);
    link = other.startLink;
  }
}

// What is cut off goes to the end of the list and has its own turn.
void ContourJoining::SplitAtSideChanges(EdgeChains& edges) const {
  for (std::size_t index = 0; index < edges.chains.size(); ++index) {
    EdgeChain chain = edges.chains[index];
    chain.valid = chain.valid && chain.pointCount >= MinOrientedPoints;
    int firstSide = 0;
    for (int a = chain.first; chain.valid && edges.next[a] != chain.last; a = edges.next[a]) {
      const int b = edges.next[a];
      const int side = SideOf(edges.pixels[a], edges.pixels[b], edges.pixels[edges.next[b]]);
      if (firstSide == 0) firstSide = side;
      if (side * firstSide >= 0) continue;
      EdgeChain rest = CutBehind(a, chain, edges);
      if (side > 0) edges.Reverse(rest);
      if (edges.chains.size() < m_maxChains) edges.chains.push_back(rest);
      break;
    }
    if (firstSide > 0) edges.Reverse(chain);
    edges.chains[index] = chain;
  }
}
