/*
 * Keeps a background map of shifts and finds the foreground in front of it, frame by frame. Run
 * takes a frame through learning, foreground, camera motion and, unless the camera has just
 * stopped, the components, whose Feedback returns parts of the room to the background. The steps
 * share m_background, the ring of foreground maps and m_framesSinceReset, and build on each other
 * in this order. When a motion ends, a new background is asked for in one frame and taken at the
 * start of the next.
 */
#include "SensorUtilities/Background/ZoFarfield.h"

#include <algorithm>
#include <cstdlib>

#include "SensorUtilities/Frames/Resolution.h"
#include "SensorUtilities/Frames/SensorDataStore.h"
#include "SensorUtilities/Reports/Log.h"
#include "SensorUtilities/Reports/SensorError.h"

namespace {

// Frames since learning began. After camera motion they count from 0.
constexpr int FramesAfterReset = 30;
// The count only has to stay above FramesAfterReset, where learning starts, so it can stop here.
// After a motion it climbs from 0 through 30, and there learning starts over once.
constexpr int MaxFramesSinceReset = 60;
constexpr int SettlingFrames = 4;  // for which the foreground grows by itself

// The view is blocked when more than so many percent of the pixels have no depth, and clear again when fewer than so
// many have none. In between it stays what it was.
constexpr int BlockedPercent = 90;
constexpr int ClearPercent = 60;

// A cleared view shows another scene when more than so many percent of the pixels are far from the background of
// before, or when of the others fewer than so many are at it.
constexpr int FarShifts = 100;
constexpr int OtherScenePercent = 80;
constexpr int CloseShifts = 3;
constexpr int SameScenePercent = 75;

// The area between a rectangle's outermost pixels.
int64_t Extent(const Rect2D& rect) {
  return int64_t{std::max(rect.maxX - rect.minX, 0)} * std::max(rect.maxY - rect.minY, 0);
}

}  // namespace

void ZoFarfield::Allocate(int resolution, bool useSSE, int margin) {
  const SensorDataStore& store = SensorDataStore::Instance();
  if (!store.IsReady() || resolution < QQQVGA || resolution > store.DeviceResolution())
    throw SensorError("Unsupported resolution requested");
  const ShiftTables& tables = store.Tables();
  Allocate(resolution, useSSE, margin, store.Converter(resolution),
           {tables.ShiftToDepthTable(), static_cast<std::size_t>(tables.ShiftCount())});
}

void ZoFarfield::Allocate(int resolution, bool useSSE, int margin, const WorldPointConverter& converter,
                          std::span<const uint16_t> shiftToDepth) {
  m_useSSE = useSSE;
  m_components.UseSSE(useSSE);
  m_margin = margin;
  m_xRes = ResolutionWidths[resolution];
  m_yRes = ResolutionHeights[resolution];
  m_converter = converter;
  m_shiftToDepth.assign(shiftToDepth.begin(), shiftToDepth.end());
  // Padded with 0 to 65,536 entries, so that any 16-bit value, the background's markers included,
  // can be used as an index without a check.
  m_shiftToDepth.resize(0x10000);
  m_continuity = DepthContinuity(shiftToDepth);
  AllocateMaps();
  Reset();
}

void ZoFarfield::AllocateMaps() {
  m_ageCounters.Resize(m_yRes, m_xRes);
  m_background.Assign(m_yRes, m_xRes, NoBackground);
  m_referenceBackground.Assign(m_yRes, m_xRes, NoBackground);
  m_foregroundMask.Assign(m_yRes, m_xRes, 0);
  for (Array2D<uint16_t>& foreground : m_foreground)
    foreground.Assign(m_yRes, m_xRes, 0);
  m_receding.resize(m_xRes);
  m_usedColumns.resize(m_xRes);
}

void ZoFarfield::OpenProfile(const std::string& path) {
  // The names follow the calls in Run: two laps, three steps, four steps on components, a last lap
  // and the total.
  m_profile.Open(path,
                 "UpdateFrame(FF),  Temp,  RunFF,  CreateFG,  DetectCamMotion1,  Detector.Run,  PerformDerivative,  "
                 "Feedback(FF),  ImproveFG,  ---,  Total");
}

void ZoFarfield::Reset() {
  m_firstFrame = true;
  // This count makes the next RunFarfieldSSE clear the ages and set the whole background to
  // Relearning, so the background needs no clearing here.
  m_framesSinceReset = FramesAfterReset;
  m_occluded = false;
  m_reinitPending = false;
  m_motionDuringOcclusion = false;
  m_cameraMotion.Reset();
}

