#pragma once

#include <memory>
#include <stdexcept>

#include "Research/NewFeatureExtraction/LearnedSearch/LbsModel.h"
#include "SensorUtilities/Frames/TestShiftTables.h"

// For tests and benchmarks: the learned search with the data files of this build (target LearnedData) and the synthetic
// camera.

inline LbsSettings TestLbsSettings(int resolution = QQVGA) {
  return {.DatabaseFilename = "LbsDatabase.lbd", .ParameterFilename = "LbsParameters", .Resolution = resolution};
}

inline EntryTree TestLbsParameterFile() {
  EntryTree entries;
  entries.ReadFile(ULV_LEARNED_CONFIG_DIR "/LbsParameters2.lbd");
  return entries;
}

inline std::unique_ptr<LbsModel> TestLbsModel(const LbsSettings& settings = TestLbsSettings()) {
  std::unique_ptr<LbsModel> model = LbsModel::Create(settings, ULV_LEARNED_CONFIG_DIR, TestShiftTables());
  if (!model) throw std::runtime_error("Build the target LearnedData first.");
  return model;
}
