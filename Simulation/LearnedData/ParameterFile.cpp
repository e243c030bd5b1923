/*
 * Builds the named entries that the learned search reads as its parameters. MakeParameterFile
 * passes one EntryTree through a row of setters, and each adds entries under names of its own.
 * Only the window depends on the resolution; the features, search and voting are the same in all
 * files, which lets them share a database. The names and the stored types are the contract with
 * the reader, so a change to either has to be made on both sides.
 */
#include "Simulation/LearnedData/ParameterFile.h"

#include <cmath>
#include <numbers>

#include "Research/NewFeatureExtraction/LearnedSearch/PatchDescriptor.h"

namespace Simulation {
namespace {

constexpr int Sectors = PatchDescriptor::BinsPerRing;
// The highest bin number is set apart for "none", so the rings and sectors must stay below it.
constexpr uint8_t NoBin = DescriptorParameters::BinCount - 1;
// As shares of the window's radius; the outer ring has the corners.
constexpr double InnerRingRadius = 0.31;
constexpr double MiddleRingRadius = 0.65;

// A pixel belongs to its sector and the next: one of the two counts edges, the other takes their orientation.
std::array<uint8_t, 4> BinsAt(int x, int y, int radius) {
  // The middle pixel has no direction, so it counts in no sector.
  if (x == 0 && y == 0) return {NoBin, NoBin, NoBin, NoBin};
  const double distance = std::sqrt(x * x + y * y) / radius;
  // A share of 0.2 falls in ring 0, 0.5 in ring 1 and 0.9 in ring 2. Corners reach about 1.41 and
  // have no upper limit to fail.
  const int ring = distance <= InnerRingRadius ? 0 : distance <= MiddleRingRadius ? 1 : 2;
  // The borders are turned by a quarter of a sector, off the rows and columns.
  const double turns = std::atan2(y, x) / (2 * std::numbers::pi);
  // The angle is between -0.5 and 0.5 turns, and the added turn keeps the number positive for the
  // remainder below. With 12 sectors, an angle of 0 gives 12.25, so 12, which wraps to sector 0
  // with 1 as the next.
  const int sector = static_cast<int>(std::floor((turns + 1) * Sectors + 0.25));
  // The remainder is taken before the ring is added, so the last sector's neighbour is the first
  // of the same ring, not of the next one.
  const auto bin = [&](int which) { return static_cast<uint8_t>(ring * Sectors + which % Sectors); };
  return {bin(sector), NoBin, NoBin, bin(sector + 1)};
}

void SetWindow(int resolution, EntryTree& file) {
  const int radius = LbsParameters::WindowRadius(resolution);
  std::vector<uint8_t> bins;
  // Pixels go column by column, four bytes each, and (2 * radius + 1) squared of them. The masks
  // have one byte for each pixel.
  for (int x = -radius; x <= radius; ++x)
    for (int y = -radius; y <= radius; ++y)
      std::ranges::copy(BinsAt(x, y, radius), std::back_inserter(bins));
  const std::size_t area = bins.size() / 4;
  file.SetArray("binC", bins);
  file.SetArray("relevant_sparse_edge_mask", std::vector<uint8_t>(area, 1));
  file.SetArray("relevant_sparse_depth_mask", std::vector<uint8_t>(area, resolution == QVGA ? 2 : 1));
}

void SetFeatures(EntryTree& file) {
  constexpr int Limit = DescriptorParameters::MaxDepthDifferenceMm;
  std::vector<uint16_t> depthFeatures;
  // The entry for a difference is at difference + Limit. No difference gives 100, 250 mm gives 176
  // and -250 mm gives 24; the curve flattens towards 0 and 200, so small differences count most.
  for (int difference = -Limit; difference <= Limit; ++difference)
    depthFeatures.push_back(static_cast<uint16_t>(std::lround(100 + 100 * std::tanh(difference / 250.0))));
  file.SetArray("depth_mean_LUT", depthFeatures);
  // Above the 200 that the table can reach, so it can't be mistaken for a measured difference. The
  // type is written out in these calls because the literal alone would be an int.
  file.SetScalar<float>("far_value", 220);
  file.SetScalar<uint8_t>("no_edge_dir", 30);
  file.SetScalar<int16_t>("edge_count_bin_size_factor", 250);
  file.SetScalar<int16_t>("edge_dir_bin_size_factor", 25);
  file.SetScalar<int16_t>("bin_feature_weight", 80);
  file.SetScalar<int16_t>("sparse_ring1_edge_processing", 1);
  file.SetScalar<int16_t>("sparse_ring2_edge_processing", 1);
  file.SetScalar<int16_t>("sparse_ring3_edge_processing", 1);
  file.SetScalar<float>("default_user_height", 2000);
  file.SetScalar<uint16_t>("default_target_depth", 3600);
}

void SetSearch(EntryTree& file) {
  file.SetScalar<int32_t>("ANN_K", 5);
  file.SetScalar<int32_t>("flann_branching", 16);
  file.SetScalar<int32_t>("flann_checks", 32);
  file.SetScalar<float>("flann_cb_index", 0.2f);
  file.SetScalar<int32_t>("flann_iteration", 5);
}

void SetVoting(EntryTree& file) {
  file.SetScalar<uint8_t>("gt_relevant_displace_dist_c", 32);
  file.SetScalar<int32_t>("mean_shift_start_points_c", 1024);
  file.SetScalar<float>("ms_max_dist_to_other_modes_start", 3600);
  file.SetScalar<float>("ms_max_dist_to_other_modes_iter", 900);

  // The two lists run in parallel: place 1 names 12 as its parent, with a length of 550, and place
  // 2 names 1, with 470. A change to the order of the slots must be made in both.
  file.SetArray<int32_t>("parent_bone_length_c",
                         {-1, 12, 1, 2, -1, 16, 5, 6, -1, -1, 11, -1, -1, 12, 13, -1, -1, 16, 17});
  file.SetArray<int32_t>("bone_length_to_parent_c",
                         {0, 550, 470, 470, 0, 550, 470, 470, 0, 0, 230, 0, 0, 320, 320, 0, 380, 320, 320});
  file.SetScalar<int32_t>("bone_length_max_error_c", 250);
  file.SetScalar<int32_t>("bone_length_min_weight_c", 256);
  file.SetScalar<int32_t>("tracking_max_dist_c", 500);
  file.SetScalar<int32_t>("tracking_min_weight_c", 400);

  // With each limb joint's upper neighbour as its partner, these two terms gained nothing.
  const std::vector<int32_t> noPartners(LbsSlot::Count, -1);
  file.SetArray("parent_location_weight_c", noPartners);
  file.SetArray("parent_air_c", noPartners);
  file.SetScalar<int32_t>("parent_location_max_dist_c", 120);
  file.SetScalar<int32_t>("parent_location_min_weight_c", 256);
}

// The format has these entries, and nobody reads them.
void SetUnread(EntryTree& file) {
  file.SetArray<uint16_t>("depth_var_LUT", {0});
  file.SetScalar<float>("depth_var_far_value", 0);
  file.SetScalar<float>("fixed_point_weight", 0);
  file.SetScalar<int32_t>("max_used_frames", 0);
  file.SetScalar<int32_t>("skip_edge_points_on_learning", 0);
}

}  // namespace

EntryTree MakeParameterFile(int resolution) {
  EntryTree file;
  SetWindow(resolution, file);
  SetFeatures(file);
  SetSearch(file);
  SetVoting(file);
  SetUnread(file);
  return file;
}

}  // namespace Simulation
