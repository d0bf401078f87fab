// Merges buildings of one kind into fewer of the next level. The results are on the first targets, the others become
// empty plots. An odd last one is unchanged.
#pragma once

#include "game/data/records/tile_coordinates.h"
#include "game/transactions/actions/action.h"
#include "game/transactions/actions/currency_change_event.h"

namespace game {

// Every five buildings become three, and of the rest every two become one. The interface previews a merge with this.
struct MergeYield {
  int32_t merged = 0;        // of the given buildings
  int32_t results = 0;       // better buildings
  int32_t withoutBonus = 0;  // of these; the others are a bonus, one for each five

  static constexpr MergeYield Of(int32_t count) {
    const int32_t fives = count / 5, pairs = count % 5 / 2;
    return {5 * fives + 2 * pairs, 3 * fives + pairs, 2 * fives + pairs};
  }
};

// One tile of a merge.
struct MergeTilesAction {
  int32_t X = 0;
  int32_t Z = 0;

  TileCoordinates Coord() const { return TileCoordinates(X, Z); }
};

struct MergeTilesResult final : CurrencyResult {
  std::optional<game::CurrencyChangeEvent> CurrencyChangeEvent;

  using CurrencyResult::CurrencyResult;
  std::span<const game::CurrencyChangeEvent> Events() const override {
    return {CurrencyChangeEvent ? &*CurrencyChangeEvent : nullptr, CurrencyChangeEvent ? 1u : 0u};
  }
  std::string ToString() const override { return DescribeResult("MergeTilesResult", *this); }
};

struct MergeTiles final : Action<Loss::Major> {
  std::string CityId;
  std::string TileId;                     // building on all targets
  std::vector<MergeTilesAction> Actions;  // the targets in the player's order

  MergeTiles() = default;
  // Throws BadArgument if the city or the targets are empty. Targets are packed tile indices.
  MergeTiles(std::string cityId, std::string tileId, const std::vector<int32_t>& targets);

  // The price in coins for merging `count` buildings.
  static int32_t GetMergeCost(const IProtoDatabase& db, const PlayerBlob& blob, const std::string& tileId,
                              int32_t count);

  std::string ToString() const override { return DescribeAction("MergeTiles", CityId, TileId, Actions.size()); }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS(MergeTilesAction);
CITY_FIELDS_DERIVED(MergeTilesResult, TransactionResult, 113);
CITY_FIELDS_DERIVED(MergeTiles, Transaction, 488);
