/*
 * Collects the maps of one resolution for the store's current frame and, by the number of frames
 * back, for those before it.
 */
#include "SensorUtilities/Background/FarfieldFrame.h"

#include "SensorUtilities/Frames/SensorDataStore.h"

FarfieldFrame::FarfieldFrame(SensorDataStore& store, int resolution)
    : timestamp(store.Timestamp()),
      depth(store.GetDepthLevel(resolution)),
      previousDepth(store.GetDepthLevel(resolution, 1)),
      shift{store.GetShiftLevel(resolution), store.GetShiftLevel(resolution, 1), store.GetShiftLevel(resolution, 2)},
      validRect(store.GetResolutionEntry(resolution)) {}
