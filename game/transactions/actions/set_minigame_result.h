// Stores the current winnings of a minigame.
#pragma once

#include <algorithm>

#include "game/transactions/actions/action.h"

namespace game {

// The amount won of one item.
struct MinigameResult {
  std::string id;
  int32_t amount = 0;
  int32_t before = 0;  // what the device had before, so that winnings of two devices add up
};

struct SetMinigameResult final : Action<Loss::Major> {
  static constexpr const char* kStartDayId = "_s";  // among the results: the day on which the game began
  int64_t Host = 0;                                 // player whose city has the game; 0 or less: none
  std::string CityId;
  std::string MinigameId;
  std::vector<MinigameResult> Results;  // totals, not only new winnings

  SetMinigameResult() = default;
  SetMinigameResult(int64_t host, std::string cityId, std::string minigameId, std::vector<MinigameResult> results)
      : Host(host),
        CityId(Required(std::move(cityId), "City Id is invalid!")),
        MinigameId(std::move(minigameId)),
        Results(std::move(results)) {}

  bool ClaimsUnearned(std::string_view sold) const override {
    return std::ranges::any_of(Results, [&](const MinigameResult& result) {
      return !result.id.empty() && result.id == sold && result.amount > 0;
    });
  }
  std::string ToString() const override {
    return DescribeAction("SetMinigameResult", Host, CityId, MinigameId, Results.size());
  }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS(MinigameResult);
CITY_FIELDS_DERIVED(SetMinigameResult, Transaction, 482);
