// Completes quests whose goal the player had reached before they began.
#pragma once

namespace game {

class CitySystems;
struct ProtoQuest;

void CompleteReachedQuest(const CitySystems& systems);
void CreditEarlierProgress(const CitySystems& systems, const ProtoQuest& quest);  // call when a quest begins

}  // namespace game
