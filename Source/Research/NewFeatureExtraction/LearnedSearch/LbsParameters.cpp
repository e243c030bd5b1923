/*
 * Turns the entries of a parameter file into typed parameters, checking counts and ranges as it
 * reads. The constructor hands the same entries to one reader for each group: descriptor, voting
 * and neighbours. Only the descriptor's depends on the resolution, which sets the window's size
 * and so the length of its tables. An unsound entry ends the construction with an exception, so
 * there is never a half-read object.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/LbsParameters.h"

#include <algorithm>

#include "SensorUtilities/Frames/Resolution.h"

namespace {

constexpr int RadiusAtQvga = 30;
constexpr float MinUserHeightMm = 100;
constexpr float MaxUserHeightMm = 10000;
constexpr float MaxSquaredSpacingMm2 = 1e7f;
constexpr int32_t MaxBranching = 1024;
constexpr float MaxClusterBoundaryIndex = 1000;
constexpr int32_t HeadToNeckMm = 230;
constexpr double BinSizeUnit = 0.01;  // the files have hundredths

// How many QVGA pixels go into one pixel's width: 320 / 160 = 2 at QQVGA. The resolution must not
// be finer than QVGA, as the whole-number division would give 0 and WindowRadius divides by the
// result.
int ScaleOf(int resolution) {
  return ResolutionWidths[QVGA] / ResolutionWidths[resolution];
}

DescriptorParameters ReadDescriptorParameters(const EntryTree& entries, int resolution) {
  DescriptorParameters read{};
  // The radius must be set first, since WindowSize and the length of the tables follow from it: at
  // QQVGA 31 * 31 = 961 pixels and 4 * 961 = 3844 bins.
  read.radius = LbsParameters::WindowRadius(resolution);
  const int area = read.WindowSize() * read.WindowSize();
  read.bins = entries.Array<uint8_t>("binC", 4 * area, 0, DescriptorParameters::BinCount - 1);
  read.edgeMask = entries.Array<uint8_t>("relevant_sparse_edge_mask", area);
  // A step of 0 would never get on to another pixel, so 1 is the least.
  read.depthSteps = entries.Array<uint8_t>("relevant_sparse_depth_mask", area, 1, UINT8_MAX);
  // One value for each whole difference from -1000 to 1000 mm, 2001 in all; a difference d is
  // found at d + 1000.
  read.depthFeatures = entries.Array<uint16_t>("depth_mean_LUT", 2 * DescriptorParameters::MaxDepthDifferenceMm + 1);
  // The file has a float here; the range makes the cast well defined, and a fraction is dropped.
  read.farValue = static_cast<uint16_t>(entries.Scalar<float>("far_value", 0, UINT16_MAX));
  read.noEdgeDirection = entries.Scalar<uint8_t>("no_edge_dir");
  // A factor of 100 in the file becomes 100 * 2 * 0.01 = 2 at QQVGA and 1 at QVGA.
  read.edgeCountBinSize =
      static_cast<float>(entries.Scalar<int16_t>("edge_count_bin_size_factor") * ScaleOf(resolution) * BinSizeUnit);
  read.edgeDirBinSize = static_cast<float>(entries.Scalar<int16_t>("edge_dir_bin_size_factor") * BinSizeUnit);
  // The innermost ring counts double. The product is an int, which the braces would not narrow
  // without the cast.
  read.ringWeights = {static_cast<int16_t>(2 * entries.Scalar<int16_t>("sparse_ring1_edge_processing")),
                      entries.Scalar<int16_t>("sparse_ring2_edge_processing"),
                      entries.Scalar<int16_t>("sparse_ring3_edge_processing")};
  read.featureWeightQ7 = entries.Scalar<int16_t>("bin_feature_weight");
  return read;
}

// There is no lower limit, because a negative partner means none. For partners the highest value
// is the last slot, so what is not negative can serve as an index.
PerSlot<int32_t> ReadPerSlot(const EntryTree& entries, std::string_view key, int32_t highest) {
  PerSlot<int32_t> values;
  std::ranges::copy(entries.Array<int32_t>(key, LbsSlot::Count, INT32_MIN, highest), values.begin());
  return values;
}

// The distance is at least 1, so the falloff has some width, and the least weight cannot exceed
// the full 1024.
VotingParameters::Falloff ReadFalloff(const EntryTree& entries, std::string_view distance, std::string_view weight) {
  return {entries.Scalar<int32_t>(distance, 1, INT32_MAX),
          entries.Scalar<int32_t>(weight, 0, VotingParameters::FullWeight)};
}

VotingParameters ReadVotingParameters(const EntryTree& entries) {
  constexpr int32_t LastSlot = LbsSlot::Count - 1;
  VotingParameters read{
      .nearDisplacement = entries.Scalar<uint8_t>("gt_relevant_displace_dist_c"),
      .imagePartners = ReadPerSlot(entries, "parent_location_weight_c", LastSlot),
      .image = ReadFalloff(entries, "parent_location_max_dist_c", "parent_location_min_weight_c"),
      .bonePartners = ReadPerSlot(entries, "parent_bone_length_c", LastSlot),
      .boneLengths = ReadPerSlot(entries, "bone_length_to_parent_c", INT32_MAX),
      .bone = ReadFalloff(entries, "bone_length_max_error_c", "bone_length_min_weight_c"),
      .depthPartners = ReadPerSlot(entries, "parent_air_c", LastSlot),
      .tracking = ReadFalloff(entries, "tracking_max_dist_c", "tracking_min_weight_c"),
      .startPointsQ7 = entries.Scalar<int32_t>("mean_shift_start_points_c"),
      .squaredStartSpacing = entries.Scalar<float>("ms_max_dist_to_other_modes_start", 0, MaxSquaredSpacingMm2),
      .squaredModeSpacing = entries.Scalar<float>("ms_max_dist_to_other_modes_iter", 0, MaxSquaredSpacingMm2),
  };
  // The head hangs on the neck, whatever the file says.
  read.bonePartners[LbsSlot::Head] = LbsSlot::Neck;
  // The file's own values for the head were checked above all the same, so an unsound one still
  // stops the loading although it is not used.
  read.boneLengths[LbsSlot::Head] = HeadToNeckMm;
  return read;
}

// A node needs at least two children to divide anything. The upper limit of the count is the fixed
// maximum of neighbours for a patch.
NeighbourParameters ReadNeighbourParameters(const EntryTree& entries) {
  return {
      .count = entries.Scalar<int32_t>("ANN_K", 1, NeighbourParameters::MaxCount),
      .checks = entries.Scalar<int32_t>("flann_checks"),
      .branching = entries.Scalar<int32_t>("flann_branching", 2, MaxBranching),
      .clusterBoundaryIndex = entries.Scalar("flann_cb_index", -MaxClusterBoundaryIndex, MaxClusterBoundaryIndex),
  };
}

}  // namespace

// "LbsParameters" becomes "LbsParameters1.lbd" at QVGA and "LbsParameters2.lbd" one step coarser.
std::string LbsParameters::FileName(const std::string& baseName, int resolution) {
  return baseName + std::to_string(1 + QVGA - resolution) + ".lbd";
}

int LbsParameters::WindowRadius(int resolution) {
  return RadiusAtQvga / ScaleOf(resolution);
}

LbsParameters::LbsParameters(const EntryTree& entries, int resolution)
    : userHeight(entries.Scalar("default_user_height", MinUserHeightMm, MaxUserHeightMm)),
      targetDepth(entries.Scalar<uint16_t>("default_target_depth", 1, UINT16_MAX)),
      descriptor(ReadDescriptorParameters(entries, resolution)),
      voting(ReadVotingParameters(entries)),
      neighbours(ReadNeighbourParameters(entries)) {}
