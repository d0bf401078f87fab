// Animates a merge: the group comes together under the released building and is replaced by the result. The save
// changes at the start.
#pragma once

#include <functional>
#include <memory>

#include "game/city/tools/held_building.h"
#include "game/view/buildings/placement_animation.h"

namespace game {

struct CityRoot;
struct ShownBoard;

// `model`: the held model. `done` is called once the result has been shown.
void PlayMerge(CityRoot& root, std::unique_ptr<HeldBuilding> held, const engine::Ref<engine::SceneObject>& model,
               std::function<void()> done);

// Sets how the next building on that tile appears. Does nothing if no city is shown.
void AnimateNextBuilding(ShownBoard* shown, TileCoordinates tile, const PlacementAnimation::How& how);

// The sound for the level of the merged building; empty if the content has none.
std::string MergeSound(const IProtoDatabase& db, const ProtoBuilding& merged);

}  // namespace game
