/*
 * Cuts a depth frame into labelled regions, removes those that cannot be hands and answers the
 * callers from the stored result. DetectComponents does the costly part and makes all earlier
 * results invalid. The tests for heads, motion and forearms run when a caller first needs them and
 * are kept by label, so they hold only for the components they were made from. Callers get copies
 * and may lose candidates from them without harm to the stored set.
 */
#include "HandAnalysis/Detection/ZorHandDetector.h"

#include <limits>

#include "HandAnalysis/Detection/ComponentFilters.h"
#include "HandAnalysis/Detection/ZoHeadDetector.h"
#include "SensorUtilities/Geometry/Vector3.h"
#include "SensorUtilities/Reports/Log.h"
#include "SensorUtilities/Settings/SettingsTable.h"

namespace {

// The settings are unsigned but are cast to int later: a value above this limit would turn
// negative there.
constexpr double AnyDepth = std::numeric_limits<int>::max();
// The order counts, as reading ends at the first missing key: in a file without MaxDistanceForCC,
// the two others are not read.
constexpr Setting<HandDetectorSettings> DetectorSettings[] = {
    {"MaxDistanceForCC", &HandDetectorSettings::maxDistanceForCC, 0, AnyDepth},
    {"MaxSupportedDepth", &HandDetectorSettings::maxSupportedDepth, 0, AnyDepth},
    {"UseDepthIsolationFilter", &HandDetectorSettings::useDepthIsolationFilter},
};

}  // namespace

ZorHandDetector& ZorHandDetector::Instance() {
  static ZorHandDetector detector;
  return detector;
}

void ZorHandDetector::Init(const std::string& configPath) {
  if (m_bInitialized) return;
  ReadConfig(configPath);
  m_bInitialized = true;
}

// Ends at the first key that the file does not have: the others keep their defaults too.
void ZorHandDetector::ReadConfig(const std::string& configPath) {
  for (const Setting<HandDetectorSettings>& setting : DetectorSettings)
    if (!ReadSetting(configPath, "HandDetector", setting, m_settings)) return;
}

void ZorHandDetector::DetectComponents(const ZoDepthMapContainer& frame, const Rect2D& region) {
  // Noted before the early returns, so a frame that is refused counts as searched too: later
  // callers get no candidates and do not start again.
  m_searchedFrame = Identify(frame);
  // Kept as it was asked for, not clipped. FindHandCandidates compares it with the caller's
  // region, and a clipped one would differ and bring on a new search at each call.
  m_searchedRegion = region;
  // These results are stored by label, and the same label means another region after a new search.
  m_bHeadsKnown = m_withoutMotion.known = m_withoutForearm.known = false;
  m_components.Reset(1);
  Rect2D searched = region.ClippedTo(frame.Bounds());
  if (searched.IsEmpty() || frame.Resolution() < LowestHandResolution || frame.Resolution() > HighestHandResolution)
    return;

  constexpr NarrowObjects Hands = {.minStep = 150, .nearTopEdge = true};
  const int maxDepth = static_cast<int>(m_settings.maxSupportedDepth);
  StageTimer timer("ZorTiming", "HandDetector");
  // Sets the whole map to 0, so that no depths of the last frame are left outside the searched
  // part.
  timer.Run(" - Initializations time: ", [&] { m_edgeDistanceMap.Assign(frame.Height(), frame.Width(), 0); });
  timer.Run(" - Sobel time: ", [&] {
    Rect2D everything = frame.Bounds();  // a forearm may leave the region
    m_edges.ComputeSobel(frame, everything);
    if (searched != everything) m_edges.ComputeSobel(frame, searched);
  });
  timer.Run(" - Vertical distance time: ", [&] { m_edges.ComputeVerticalDistance(frame, searched); });
  timer.Run(" - Distance from edges time: ",
            [&] { m_edges.ComputeDistanceFromEdges(frame, searched, Hands, maxDepth, m_edgeDistanceMap); });
  // The region was not empty above, so it is the stages that have narrowed it: they take it by
  // reference.
  if (searched.IsEmpty()) return;  // nothing but the margin of the frame

  timer.Run(" - CC time: ", [&] {
    // With the default of 50 mm, neighbours at 1000 and 1040 mm join, while a step from 1000 to
    // 1060 mm parts them.
    m_labeller.Run(m_edgeDistanceMap.Data(), frame.Width(), frame.Height(), searched, m_labels,
                   static_cast<int>(m_settings.maxDistanceForCC));
  });
  timer.Run(" - CC Properties time: ", [&] {
    // Holds at most MaxLabels entries, which also keeps every label below the count inside the
    // arrays of the filters. Regions with higher labels stay in the label map but have no
    // candidate.
    m_components.Reset(m_labeller.LabelCount());
    ComputeComponentProperties(frame, m_labels, searched, m_components);
  });
  timer.Run(" - Filters (size+empty box+depth isolation) time: ", [&] { FilterComponents(frame); });
}

