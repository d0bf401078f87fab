// Completes quests whose goal the player had reached before they began.
#pragma once

namespace game {

struct ModelRoot;
struct ProtoQuest;

void CompleteReachedQuest(const ModelRoot& root);
void CreditEarlierProgress(const ModelRoot& root, const ProtoQuest& quest);  // call when a quest begins

}  // namespace game
