#pragma once

#include "HandAnalysis/Tracking/ZorHandTracker.h"

// Looks at once for a hand that its tracker has just lost: where it was last seen instead of where it was going. It
// makes no maps of its own but searches those of the hand's tracker. Whoever runs it decides by Validate of
// ZorHandTracker whether what it has found is a hand.
class ZorSatelliteTracker : public ZorHandTracker {
public:
  ZorSatelliteTracker(HandTrackingScene& scene, const ZorHandTracker& hand) : ZorHandTracker(scene), m_hand(hand) {}

  // False when the hand has left the view.
  bool StartAsSatellite(const ZoDepthMapContainer& frame);

  void Validate(const ZoDepthMapContainer&) override {}
  const ZorHandSegmentationState& Maps() const override { return m_hand.Maps(); }

protected:
  void PrepareForSteps(const ZoDepthMapContainer& frame) override;

private:
  const ZorHandTracker& m_hand;
};
