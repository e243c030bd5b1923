/*
 * Builds the settings in layers: the structs' defaults, then the caller's output switches, then
 * the file. Values that depend on others are adjusted last, once the tables have been read.
 */
#include "Research/NewFeatureExtraction/Settings/FeatureExtractorSettings.h"

#include <algorithm>
#include <iostream>

#include "Research/NewFeatureExtraction/Settings/SettingsSections.h"

FeatureExtractorSettings ReadFeatureExtractorSettings(const std::string& path, int workLevel,
                                                      const OutputSettings& output) {
  FeatureExtractorSettings settings;
  settings.output = output;
  ForEachSettingsTable(settings, [&]<class Part>(const char* section, const auto& table, Part& part) {
    ReadSettings(path, section, table, part, std::is_same_v<Part, OutputSettings>);
  });
  if (!settings.SSE) std::cout << "Feature Extractor SSE disabled!" << std::endl;

  settings.resolutions.LimitTo(workLevel);
  settings.bodyParameters.ComputeDerivedValues();
  MedialAxisSettings& axis = settings.medialAxis;
  // With ExtremesPixelsFromEdge=9 the minimum becomes at least 10, so a line reaches past the
  // pixel where its width is measured.
  axis.extremesMinPixelCount = std::max(axis.extremesMinPixelCount, axis.extremesPixelsFromEdge + 1);
  return settings;
}