void ZorHandDetector::FilterComponents(const ZoDepthMapContainer& frame) {
  const int stepWithoutDepth = static_cast<int>(m_settings.maxSupportedDepth);
  // Each test runs only if the one before it answered true, so the isolation filter, which needs
  // the depth and label maps, is spared for regions that failed earlier.
  for (int label = 1; label < m_components.Count(); ++label)
    if (FilterTooSmall(m_components, label) && FilterByImageBounds(frame, m_components, label) &&
        m_settings.useDepthIsolationFilter != 0)
      ConstJumpFilter(frame, m_labels, stepWithoutDepth, m_components, label);
}

// Tests the candidates that are there, unless it was done before, and removes those that fail.
template <class Test>
void ZorHandDetector::Filter(ZoPointBox& candidates, FilterResults& results, const Test& test) {
  for (int label = 1; label < candidates.Count(); ++label) {
    // An empty label is not given to the test and is not marked as removed.
    if (!results.known) results.removed[label] = candidates[label].Exists() && !test(label);
    // Runs with stored results too, because each call starts from a fresh copy of the components.
    if (results.removed[label]) candidates.RemoveCandidate(label);
  }
  // Set only after the loop: inside it, the flag would keep the remaining labels from being
  // tested.
  results.known = true;
}

void ZorHandDetector::FindHeads(const ZoDepthMapContainer& frame) {
  if (m_bHeadsKnown) return;
  // Has neither a depth range nor a mask, so within the box the label alone decides which pixels
  // belong to it.
  ZoHeadDetector::Blob blob;
  blob.labels = m_labels;
  // Goes through the stored components, not a caller's candidates, so the answers suit both the
  // search for hands and the one for heads.
  for (int label = 1; label < m_components.Count(); ++label) {
    const ZoCandidate& component = m_components[label];
    blob.label = static_cast<uint16_t>(label);
    blob.pixelBox = component.pixelBox;
    blob.position = component.position;
    m_isHead[label] = component.Exists() && ZoHeadDetector::Detect(frame, blob);
  }
  m_bHeadsKnown = true;
}

void ZorHandDetector::FindHandCandidates(const ZoDepthMapContainer& frame, const Rect2D& region,
                                         const Array2D<uint16_t>* motionMap, uint16_t motionThreshold,
                                         bool forearmFilter, ZoPointBox& candidates) {
  const ConstMap motion = motionMap ? ConstMap(*motionMap) : ConstMap();
  if (motionMap && (motion.Width() != frame.Width() || motion.Height() != frame.Height())) return;
  // Another region means a new search here, even in the same frame. GetComponents is less strict
  // and compares the frame only.
  if (m_searchedFrame != Identify(frame) || m_searchedRegion != region) DetectComponents(frame, region);

  // The removals below work on this copy. Heads must stay in m_components, where
  // FindHeadCandidates gets them from.
  candidates = m_components;
  FindHeads(frame);
  for (int label = 1; label < candidates.Count(); ++label)
    if (m_isHead[label]) {
      // Logged before the removal, which sets the position to (0, 0, 0).
      LogLine("HandDetector", XN_LOG_VERBOSE) << "Head filter: " << candidates[label].position;
      candidates.RemoveCandidate(label);
    }
  if (motionMap)
    Filter(candidates, m_withoutMotion,
           [&](int label) { return HandsMovementFilter(frame, m_labels, motion, motionThreshold, candidates, label); });
  if (!forearmFilter) return;
  // Comes before the first label is tested, as the filter is set to this frame once for all of
  // them.
  m_forearmFilter.Begin(frame);
  Filter(candidates, m_withoutForearm, [&](int label) {
    return m_forearmFilter.HandsFilter4(frame, m_edges, static_cast<int>(m_settings.maxSupportedDepth), motion,
                                        motionThreshold, candidates, label);
  });
}

bool ZorHandDetector::FindHeadCandidates(const ZoDepthMapContainer& frame, const Rect2D& region, bool allowDetection,
                                         ZoPointBox& candidates) {
  // Must come before FindHeads, which works on the stored components and would otherwise judge
  // those of an earlier frame.
  if (!GetComponents(frame, region, allowDetection, candidates)) return false;
  FindHeads(frame);
  for (int label = 1; label < candidates.Count(); ++label)
    if (!m_isHead[label]) candidates.RemoveCandidate(label);
  return true;
}

bool ZorHandDetector::GetComponents(const ZoDepthMapContainer& frame, const Rect2D& region, bool allowDetection,
                                    ZoPointBox& candidates) {
  // The region plays no part once the frame is searched, so candidates outside it may come back.
  // When the answer is false, the caller's candidates are left untouched.
  if (m_searchedFrame != Identify(frame)) {
    if (!allowDetection) return false;
    DetectComponents(frame, region);
  }
  candidates = m_components;
  return true;
}
