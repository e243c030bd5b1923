#include "SceneAnalysis/Components/ComponentLabelling.h"

#include <algorithm>

#include "SceneAnalysis/Components/ComponentMeasures.h"
#include "SceneAnalysis/Components/LabellingKernels.h"

namespace {

constexpr int CoarseWidth = 80;  // of pictures whose neighbouring pixels lie farther apart

// A component belongs to the user of whom it covers more than this, or who is covered best by it.
constexpr int64_t MinBestOverlap = 10000;  // mm2

LabellingInputs InputsOf(const SegmentationFrame& frame) {
  LabellingInputs in;
  in.width = frame.width;
  in.height = frame.height;
  in.depth = frame.depth.Data();
  in.previousDepth = frame.previousDepth.Data();
  in.shift = frame.shift.Data();
  in.foreground = frame.background->GetForegroundMask().Data();
  in.previousLabels = frame.previousLabels.Data();
  in.floor = frame.floor->IsValid() ? frame.floor->Mask().Data() : nullptr;
  return in;
}

// From the sums over the component's pixels to means and whole square millimetres.
void FinishMeasures(const RoomProjection& room, Component& c) {
  FinishRuns(room, c);
  for (int64_t* area : {&c.fgArea, &c.trackedArea})
    *area >>= WorldPointConverter::AreaBits;
  for (int64_t& area : c.userMetric1)
    area >>= WorldPointConverter::AreaBits;
  c.isTrakced = c.trackedArea * 10 > c.area * 8;
  c.isFg = c.fgArea * 2 > c.area;
}

void AssignComponentsByOverlap(ComponentTable& components, SceneUsers& users) {
  PerUser<int64_t> bestOverlap;
  bestOverlap.fill(MinBestOverlap);
  PerUser<int> bestComponent{};
  for (int label = 1; label <= components.Count(); ++label) {
    const Component& c = components[label];
    const int id =
        static_cast<int>(std::max_element(c.userMetric1.begin() + 1, c.userMetric1.end()) - c.userMetric1.begin());
    const int64_t overlap = c.userMetric1[id];
    if (overlap == 0 || !users[id].alive) continue;
    if (overlap * 3 > c.area) users.AttachComponent(users[id], label, components);
    if (overlap > bestOverlap[id]) {
      bestOverlap[id] = overlap;
      bestComponent[id] = label;
    }
  }
  for (SceneUser& user : users)
    if (const int best = bestComponent[user.id]; best != 0 && components[best].userId == 0)
      users.AttachComponent(user, best, components);
}

}  // namespace

void ComponentLabelling::LabelFrame(const SegmentationFrame& frame, ProfileFile& profile) {
  m_depth.Resize(frame.height, frame.width);
  m_shift.Resize(frame.height, frame.width);
  m_change.Resize(frame.height, frame.width);
  const LabellingInputs in = InputsOf(frame);
  KERNEL_CALL(frame.useSSE, DepthForCC(in, frame.activeArea.ClippedTo(Rect2D::Whole(frame.width, frame.height)),
                                       m_depth.Data(), m_shift.Data()));
  profile.Lap();
  const bool isCoarse = frame.width == CoarseWidth;
  m_ccDetector.UseSSE(frame.useSSE);
  m_ccDetector.RunDepthShift(m_depth.Data(), m_shift.Data(), frame.labels.Data(), frame.width, frame.height,
                             isCoarse ? 70 : 50, isCoarse ? 3 : 2);
  if (m_ccDetector.LabelCount() > ComponentTable::Capacity) NumberLargestFirst(frame.labels);
  profile.Lap();
  KERNEL_CALL(frame.useSSE, DerivateLabels(frame.labels.Data(), frame.width, frame.height, frame.edges.Data()));
  profile.Lap();
  KERNEL_CALL(frame.useSSE, ComputeImageDiff(in, m_change.Data()));
  profile.Lap();
}

// Speckle can make more components than the table holds. Those that are left out should be the speckle.
void ComponentLabelling::NumberLargestFirst(MapView<uint16_t> labels) {
  const int count = m_ccDetector.LabelCount();
  m_sizes.resize(count);
  for (int label = 0; label < count; ++label)
    m_sizes[label] = {0, label};
  for (int i = 0; i < labels.Count(); ++i)
    --m_sizes[labels[i]].first;
  std::sort(m_sizes.begin() + 1, m_sizes.end());
  m_newLabels.resize(count);
  for (int label = 0; label < count; ++label)
    m_newLabels[m_sizes[label].second] = static_cast<uint16_t>(label);
  for (int i = 0; i < labels.Count(); ++i)
    labels[i] = m_newLabels[labels[i]];
}

void ComponentLabelling::MeasureComponents(const SegmentationFrame& frame, ComponentTable& components,
                                           SceneUsers& users) {
  components.Reset(m_ccDetector.LabelCount() - 1);
  AccumulateComponents(frame, components);
  for (int label = 1; label <= components.Count(); ++label) {
    Component& c = components[label];
    if (!c.isPositive) continue;
    if (c.noDepth) {  // pixels so near that they have no shift hang together with a hole
      c = Component();
      c.isPositive = c.noDepth = true;
    } else {
      FinishMeasures(frame.room, c);
    }
  }
  AssignComponentsByOverlap(components, users);
}

// Adds up the pixels of every component, run by run. Until FinishMeasures all areas have fraction bits.
void ComponentLabelling::AccumulateComponents(const SegmentationFrame& frame, ComponentTable& components) const {
  const int32_t* pixelArea = frame.room.Converter().PixelAreaQ7Table();
  const uint16_t* foregroundMap = frame.background->GetForegroundMask().Data();
  for (int y = 0; y < frame.height; ++y) {
    const int row = y * frame.width;
    const uint16_t* labels = frame.labels.Row(y);
    const uint16_t* depth = frame.depth.Row(y);
    const uint16_t* previousLabels = frame.previousLabels.Row(y);
    const uint16_t* foreground = foregroundMap + row;
    const uint8_t* change = m_change.Row(y);
    for (int first = 0, last; first < frame.width; first = last + 1) {
      const int label = labels[first];
      last = first;
      while (last + 1 < frame.width && labels[last + 1] == label)
        ++last;
      if (!components.Contains(label)) continue;

      Component& c = components[label];
      if (depth[first] == 0) {
        c.noDepth = true;
        continue;
      }
      c.bounds.minX = std::min(c.bounds.minX, first);
      c.bounds.maxX = std::max(c.bounds.maxX, last);
      c.bounds.minY = std::min(c.bounds.minY, y);
      c.bounds.maxY = std::max(c.bounds.maxY, y);
      if (m_depth(first, y) >= BackgroundLayer) continue;

      c.isPositive = true;
      int near = depth[first], far = near, sumDepth = 0;
      int64_t areas[4] = {};  // by PixelChange
      for (int x = first; x <= last; ++x) {
        const int d = depth[x];
        const int area = pixelArea[d];
        sumDepth += d;
        near = std::min(near, d);
        far = std::max(far, d);
        areas[change[x]] += area;
        if (foreground[x]) c.fgArea += area;
        if (change[x] & StaticPixel) c.userMetric1[previousLabels[x]] += area;
      }
      const int64_t tracked = areas[TrackedPixel] + areas[StaticPixel | TrackedPixel];
      c.area += tracked + areas[0];
      c.trackedArea += tracked;
      AddRun(frame.room, c, {first, last, y, near, far, sumDepth});
    }
  }
  // What belonged to nobody is no overlap.
  for (int label = 1; label <= components.Count(); ++label)
    components[label].userMetric1[0] = 0;
}
