// Writes the joint-limit tables anew, after a change to the ranges or to the way a limb's angles are computed:
//
//   MakeJointLimits Config

#include <filesystem>
#include <fstream>
#include <iostream>
#include <string>

#include "Research/NewFeatureExtraction/BodyParts/JointRanges.h"

namespace {

bool Save(const JointLimitTable& table, const std::string& path) {
  const std::string draft = path + ".new";
  std::ofstream file(draft, std::ios::binary);
  table.Write(file);
  file.close();
  std::error_code error;
  if (file) std::filesystem::rename(draft, path, error);
  if (file && !error) return true;
  std::cerr << "Could not write " << path << '\n';
  return false;
}

}  // namespace

int main(int argc, char** argv) {
  if (argc != 2) {
    std::cerr << "Usage: MakeJointLimits DIRECTORY\n";
    return 2;
  }
  const std::string directory = argv[1];
  const JointLimits limits = MakeJointLimits();
  return Save(limits.shoulder, directory + "/s.dat") && Save(limits.hip, directory + "/h.dat") ? 0 : 1;
}
