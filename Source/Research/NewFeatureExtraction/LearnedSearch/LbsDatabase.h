#pragma once

#include <XnTypes.h>

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "Research/NewFeatureExtraction/LearnedSearch/EntryTree.h"
#include "Research/NewFeatureExtraction/LearnedSearch/LbsSlot.h"

inline constexpr int LbsDescriptorLength = 80;
// What the surroundings of a patch look like, in 80 numbers (PatchDescriptor.h).
using LbsDescriptor = std::array<uint8_t, LbsDescriptorLength>;

// The examples: patches of warped figures, each with its descriptor and the places of its figure's joints.
class LbsDatabase {
public:
  // Throws SensorError when an array is missing, does not fit the others or points beyond them.
  explicit LbsDatabase(const EntryTree& entries);

  std::span<const LbsDescriptor> Descriptors() const { return m_descriptors; }
  // Millimetres that a pixel of 320x240 covered per millimetre of depth: the mean of the cameras that saw the figures.
  float MeanProjectionFactor() const { return m_fMeanProjectionFactor; }

  // Where the example's patch and its figure's joints lie: in millimetres, in the figure's warped space.
  XnPoint3D PatchPosition(int example) const;
  XnPoint3D JointPosition(int example, int slot) const {
    const int16_t* joint = &m_joints[(FigureOf(example) * LbsSlot::Count + slot) * 3];
    return {joint[0] / 16.0f, joint[1] / 16.0f, static_cast<float>(joint[2])};
  }
  // A number from 4 to 64, which is larger the farther the joint is from the patch.
  int DisplacementCode(int example, int slot) const {
    const uint8_t pair = m_displacements[static_cast<std::size_t>(example / 2) * LbsSlot::Count + slot];
    return 4 * (example % 2 == 1 ? pair & 0xf : pair >> 4) + 4;
  }

private:
  std::size_t FigureOf(int example) const { return m_figures[example] - 1; }

  // What belongs to each example.
  std::vector<LbsDescriptor> m_descriptors;
  std::vector<int16_t> m_patches;        // column and row at 320x240, depth
  std::vector<int32_t> m_figures;        // counted from 1
  std::vector<uint8_t> m_displacements;  // four bits for each slot; two examples share their bytes

  // What belongs to each figure.
  std::vector<int16_t> m_joints;   // for each slot x and y in Q4, z in millimetres
  std::vector<uint8_t> m_cameras;  // counted from 1

  std::vector<float> m_projectionFactors;  // for each camera, as MeanProjectionFactor says
  float m_fMeanProjectionFactor;
};
