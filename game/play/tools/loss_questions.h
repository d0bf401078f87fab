// Questions before something is lost: the storage only counts buildings, so what a building has gained is lost there,
// and a building that makes room for another one is gone.
#pragma once

#include <functional>
#include <string>

namespace game {

class TileData;

bool HasSomethingToLose(const TileData& tileData);
void AskToStore(std::function<void()> store);

// Asks before buildings are torn down to make room for another one.
void AskToReplace(const std::string& names, std::function<void()> replace);

}  // namespace game
