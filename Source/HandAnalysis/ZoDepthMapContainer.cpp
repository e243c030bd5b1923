#include "ZoDepthMapContainer.h"

#include <iostream>
#include <utility>

#include "Frames/FrameKernels.h"
#include "Frames/SensorError.h"
#include "Maps/DownscaleKernels.h"

namespace {

int HandResolutionOf(const xn::DepthMetaData& frame) {
  const int resolution = ResolutionOfSize(static_cast<int>(frame.XRes()), static_cast<int>(frame.YRes()));
  if (resolution < LowestHandResolution || resolution > HighestHandResolution)
    throw SensorError("Hands need depth maps of 80x60, 160x120, 320x240 or 640x480");
  return resolution;
}

void ReportResolution(int resolution) {
  std::cout << "Setting resolution to " << ResolutionNames[resolution] << std::endl;
}

}  // namespace

int HandResolutionOf(const xn::DepthGenerator& depth) {
  xn::DepthMetaData frame;
  depth.GetMetaData(frame);
  return HandResolutionOf(frame);
}

void FillDepthMap(const xn::DepthMetaData& frame, int resolution, int maxDepth, Array2D<uint16_t>& depth) {
  const int width = ResolutionWidths[resolution];
  const int height = ResolutionHeights[resolution];
  depth.Resize(height, width);
  const uint16_t* source = frame.Data();
  if (source == nullptr) {
    depth.Fill(0);
    return;
  }
  const int factor = ResolutionWidths[HandResolutionOf(frame)] / width;
  if (factor == 0) throw SensorError("The depth map is smaller than the working resolution");
  if (factor > 1) {
    VectorPath::DownscaleDepth(source, depth.Data(), width * factor, height * factor, factor, height);
    source = depth.Data();
  }
  VectorPath::CopyDepth(source, depth.Data(), depth.Count(), static_cast<uint16_t>(maxDepth));
}

ZorMultiResDepthMapContainer::ZorMultiResDepthMapContainer(const xn::DepthGenerator& depth)
    : m_hNode(depth.GetHandle()), m_tables(depth), m_nResolution(HandResolutionOf(depth)) {
  for (int i = LowestHandResolution; i <= HighestHandResolution; ++i)
    m_converters.emplace_back(ResolutionWidths[i], ResolutionHeights[i], depth);
  ReportResolution(m_nResolution);
}

void ZorMultiResDepthMapContainer::SetResolution(int resolution) {
  ReportResolution(resolution);
  m_nResolution = resolution;
}

void ZorMultiResDepthMapContainer::Update(const xn::DepthMetaData& frame, bool withShifts) {
  Array2D<uint16_t>& depth = m_currentMaps.depth;
  FillDepthMap(frame, m_nResolution, m_tables.MaxDepth(), depth);
  Array2D<uint16_t>& shift = m_currentMaps.shift;
  if (withShifts) {
    shift.Resize(depth.Rows(), depth.Columns());
    VectorPath::ConvertToShift(depth.Data(), shift.Data(), shift.Count(), m_tables.DepthToShiftTable());
  }
  m_current = {depth,
               withShifts ? ConstMap(shift) : ConstMap(),
               &m_tables,
               &m_converters[m_nResolution - LowestHandResolution],
               m_hNode,
               frame.FrameID(),
               static_cast<int64_t>(frame.Timestamp())};
}

ZoDepthMapContainer ZorMultiResDepthMapContainer::Level(int resolution) {
  ZoDepthMapContainer level = m_current;
  level.shift = ConstMap();
  if (resolution >= m_nResolution) return level;

  // The top-left samples of blocks of top-left samples are those of the frame itself.
  const int width = ResolutionWidths[resolution];
  const int height = ResolutionHeights[resolution];
  m_levelMap.Resize(height, width);
  VectorPath::DownscaleDepth(m_current.depth.Data(), m_levelMap.Data(), m_current.Width(), m_current.Height(),
                             m_current.Width() / width, height);
  level.depth = m_levelMap;
  level.converter = &m_converters[resolution - LowestHandResolution];
  return level;
}

void ZorMultiResDepthMapContainer::KeepAsPrevious() {
  std::swap(m_currentMaps, m_previousMaps);
  m_previous = std::exchange(m_current, ZoDepthMapContainer());
}
