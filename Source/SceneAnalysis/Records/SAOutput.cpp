#include "SceneAnalysis/Records/SAOutput.h"

namespace {

constexpr const char* LabelsOnly = "120910";  // the version of frames that hold nothing else

}  // namespace

void SAOutput::WriteFrame(uint32_t number, ConstMap labels, const ShiftPlane& floor, const Box3D<int>& usersBox) {
  BeginFrame();
  for (const float coefficient : {floor.a, floor.b, floor.c})
    Put(double{coefficient});
  PutMap(labels);
  for (const int value : {usersBox.minX, usersBox.minY, usersBox.minZ, usersBox.maxX, usersBox.maxY, usersBox.maxZ})
    Put(value);
  EndFrame(number);
}

bool SAOutput::IsKnown(const std::string& name) const {
  return name == LabelsOnly || AlgoOutput::IsKnown(name);
}

bool SAOutput::GetFrame() {
  if (Name() == LabelsOnly) return GetMap(m_labels);
  Box3D<int>& box = m_usersBox;
  return Get(m_floor[0]) && Get(m_floor[1]) && Get(m_floor[2]) && GetMap(m_labels) && Get(box.minX) && Get(box.minY) &&
         Get(box.minZ) && Get(box.maxX) && Get(box.maxY) && Get(box.maxZ);
}

void SAOutput::Clear() {
  m_floor = {};
  m_labels.Fill(0);
  m_usersBox = {};
}
