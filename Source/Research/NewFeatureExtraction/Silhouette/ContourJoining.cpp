#include "Research/NewFeatureExtraction/Silhouette/ContourJoining.h"

#include <algorithm>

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
    : m_nMaxChains(parameters.maxContours), m_matching(parameters) {
  m_chainsOfPass.reserve(m_nMaxChains);
  m_mergeOrder.reserve(m_nMaxChains);
}

void ContourJoining::Run(int edgeThreshold, EdgeChains& edges) {
  Join(Pass::MostlyStrong, edgeThreshold, edges);
  Join(Pass::Open, edgeThreshold, edges);
  SplitAtSideChanges(edges);
  Join(Pass::StartToEnd, edgeThreshold, edges);
  PruneContours(edges.chains);
}

void ContourJoining::Join(Pass pass, int edgeThreshold, EdgeChains& edges) {
  m_chainsOfPass.clear();
  for (int index = 0; index < std::ssize(edges.chains); ++index) {
    EdgeChain& chain = edges.chains[index];
    chain.startLink = chain.endLink = None;
    if (pass == Pass::MostlyStrong ? chain.IsMostlyStrong() : chain.IsOpen()) m_chainsOfPass.push_back(index);
  }
  m_matching.MatchContourEnds(m_chainsOfPass, edgeThreshold, pass == Pass::StartToEnd, edges);
  MergeLinkedContours(pass != Pass::StartToEnd, edges);
}

// The longest piece gives a contour its direction.
void ContourJoining::MergeLinkedContours(bool reverseAllowed, EdgeChains& edges) {
  m_mergeOrder.clear();
  for (const int index : m_chainsOfPass) {
    const EdgeChain& chain = edges.chains[index];
    if (chain.startLink != None || chain.endLink != None)
      m_mergeOrder.push_back(static_cast<uint64_t>(-chain.pointCount) << 32 | static_cast<uint64_t>(index));
  }
  std::ranges::sort(m_mergeOrder);

  for (const uint64_t key : m_mergeOrder) {
    EdgeChain& chain = edges.chains[static_cast<uint32_t>(key)];
    if (!chain.valid) continue;
    AppendLinked(chain, reverseAllowed, edges);
    if (!chain.closed) PrependLinked(chain, reverseAllowed, edges);
  }
}

void ContourJoining::AppendLinked(EdgeChain& chain, bool reverseAllowed, EdgeChains& edges) const {
  for (int link = chain.endLink; link != None;) {
    EdgeChain& other = edges.chains[m_matching.ChainOf(link)];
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
    EdgeChain& other = edges.chains[m_matching.ChainOf(link)];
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
      if (edges.chains.size() < m_nMaxChains) edges.chains.push_back(rest);
      break;
    }
    if (firstSide > 0) edges.Reverse(chain);
    edges.chains[index] = chain;
  }
}
