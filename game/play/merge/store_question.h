// The storage only counts buildings, so what a building has gained is lost there: the player is asked first.
#pragma once

#include <functional>

namespace game {

class TileData;

bool HasGained(const TileData& building);
void AskToStore(std::function<void()> store);

}  // namespace game
