// Stores what a minigame under way has won so far.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

// What was won of one item.
struct MinigameResult {
  std::string id;
  int32_t amount = 0;
};

struct SetMinigameResult final : Action<Loss::Major> {
  int64_t Host = 0;  // player whose city the game stands in; not positive: none
  std::string CityId;
  std::string MinigameId;
  std::vector<MinigameResult> Results;  // everything won, not only what is new

  SetMinigameResult() = default;
  SetMinigameResult(int64_t host, std::string cityId, std::string minigameId, std::vector<MinigameResult> results)
      : Host(host),
        CityId(needed(std::move(cityId), "City Id is invalid!")),
        MinigameId(std::move(minigameId)),
        Results(std::move(results)) {}

  std::string ToString() const override { return shown("SetMinigameResult", Host, CityId, MinigameId, Results.size()); }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS(MinigameResult);
CITY_FIELDS_BELOW(SetMinigameResult, Transaction, 482);
