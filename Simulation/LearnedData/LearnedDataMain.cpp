// Writes the learned search's data files into a folder:  MakeLearnedData FOLDER

#include <iostream>

#include "Research/NewFeatureExtraction/LearnedSearch/LbsModel.h"
#include "SensorUtilities/Files/ReplaceFile.h"
#include "Simulation/LearnedData/ExampleDatabase.h"
#include "Simulation/LearnedData/ParameterFile.h"

namespace {

// The test uses 150, so sizes that hold there are means, not totals.
constexpr int FigureCount = 8000;

bool Write(const std::string& path, const EntryTree& file) {
  if (ReplaceFile(path, file.Bytes()) == XN_STATUS_OK) return true;
  std::cerr << "Couldn't write " << path << "\n";
  return false;
}

}  // namespace

int main(int argc, char** argv) {
  if (argc != 2) {
    std::cerr << "Usage: " << argv[0] << " FOLDER\n";
    return 2;
  }
  const std::string folder = argv[1];
  // The same names serve for writing and for loading below, so the two can't drift apart.
  LbsSettings settings;
  settings.DatabaseFilename = "LbsDatabase.lbd";
  settings.ParameterFilename = "LbsParameters";

  // Each resolution has its own window and so its own file, while the database is written once.
  // The first failed write ends the program with 1; a wrong call ends it with 2.
  for (const int resolution : {QQQVGA, QQVGA, QVGA}) {
    const std::string name = LbsParameters::FileName(settings.ParameterFilename, resolution);
    if (!Write(folder + "/" + name, Simulation::MakeParameterFile(resolution))) return 1;
  }
  // This must come before the model is created, which loads from the same folder.
  if (!Write(folder + "/" + settings.DatabaseFilename, Simulation::MakeExampleDatabase(FigureCount))) return 1;
  // Loading checks the files, and leaves the index beside them.
  return LbsModel::Create(settings, folder, Simulation::DeviceShiftTables()) ? 0 : 1;
}
