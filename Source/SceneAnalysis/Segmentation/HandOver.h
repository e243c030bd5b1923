#pragma once

#include "SceneAnalysis/Components/ComponentTable.h"
#include "SceneAnalysis/Users/SceneUsers.h"
#include "SceneAnalysis/Users/TouchingPair.h"

// Gives a component to the living user, other than its owner, of whom it covers most. False when it covers nobody: it
// is nobody's then. It stays in its old owner's list until RemoveLostComponents.
bool HandOver(ComponentTable& components, SceneUsers& users, ContactMatrix& contacts, int label);

// Takes out of the user's list what is no longer his.
void RemoveLostComponents(const ComponentTable& components, SceneUser& user);