void ZoFarfield::Run(const FarfieldFrame& frame) {
  m_profile.BeginRow();
  if (!SetFrame(frame)) return;
  m_profile.Lap();
  m_profile.Lap();  // a column without a step

  StageTimer timer("ZoTiming", "Farfield");
  const auto run = [&](const char* text, auto step) { m_profile.Run([&] { timer.Run(text, step); }); };
  run(" - ZoFarfield::RunFarfieldSSE time: ", [&] { RunFarfieldSSE(); });
  run(" - ZoFarfield::CreateFg time: ", [&] { CreateFg(); });
  run(" - ZoFarfield::DetectCameraMotion time: ", [&] { DetectCameraMotion(); });
  // The foreground still rests on the background from before the motion, so its components are not
  // looked at. The next frame replaces that background in Reinitialise.
  if (m_reinitPending) {
    m_foregroundMask.Fill(0);
    m_backgroundReset = true;
    // Fills the columns of the four steps below, so that the last lap and the total stay in
    // theirs.
    m_profile.Skip(4);
  } else {
    run(" - ZoFarfield::m_ccDetector time: ", [&] { m_components.Find(Foreground(), m_foregroundBox); });
    run(" - ZorFocusBackgroundModel::PerformDerivativeSSE time: ",
        [&] { m_components.PerformDerivative(m_frame, m_background); });
    run(" - ZorFocusBackgroundModel::feedback time: ", [&] { Feedback(); });
    run(" - ZoFarfield::ImproveFg time: ", [&] { ImproveFg(); });
  }
  m_firstFrame = false;
  m_profile.Lap();
  m_profile.EndRow();
}

bool ZoFarfield::SetFrame(const FarfieldFrame& frame) {
  const ConstMap depth = frame.depth;
  for (const ConstMap& map : {frame.previousDepth, frame.shift[0], frame.shift[1], frame.shift[2]})
    if (map.Width() != depth.Width() || map.Height() != depth.Height()) return false;
  if (depth.Width() != m_xRes || depth.Height() != m_yRes) {
    const int resolution = ResolutionOfSize(depth.Width(), depth.Height());
    if (resolution == NoResolution) return false;
    Allocate(resolution, true);
  }
  m_frame = frame;
  // One pixel has an extent of 0, so IsBlocked holds for a frame without depth.
  if (m_frame.validRect.IsEmpty()) m_frame.validRect = {0, 0, 0, 0};
  return true;
}

// A pixel's area grows with the square of its depth.
int64_t ZoFarfield::ToArea(int64_t depthSquares) const {
  const float factor = m_converter->PixelSizeFactor();
  return depthSquares * static_cast<int>(factor * factor * (DepthUnit * DepthUnit));
}

void ZoFarfield::RunFarfieldSSE() {
  m_backgroundReset = false;
  m_motionDuringOcclusion = false;
  m_viewCleared = false;
  if (m_reinitPending) {
    Reinitialise();
    return;
  }
  // A blocked view restarts only the ages and keeps the background; the start of learning gives up
  // both.
  if (m_occluded || m_framesSinceReset == FramesAfterReset) {
    m_backgroundReset = true;
    m_ageCounters.Fill(0);
    ClearShadowCounters();
    if (m_framesSinceReset == FramesAfterReset) m_background.Fill(Relearning);
  }

  int noDepth = 0;
  int64_t learned = 0, receded = 0;
  for (int y = 0; y < m_yRes; ++y) {
    UpdateRowCounters(y);
    const FarfieldRow row = m_frame.Row(y);
    const LearnedRow result =
        KERNEL_CALL(m_useSSE, LearnRow(row, m_ageCounters.Row(y), m_background.Row(y), m_receding.data(), m_xRes));
    noDepth += result.noDepth;
    // m_receding is read only if the row's result says that something receded. What was Relearning
    // until now counts as learnt, with this frame's depth; the receded area is taken at the depth
    // of the shift in m_receding.
    for (int x = 0; result.receding > 0 && x < m_xRes; ++x) {
      if (m_receding[x] == Relearning) learned += DepthSquare(row.depth[x]);
      receded += DepthSquare(m_shiftToDepth[m_receding[x]]);
    }
  }
  m_cameraMotion.AddBackground(ToArea(receded), ToArea(learned));
  m_framesSinceReset = std::min(m_framesSinceReset + 1, MaxFramesSinceReset);
  // Comes after AddBackground, because a cleared view throws the area history away and puts a zero
  // entry in its place.
  UpdateOcclusion(noDepth);
}

void ZoFarfield::UpdateRowCounters(int y) {
  KERNEL_CALL(m_useSSE, CountNoDepth(m_frame.shift[0].Row(y), m_ageCounters.Row(y), m_xRes));
}

