/*
 * Turns the depth node's frames into a ring of three depth and shift pyramids. Init picks the
 * node, builds its conversions and restarts the ring; Update then takes in a frame whose number
 * differs from the last one's, limits its depth to the device's maximum and derives the shift map
 * from the result. EnsureAnalysisLevel measures where there is depth, and with that also decides
 * when the ring starts to keep real history, so it belongs after Update in each frame. Maps at the
 * analysis resolution or coarser come from the ring, the device's own resolution from the node on
 * request.
 */
#include "SensorUtilities/Frames/SensorDataStore.h"

#include <algorithm>

#include "SensorUtilities/Frames/FrameKernels.h"
#include "SensorUtilities/Frames/MapMetaData.h"
#include "SensorUtilities/Frames/RecordingSource.h"
#include "SensorUtilities/Maps/DownscaleKernels.h"
#include "SensorUtilities/Maps/MapView.h"
#include "SensorUtilities/Reports/Log.h"
#include "SensorUtilities/Reports/SensorError.h"

namespace {

// Reads the node's current frame, which may have no pixels yet, and returns its resolution.
int ReadFrame(const xn::DepthGenerator& depth, xn::DepthMetaData& frame) {
  depth.GetMetaData(frame);
  // The full size is compared, not the delivered one, so a cropped frame gets its own message
  // below. Both dimensions must fit: 320 x 200 has the width of QVGA but is refused.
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

}  // namespace

SensorDataStore& SensorDataStore::Instance() {
  static SensorDataStore store;
  return store;
}

void SensorDataStore::AddRef() {
  ++m_nRefCount;
}

void SensorDataStore::Release() {
  if (--m_nRefCount > 0) return;
  // Without a node, the next Init sees a new one and rebuilds everything, even for the same
  // camera. The finest request is dropped too, so that later users do not inherit the resolution
  // of earlier ones.
  m_depthGenerator.Release();
  m_nFinestRequest = 0;
}

bool SensorDataStore::Init(const xn::DepthGenerator& depth, int resolution, int shiftStep) {
  try {
    xn::DepthMetaData frame;
    const int deviceResolution = ReadFrame(depth, frame);
    // On a VGA device (4) this gives QVGA (3); the lower bound keeps the coarsest device at 0.
    if (resolution == NoResolution) resolution = std::max(0, deviceResolution - 1);

    const bool isNewNode = depth.GetHandle() != m_depthGenerator.GetHandle();
    // A frame number below the last one taken means that a recording has started again, and its
    // old frames are no history for the new ones.
    const bool isRewound = m_lastFrameId && static_cast<int>(frame.FrameID()) < *m_lastFrameId;
    if (!isNewNode && !isRewound && deviceResolution == m_nDeviceResolution &&
        m_nAnalysisResolution >= std::min(resolution, deviceResolution)) {
      m_nShiftStep = shiftStep;
      return true;
    }

    // From here on the store changes, so whatever can refuse comes first: the hold, then the
    // conversions, which throw before the old node is replaced.
    CheckNotHeld();
    if (isNewNode) BuildConversions(depth);
    m_depthGenerator = depth;
    m_nShiftStep = shiftStep;
    // Requests can raise the resolution but not lower it, since an earlier user may still need the
    // finer maps.
    m_nFinestRequest = std::max(m_nFinestRequest, resolution);
    RestartRings(deviceResolution);
    TakeFrame(frame);
    // TakeFrame has filled the depth maps but no shift map. With no last number, the next Update
    // takes the same frame again and fills the shift map as well.
    m_lastFrameId.reset();
    FindRecording();
    return true;
  } catch (const std::exception& error) {
    ReportError("SensorDataStore", error.what());
    return false;
  }
}

void SensorDataStore::RequireServes(const xn::DepthGenerator& depth) const {
  if (depth.GetHandle() != m_depthGenerator.GetHandle())
    throw SensorError("People are found on one camera at a time, and a newer node has taken another one");
}

void SensorDataStore::CheckNotHeld() const {
  if (IsHeld()) throw SensorError("The last depth frame is still being worked on");
}

// Changes nothing when the node does not offer everything.
void SensorDataStore::BuildConversions(const xn::DepthGenerator& depth) {
  ShiftTables tables(depth);
  decltype(m_converters) converters;
  for (int resolution = 0; resolution < ResolutionCount; ++resolution)
    converters[resolution].emplace(ResolutionWidths[resolution], ResolutionHeights[resolution],
                                   tables.ZeroPlanePixelSize(), tables.ZeroPlaneDistance(), tables.MaxDepth());
  m_tables = std::move(tables);
  m_converters = std::move(converters);
}

// Forgets all frames. The shift maps are empty, as those before the first frame have to be.
void SensorDataStore::RestartRings(int deviceResolution) {
  // If setting up a pyramid throws, this value matches no device, so the next Init or Update
  // starts the rings again.
  m_nDeviceResolution = NoResolution;  // until everything is in place
  m_nAnalysisResolution = std::min(m_nFinestRequest, deviceResolution);
  m_bNoValidFrameYet = true;
  m_nCurrent = 0;
  for (DepthPyramid& pyramid : m_depthPyramids)
    pyramid.SetNativeLevel(m_nAnalysisResolution);
  for (ShiftPyramid& pyramid : m_shiftPyramids) {
    pyramid.SetNativeLevel(m_nAnalysisResolution);
    pyramid.EndFill();
  }
  m_nDeviceResolution = deviceResolution;
}

void SensorDataStore::FindRecording() {
  m_strRecordingSource = GetRecordingSource(m_depthGenerator.GetContext());
  m_strRecordingFileName = FileNameOf(m_strRecordingSource);
  m_strRecordingBaseName = SplitPath(m_strRecordingFileName);
}

void SensorDataStore::Update() {
  if (!m_depthGenerator.IsValid()) throw SensorError("There is no depth node");
  const int frameId = m_depthGenerator.GetFrameID();
  // An empty last number equals no frame number, so the first Update after a restart by Init goes
  // on. The hold is checked after this line: asking again for the frame already taken is allowed
  // while somebody works on it.
  if (frameId == m_lastFrameId) return;
  CheckNotHeld();

  xn::DepthMetaData frame;
  const int deviceResolution = ReadFrame(m_depthGenerator, frame);
  if (!HasPixels(frame)) throw SensorError("The depth frame has no pixels");
  // The finest request survives a mode change: a store asked for VGA goes down to QVGA with the
  // camera and returns to VGA with it.
  if (deviceResolution != m_nDeviceResolution) RestartRings(deviceResolution);
  TakeFrame(frame);
  FillShift();
  // Set last, so that a frame that threw is tried again and the next caller gets the error too,
  // not the older maps without a word.
  m_lastFrameId = frameId;
}

void SensorDataStore::TakeFrame(const xn::DepthMetaData& frame) {
  m_nFrameId = frame.FrameID();
  m_nTimestamp = frame.Timestamp();
  m_bDeviceLevelUpToDate = false;
  if (m_bNoValidFrameYet) {
    // The frame is the whole history.
    for (DepthPyramid& pyramid : m_depthPyramids)
      FillDepth(pyramid, frame);
  } else {
    // The oldest entry is overwritten. With the current one at 0, RingEntry(1) is (0 + 3 - 1) % 3
    // = 2, the frame before.
    m_nCurrent = (m_nCurrent + 1) % RingSize;
    FillDepth(m_depthPyramids[m_nCurrent], frame);
  }
}

void SensorDataStore::FillDepth(DepthPyramid& pyramid, const xn::DepthMetaData& frame) {
  const int width = ResolutionWidths[m_nAnalysisResolution];
  const int height = ResolutionHeights[m_nAnalysisResolution];
  const auto maxDepth = static_cast<uint16_t>(m_tables.MaxDepth());
  // 640 columns to 160 give 4. The rows need not divide alike: 1024 at a factor of 2 would be 512,
  // more than the 480 of VGA, which is why the target height is passed on as well.
  const int factor = frame.XRes() / width;
  xn::DepthMetaData& level = pyramid.BeginFill();
  CopyDepthMetaData(level, frame, width, height);
  XnDepthPixel* pixels = level.WritableData();

  if (!HasPixels(frame)) {
    std::fill_n(pixels, width * height, XnDepthPixel{0});
  } else if (factor == 1) {
    VectorPath::CopyDepth(frame.Data(), pixels, width * height, maxDepth);
  } else {
    VectorPath::DownscaleDepth(frame.Data(), pixels, frame.XRes(), frame.YRes(), factor, height);
    // Source and target are the same map: this pass only applies the maximum depth to the pixels
    // just made.
    VectorPath::CopyDepth(pixels, pixels, width * height, maxDepth);
  }
  pyramid.EndFill();
}

void SensorDataStore::FillShift() {
  const xn::DepthMetaData& depth = m_depthPyramids[m_nCurrent].GetLevel(m_nAnalysisResolution);
  Array2D<uint16_t>& shift = m_shiftPyramids[m_nCurrent].BeginFill();
  // The table has MaxDepth() + 1 entries and is read without a range check, so the depth map must
  // have gone through the limit in FillDepth.
  VectorPath::ConvertToShift(depth.Data(), shift.Data(), shift.Count(), m_tables.DepthToShiftTable());
  m_shiftPyramids[m_nCurrent].EndFill();
}

const xn::DepthMetaData& SensorDataStore::DeviceLevel() {
  if (!m_bDeviceLevelUpToDate) {
    // The frame's pixels are gone when the depth node has moved on since the last Update.
    xn::DepthMetaData frame;
    // The order matters: the node must be valid before it is read, and ReadFrame fills the frame
    // that the later conditions look at.
    if (!m_depthGenerator.IsValid() || ReadFrame(m_depthGenerator, frame) != m_nDeviceResolution ||
        static_cast<int>(frame.FrameID()) != m_nFrameId || !HasPixels(frame))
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
  // Sizes between the two are not made: with analysis at QQVGA on a VGA device, QVGA throws.
  if (resolution != m_nDeviceResolution) throw SensorError("Unsupported resolution requested");
  return DeviceLevel();
}

const Array2D<uint16_t>& SensorDataStore::GetShiftLevel(int resolution, int framesBack) {
  return m_shiftPyramids[RingEntry(framesBack)].GetLevel(resolution);
}

void SensorDataStore::EnsureAnalysisLevel(int resolution) {
  // Only this level is measured; the boxes of the other levels are computed from it, down by
  // halving and up by doubling.
  m_validBox[resolution] = FindValidBox(GetDepthLevel(resolution));
  // A coarser map keeps the pixels of even columns and rows, as far as it reaches.
  for (int i = resolution - 1; i >= 0; --i) {
    const Rect2D& finer = m_validBox[i + 1];
    // The lower bound rounds up and the upper one down: columns 33 to 100 become 17 to 50, then 9
    // to 25. Clipping matters below SXGA, where the last row 1023 would become 511 in a map of 480
    // rows.
    m_validBox[i] = Rect2D{(finer.minX + 1) / 2, (finer.minY + 1) / 2, finer.maxX / 2, finer.maxY / 2}.ClippedTo(
        Rect2D::Whole(ResolutionWidths[i], ResolutionHeights[i]));
  }
  for (int i = resolution + 1; i <= m_nDeviceResolution; ++i) {
    const Rect2D& coarser = m_validBox[i - 1];
    m_validBox[i] = {2 * coarser.minX, 2 * coarser.minY, 2 * coarser.maxX, 2 * coarser.maxY};
  }
  const Rect2D& box = m_validBox[m_nDeviceResolution];
  // Until a box spans more than one column and one row, TakeFrame writes each frame into all three
  // entries. Nothing else ends that phase, so without this call no history builds up.
  if (box.minX < box.maxX && box.minY < box.maxY) m_bNoValidFrameYet = false;
}

const Rect2D& SensorDataStore::GetResolutionEntry(int resolution) const {
  // Before the first Init the device resolution is NoResolution (6), which the first condition
  // alone would let through, past the end of the array.
  if (resolution > m_nDeviceResolution || resolution >= ResolutionCount)
    throw SensorError("Unsupported resolution requested");
  return m_validBox[resolution];
}

XnPoint3D SensorDataStore::ProjectiveToRealWorld(int resolution, const XnPoint3D& pixelAndShift) const {
  // Needs a successful Init before it, since the converters do not exist until then.
  return Converter(resolution)
      .ProjectiveToRealWorld(pixelAndShift.X, pixelAndShift.Y, m_tables.ShiftToDepthF(pixelAndShift.Z));
}
