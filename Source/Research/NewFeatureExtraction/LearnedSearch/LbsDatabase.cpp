/*
 * Unpacks the examples from the entry tree and checks that the arrays fit each other, because the
 * lookups index them without checks. The descriptors set the number of examples and the cameras
 * that of figures; the sizes of the other arrays follow from these two. A patch leads through its
 * figure to a camera, whose factor turns pixels into millimetres.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/LbsDatabase.h"

#include <algorithm>
#include <cmath>

#include "SensorUtilities/Frames/Resolution.h"

namespace {

std::vector<LbsDescriptor> ReadDescriptors(const EntryTree& entries) {
  EntryTree::Require(entries.Dimension("pca_matrix", 1) == LbsDescriptorLength, "pca_matrix", "has not 80 columns");
  const std::size_t count = entries.Dimension("desc", 1);
  EntryTree::Require(count > 0, "desc", "is empty");
  const std::vector<uint8_t> bytes = entries.Array<uint8_t>("desc", count * LbsDescriptorLength);
  std::vector<LbsDescriptor> descriptors(count);
  std::memcpy(descriptors.data(), bytes.data(), bytes.size());
  return descriptors;
}

float MeanOfPositive(const std::vector<float>& factors) {
  float sum = 0;
  float count = 0;
  for (const float factor : factors) {
    // NaN fails this comparison, too, and is refused along with values out of range.
    EntryTree::Require(std::abs(factor) < 1, "projectionFactor", "is out of range");
    // Cameras without a positive factor keep their place in the array, since they are found by
    // number, but take no part in the mean.
    if (factor > 0) {
      sum += factor;
      ++count;
    }
  }
  EntryTree::Require(count > 0, "projectionFactor", "has no positive value");
  return sum / count;
}

}  // namespace

// Members are built in the order of the class, so m_projectionFactors has to be declared before
// the mean that reads it.
LbsDatabase::LbsDatabase(const EntryTree& entries)
    : m_descriptors(ReadDescriptors(entries)),
      m_cameras(entries.Array<uint8_t>("nfile_idx")),
      m_projectionFactors(entries.Array<float>("projectionFactor")),
      m_fMeanProjectionFactor(MeanOfPositive(m_projectionFactors)) {
  const auto isKnownCamera = [&](std::size_t camera) { return 1 <= camera && camera <= m_projectionFactors.size(); };
  EntryTree::Require(std::ranges::all_of(m_cameras, isKnownCamera), "nfile_idx", "is out of range");

  const std::size_t examples = m_descriptors.size();
  const std::size_t figures = m_cameras.size();
  m_patches = entries.Array<int16_t>("projp", 3 * examples);
  m_figures = entries.Array<int32_t>("gt_idx", examples, 1, static_cast<int32_t>(figures));
  // Seven examples need four rows of bytes; half of the last row is then unused.
  m_displacements = entries.Array<uint8_t>("displace_dist", (examples + 1) / 2 * LbsSlot::Count);
  m_joints = entries.Array<int16_t>("gt_wp", 3 * LbsSlot::Count * figures);
}

XnPoint3D LbsDatabase::PatchPosition(int example) const {
  const int16_t* patch = &m_patches[std::size_t{3} * example];
  const float depth = patch[2];
  const float pixelSize = depth * m_projectionFactors[m_cameras[FigureOf(example)] - 1];
  // Column 160 and row 120 are the origin; y grows upward while rows grow downward.
  return {static_cast<float>(patch[0] - ResolutionWidths[QVGA] / 2) * pixelSize,
          static_cast<float>(ResolutionHeights[QVGA] / 2 - patch[1]) * pixelSize, depth};
}
