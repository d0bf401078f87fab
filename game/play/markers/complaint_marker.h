#pragma once

#include "base/data/event.h"

namespace game {

void CollapseComplaints();               // shrinks open complaints back to a face
base::Event<>& AllHappinessRequested();  // raise it to open the view of all happiness

}  // namespace game
