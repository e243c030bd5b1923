#pragma once

#include "Research/NewFeatureExtraction/Model/Contours.h"
#include "Research/NewFeatureExtraction/Silhouette/ContourInput.h"
#include "Research/NewFeatureExtraction/Silhouette/ContourJoining.h"
#include "Research/NewFeatureExtraction/Silhouette/ContourLinking.h"
#include "Research/NewFeatureExtraction/Silhouette/ContourParameters.h"
#include "Research/NewFeatureExtraction/Silhouette/EdgeMaps.h"

// Finds the smoothed contours of one user: his silhouette, and the steps inside it, as of an arm in front of the chest.
// Nothing is kept from one run to the next, so one tracer can serve all users.
class ContourTracer {
public:
  ContourTracer(const ContourParameters& parameters, bool useSSE);

  // There are no contours without the user's depth, or in a box of less than two rows or columns.
  void Run(ContourInput input, TracedContours& result);

private:
  void AddContour(const EdgeChain& chain, const ContourInput& input, TracedContours& result) const;

  ContourParameters m_parameters;
  EdgeMaps m_edgeMaps;
  ContourLinking m_linking;
  ContourJoining m_joining;
  EdgeChains m_edges;
};
