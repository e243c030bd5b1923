/*
 * Finds contact by summing, for each user, how much of every other user's former area his
 * components cover now; a sum above TouchingArea between two living users counts. FindTouching has
 * to run first, since FirstTreatment moves components by its matrix.
 */
#include "SceneAnalysis/Segmentation/TouchingUsers.h"

namespace {

bool AreTouching(const SceneUser& user, const SceneUser& other, const ContactMatrix& contacts) {
  return user.id != other.id && user.alive && other.alive && contacts[user.id][other.id] > TouchingArea;
}

}  // namespace

ContactMatrix FindTouching(const ComponentTable& components, SceneUsers& users, const TouchingPairs& pairs) {
  ContactMatrix contacts{};
  for (const SceneUser& user : users)
    for (int label : user.ccs)
      for (int id = 1; id <= MaxUsers; ++id)
        contacts[user.id][id] += components[label].userMetric1[id];

  for (SceneUser& user : users)
    for (SceneUser& other : users)
      if (AreTouching(user, other, contacts)) {
        // Contact has a direction: the row is who covers, the column who is covered. The last
        // match stays.
        user.contactUserId = other.id;
        other.inContact = true;
      }
  // After the overlaps, so that a known pair overrides the contactUserId they gave.
  for (const TouchingPair& pair : pairs) {
    users[pair.secondId].inContact = true;
    users[pair.firstId].contactUserId = pair.secondId;
  }
  return contacts;
}

void FirstTreatment(ComponentTable& components, SceneUsers& users, const ContactMatrix& contacts) {
  for (SceneUser& user : users)
    for (SceneUser& other : users)
      if (AreTouching(user, other, contacts)) users.MoveComponents(user, other, components);
}
