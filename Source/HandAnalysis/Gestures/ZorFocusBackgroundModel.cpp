/*
 * Feeds depth frames to the farfield background model and then compares each frame's shifts with a
 * smoothed copy to update a change image. The model has to run first, since the comparison uses
 * its foreground. The rectangles of tracked users are kept for checking components against them.
 */
#include "HandAnalysis/Gestures/ZorFocusBackgroundModel.h"

#include <algorithm>

#include "HandAnalysis/Gestures/ChangeImageKernels.h"
#include "SensorUtilities/Reports/Log.h"

ZorFocusBackgroundModel::ZorFocusBackgroundModel(const DepthHistory& frames) {
  const ShiftTables& tables = frames.Tables();
  Allocate(frames.Resolution(), true, DefaultMargin, frames.Converter(),
           {tables.ShiftToDepthTable(), static_cast<std::size_t>(tables.ShiftCount())});
  SetOccluded(true);
}

// UpdateChangeImage gets bare pointers and a single count, so both maps must have the size of the
// model's own.
void ZorFocusBackgroundModel::AllocateMaps() {
  ZoFarfield::AllocateMaps();
  m_smoothedShift.Resize(m_yRes, m_xRes);
  m_changeImage.Resize(m_yRes, m_xRes);
}

void ZorFocusBackgroundModel::Reset() {
  ZoFarfield::Reset();
  m_smoothedShift.Fill(0);
  m_changeImage.Fill(1);
}

void ZorFocusBackgroundModel::UpdateFrame(const DepthHistory& frames, const Array2D<uint16_t>& occupancyMask,
                                          std::span<const Rect2D> trackedRects) {
  const ZoDepthMapContainer& current = frames.Current();
  FarfieldFrame frame;
  frame.timestamp = static_cast<XnUInt64>(current.timestamp);
  frame.depth = current.depth;
  frame.previousDepth = frames.Previous().depth;
  // Not those of older frames: the model learns at once, without waiting for a shift to be stable.
  frame.shift.fill(current.shift);
  frame.validRect = FindValidBox(current.depth);
  // Set before Run, so that TouchesPreviousUser compares with the rectangles of this frame.
  m_trackedRects = trackedRects;
  Run(frame);

  StageTimer timer("ZorTiming", "FocusBGModel");
  VectorPath::UpdateChangeImage(current.shift.Data(), Foreground().Data(), occupancyMask.Data(), m_smoothedShift.Data(),
                                m_changeImage.Data(), m_changeImage.Count());
  timer.Step(" - ZorFocusBackgroundModel::CalculateDiffFgImage time: ", XN_LOG_VERBOSE);
}

// One overlapping rectangle is enough; with none tracked the answer is false.
bool ZorFocusBackgroundModel::TouchesPreviousUser(int label) {
  const Rect2D& box = m_components[label].box;
  return std::ranges::any_of(m_trackedRects, [&](const Rect2D& rect) { return rect.Overlaps(box); });
}
