/*
 * Measures the labelled regions of a depth frame and drops those that cannot be a hand.
 * ComputeComponentProperties must run first, since the filters decide by the count, area, boxes
 * and mean position that it stores. A filter converts its millimetre limits to the component's
 * depth, or its pixel counts to square millimetres, so that the same limits hold near and far. A
 * rejected component is logged and then removed from the shared ZoPointBox, and later filters skip
 * it by its Exists test.
 */
#include "HandAnalysis/Detection/ComponentFilters.h"

#include <sstream>

#include "HandAnalysis/Detection/DepthIsolation.h"
#include "HandAnalysis/Detection/HandEdgeKernels.h"
#include "HandAnalysis/FrameLookup.h"
#include "SensorUtilities/Geometry/Vector3.h"
#include "SensorUtilities/Reports/Log.h"

namespace {

constexpr float IsolationDistanceMm = 150.0f;  // from a pixel to the background that is compared with it
constexpr int IsolationStepMm = 100;

// Both the depth and the result are cut to whole numbers: at 1 m, where a pixel covers 6.95 mm,
// 150 mm are 21.6 pixels and give 21.
int ToPixels(const ZoDepthMapContainer& frame, float mm, float depth) {
  return static_cast<int>(mm * frame.converter->PixelsPerMm(static_cast<int>(depth)));
}

// A component in a log line.
struct ComponentText {
  int label;
  const ZoCandidate& component;
  // Two of the messages write the area with an extra space and pass their own text here.
  const char* areaText = " Area=";
};
std::ostream& operator<<(std::ostream& stream, const ComponentText& text) {
  const ZoCandidate& component = text.component;
  return stream << text.label << " CoM=" << component.position << text.areaText << component.area
                << " Pixel count=" << component.pixelCount << " Size X=" << component.SizeX()
                << " Size Y=" << component.SizeY();
}

// A rectangle in a log line.
struct RectText {
  const Rect2D& rect;
};
std::ostream& operator<<(std::ostream& stream, const RectText& text) {
  const Rect2D& rect = text.rect;
  return stream << rect.minX << ' ' << rect.maxX << ' ' << rect.minY << ' ' << rect.maxY;
}

// How many pixels of a component pass a test.
template <class Test>
int CountPixels(const ConstMap& labels, const Rect2D& box, int label, const Test& test) {
  int count = 0;
  for (int y = box.minY; y <= box.maxY; ++y)
    for (int x = box.minX; x <= box.maxX; ++x)
      if (labels(x, y) == label && test(x, y)) ++count;
  return count;
}

// Writes a component's depth steps into the log as a table; 0 for the pixels around it.
void DumpIsolation(const ZoDepthMapContainer& frame, const ConstMap& labels, int distance, int stepWithoutDepth,
                   const Rect2D& box, int label) {
  // Leaves early because the table computes the step of every pixel again, which is wasted work
  // when nobody reads it.
  if (!xnLogIsEnabled("HandDetector", XN_LOG_VERBOSE)) return;
  for (int y = box.minY; y <= box.maxY; ++y) {
    std::ostringstream row;
    for (int x = box.minX; x <= box.maxX; ++x)
      row << (labels(x, y) == label ? IsolationAt(frame.depth, x, y, distance, stepWithoutDepth) : 0) << '\t';
    xnLogWriteNoEntry("HandDetector", XN_LOG_VERBOSE, "%s", row.str().c_str());
  }
}

}  // namespace

