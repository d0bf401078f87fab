// Puts a building into the player's city by an action, as the game does. With a time it is a site that is finished
// then. Throws if the action is refused, for example because the test has edited the save without `acceptSave`. The
// fixtures have it as `place`:
//
//   device.place({4, 4}, "BuildingHome");
//   city.place({-5, 0}, "BuildingPostOffice", 20);  // finished in 20 seconds
#pragma once

#include "base/tasks/clock.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/processor/client_transaction_processor.h"

namespace kit {

inline void place(game::ClientTransactionProcessor& processor, game::TileCoordinates tile, const std::string& building,
                  std::optional<int> secondsToGo = {}) {
  const auto data = std::make_shared<game::TileData>(building, tile.index);
  if (secondsToGo) data->ConstructionTime = base::offsetNow().plusSeconds(*secondsToGo);
  const std::vector changes{game::ModifyCityAction{tile.x, tile.y, data}};
  if (!processor.CommitAsync(std::make_shared<game::ModifyCity>("0", changes)).value()->IsSuccess())
    throw base::BadOperation(building + " was refused.");
}

}  // namespace kit
