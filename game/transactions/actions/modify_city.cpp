/*
 * Applies a list of tile changes to a city as one action. Process first checks all the changes and
 * gives up at the first invalid one, then sets the tiles one by one while adding up the price, and
 * only after that recounts the city, books the coins once and reports new buildings to the quests.
 * GetPushability and CorrectFutureTime deal with sites in the same list whose finish time is too
 * far ahead.
 */
#include "game/transactions/actions/modify_city.h"

#include <algorithm>
#include <map>

#include "base/data/saturating_add.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/building.h"
#include "game/data/save/blob_fields.h"
#include "game/transactions/actions/buildings.h"
#include "game/transactions/actions/credit.h"
#include "game/transactions/actions/late_building.h"
#include "game/transactions/processor/future_times.h"

namespace game {

// The new value minus the old one: replacing a building worth 100 by one worth 250 costs 150, and
// the reverse gives -150.
int32_t ModifyCity::GetCost(const IProtoDatabase& db, const PlayerBlob& blob, const TileData* oldTile,
                            const TileData* newTile) {
  if (!oldTile || !newTile) return 0;
  // Only the first tile of a footprint has the building's value; the others count as empty plots.
  const auto worth = [&](const TileData& tileData) {
    const std::string id = tileData.Offset == TileReference::O ? tileData.Id.value_or("") : EmptyPlotIn(db).id;
    return ProtoBuilding::Find(db, id).GetCost(db, blob);
  };
  return worth(*newTile) - worth(*oldTile);
}

// True for sites with a finish time far in the future, from a wrong clock; they would never be finished.
static bool isNeverReady(const ModifyCityAction& change) {
  return change.Data && change.Data->ConstructionTime > LatestPossible().plus(kLongestWait);
}

Pushability ModifyCity::GetPushability(const OperationContext&) const {
  return std::ranges::any_of(Actions, isNeverReady) ? Pushability::WantsRebase : Pushability::Ready;
}

void ModifyCity::CorrectFutureTime() {
  for (ModifyCityAction& change : Actions) {
    if (!isNeverReady(change)) continue;
    // Data is shared and may be the object that the city keeps, so the time is changed in a copy.
    change.Data = change.Data->Clone();
    change.Data->ConstructionTime = TileData::kReadyToUnwrap;
  }
}

Outcome ModifyCity::Process(Turn& turn) {
  const auto cityData = turn.City(CityId);
  if (!cityData) return TransactionResultType::UnknownCity;
  for (const ModifyCityAction& change : Actions) {
    if (!change.Data) return TransactionResultType::InvalidCityModification;
    // A missing or outdated id changes when the save is loaded, and with it the checksum.
    change.Data->Id = TileData(base::Value::map({{"n", change.Data->Id.value_or("")}})).Id;
    // For an accepted action `before` stays null, which counts as unchanged, so the old content is
    // not checked. Otherwise a tile with unknown content must keep its id and seed.
    const auto before = turn.WasAccepted() ? nullptr : TileDataAt(*cityData, change.Coord().index);
    const bool isUnchanged = !before || (before->Id == change.Data->Id && before->Seed == change.Data->Seed);
    if (!isUnchanged && IsUnknown(turn.ProtoDB, *before)) return TransactionResultType::InvalidCityModification;
  }
  // Both loops below use this list and not Actions, so a change left out here is neither set nor
  // charged.
  const std::vector<ModifyCityAction> changes = FindPossibleChanges(turn, *cityData, Actions);
  turn.Checkpoint();

  auto& errands = turn.Blob.CitizenActions;
  int32_t cost = 0;
  std::map<std::string, int32_t> newlyBuilt;  // new finished buildings by id, each counted at its first tile
  for (const ModifyCityAction& change : changes) {
    const int32_t tileIndex = change.Coord().index;
    // Read anew for each change, so a second change of the same tile is priced against the first.
    const auto before = TileDataAt(*cityData, tileIndex);
    const std::string id = change.Data->Id.value_or("");
    const bool wasBuilt = before && before->ConstructionTime.isNone(),
               willBeBuilt = change.Data->ConstructionTime.isNone();
    const bool isSameBuilding = wasBuilt && willBeBuilt && before->Id.value_or("") == id;
    // A moved house gives -1 and +1, which cancel out. A site that is finished gives only +1,
    // because its construction time kept it out of `wasBuilt`.
    if (wasBuilt && before->Offset == TileReference::O) --newlyBuilt[before->Id.value_or("")];
    if (willBeBuilt && change.Data->Offset == TileReference::O) ++newlyBuilt[id];
    cost = base::saturatingAdd(cost, GetCost(turn.ProtoDB, turn.Blob, before.get(), change.Data.get()));
    if (change.Data->Population == 0) {
      change.Data->Population = StartingPopulation(turn.ProtoDB, change.Data->Id.value_or(""));
    }
    cityData->TileDict.Set(tileIndex, change.Data);
    // Errands end unless the same finished building stays on the tile. The loop runs backwards so
    // that a removal skips no entry.
    for (int32_t i = errands.Count(); !isSameBuilding && i-- > 0;) {
      if (errands[i]->Tile == tileIndex) errands.RemoveAt(i);
    }
  }
  RecountPlaced(turn, *cityData);
  QuestHelper::CityScore(turn.Blob, turn.ProtoDB, turn.Quest);
  CreditItem(turn, kCoin, -cost, kCreditPrice);

  // Buildings that were only moved, rotated or painted do not count as built.
  for (const ModifyCityAction& change : changes) {
    const bool isBuilt = change.Data->ConstructionTime.isNone() && change.Data->Offset == TileReference::O;
    // Each report uses up one of the count: with two new houses and a moved one it is 2, so only
    // the first two of these three changes are reported.
    if (!isBuilt || newlyBuilt[change.Data->Id.value_or("")]-- <= 0) continue;
    QuestHelper::BuildAnyExcept(turn.Blob, turn.ProtoDB, *change.Data, turn.Quest);
    QuestHelper::Build(turn.Blob, turn.ProtoDB, *change.Data, turn.Quest);
  }
  DailyTaskHelper::GainCityScore(turn.ProtoDB, turn.Blob);
  DailyTaskHelper::GainPopulation(turn.ProtoDB, turn.Blob);
  return turn.Done();
}

}  // namespace game

CITY_TABLE(ModifyCityAction, field<&T::X>("X").wire(1), field<&T::Z>("Z").wire(2), field<&T::Data>("Data").wire(3),
           field<&T::Over>("Over").wire(4));

CITY_TABLE(ModifyCity, field<&T::CityId>("CityId").wire(3), field<&T::Actions>("Actions").wire(4));
