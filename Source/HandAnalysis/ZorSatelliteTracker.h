#pragma once

#include "ZorHandTracker.h"

// Goes on looking for a hand that its tracker has just lost, where the hand should be by now. It makes no maps of its
// own but searches those of the hand's tracker. Whoever runs it decides by Validate of ZorHandTracker whether what it
// has found is a hand.
class ZorSatelliteTracker : public ZorHandTracker {
public:
  ZorSatelliteTracker(HandTrackingScene& scene, const ZorHandTracker& hand) : ZorHandTracker(scene), m_hand(hand) {}

  // False when the hand should be out of view.
  bool StartAsSatellite(const ZoDepthMapContainer& frame);

  void Validate(const ZoDepthMapContainer&) override {}
  const ZorHandSegmentationState& Maps() const override { return m_hand.Maps(); }

protected:
  void PrepareForSteps(const ZoDepthMapContainer& frame) override;

private:
  const ZorHandTracker& m_hand;
};
