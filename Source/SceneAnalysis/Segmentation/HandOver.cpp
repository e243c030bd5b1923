/*
 * Passes a component on by the overlaps in userMetric1, and leaves the old owner's list alone so
 * that callers can loop over it meanwhile.
 */
#include "SceneAnalysis/Segmentation/HandOver.h"

bool HandOver(ComponentTable& components, SceneUsers& users, ContactMatrix& contacts, int label) {
  Component& component = components[label];
  const int owner = component.userId;
  int heir = 0;
  int64_t largest = 0;
  for (const SceneUser& user : users) {
    // An overlap of zero finds no heir, and on a tie the earlier user wins.
    if (user.id == owner || !user.alive || component.userMetric1[user.id] <= largest) continue;
    largest = component.userMetric1[user.id];
    heir = user.id;
  }
  if (heir == 0) {
    component.userId = 0;
    return false;
  }
  contacts[owner][heir] -= largest;
  users.AttachComponent(users[heir], label, components);
  return true;
}

void RemoveLostComponents(const ComponentTable& components, SceneUser& user) {
  user.ccs.RemoveIf([&](int label) { return components[label].userId != user.id; });
}
