#pragma once

#include "Research/NewFeatureExtraction/BodyParts/JointLimitTable.h"

// The tables of Config/s.dat and Config/h.dat, from how far a human shoulder and hip can swing and twist. It takes too
// long for the start of an application: the program MakeJointLimits writes the files.
JointLimits MakeJointLimits();
