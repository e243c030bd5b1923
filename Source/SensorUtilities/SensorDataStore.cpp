#include "SensorDataStore.h"

#include <algorithm>

#include "DownscaleKernels.h"
#include "FrameKernels.h"
#include "Log.h"
#include "MapMetaData.h"
#include "RecordingSource.h"
#include "SensorError.h"

namespace {

// Reads the node's current frame, which may have no pixels yet, and returns its resolution.
int ReadFrame(const xn::DepthGenerator& depth, xn::DepthMetaData& frame) {
  depth.GetMetaData(frame);
  const int resolution = ResolutionOfSize(frame.FullXRes(), frame.FullYRes());
  if (resolution == NoResolution) throw SensorError("Unsupported resolution requested");
  if (frame.XRes() != frame.FullXRes() || frame.YRes() != frame.FullYRes())
    throw SensorError("Cropped depth frames are not supported");
  return resolution;
}

// A mode change shows in the size before the first frame of the new size is there.
bool HasPixels(const xn::DepthMetaData& frame) {
  return frame.Data() && frame.DataSize() >= frame.XRes() * frame.YRes() * sizeof(XnDepthPixel);
}

// Where the map is not 0.
Rect2D FindValidBox(const xn::DepthMetaData& depth) {
  const int width = depth.XRes();
  const int height = depth.YRes();
  const auto isValid = [](XnDepthPixel pixel) { return pixel != 0; };
  Rect2D box;
  for (int y = 0; y < height; ++y) {
    const XnDepthPixel* row = depth.Data() + y * width;
    const XnDepthPixel* first = std::find_if(row, row + width, isValid);
    if (first == row + width) continue;
    const XnDepthPixel* last = row + width - 1;
    while (!isValid(*last))
      --last;
    box.Add(static_cast<int>(first - row), y);
    box.Add(static_cast<int>(last - row), y);
  }
  return box.IsEmpty() ? Rect2D{0, 0, 0, 0} : box;
}

}  // namespace

SensorDataStore& SensorDataStore::Instance() {
  static SensorDataStore store;
  return store;
}

SensorDataStore::SensorDataStore() = default;
SensorDataStore::~SensorDataStore() = default;

void SensorDataStore::AddRef() {
  ++m_nRefCount;
}

void SensorDataStore::Release() {
  if (--m_nRefCount > 0) return;
  m_depthGenerator.Release();
  m_depthMD.Data() = nullptr;
}

bool SensorDataStore::Init(const xn::DepthGenerator& depth, int resolution, int shiftStep) {
  try {
    xn::DepthMetaData frame;
    const int deviceResolution = ReadFrame(depth, frame);
    if (resolution == NoResolution) resolution = std::max(0, deviceResolution - 1);

    const bool isNewNode = depth.GetHandle() != m_depthGenerator.GetHandle();
    const bool isRewound = m_lastFrameId && static_cast<int>(frame.FrameID()) < *m_lastFrameId;
    if (!isNewNode && !isRewound && deviceResolution == m_nDeviceResolution &&
        m_nAnalysisResolution >= std::min(resolution, deviceResolution)) {
      m_nShiftStep = shiftStep;
      return true;
    }

    if (isNewNode) BuildConversions(depth);
    m_depthGenerator = depth;
    m_depthMD.InitFrom(frame);
    m_nShiftStep = shiftStep;
    m_nFinestRequest = std::max(m_nFinestRequest, resolution);
    RestartRings(deviceResolution);
    m_lastFrameId.reset();
    FindRecording();
    return true;
  } catch (const std::exception& error) {
    ReportError("SensorDataStore", error.what());
    return false;
  }
}

