/*
 * Gives depth and label maps of the OpenNI wrapper pixel buffers of their own, through one
 * template for copying and a clearing routine that detaches borrowed pixels before it writes.
 */
#include "SensorUtilities/Frames/MapMetaData.h"

#include <algorithm>
#include <new>

namespace {

template <class MetaData>
void CopyMetaData(MetaData& target, const MetaData& source, XnUInt32 xRes, XnUInt32 yRes) {
  if (target.Data() && target.XRes() == xRes && target.YRes() == yRes) {
    target.Timestamp() = source.Timestamp();
    target.FrameID() = source.FrameID();
    return;
  }
  // InitFrom brings the source's resolution along, so AllocateData has to come second to set the
  // wanted size.
  target.InitFrom(source);
  if (target.AllocateData(xRes, yRes) != XN_STATUS_OK) throw std::bad_alloc();
}

}  // namespace

void CopyDepthMetaData(xn::DepthMetaData& target, const xn::DepthMetaData& source, XnUInt32 xRes, XnUInt32 yRes) {
  CopyMetaData(target, source, xRes, yRes);
}

void CopySceneMetaData(xn::SceneMetaData& target, const xn::SceneMetaData& source, XnUInt32 xRes, XnUInt32 yRes) {
  CopyMetaData(target, source, xRes, yRes);
}

XnStatus ClearLabelMap(xn::SceneMetaData& labels) {
  if (!labels.Data()) return XN_STATUS_NULL_INPUT_PTR;
  // Without this, the zeros would land in the buffer the labels were borrowed from.
  if (const XnStatus status = labels.MakeDataWritable(); status != XN_STATUS_OK) return status;
  std::fill_n(labels.WritableData(), labels.XRes() * labels.YRes(), XnLabel{0});
  return XN_STATUS_OK;
}
