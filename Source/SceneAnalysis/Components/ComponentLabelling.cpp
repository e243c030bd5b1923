#include "SceneAnalysis/Components/ComponentLabelling.h"

#include <algorithm>

#include "SceneAnalysis/Components/ComponentMeasures.h"
#include "SceneAnalysis/Components/LabellingKernels.h"

namespace {

// Neighbouring pixels are one component when they are no farther apart than this, in depth or in shift.
struct JoiningSteps {
  int depthMm;
  int shift;
};
constexpr JoiningSteps FineSteps = {50, 2};
constexpr JoiningSteps CoarseSteps = {70, 3};  // of a picture whose neighbouring pixels lie farther apart
constexpr int CoarseWidth = 80;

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

// Adds the areas of a run: all of it, what is foreground, what was there in the frame before, and whose it was.
// "change" is the row's PixelChange.
void AddAreas(const SegmentationFrame& frame, const uint8_t* change, const PixelRun& run, Component& component) {
  const int32_t* pixelArea = frame.room.Converter().PixelAreaQ7Table();
  const uint16_t* depth = frame.depth.Row(run.row);
  const uint16_t* previousLabels = frame.previousLabels.Row(run.row);
  const uint16_t* foreground = frame.background->GetForegroundMask().Row(run.row);
  int64_t areas[4] = {};  // by PixelChange
  for (int x = run.first; x <= run.last; ++x) {
    const int area = pixelArea[depth[x]];
    areas[change[x]] += area;
    if (foreground[x]) component.fgArea += area;
    if (change[x] & StaticPixel) component.userMetric1[previousLabels[x]] += area;
  }
  const int64_t tracked = areas[TrackedPixel] + areas[StaticPixel | TrackedPixel];
  component.area += tracked + areas[0];
  component.trackedArea += tracked;
}

// From the sums over the component's pixels to means and whole square millimetres.
void FinishMeasures(const RoomProjection& room, Component& component) {
  FinishRuns(room, component);
  for (int64_t* area : {&component.fgArea, &component.trackedArea})
    *area >>= WorldPointConverter::AreaBits;
  for (int64_t& area : component.userMetric1)
    area >>= WorldPointConverter::AreaBits;
  component.isTrakced = component.trackedArea * 10 > component.area * 8;
  component.isFg = component.fgArea * 2 > component.area;
}

}  // namespace

void ComponentLabelling::LabelFrame(const SegmentationFrame& frame, ProfileFile& profile) {
  m_depth.Resize(frame.height, frame.width);
  m_shift.Resize(frame.height, frame.width);
  m_change.Resize(frame.height, frame.width);
  const LabellingInputs in = InputsOf(frame);
  const Rect2D region = frame.activeArea.ClippedTo(Rect2D::Whole(frame.width, frame.height));
  profile.Run([&] { KERNEL_CALL(frame.useSSE, DepthForCC(in, region, m_depth.Data(), m_shift.Data())); });
  profile.Run([&] { JoinPixels(frame); });
  profile.Run([&] {
    KERNEL_CALL(frame.useSSE, DerivateLabels(frame.labels.Data(), frame.width, frame.height, frame.edges.Data()));
  });
  profile.Run([&] { KERNEL_CALL(frame.useSSE, ComputeImageDiff(in, m_change.Data())); });
}

void ComponentLabelling::JoinPixels(const SegmentationFrame& frame) {
  const JoiningSteps& steps = frame.width == CoarseWidth ? CoarseSteps : FineSteps;
  m_ccDetector.UseSSE(frame.useSSE);
  m_ccDetector.RunDepthShift(m_depth.Data(), m_shift.Data(), frame.labels.Data(), frame.width, frame.height,
                             steps.depthMm, steps.shift);
  if (m_ccDetector.LabelCount() > ComponentTable::Capacity) NumberLargestFirst(frame.labels);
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

void ComponentLabelling::MeasureComponents(const SegmentationFrame& frame, ComponentTable& components) {
  components.Reset(m_ccDetector.LabelCount() - 1);
  AccumulateComponents(frame, components);
  for (int label = 1; label <= components.Count(); ++label) {
    Component& component = components[label];
    if (!component.isPositive) continue;
    if (component.noDepth) {  // pixels so near that they have no shift hang together with a hole
      component = Component();
      component.isPositive = component.noDepth = true;
    } else {
      FinishMeasures(frame.room, component);
    }
  }
}

// Adds up the pixels of every component. Until FinishMeasures all areas have fraction bits.
void ComponentLabelling::AccumulateComponents(const SegmentationFrame& frame, ComponentTable& components) const {
  ForEachRun(frame, components, [&](Component& component, const PixelRun& run) {
    if (frame.depth(run.first, run.row) == 0) {
      component.noDepth = true;
      return;
    }
    Box3D<int>& bounds = component.bounds;
    bounds.minX = std::min(bounds.minX, run.first);
    bounds.maxX = std::max(bounds.maxX, run.last);
    bounds.minY = std::min(bounds.minY, run.row);
    bounds.maxY = std::max(bounds.maxY, run.row);
    if (m_depth(run.first, run.row) >= BackgroundLayer) return;  // cannot be part of a user

    component.isPositive = true;
    AddAreas(frame, m_change.Row(run.row), run, component);
    AddRun(frame, component, run);
  });
  // What belonged to nobody is no overlap.
  for (int label = 1; label <= components.Count(); ++label)
    components[label].userMetric1[0] = 0;
}