// Changes nothing when the node does not offer everything.
void SensorDataStore::BuildConversions(const xn::DepthGenerator& depth) {
  ShiftTables tables(depth);
  for (int resolution = 1; resolution < ResolutionCount; ++resolution)
    m_converters[resolution].emplace(ResolutionWidths[resolution], ResolutionHeights[resolution],
                                     tables.ZeroPlanePixelSize(), tables.ZeroPlaneDistance(), tables.MaxDepth());
  m_tables = std::move(tables);

  for (int resolution = 1; resolution < ResolutionCount; ++resolution) {
    const WorldPointConverter& converter = Converter(resolution);
    m_areaAtShiftInt[resolution].resize(m_tables.ShiftCount());
    m_lengthAtShiftInt[resolution].resize(m_tables.ShiftCount());
    for (int shift = 0; shift < m_tables.ShiftCount(); ++shift) {
      const int depthAtShift = m_tables.ShiftToDepth(shift);
      m_areaAtShiftInt[resolution][shift] = converter.PixelAreaQ7(depthAtShift);
      m_lengthAtShiftInt[resolution][shift] = converter.PixelSizeQ11(depthAtShift);
    }
  }
}

// Starts anew with the current frame as the whole history, and empty shift maps.
void SensorDataStore::RestartRings(int deviceResolution) {
  m_nDeviceResolution = deviceResolution;
  m_nAnalysisResolution = std::min(m_nFinestRequest, deviceResolution);
  m_bDeviceLevelUpToDate = false;
  m_bNoValidFrameYet = true;
  m_nCurrent = 0;
  for (DepthPyramid& pyramid : m_depthPyramids) {
    pyramid.SetNativeLevel(m_nAnalysisResolution);
    FillDepth(pyramid);
  }
  for (ShiftPyramid& pyramid : m_shiftPyramids) {
    pyramid.SetNativeLevel(m_nAnalysisResolution);
    pyramid.EndFill();
  }
}

void SensorDataStore::FindRecording() {
  m_strRecordingSource = GetRecordingSource(m_depthGenerator.GetContext());
  m_strRecordingFileName = FileNameOf(m_strRecordingSource);
  m_strRecordingBaseName = SplitPath(m_strRecordingFileName);
}

void SensorDataStore::Update() {
  if (!m_depthGenerator.IsValid()) throw SensorError("There is no depth node");
  const int frameId = m_depthGenerator.GetFrameID();
  if (frameId == m_lastFrameId) return;

  xn::DepthMetaData frame;
  const int deviceResolution = ReadFrame(m_depthGenerator, frame);
  if (!HasPixels(frame)) throw SensorError("The depth frame has no pixels");
  m_depthMD.InitFrom(frame);
  m_nFrameId = frame.FrameID();
  m_bDeviceLevelUpToDate = false;

  if (deviceResolution != m_nDeviceResolution) RestartRings(deviceResolution);
  if (m_bNoValidFrameYet) {
    for (int framesBack = 1; framesBack < RingSize; ++framesBack) {
      FillDepth(m_depthPyramids[RingEntry(framesBack)]);
      ShiftPyramid& shift = m_shiftPyramids[RingEntry(framesBack)];
      shift.BeginFill().Fill(0);
      shift.EndFill();
    }
  } else {
    m_nCurrent = (m_nCurrent + 1) % RingSize;
  }
  FillDepth(m_depthPyramids[m_nCurrent]);
  FillShift();
  m_lastFrameId = frameId;
}

void SensorDataStore::FillDepth(DepthPyramid& pyramid) {
  const int width = ResolutionWidths[m_nAnalysisResolution];
  const int height = ResolutionHeights[m_nAnalysisResolution];
  const auto maxDepth = static_cast<uint16_t>(m_tables.MaxDepth());
  xn::DepthMetaData& level = pyramid.BeginFill();
  CopyDepthMetaData(level, m_depthMD, width, height);
  XnDepthPixel* pixels = level.WritableData();

  if (!HasPixels(m_depthMD)) {
    std::fill_n(pixels, width * height, XnDepthPixel{0});
  } else if (m_nAnalysisResolution == m_nDeviceResolution) {
    VectorPath::CopyDepth(m_depthMD.Data(), pixels, width * height, maxDepth);
  } else {
    VectorPath::DownscaleDepth(m_depthMD.Data(), pixels, m_depthMD.XRes(), m_depthMD.YRes(), m_depthMD.XRes() / width,
                               height);
    VectorPath::CopyDepth(pixels, pixels, width * height, maxDepth);
  }
  pyramid.EndFill();
}

