// The player may have done before anybody asked for it what his quest asks for.
#pragma once

namespace game {

struct ModelRoot;
struct ProtoQuest;

void CountReached(const ModelRoot& root);
void CountWhatIsThere(const ModelRoot& root, const ProtoQuest& quest);  // when a new one begins

}  // namespace game
