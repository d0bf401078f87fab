// Completes quests whose goal the player had reached before they began.
#pragma once

namespace game {

class CitySystems;
struct ProtoQuest;

void CompleteReachedQuest(const CitySystems& city);
void CreditEarlierProgress(const CitySystems& city, const ProtoQuest& quest);  // call when a quest begins

}  // namespace game