// The camera has stopped after a motion: what it sees now is the background.
void ZoFarfield::Reinitialise() {
  m_backgroundReset = true;
  m_ageCounters.Fill(0);
  ClearShadowCounters();
  const ConstMap shift = m_frame.shift[0];
  int noDepth = 0;
  int64_t learned = 0;
  for (int i = 0; i < shift.Count(); ++i) {
    m_background[i] = shift[i];
    noDepth += shift[i] == 0;
    learned += DepthSquare(m_frame.depth[i]);
  }
  // The 0 keeps later frames from comparing their receded area with those from before the motion,
  // and the whole picture counts as learnt.
  m_cameraMotion.AddBackground(0, ToArea(learned));
  m_framesSinceReset = 0;
  m_occluded = IsBlocked(noDepth);
  m_reinitPending = false;
}

bool ZoFarfield::IsBlocked(int noDepth) const {
  // Less than half of the picture can have depth.
  const bool isSmall = Extent(m_frame.validRect) * 2 < m_background.Count();
  return isSmall || int64_t{noDepth} * 100 > int64_t{m_background.Count()} * BlockedPercent;
}

void ZoFarfield::UpdateOcclusion(int noDepth) {
  const int64_t pixels = m_background.Count();
  const bool isLarge = Extent(m_frame.validRect) * 3 > pixels * 2;  // two thirds of the picture can have depth
  if (m_occluded && isLarge && int64_t{noDepth} * 100 < pixels * ClearPercent) {
    m_occluded = false;
    m_viewCleared = true;
    m_cameraMotion.ForgetAreas();
    m_cameraMotion.AddBackground(0, 0);
    CheckClearedView();
  } else if (IsBlocked(noDepth)) {
    m_occluded = true;
  }
}

// When the view shows the same scene as before, the background from before is good. Otherwise learning starts again.
void ZoFarfield::CheckClearedView() {
  const ConstMap shift = m_frame.shift[0];
  int64_t compared = 0, far = 0, close = 0;
  for (int i = 0; i < shift.Count(); ++i) {
    if (shift[i] == 0 || m_referenceBackground[i] <= Relearning) continue;
    const int distance = std::abs(shift[i] - m_referenceBackground[i]);
    ++compared;
    far += distance > FarShifts;
    close += distance <= CloseShifts;
  }
  // With 10,000 pixels compared, more than 8,000 far ones mean another scene; with 4,000 far ones,
  // so do fewer than 4,500 close ones among the other 6,000. Without any pixel to compare, both
  // tests fail and the background is kept.
  if (far * 100 > compared * OtherScenePercent || close * 100 < (compared - far) * SameScenePercent) {
    m_motionDuringOcclusion = true;
    m_background.Fill(Relearning);
    return;
  }
  for (int i = 0; i < shift.Count(); ++i)
    if (m_referenceBackground[i] > Relearning) m_background[i] = std::max(m_background[i], m_referenceBackground[i]);
}

void ZoFarfield::CreateFg() {
  if (m_firstFrame) m_foreground[m_currentForeground].Fill(0);
  const Array2D<uint16_t>& previous = m_foreground[m_currentForeground];
  // The maps form a ring in which the oldest is overwritten; LearnNewForeground looks two frames
  // back, so it takes at least three of them.
  m_currentForeground = (m_currentForeground + 1) % ForegroundMaps;
  Array2D<uint16_t>& foreground = m_foreground[m_currentForeground];

  m_foregroundGrowth = 0;
  m_foregroundBox = Rect2D();
  std::fill(m_usedColumns.begin(), m_usedColumns.end(), uint16_t{0});
  for (int y = 0; y < m_yRes; ++y) {
    const ForegroundGrowth growth =
        KERNEL_CALL(m_useSSE, ForegroundRow(m_frame.Row(y), m_background.Row(y), m_margin, previous.Row(y),
                                            foreground.Row(y), m_usedColumns.data(), m_xRes));
    m_foregroundGrowth += growth.squares;
    // Only the row counts here; the columns are set from m_usedColumns after the loop.
    if (!growth.isEmpty) m_foregroundBox.Add(0, y);
  }
  if (m_foregroundBox.IsEmpty()) return;
  const auto isUsed = [](uint16_t column) { return column != 0; };
  const auto first = std::find_if(m_usedColumns.begin(), m_usedColumns.end(), isUsed);
  const auto last = std::find_if(m_usedColumns.rbegin(), m_usedColumns.rend(), isUsed);
  m_foregroundBox.minX = static_cast<int>(first - m_usedColumns.begin());
  // With columns 5 to 8 used out of 160, last is 151 steps from the end, so rend() - last is 9 and
  // maxX is 8.
  m_foregroundBox.maxX = static_cast<int>(m_usedColumns.rend() - last) - 1;
}

