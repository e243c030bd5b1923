// Writes the joint-limit tables anew, after a change to the ranges or to the way a limb's angles are computed:
//
//   MakeJointLimits Config

#include <iostream>
#include <sstream>
#include <string>

#include "Research/NewFeatureExtraction/BodyParts/JointRanges.h"
#include "SensorUtilities/Files/ReplaceFile.h"

namespace {

bool Save(const JointLimitTable& table, const std::string& path) {
  std::ostringstream bytes;
  table.Write(bytes);
  if (ReplaceFile(path, bytes.str()) == XN_STATUS_OK) return true;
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
