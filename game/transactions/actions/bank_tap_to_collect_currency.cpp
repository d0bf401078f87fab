/*
 * Adds earnings to what waits at each tile and announces the new totals. If a tile cannot hold
 * currency, everything waiting there is credited to the player and the entry is removed. Rewards
 * take the same path but draw on the surplus in the save: an empty first payload moves all of it
 * to one tile, while a named amount is first reduced by what was settled in the meantime.
 */
#include "game/transactions/actions/bank_tap_to_collect_currency.h"

#include "base/data/saturating_add.h"
#include "base/text/number.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/building.h"
#include "game/data/save/reward_surplus.h"
#include "game/transactions/actions/credit.h"

namespace game {

// Coins of this surplus that the player has got in another way since the device ran the action. For older versions.
static int32_t settledSince(Turn& turn, const std::vector<ModifyTapToCollectBankAction>& payloads) {
  const int32_t surplus = RewardSurplus::Of(turn.Blob);
  int32_t surplusThen = 0;
  // Unchanged surplus or an unreadable record means that nothing was settled, so the full amount
  // is banked.
  if (!turn.RecordOrCheckLate(std::to_string(surplus)) || base::parse(turn.Found(), surplusThen) != base::Parse::Ok)
    return 0;
  int32_t bankedCoins = 0;  // may be less: some earlier surplus was never left at a building
  for (const ModifyTapToCollectBankAction& earnings : payloads) {
    for (const CurrencyPair& pair : earnings.Payload)
      bankedCoins = base::saturatingAdd(bankedCoins, pair.Id == kCoin ? pair.Amount : 0);
  }
  // With a surplus of 500 then, 300 coins in the payload and 100 left now, min(500, 300) - 100 =
  // 200 are settled. A surplus that has grown gives 0.
  return std::max(std::min(surplusThen, bankedCoins) - surplus, 0);
}

bool BankTapToCollectCurrency::CanHoldCurrency(const IProtoDatabase& db, const TileData* tileData) {
  const auto* building = db.GetDataByTypeAndId<ProtoBuilding>(tileData ? tileData->Id.value_or("") : "");
  if (!building) return false;
  // Only zones are sorted out by type; a building without zone data can always hold currency.
  if (!building->ZoneData) return true;
  const ZoneType zone = building->ZoneData->Type;
  return zone != ZoneType::EMPTY && zone != ZoneType::ROAD && zone != ZoneType::HOLE;
}

BankTapToCollectCurrency::BankTapToCollectCurrency(std::string cityId,
                                                   std::vector<ModifyTapToCollectBankAction> payloads,
                                                   CollectReason reason, const base::OffsetDate& timestamp)
    : TimedAction(timestamp),
      CityId(Required(std::move(cityId), "City Id is invalid!")),
      Payloads(Required(std::move(payloads), "Payloads are invalid!")),
      Reason(reason) {}

// Another device may have cleared the building since. The save then keeps the coins for another one.
Outcome BankTapToCollectCurrency::leaveSurplus(Turn& turn, CityData& cityData) const {
  turn.Checkpoint();
  // Only the first tile counts here. `Process` has made sure that there is one.
  const int32_t surplus = RewardSurplus::Of(turn.Blob), tileIndex = Payloads.front().Coord().index;
  // Ends as a success with the surplus still in the save, where a later action can pick it up.
  if (surplus <= 0 || !CanHoldCurrency(turn.ProtoDB, TileDataAt(cityData, tileIndex).get())) return turn.Done();
  auto& waiting = cityData.TapToCollect;
  if (!waiting.contains(tileIndex)) waiting.set(tileIndex, std::make_shared<TapToCollectData>());
  auto& payload = waiting.at(tileIndex)->Payload;
  payload.set(kCoin, base::saturatingAdd(payload.valueOr(kCoin, 0), surplus));
  // The coins now wait at the tile. If the save kept the surplus as well, they could be handed out
  // twice.
  RewardSurplus::Forget(turn.Blob);
  cityData.TapToCollectModified.raise(waiting, TapToCollectModification::SET, tileIndex, kCoin,
                                      payload.valueOr(kCoin, 0));
  return turn.Done();
}

Outcome BankTapToCollectCurrency::Process(Turn& turn) {
  const auto cityData = turn.City(CityId);
  if (!cityData) return TransactionResultType::UnknownCity;
  if (IsReward && !Payloads.empty() && Payloads.front().Payload.empty()) return leaveSurplus(turn, *cityData);
  // Rewards are not earnings of the city, so absence is never considered for them.
  const bool wasPaid = !IsReward && WasPaidAsAbsence(turn, Timestamp);
  // Must be worked out before `Forget` below, which clears the surplus it reads.
  int32_t settled = IsReward ? settledSince(turn, Payloads) : 0;
  turn.Checkpoint();
  if (IsReward) RewardSurplus::Forget(turn.Blob);
  for (const ModifyTapToCollectBankAction& earnings : Payloads) {
    const int32_t tileIndex = earnings.Coord().index;
    auto& waiting = cityData->TapToCollect;
    if (!waiting.contains(tileIndex)) waiting.set(tileIndex, std::make_shared<TapToCollectData>());
    // Shares ownership of the entry, so the payload stays valid when the entry is removed further
    // down.
    const auto tap = waiting.at(tileIndex);
    for (const CurrencyPair& pair : earnings.Payload) {
      const std::string id = pair.Id.value_or("");
      // Leaves out only what the city earns during an absence; other items of the same payload are
      // still banked.
      if (wasPaid && EarnsWhileAway(*cityData, id)) continue;
      // The settled coins are used up from tile to tile: 200 settled against two tiles of 150 take
      // 150 and then 50, which banks 0 and 100. A negative amount takes nothing, so `settled`
      // cannot grow.
      const int32_t less = id == kCoin ? std::min(settled, std::max(pair.Amount, 0)) : 0;
      settled -= less;
      // The total never drops below 0: 50 waiting and an amount of -80 leave 0.
      tap->Payload.set(id, std::max(base::saturatingAdd(tap->Payload.valueOr(id, 0), pair.Amount - less), 0));
    }

    if (CanHoldCurrency(turn.ProtoDB, TileDataAt(*cityData, tileIndex).get())) {
      // A second loop, so that listeners hear of a change only when the tile's whole payload is in
      // place.
      for (const CurrencyPair& pair : earnings.Payload) {
        const std::string id = pair.Id.value_or("");
        cityData->TapToCollectModified.raise(waiting, TapToCollectModification::SET, tileIndex, id,
                                             tap->Payload.valueOr(id, 0));
      }
      continue;
    }
    // Goes through all that waits at the tile, including amounts from earlier actions.
    for (const auto& [id, amount] : tap->Payload) {
      // What was not counted makes no progress in quests either.
      if (CreditItem(turn, id, amount, kCreditTapped).counted == 0) continue;
      QuestHelper::Collect(turn.Blob, turn.ProtoDB, id, amount, turn.Quest);
    }
    // Without this, the next earnings for the tile would credit the same amounts again.
    waiting.remove(tileIndex);
    cityData->TapToCollectModified.raise(waiting, TapToCollectModification::REMOVED, tileIndex, std::nullopt, 0);
  }
  // Runs once, after all tiles, and for rewards too.
  CountAbsenceFrom(turn.Blob, *cityData, Timestamp, PaidUntil);
  return turn.Done();
}

}  // namespace game

CITY_TABLE(ModifyTapToCollectBankAction, field<&T::X>("X").wire(1), field<&T::Z>("Z").wire(2),
           field<&T::Payload>("Payload").wire(3));

CITY_TABLE(BankTapToCollectCurrency, field<&T::CityId>("CityId").wire(1), field<&T::Payloads>("Payloads").wire(4),
           field<&T::Reason>("Reason").wire(5), field<&T::IsReward>("IsReward").wire(6),
           field<&T::PaidUntil>("PaidUntil").wire(7));