void SensorDataStore::FillShift() {
  const xn::DepthMetaData& depth = m_depthPyramids[m_nCurrent].GetLevel(m_nAnalysisResolution);
  Array2D<uint16_t>& shift = m_shiftPyramids[m_nCurrent].BeginFill();
  VectorPath::ConvertToShift(depth.Data(), shift.Data(), shift.Count(), m_tables.DepthToShiftTable());
  m_shiftPyramids[m_nCurrent].EndFill();
}

const xn::DepthMetaData& SensorDataStore::DeviceLevel() {
  if (!m_bDeviceLevelUpToDate) {
    // The frame's pixels are gone when the depth node has moved on since the last Update.
    xn::DepthMetaData frame;
    if (!m_depthGenerator.IsValid() || ReadFrame(m_depthGenerator, frame) != m_nDeviceResolution ||
        frame.FrameID() != m_depthMD.FrameID() || !HasPixels(frame))
      throw SensorError("Pyramid is not up to date.");
    CopyDepthMetaData(m_deviceLevel, frame, frame.XRes(), frame.YRes());
    VectorPath::CopyDepth(frame.Data(), m_deviceLevel.WritableData(), frame.XRes() * frame.YRes(),
                          static_cast<uint16_t>(m_tables.MaxDepth()));
    m_bDeviceLevelUpToDate = true;
  }
  return m_deviceLevel;
}

const xn::DepthMetaData& SensorDataStore::GetDepthLevel(int resolution, int framesBack) {
  if (resolution <= m_nAnalysisResolution) return m_depthPyramids[RingEntry(framesBack)].GetLevel(resolution);
  if (resolution != m_nDeviceResolution) throw SensorError("Unsupported resolution requested");
  return DeviceLevel();
}

const Array2D<uint16_t>& SensorDataStore::GetShiftLevel(int resolution, int framesBack) {
  return m_shiftPyramids[RingEntry(framesBack)].GetLevel(resolution);
}

void SensorDataStore::EnsureAnalysisLevel(int resolution) {
  m_validBox[resolution] = FindValidBox(GetDepthLevel(resolution));
  // A coarser map keeps the pixels of even columns and rows.
  for (int i = resolution - 1; i >= 0; --i) {
    const Rect2D& finer = m_validBox[i + 1];
    m_validBox[i] = {(finer.minX + 1) / 2, (finer.minY + 1) / 2, finer.maxX / 2, finer.maxY / 2};
  }
  for (int i = resolution + 1; i <= m_nDeviceResolution; ++i) {
    const Rect2D& coarser = m_validBox[i - 1];
    m_validBox[i] = {2 * coarser.minX, 2 * coarser.minY, 2 * coarser.maxX, 2 * coarser.maxY};
  }
  const Rect2D& box = m_validBox[m_nDeviceResolution];
  if (box.minX < box.maxX && box.minY < box.maxY) m_bNoValidFrameYet = false;
}

const Rect2D& SensorDataStore::GetResolutionEntry(int resolution) const {
  if (resolution > m_nDeviceResolution || resolution >= ResolutionCount)
    throw SensorError("Unsupported resolution requested");
  return m_validBox[resolution];
}

XnPoint3D SensorDataStore::ProjectiveToRealWorld(int resolution, const XnPoint3D& pixelAndShift) const {
  return Converter(resolution)
      .ProjectiveToRealWorld(pixelAndShift.X, pixelAndShift.Y, m_tables.ShiftToDepthF(pixelAndShift.Z));
}
