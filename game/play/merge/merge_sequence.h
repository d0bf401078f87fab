// What one sees of a merge: the group comes together under the building that was let go, and better ones stand there.
// The save has them from the first moment on.
#pragma once

#include <functional>
#include <memory>

#include "game/city/tools/held_building.h"
#include "game/view/springs_up.h"

namespace game {

struct ModelRoot;

// `model` is what hangs in the hand. `done` comes once the player has seen what became of it.
void PlayMerge(ModelRoot& root, std::unique_ptr<HeldBuilding> held, const engine::Ref<engine::SceneObject>& model,
               std::function<void()> done);

// The next building that the board shows on that tile comes like this.
void ExpectBuilding(const ModelRoot& root, TileCoordinates tile, const SpringsUp::How& how);

// The one that fits the level of what is merged; empty where the content has none.
std::string MergeSound(const IProtoDatabase& db, const ProtoBuilding& merged);

}  // namespace game
