/*
 * Pairs up loose chain ends that lie close together and writes each partner's pixel into the
 * other's chain. The ends are listed in pixel order, pairs within the match radius become gaps,
 * and gaps inside one chain or with too large a step in value are dropped. The rest is linked in
 * rounds, a pair whenever each end is the other's best. The later steps filter the one gap array
 * in place, so only FindGaps may let it grow.
 */
#include "Research/NewFeatureExtraction/Silhouette/EndMatching.h"

#include <algorithm>
#include <cstdlib>
#include <limits>

namespace {

constexpr int AmpleGapsPerEnd = 4;

}  // namespace

// CollectEnds writes two entries at the current count even when the list is already full, hence
// the two extra places in m_endPixels.
EndMatching::EndMatching(const ContourParameters& parameters)
    : m_nMatchRadius(parameters.matchRadius),
      m_nMaxEnds(parameters.maxEnds),
      m_chainOfEnd(parameters.maxPoints),
      m_endPixels(m_nMaxEnds + 2),
      m_gaps(AmpleGapsPerEnd * m_nMaxEnds) {
  m_endCount.reserve(parameters.maxPoints);
  m_places.reserve(m_nMaxEnds);
  m_ends.reserve(m_nMaxEnds);
}

void EndMatching::MatchContourEnds(std::span<const int> chains, int edgeThreshold, bool startEndOnly,
                                   EdgeChains& edges) {
  // A chain has two ends, so half as many chains fill the lists. Chains beyond that get no links.
  CollectEnds(chains.first(std::min(chains.size(), m_nMaxEnds / 2)), edges);
  std::span<Gap> gaps = KeepBridgeable(FindGaps(), 2 * edgeThreshold, startEndOnly, edges);
  // An end that lost its partner to another looks again among those that are left.
  for (std::size_t countBefore = 0; gaps.size() != countBefore;) {
    // A round that links nothing leaves the count unchanged and ends the loop. Without gaps there
    // is no round.
    countBefore = gaps.size();
    gaps = LinkMutualPartners(gaps, edges);
  }
}

// The edge pixels are in the order that the ends need, so nothing is sorted.
void EndMatching::CollectEnds(std::span<const int> chains, const EdgeChains& edges) {
  m_endCount.assign(edges.pixels.size(), 0);
  for (const int chain : chains) {
    for (const int pixel : {edges.chains[chain].first, edges.chains[chain].last}) {
      ++m_endCount[pixel];
      m_chainOfEnd[pixel] = chain;
    }
  }
  // Each pixel is written twice but counted as often as it is an end. Counts of 0, 1, 2, 0 leave
  // 1, 2, 2 in the list, and the last pixel's writes land behind the count.
  std::size_t count = 0;
  for (int pixel = 0; const uint8_t endsHere : m_endCount) {
    m_endPixels[count] = m_endPixels[count + 1] = pixel++;
    count += endsHere;
  }

  m_places.clear();
  m_ends.clear();
  for (const int pixel : std::span(m_endPixels).first(count)) {
    m_places.push_back(edges.pixels[pixel]);
    m_ends.push_back({.pixel = pixel, .chain = m_chainOfEnd[pixel], .matched = false, .bestRank = 0});
  }
}

// The gaps are all that are short enough in the image.
std::span<EndMatching::Gap> EndMatching::FindGaps() {
  const std::span<const EdgePixel> places = m_places;
  const int radius = m_nMatchRadius;
  std::size_t count = 0, beyondReach = 0;
  for (std::size_t first = 0; first < places.size(); ++first) {
    const EdgePixel place = places[first];
    // The rows ascend, so this limit only moves forward. With a radius of 5, a place in row 10
    // reaches to row 15.
    while (beyondReach < places.size() && places[beyondReach].row <= place.row + radius)
      ++beyondReach;
    // One doubling is enough: the array starts with four times the most ends, and one end adds
    // fewer gaps than there are ends. The pointer is fetched afterwards because resizing may move
    // the array.
    if (m_gaps.size() < count + (beyondReach - first)) m_gaps.resize(2 * m_gaps.size());
    Gap* gaps = m_gaps.data();
    for (std::size_t second = first + 1; second < beyondReach; ++second) {
      gaps[count].first = static_cast<uint16_t>(first);
      gaps[count].second = static_cast<uint16_t>(second);
      count += std::abs(places[second].column - place.column) <= radius;
    }
  }
  return std::span(m_gaps).first(count);
}

// The largest step in depth costs as much as the largest along a row.
std::span<EndMatching::Gap> EndMatching::KeepBridgeable(std::span<Gap> gaps, int maxValueGap, bool startEndOnly,
                                                        const EdgeChains& edges) const {
  const auto isStart = [&](const ContourEnd& end) { return edges.chains[end.chain].first == end.pixel; };
  // With a radius of 10 and a largest step of 20, a step of 20 costs 100 * 400 and 10 columns cost
  // 400 * 100, both 40000.
  const int64_t valueWeight = m_nMatchRadius * m_nMatchRadius, pixelWeight = maxValueGap * maxValueGap;
  std::size_t count = 0;
  for (Gap gap : gaps) {
    const EdgePixel &from = m_places[gap.first], &to = m_places[gap.second];
    const int dx = to.column - from.column, dy = to.row - from.row, dValue = to.value - from.value;
    gap.cost = static_cast<uint32_t>(valueWeight * dValue * dValue + pixelWeight * (dx * dx + dy * dy));
    const ContourEnd &first = m_ends[gap.first], &second = m_ends[gap.second];
    const bool fitsInDirection = !startEndOnly || isStart(first) != isStart(second);
    gaps[count] = gap;
    count += (std::abs(dValue) <= maxValueGap) & (first.chain != second.chain) & fitsInDirection;
  }
  return gaps.first(count);
}

// Gives the gaps between the ends that are still free.
std::span<EndMatching::Gap> EndMatching::LinkMutualPartners(std::span<Gap> gaps, EdgeChains& edges) {
  for (const Gap& gap : gaps)
    m_ends[gap.first].bestRank = m_ends[gap.second].bestRank = std::numeric_limits<uint64_t>::max();
  for (const Gap& gap : gaps) {
    ContourEnd &first = m_ends[gap.first], &second = m_ends[gap.second];
    first.bestRank = std::min(first.bestRank, gap.RankForFirst());
    second.bestRank = std::min(second.bestRank, gap.RankForSecond());
  }

  const auto link = [&](ContourEnd& end, const ContourEnd& other) {
    EdgeChain& chain = edges.chains[end.chain];
    // In a chain of one pixel both ends match "first", so the second one to be linked must see
    // that startLink is taken and go to endLink.
    const bool isStart = (end.pixel == chain.first) & (chain.startLink == EdgeChain::None);
    (isStart ? chain.startLink : chain.endLink) = other.pixel;
    end.matched = true;
  };
  for (const Gap& gap : gaps) {
    ContourEnd &first = m_ends[gap.first], &second = m_ends[gap.second];
    // The ranks of one end's gaps all differ, since list distances stay below 1 << 16. So an end
    // is linked at most once in a round.
    if ((first.bestRank != gap.RankForFirst()) | (second.bestRank != gap.RankForSecond())) continue;
    link(first, second);
    link(second, first);
  }

  std::size_t count = 0;
  for (const Gap gap : gaps) {
    gaps[count] = gap;
    count += !m_ends[gap.first].matched & !m_ends[gap.second].matched;
  }
  return gaps.first(count);
}
