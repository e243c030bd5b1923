/*
 * Finds and loads the motion capture that belongs to an INI file. A text file of the same name
 * wins over the INI key.
 */
#include "Research/NewFeatureExtraction/Records/GroundTruth.h"

#include <filesystem>
#include <fstream>
#include <iostream>

#include "SensorUtilities/Frames/RecordingSource.h"
#include "SensorUtilities/Settings/INIReaders.h"

namespace {

constexpr std::string_view UsualSuffix = ".TRUTH.INI";  // in either case

bool CanRead(const std::string& path) {
  std::error_code error;
  return std::filesystem::is_regular_file(path, error) && std::ifstream(path).is_open();
}

// Empty when the INI file names none, neither by its own name nor by its key.
std::string FindMocapFile(const std::string& iniPath) {
  std::string candidate;
  // The suffix has 10 characters, so "rec/walk.Truth.INI" becomes "rec/walk.txt".
  if (iniPath.size() > UsualSuffix.size() && ToUpper(iniPath).ends_with(UsualSuffix))
    candidate = iniPath.substr(0, iniPath.size() - UsualSuffix.size()) + ".txt";
  if (CanRead(candidate)) return candidate;

  // The candidate goes in as well, and without a key it can come back as the name to complain
  // about.
  ReadINIString(iniPath, "GroundTruth", "MocapFilename", candidate);
  if (candidate.empty() || CanRead(candidate)) return candidate;
  return JoinPath(DirectoryOf(iniPath), candidate);
}

}  // namespace

void GroundTruth::Load(const std::string& iniPath) {
  // The settings come first because ReadFile stops at the marker that they name.
  m_motionCapture.ReadINIParams(iniPath);
  const std::string fileName = FindMocapFile(iniPath);
  if (fileName.empty() || fileName == m_strMocapFileName) return;
  if (!CanRead(fileName)) {
    std::cerr << "Mocap file " << fileName << " not found" << std::endl;
    return;
  }
  m_strMocapFileName = fileName;
  m_motionCapture.ReadFile(fileName);
}
