/*
 * Merges equal buildings of a city into fewer, upgraded ones, for coins. Process first makes sure
 * that the targets still hold the expected buildings and looks up what it needs, then lets
 * mergeBuildings replace the tiles. Counts, score, payment, quests and daily tasks follow, and
 * they rely on the new tiles or on the yield. MergeYield, worked out from the number of targets,
 * ties these steps together: how many buildings are used up and how many come out.
 */
#include "game/transactions/actions/merge_tiles.h"

#include <set>

#include "game/data/progress/daily_task_helper.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/building.h"
#include "game/transactions/actions/buildings.h"
#include "game/transactions/actions/credit.h"

namespace game {

MergeTiles::MergeTiles(std::string cityId, std::string tileId, const std::vector<int32_t>& targets)
    : CityId(Required(std::move(cityId), "City Id is invalid!")), TileId(std::move(tileId)) {
  // The order of the targets is kept, and it matters: the upgraded buildings end up on the first
  // ones.
  for (const int32_t tileIndex : Required(targets, "Merge Targets are invalid!")) {
    const TileCoordinates tile(tileIndex);
    Actions.push_back({tile.x, tile.y});
  }
}

// Multiplies before halving, so that only the total is rounded down: 3 buildings with an upgrade
// cost of 5 make 15 / 2 = 7, not 3 * 2 = 6. The 64-bit product cannot overflow where a 32-bit one
// could, and a cost beyond the 32-bit range is cut to its maximum.
int32_t MergeTiles::GetMergeCost(const IProtoDatabase& db, const PlayerBlob& blob, const std::string& tileId,
                                 int32_t count) {
  const int64_t cost = int64_t{count} * ProtoBuilding::Find(db, tileId).GetUpgradeCost(db, blob) / 2;
  return static_cast<int32_t>(std::min<int64_t>(cost, std::numeric_limits<int32_t>::max()));
}

// The better buildings are on the first targets, and share the residents. The other targets become open land.
static void mergeBuildings(CityData& cityData, const std::vector<MergeTilesAction>& targets, const MergeYield& yield,
                           const std::string& upgraded, const std::string& openLand) {
  int32_t population = 0;  // without an odd last building, which keeps its own people
  for (int32_t i = 0; i < yield.merged; ++i) population += TileDataAt(cityData, targets[i].Coord().index)->Population;
  // Needs at least one result, or this divides by zero; Process refuses a yield without results
  // before it calls this function.
  const int32_t share = population / yield.results;
  for (int32_t i = yield.merged - 1; i >= 0; --i) {
    const int32_t tileIndex = targets[i].Coord().index;
    if (i >= yield.results) {
      cityData.TileDict.Set(tileIndex, std::make_shared<TileData>(openLand, tileIndex));
      continue;
    }
    // A copy, so that the upgraded building keeps the other values of the one that stood here,
    // such as its seed.
    const auto tileData = std::make_shared<TileData>(*TileDataAt(cityData, tileIndex));
    tileData->Id = upgraded;
    // The last result takes what the division leaves over, so that nobody is lost: 10 people in 3
    // buildings become 3, 3 and 4.
    tileData->Population = i == yield.results - 1 ? population - share * (yield.results - 1) : share;
    tileData->Bonus = i == yield.withoutBonus;  // only the first bonus building shines
    cityData.TileDict.Set(tileIndex, tileData);
  }
}

Outcome MergeTiles::Process(Turn& turn) {
  const auto cityData = turn.City(CityId);
  if (!cityData) return TransactionResultType::UnknownCity;

  // Another device may have merged them, or put other houses there, which must not be merged in their place.
  uint32_t seedsHash = 0;
  for (const MergeTilesAction& target : Actions) {
    const auto tileData = TileDataAt(*cityData, target.Coord().index);
    // Depends on the order as well as on the seeds. The 1 added to a seed tells a building with
    // seed 0 from a missing one, which adds 0. Seeds 4 and 9 give 5 * 1000003 + 10 = 5000025;
    // without the second building it is 5000015. The arithmetic is unsigned, so it may wrap
    // around.
    seedsHash =
        seedsHash * 1000003 + (tileData && tileData->Id == TileId ? static_cast<uint32_t>(tileData->Seed) + 1 : 0);
  }
  // Ends as a success before any tile is changed or any coin is taken.
  if (turn.RecordOrCheckLate(std::to_string(seedsHash))) return TransactionResultType::Success;

  std::set<int32_t> targets;
  for (const MergeTilesAction& target : Actions) {
    const auto tileData = TileDataAt(*cityData, target.Coord().index);
    // From here on each target is known to hold a building, which mergeBuildings relies on when it
    // reads the tiles without a check.
    if (!tileData || tileData->Id != TileId) return TransactionResultType::InvalidCityModification;
    // A tile that is listed twice would be emptied and then upgraded: the building would be lost.
    if (!targets.insert(target.Coord().index).second) return TransactionResultType::InvalidCityModification;
  }
  const MergeYield yield = MergeYield::Of(static_cast<int32_t>(Actions.size()));
  // Look up everything that could fail before changing anything.
  const auto* building = turn.ProtoDB.GetDataByTypeAndId<ProtoBuilding>(TileId);
  if (!building) throw base::NotFound("There is no building \"" + TileId + "\" to merge.");
  const std::string upgraded = building->ConstructionData.UpgradeTo;
  // Too few targets give no result, and a building without an upgrade has nothing to turn into.
  if (yield.results == 0 || upgraded.empty()) return TransactionResultType::InvalidCityModification;
  const std::string openLand = EmptyPlotIn(turn.ProtoDB).id;
  turn.Checkpoint();

  mergeBuildings(*cityData, Actions, yield, upgraded, openLand);
  // Has to follow the merge, as the tiles now hold other buildings than before.
  RecountPlaced(turn, *cityData);
  QuestHelper::CityScore(turn.Blob, turn.ProtoDB, turn.Quest);

  // Only the buildings used up are paid for. An odd last one stays as it is and costs nothing.
  const int32_t cost = GetMergeCost(turn.ProtoDB, turn.Blob, TileId, yield.merged);
  const Credit coins = CreditItem(turn, kCoin, -cost, kCreditPrice);

  for (const MergeTilesAction& target : Actions) {
    // Read again, because mergeBuildings has put new objects on the tiles.
    const auto tileData = TileDataAt(*cityData, target.Coord().index);
    QuestHelper::BuildAnyExcept(turn.Blob, turn.ProtoDB, *tileData, turn.Quest);
    QuestHelper::Build(turn.Blob, turn.ProtoDB, *tileData, turn.Quest);
  }
  // Quests are told how many upgraded buildings came out, while the daily task below is told how
  // many of the old kind went in.
  QuestHelper::MergeZone(turn.Blob, turn.ProtoDB, yield.results, upgraded, turn.Quest);
  DailyTaskHelper::Merge(turn.ProtoDB, turn.Blob, yield.merged, TileId);
  DailyTaskHelper::GainCityScore(turn.ProtoDB, turn.Blob);

  auto result = std::make_shared<MergeTilesResult>();
  result->CurrencyChangeEvent.emplace(kCoin, coins, "merge", TileId, "merge_" + std::to_string(yield.merged));
  return turn.Done(std::move(result));
}

}  // namespace game

CITY_TABLE(MergeTilesAction, field<&T::X>("X").wire(1), field<&T::Z>("Z").wire(2));

CITY_TABLE(MergeTilesResult, field<&T::CurrencyChangeEvent>("CurrencyChangeEvent").wire(4));

CITY_TABLE(MergeTiles, field<&T::CityId>("CityId").wire(3), field<&T::TileId>("TileId").wire(4),
           field<&T::Actions>("Actions").wire(5));
