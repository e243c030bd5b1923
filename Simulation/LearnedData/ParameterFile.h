#pragma once

#include "Research/NewFeatureExtraction/LearnedSearch/EntryTree.h"

namespace Simulation {

// The learned search's parameters for one resolution. All three files fit the one database.
EntryTree MakeParameterFile(int resolution);

}  // namespace Simulation