void ComputeComponentProperties(const ZoDepthMapContainer& frame, const ConstMap& labels, const Rect2D& region,
                                ZoPointBox& components) {
  const WorldPointConverter& converter = *frame.converter;
  for (int y = region.minY; y <= region.maxY; ++y)
    for (int x = region.minX; x <= region.maxX; ++x) {
      const int label = labels(x, y);
      // Label 0 belongs to no component, and labels from Count() on have no entry to add to.
      if (label < 1 || label >= components.Count()) continue;
      const int depth = frame.depth(x, y);
      const XnPoint3D p = ToWorld(frame, x, y, depth);
      ZoCandidate& component = components[label];
      ++component.pixelCount;
      // Summed pixel by pixel, as a tilted component has pixels of different depth and so of
      // different area.
      component.area += converter.PixelArea(depth);
      component.pixelBox.Add(x, y);
      component.worldBox.Add(p.X, p.Y, p.Z);
      // Holds a sum until the loop below divides it by the pixel count. This is why the components
      // must be fresh: a second run would add to a mean.
      component.position += p;
    }
  // Labels without a pixel in the region are skipped, which avoids a division by zero.
  for (int label = 1; label < components.Count(); ++label)
    if (ZoCandidate& component = components[label]; component.pixelCount > 0)
      component.position /= static_cast<float>(component.pixelCount);
}

bool FilterTooSmall(ZoPointBox& components, int label) {
  constexpr float MinAreaMm2 = 1500.0f;
  constexpr int MinPixels = 5;
  constexpr float MinSizeMm = 35.0f;
  const ZoCandidate& component = components[label];
  // A missing component answers false here, while the other three filters answer true for it.
  if (!component.Exists()) return false;
  // The sizes span the pixels' positions, so n pixels measure n - 1 steps. At 1 m six pixels are 5
  // * 6.95 = 34.75 mm and fail, seven are 41.7 mm and pass.
  if (component.area >= MinAreaMm2 && component.pixelCount >= MinPixels && component.SizeX() >= MinSizeMm &&
      component.SizeY() >= MinSizeMm)
    return true;
  LogLine("HandDetector", XN_LOG_VERBOSE) << "HandsFilter1 (too small): Label=" << ComponentText{label, component};
  components.RemoveCandidate(label);
  return false;
}

// Looks at a window above the component, up to 500 mm high and 150 mm wider on both sides, cut off
// at the image border. Pixels count whatever their label, if they are nearer than 75 mm behind the
// component's mean depth. An arm or head above therefore rejects it, while a distant wall does
// not.
bool FilterByImageBounds(const ZoDepthMapContainer& frame, ZoPointBox& components, int label) {
  constexpr float SideMm = 150.0f;
  constexpr float HeightMm = 500.0f;
  constexpr int BehindMm = 75;  // what is farther behind the component is background
  constexpr int MaxPixelsAbove = 5;
  constexpr float MaxAreaAboveMm2 = 2500.0f;
  const ZoCandidate& component = components[label];
  if (!component.Exists()) return true;

  const int depth = static_cast<int>(component.position.Z);
  const int side = ToPixels(frame, SideMm, component.position.Z);
  const int height = ToPixels(frame, HeightMm, component.position.Z);
  // For a component in the top row this is -1 while endY is 0, so the loop does not run and the
  // component stays.
  const int startY = component.pixelBox.minY - 1;
  const int endY = std::max(startY - height, 0);
  const int startX = std::max(component.pixelBox.minX - side, 0);
  const int endX = std::min(component.pixelBox.maxX + side, frame.Width() - 1);
  int above = 0;
  for (int y = startY; y >= endY; --y)
    above += VectorPath::CountNearer(&frame.depth(startX, y), endX - startX, depth + BehindMm);
  const float pixelArea = frame.converter->PixelArea(depth);
  const float area = static_cast<float>(above) * pixelArea;
  // Rejection needs both limits exceeded. At 1 m a pixel has 48.3 square millimetres, so the area
  // decides: 51 pixels stay and 52 are too many. Far away, where a pixel covers more than 500,
  // five pixels exceed the area but still pass by their number.
  if (above <= MaxPixelsAbove || area <= MaxAreaAboveMm2) return true;

  LogLine("HandDetector", XN_LOG_VERBOSE)
      << "HandsFilter3 - too much area above: label=" << label << " (" << component.position.X << ", "
      << component.position.Y << ", " << component.position.Z << "), iCounter (pixels) " << above << " pixelArea "
      << pixelArea << " Total area " << area << " Box height in pixels " << height;
  LogLine("HandDetector", XN_LOG_VERBOSE)
      << "iStartPointY " << startY << " iEndPointY" << endY << "iStartPointX " << startX << " iEndPointX" << endX;
  LogLine("HandDetector", XN_LOG_VERBOSE) << "Image bounds " << RectText{component.pixelBox};
  components.RemoveCandidate(label);
  return false;
}

