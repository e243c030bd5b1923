#pragma once

#include <memory>
#include <string>

#include "Research/NewFeatureExtraction/LearnedSearch/LbsDatabase.h"
#include "Research/NewFeatureExtraction/LearnedSearch/LbsInput.h"
#include "Research/NewFeatureExtraction/LearnedSearch/LbsParameters.h"
#include "Research/NewFeatureExtraction/LearnedSearch/LbsRandom.h"
#include "Research/NewFeatureExtraction/LearnedSearch/NeighbourIndex.h"
#include "Research/NewFeatureExtraction/Settings/LbsSettings.h"

// What the learned search knows before it has seen anybody. The detectors of all users share one.
class LbsModel {
public:
  // Returns none when the settings do not switch the search on, or, after one message, when a file is missing or
  // unsound. The detectors find nothing unless the frame store serves Resolution().
  static std::unique_ptr<LbsModel> Create(const LbsSettings& settings, const std::string& dataDirectory,
                                          const ShiftTables& tables);

  // Throws SensorError where Create gives none.
  LbsModel(const EntryTree& entries, const std::string& indexPath, const LbsSettings& settings,
           const ShiftTables& tables);

  int Resolution() const { return m_camera.resolution; }
  int PatchLimit() const { return m_nPatchLimit; }
  const LbsCamera& Camera() const { return m_camera; }
  const LbsParameters& Parameters() const { return m_parameters; }
  const LbsDatabase& Database() const { return m_database; }
  LbsRandom& Random() { return m_random; }

  bool FindNeighbours(std::span<const LbsDescriptor> descriptors, LbsNeighbours& neighbours) const {
    return m_index.Search(descriptors, m_nSearchChecks, neighbours);
  }

private:
  LbsParameters m_parameters;
  LbsDatabase m_database;
  LbsCamera m_camera;
  NeighbourIndex m_index;
  LbsRandom m_random;
  int m_nPatchLimit;
  int m_nSearchChecks;
};
