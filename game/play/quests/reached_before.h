// Completes quests whose goal the player had reached before they began.
#pragma once

namespace game {

struct ModelRoot;
struct ProtoQuest;

void CountReached(const ModelRoot& root);
void CountExisting(const ModelRoot& root, const ProtoQuest& quest);  // call when a quest begins

}  // namespace game
