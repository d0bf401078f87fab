/*
 * Empties one tile of the currencies that wait there for a tap and credits them to the player.
 * Process copies the tile's payload, runs each entry through CreditItem and, where that counted
 * something, adds a balance event, quest progress and a discovered id. The entry is then removed
 * from TapToCollect and subscribers are told, so a second tap on the same tile finds nothing to
 * pay.
 */
#include "game/transactions/actions/collect_tap_to_collect_currency.h"

#include "game/data/progress/quest_helper.h"
#include "game/data/records/building.h"
#include "game/transactions/actions/buildings.h"
#include "game/transactions/actions/credit.h"

namespace game {

CollectTapToCollectCurrency::CollectTapToCollectCurrency(std::string cityId, const TileCoordinates& tile,
                                                         const base::OffsetDate& timestamp)
    : TimedAction(timestamp), CityId(Required(std::move(cityId), "City Id is invalid!")), X(tile.x), Z(tile.y) {}

Outcome CollectTapToCollectCurrency::Process(Turn& turn) {
  const auto cityData = turn.City(CityId);
  if (!cityData) return TransactionResultType::UnknownCity;
  turn.Checkpoint();
  const int32_t tileIndex = TileCoordinates::Index(X, Z);
  const auto tileData = TileDataAt(*cityData, tileIndex);
  const std::string buildingId = tileData ? tileData->Id.value_or("") : "";
  auto result = std::make_shared<CollectTapToCollectCurrencyResult>();
  if (const auto* waiting = cityData->TapToCollect.find(tileIndex)) {
    const std::string source = ProtoBuilding::Find(turn.ProtoDB, buildingId).GetZoneTrackingName() + ":" + buildingId;
    const auto payload = (*waiting)->Payload;  // a copy: subscribers may change the city
    for (const auto& [id, amount] : payload) {
      if (id.empty()) continue;
      const Credit credited = CreditItem(turn, id, amount, kCreditTapped);
      // Nothing was gained, so nothing is reported: with 500 coins, a limit of 500 and 40 tapped,
      // the increase is 0, and CreditItem has already handed the rest to RewardSurplus.
      if (credited.counted == 0) continue;
      result->CurrencyChangeEvents.emplace_back(id, credited, "game_grant", source, "tap");
      QuestHelper::Collect(turn.Blob, turn.ProtoDB, id, amount, turn.Quest);
      turn.Blob.DiscoveredIds.Add(id);
    }
  }
  // Runs whether or not an entry was found: a tap on an empty tile still ends in Done, with a
  // result that has no events.
  cityData->TapToCollect.remove(tileIndex);
  cityData->TapToCollectModified.raise(cityData->TapToCollect, TapToCollectModification::REMOVED, tileIndex,
                                       std::nullopt, 0);
  return turn.Done(std::move(result));
}

}  // namespace game

CITY_TABLE(CollectTapToCollectCurrencyResult, field<&T::CurrencyChangeEvents>("CurrencyChangeEvents").wire(5));

CITY_TABLE(CollectTapToCollectCurrency, field<&T::CityId>("CityId").wire(1), field<&T::X>("X").wire(2),
           field<&T::Z>("Z").wire(3));