void ZoFarfield::DetectCameraMotion() {
  // The count is 0 in the frame of Reinitialise and 31 in the one that starts learning, so either
  // span is four frames: 0 to 3 and 31 to 34.
  const bool isAfterMotion = m_framesSinceReset < SettlingFrames;
  const bool isAfterReset =
      m_framesSinceReset > FramesAfterReset && m_framesSinceReset <= FramesAfterReset + SettlingFrames;
  const bool isSettled = !isAfterMotion && !isAfterReset;
  const CameraMotion::Finding finding =
      m_firstFrame || m_viewCleared ? m_cameraMotion.UpdateWithoutTest(m_frame.timestamp)
                                    : m_cameraMotion.Update(ToArea(m_foregroundGrowth), m_frame.timestamp, isSettled);
  if (finding == CameraMotion::Finding::FalseAlarm) LearnNewForeground();
  if (finding == CameraMotion::Finding::Ended) {
    m_reinitPending = true;
    m_framesSinceReset = 0;
  }
}

// What appeared at once in the frame before, and did not go on growing, is taken for a part of the room.
void ZoFarfield::LearnNewForeground() {
  const ConstMap shift = m_frame.shift[0];
  // CreateFg has already moved the ring on, so 1 is the frame that raised the alarm and 2 the one
  // before it.
  const Array2D<uint16_t>& before = Foreground(2);
  const Array2D<uint16_t>& appeared = Foreground(1);
  int64_t area = 0;
  for (int i = 0; i < shift.Count(); ++i) {
    if (appeared[i] == 0 || before[i] != 0) continue;
    m_background[i] = shift[i];
    area += m_converter->PixelAreaQ7(m_converter->ClampDepth(m_shiftToDepth[shift[i]]));
  }
  // The fraction bits are dropped once, after the sum, so they are not lost pixel by pixel.
  AddLearnedArea(area >> WorldPointConverter::AreaBits);
}

void ZoFarfield::Feedback() {
  m_components.AccumulateComponentStats(m_frame, Foreground(), m_continuity);
  for (int label = 1; label <= m_components.Count(); ++label) {
    const FarfieldComponent& component = m_components[label];
    if (component.ContinuesItsSurroundings()) {
      Learn(m_components.Labels(), label, component.box);
    } else if (component.IsOverEmptyBackground()) {
      // Near a user a component must touch the background and no user of the frame before.
      // Elsewhere it is enough that half of it kept its shift, such as 100 of 200 pixels.
      // Components learnt earlier in this loop already count as background here.
      const bool isPartOfRoom = IsNearUser(label)
                                    ? TouchesBackground(label) && !TouchesPreviousUser(label)
                                    : component.stable * 2 >= component.pixels || TouchesBackground(label);
      if (isPartOfRoom) LearnWithArea(label);
    }
  }
}

bool ZoFarfield::TouchesBackground(int label) const {
  const ConstMap shift = m_frame.shift[0];
  return m_components.AnyInnerPixel(label, [&](int x, int y) {
    return m_components.IsEdgeBeside(
        x, y, [&](int besideX, int besideY) { return IsSameSurface(shift(x, y), m_background(besideX, besideY)); });
  });
}

void ZoFarfield::Learn(ConstMap labels, int label, const Rect2D& bounds) {
  const ConstMap shift = m_frame.shift[0];
  for (int y = bounds.minY; y <= bounds.maxY; ++y)
    for (int x = bounds.minX; x <= bounds.maxX; ++x)
      if (labels(x, y) == label) m_background(x, y) = shift(x, y);
}

void ZoFarfield::LearnWithArea(int label) {
  const ConstMap labels = m_components.Labels();
  const Rect2D& box = m_components[label].box;
  Learn(labels, label, box);
  const uint16_t* topRow = labels.Row(box.minY);
  // The top row of the box holds a pixel of the component. The search leaves out the last column,
  // and if it finds nothing it ends on just that column, which must then be the one.
  const auto top = std::find(topRow + box.minX, topRow + box.maxX, label) - topRow;
  const int depth = m_shiftToDepth[m_frame.shift[0](static_cast<int>(top), box.minY)];
  // An estimate: the whole box is counted, at the depth of that one pixel.
  const int64_t pixels = Extent(box);
  AddLearnedArea(
      static_cast<int64_t>(static_cast<float>(pixels) * m_converter->PixelArea(m_converter->ClampDepth(depth))));
}
