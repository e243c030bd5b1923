#include "SceneAnalysis/Records/FrameTextDump.h"

#include <algorithm>

namespace {

void DumpMap(std::ostream& out, const char* title, ConstMap map) {
  out << title << '\n';
  for (int y = 0; y < map.Height(); ++y) {
    for (int x = 0; x < map.Width(); ++x)
      out << map(x, y) << ' ';
    out << '\n';
  }
}

// Writes a box with both columns first, then both rows and both depths.
struct Bounds {
  const Box3D<int>& box;
};

std::ostream& operator<<(std::ostream& out, const Bounds& bounds) {
  const Box3D<int>& box = bounds.box;
  return out << box.minX << ' ' << box.maxX << ' ' << box.minY << ' ' << box.maxY << ' ' << box.minZ << ' ' << box.maxZ;
}

std::ostream& operator<<(std::ostream& out, const SceneUser::Point& point) {
  return out << point.x << ' ' << point.y << ' ' << point.z;
}

void DumpFloor(std::ostream& out, const FloorDetector& floor) {
  const XnVector3D& normal = floor.Normal();
  const XnPoint3D& point = floor.Point();
  const float height = -(point.X * normal.X + point.Y * normal.Y + point.Z * normal.Z);
  out << "Floor Normal:" << normal.X << ' ' << normal.Y << ' ' << normal.Z << " Floor Height:" << height << '\n';
  DumpMap(out, "Floor pixels:", floor.Mask());
}

void DumpBlock(std::ostream& out, const MotionBlock& block) {
  out << block.x10 << ' ' << block.x90 << ' ' << block.minColumn << ' ' << block.maxColumn << ' '
      << block.segments.front().row << ' ' << block.segments.back().row << ' ' << block.depth10 << ' ' << block.depth90
      << ' ' << block.area << ' ' << block.medianDepth << ' ' << block.medianX << '\n';
  for (const MotionSegment& segment : block.segments)
    out << segment.row << ' ' << segment.xStart << ' ' << segment.xEnd << '\n';
}

void DumpComponent(std::ostream& out, const Component& component, int label) {
  const Box3D<int>& room = component.roomBounds;
  out << "CC #" << label << "\npixelCount=" << component.pixelCount << "\narea=" << component.area
      << "\nbounds=" << Bounds{component.bounds} << "\nbounds in room (YZ only)=" << room.minY << ' ' << room.maxY
      << ' ' << room.minZ << ' ' << room.maxZ << "\nxCenter=" << component.xCenter << "\nyCenter=" << component.yCenter
      << "\nzCenter=" << component.zCenter << "\ncom in room=" << component.roomX << ' ' << component.roomY << ' '
      << component.roomZ << "\nuserId=" << component.userId << "\nm_feedbackToBg=" << component.m_feedbackToBg
      << "\nm_blockDetection=" << component.m_blockDetection << "\nm_forceDetection=" << component.m_forceDetection
      << "\nnoDepth=" << component.noDepth << "\nisPositive=" << component.isPositive << "\nisFg=" << component.isFg
      << "\nfgArea=" << component.fgArea << "\nisTrakced=" << component.isTrakced
      << "\ntrackedArea=" << component.trackedArea << "\nisForGluing=" << component.isForGluing << "\nuserMetric1=";
  std::for_each(component.userMetric1.begin() + 1, component.userMetric1.end(),
                [&](int64_t metric) { out << metric << ' '; });
  out << "\nuserMetric2=";
  std::for_each(component.userMetric2.begin() + 1, component.userMetric2.end(),
                [&](int metric) { out << metric << ' '; });
  out << '\n';
}

void DumpUser(std::ostream& out, const SceneUser& user) {
  out << "User " << user.id << ":\nalive=" << user.alive << "\nage=" << user.age << "\nisNew=" << user.isNew
      << "\nisRedetected=" << user.isRedetected << "\noccluded=" << user.occluded
      << "\npartiallyOccluded=" << user.partiallyOccluded << "\noccluding=" << user.occluding
      << "\nocclusion time=" << user.occlusionTime << "\nCom=" << user.Center() << "\narea=" << user.area
      << "\nheight=" << user.height << "\nbox=" << Bounds{user.box} << "\nStable Box=" << Bounds{user.stableBox}
      << "\nStable Center=" << user.stableX << ' ' << user.stableZ << "\nRobust Center=" << user.robustCenter
      << "\nPredicted Center=" << user.predictedCenter << "\nRobust Area=" << user.robustArea << "\nccs:";
  for (const int label : user.ccs)
    out << label << ' ';
  out << '\n';
}

}  // namespace

void DumpFrameText(std::ostream& out, int frameNumber, ConstMap labels, const Farfield& background,
                   const FloorDetector& floor, const MotionDetector& motion, const UserSegmentation& segmentation) {
  out << "Frame " << frameNumber << '\n';
  DumpMap(out, "Labels:", labels);
  DumpMap(out, "Bg:", background.Background());
  if (floor.IsValid()) DumpFloor(out, floor);
  for (const MotionBlock* block : motion.Blocks())
    DumpBlock(out, *block);
  out << '\n';
  const ComponentTable& components = segmentation.Components();
  for (int label = 1; label <= components.Count(); ++label)
    DumpComponent(out, components[label], label);
  out << '\n';
  for (int id = 1; id <= MaxUsers; ++id)
    if (segmentation.GetUser(id).alive) DumpUser(out, segmentation.GetUser(id));
  out.flush();
}
