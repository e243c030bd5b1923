/*
 * Loads what the learned search needs and fits it to the device. Create reads the parameters and
 * the database into one tree, from which the constructor builds its members; it gives null when
 * the search is switched off or the loading throws, so callers have to test for that. CameraFor
 * finds the depth at which this device sees a user as large as the examples were.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/LbsModel.h"

#include <algorithm>
#include <cmath>

#include "Research/NewFeatureExtraction/LearnedSearch/PatchSampler.h"
#include "SensorUtilities/Reports/Log.h"

namespace {

// A device with a wider view sees a user at the examples' size when he is nearer.
LbsCamera CameraFor(int resolution, const ShiftTables& tables, int examplesDepth, float examplesPixelFactor) {
  LbsCamera camera(resolution, tables, 0);
  // A pixel covers depth times factor. With examples at 3000 mm, a factor of 0.002 and a scale of
  // 2, a device factor of 0.004 gives 3000, and a wider one of 0.005 gives 2400.
  const double depth = std::floor(static_cast<double>(examplesDepth) * examplesPixelFactor * camera.Scale() /
                                      camera.converter.PixelSizeFactor() +
                                  0.5);
  // Tested before the cast, which is undefined for values that an int cannot hold.
  EntryTree::Require(1 <= depth && depth <= tables.MaxDepth(), "default_target_depth", "is beyond the device's range");
  camera.targetDepth = static_cast<int>(depth);
  return camera;
}

}  // namespace

std::unique_ptr<LbsModel> LbsModel::Create(const LbsSettings& settings, const std::string& dataDirectory,
                                           const ShiftTables& tables) {
  if (!settings.UseAutoCalibration || settings.DatabaseFilename.empty() || settings.ParameterFilename.empty())
    return nullptr;
  try {
    const std::string databasePath = dataDirectory + "/" + settings.DatabaseFilename;
    EntryTree entries;
    entries.ReadFile(dataDirectory + "/" + LbsParameters::FileName(settings.ParameterFilename, settings.Resolution));
    entries.ReadFile(databasePath);
    // The index lies beside the database: LbsDatabase.lbd goes with LbsDatabase.lbdidx.
    return std::make_unique<LbsModel>(entries, databasePath + "idx", settings, tables);
  } catch (const std::exception& error) {
    ReportError("LBS", error.what());
    return nullptr;
  }
}

// The camera and the index are built from the parameters and the database, so the class has to
// declare those two first. A search setting below 1 falls back to the parameters' checks, raised
// to 1 if need be.
LbsModel::LbsModel(const EntryTree& entries, const std::string& indexPath, const LbsSettings& settings,
                   const ShiftTables& tables)
    : m_parameters(entries, settings.Resolution),
      m_database(entries),
      m_camera(CameraFor(settings.Resolution, tables, m_parameters.targetDepth, m_database.MeanProjectionFactor())),
      m_index(m_database.Descriptors(), m_parameters.neighbours, indexPath),
      m_nPatchLimit(std::clamp(settings.LBSPatchN, 0, PatchSampler::MaxPatches)),
      m_nSearchChecks(settings.LBSSearchN >= 1 ? settings.LBSSearchN : std::max(m_parameters.neighbours.checks, 1)) {}
