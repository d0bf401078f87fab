// The storage only counts buildings, so what a building has gained is lost there: the player is asked first.
#pragma once

#include <functional>
#include <string>

namespace game {

class TileData;

bool HasGained(const TileData& building);
void AskToStore(std::function<void()> store);

// Asks before buildings are torn down to make room for another one.
void AskToReplace(const std::string& names, std::function<void()> replace);

}  // namespace game
