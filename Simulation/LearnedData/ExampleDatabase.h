#pragma once

#include "Research/NewFeatureExtraction/LearnedSearch/EntryTree.h"
#include "SensorUtilities/Frames/ShiftTables.h"

namespace Simulation {

// The tables of the synthetic camera, which sees the figures.
ShiftTables DeviceShiftTables();

// The learned search's database: patches of so many random figures, found and described by the search's own code.
EntryTree MakeExampleDatabase(int figureCount);

}  // namespace Simulation
