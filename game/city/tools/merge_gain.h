// What a merge or a new shop changes in the city's earnings, before the player pays for it.
#pragma once

#include <optional>
#include <vector>

#include "game/city/board/gameboard_model.h"
#include "game/city/rates/city_sim_fast.h"

namespace game {

// Coins an hour that the city gains if these buildings merge; negative for a loss. The better ones take the places of
// the first in the group, as in HeldBuilding::MergeTargets.
int32_t MergeGain(const IProtoDatabase& db, const ITileGetter& board, const CitySimFast& rates,
                  const std::vector<int32_t>& group);

constexpr int32_t kHighPriceCoins = 1000;  // a cheaper merge needs no second thought

// What the game says about a merge before the player decides.
struct MergeAdvice {
  std::optional<int32_t> gain;  // coins an hour; null for a cheap merge that pays
  bool carriesTwin = false;     // of two buildings, the other one should be carried: `gain` is for that
};
MergeAdvice AdviseMerge(const IProtoDatabase& db, const GameboardModel& board, const CitySimFast& rates,
                        const std::vector<int32_t>& group);

// What the game says about planned shops and offices.
struct ShopAdvice {
  int32_t gain = 0;                      // coins an hour
  std::optional<int32_t> paysFromLevel;  // 1: at once; null: at no level
};
ShopAdvice AdviseShops(const IProtoDatabase& db, const CitySimFast& rates, const GameboardModelWrapper::Changes& plan);

}  // namespace game