bool ConstJumpFilter(const ZoDepthMapContainer& frame, const ConstMap& labels, int stepWithoutDepth,
                     ZoPointBox& components, int label) {
  constexpr float MinAreaMm2 = 400.0f;
  constexpr float MinShare = 0.6f;
  const ZoCandidate& component = components[label];
  if (!component.Exists()) return true;

  // One distance for the whole component, taken at its mean depth.
  const int distance = ToPixels(frame, IsolationDistanceMm, component.position.Z);
  const int isolated = CountPixels(labels, component.pixelBox, label, [&](int x, int y) {
    return IsolationAt(frame.depth, x, y, distance, stepWithoutDepth) > IsolationStepMm;
  });
  const float area = static_cast<float>(isolated) * frame.converter->PixelArea(static_cast<int>(component.position.Z));
  const float share = static_cast<float>(isolated) / static_cast<float>(component.pixelCount);
  // Both limits must be met: the area turns away small patches, and the share turns away large
  // surfaces that stand out just at an edge. The share divides by the pixel count, so the
  // component must have been measured.
  if (area >= MinAreaMm2 && share >= MinShare) return true;

  // Names the limit that failed; when both did, the area is reported.
  if (area < MinAreaMm2)
    LogLine("HandDetector", XN_LOG_VERBOSE)
        << "HandsConstJumpFilter (small const jump area): Label=" << ComponentText{label, component, " Area= "}
        << " Const jump pixels=" << isolated << " Const jump area=" << area;
  else
    LogLine("HandDetector", XN_LOG_VERBOSE)
        << "HandsConstJumpFilter (small const jump ratio): Label=" << ComponentText{label, component}
        << " Const jump pixels=" << isolated << " Const jump area=" << area << " Const jump perc=" << share
        << " Image BBox=" << RectText{component.pixelBox};
  // Comes before the removal, because the box is read from the component that is about to go.
  DumpIsolation(frame, labels, distance, stepWithoutDepth, component.pixelBox, label);
  components.RemoveCandidate(label);
  return false;
}

// Works like ConstJumpFilter with motion in place of isolation. A pixel whose motion equals the
// threshold counts as moving.
bool HandsMovementFilter(const ZoDepthMapContainer& frame, const ConstMap& labels, const ConstMap& motion,
                         uint16_t threshold, ZoPointBox& components, int label) {
  constexpr float MinAreaMm2 = 400.0f;
  constexpr float MinShare = 0.5f;
  const ZoCandidate& component = components[label];
  if (!component.Exists()) return true;

  const int moving =
      CountPixels(labels, component.pixelBox, label, [&](int x, int y) { return motion(x, y) >= threshold; });
  // The side of a pixel grows in proportion to depth, so its square times the count is the moving
  // area.
  const float pixelSize = frame.converter->PixelSizeFactor() * component.position.Z;
  const float area = pixelSize * pixelSize * static_cast<float>(moving);
  const float share = static_cast<float>(moving) / static_cast<float>(component.pixelCount);
  if (area >= MinAreaMm2 && share >= MinShare) return true;

  LogLine line("HandDetector", XN_LOG_VERBOSE);
  line << "HandsMovementFilter (small moving area): Label=" << ComponentText{label, component, " Area= "}
       << " Moving pixels=" << moving << " Moving area=" << area;
  // The share is written when it was the reason, that is when the area was large enough.
  if (area >= MinAreaMm2) line << " Moving perc: " << share;
  components.RemoveCandidate(label);
  return false;
}
