// The whole line of quests, played by mayors who act at random, but only as the game allows: within their purse, their
// room and their land. None may ever meet a quest that can't be done, and in the end the server has the same story.
#include <gtest/gtest.h>

#include "base/data/random.h"
#include "game/data/progress/buff_helper.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/building.h"
#include "game/data/records/city.h"
#include "game/data/records/loot.h"
#include "game/data/records/project.h"
#include "game/data/records/quest.h"
#include "game/transactions/actions/acknowledge_minigame_result.h"
#include "game/transactions/actions/bank_tap_to_collect_currency.h"
#include "game/transactions/actions/collect_tap_to_collect_currency.h"
#include "game/transactions/actions/complete_project.h"
#include "game/transactions/actions/merge_tiles.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/actions/set_blob_flag.h"
#include "game/transactions/actions/set_city_currency_per_hour.h"
#include "game/transactions/actions/unlock_land_subdivision.h"
#include "game/transactions/actions/view_project.h"
#include "game/transactions/actions/visit_city.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/game_server/world.h"
#include "tests/kit/seeds.h"

namespace backend {
namespace {

using namespace game;

// Plays the line of quests hour by hour with one random mayor. Each hour pays what the buildings
// would earn, then runs eight random deeds, which first check purse, room and open land much as
// the game would. Finished quests are noted through a subscription to the save, which has to be
// renewed whenever the device syncs or restarts. The test goes on until no quest is left or one
// takes too long, and then compares the finished quests with the line and the save with the
// server's.
constexpr const char* kCity = "0";
constexpr ZoneType kZones[] = {ZoneType::HOME, ZoneType::SHOP, ZoneType::OFFICE, ZoneType::FACTORY};

// The deeds ignore most refusals: a deed that can't be done now simply changes nothing, and a
// later hour tries again.
class Mayor : public kit::World {
 public:
  explicit Mayor(uint64_t seed) : random_(seed) {
    phone.kill();
    phone.files = std::make_shared<kit::FilesInMemory>();
    phone.start();
    createPlayer(phone);
    for (const char* card : {"coins_wanted", "helmet_round"}) phone.run<SetBlobFlag>(card, 1);  // not shown here
    phone.processor().SynchronizeAsync().value();  // the first citizens move in, and count
    // Subscribed after the first sync, so quests that end during the setup are not noted. The test
    // reads its line from the quest that is open afterwards, so both begin at the same one.
    watchQuests();
    const auto* cityRecord = db.GetDataByTypeAndId<ProtoCity>("city_0");
    const CityDimensions size = cityRecord->GetDimensions();
    for (int32_t x = size.MinX; x <= size.MaxX; ++x) {
      // All tiles of the city go under the empty id first. The subdivisions then take theirs away,
      // and what is left is the land that is open from the start.
      for (int32_t z = size.MinZ; z <= size.MaxZ; ++z) tilesByPart_[""].insert(TileCoordinates::Index(x, z));
    }
    for (const ProtoSubdivision& part : cityRecord->Subdivisions) {
      for (const ProtoTileCoordinate tile : part.Tiles) {
        tilesByPart_[""].erase(tile.GetIndex());
        tilesByPart_[part.SubdivisionId].insert(tile.GetIndex());
      }
    }
  }

  // A few random things, and then the city earns for an hour.
  void playHour() {
    // The hour passes before it is paid, so the earnings carry the time at its end.
    clock->advance(3600);
    earnForHour();
    // Building and merging are listed twice, so each has a chance of 2 in 12 at a draw, and the
    // others 1 in 12.
    void (Mayor::*const deeds[])() = {&Mayor::buildHouse, &Mayor::buildHouse,     &Mayor::mergeTwins,
                                      &Mayor::mergeTwins, &Mayor::layRoad,        &Mayor::clearTiles,
                                      &Mayor::placeGift,  &Mayor::beginProject,   &Mayor::openLand,
                                      &Mayor::playAtFair, &Mayor::visitNeighbour, &Mayor::storeGifts};
    for (int i = 0; i < 8; ++i) (this->*deeds[randomBelow(std::size(deeds))])();
    // The score can reach its goal without an action that the quest listens to, so such a quest is
    // checked once an hour.
    if (quest() && quest()->goalType == QuestGoalType::CITY_SCORE) recheckQuest();
    // A sync comes every 100 hours and a restart every 37, so they fall together just every 3700
    // hours.
    if (++actCount_ % 100 == 0) interruptBy([this] { phone.processor().SynchronizeAsync().value(); });
    if (actCount_ % 37 == 0) interruptBy([this] { phone.kill(), phone.start(); });
  }

  const ProtoQuest* quest() { return QuestHelper::GetQuest(blob(), db); }
  PlayerBlob& blob() { return phone.blob(); }
  const IProtoDatabase& db = *definitions.get({}, {});
  double playedHours = 0;
  std::vector<std::string> completedQuests;

  int32_t coins() { return blob().Inventory["Coin"]; }
  int32_t score() { return DailyTaskHelper::CalculateCityScore(db, blob()); }
  // Each car brings its coin, and the items of the place that it visited.
  struct Traffic {
    double cars = 0, coins = 0;  // per hour
  };
  Traffic computeTraffic() {
    double cars = 0, gives = 0;
    int32_t places = 0;
    for (const auto& [index, tile] : city().TileDict) {
      const ProtoBuilding* kind = buildingOn(*tile);
      if (!kind) continue;
      // Homes send the cars, and the places below receive them.
      cars += kind->Home ? kind->CarsPerHour : 0;
      if (!kind->OutingData.OutingTarget) continue;
      ++places;
      for (const ProtoCityLootDrop& drop : kind->OutingData.LootDrops) gives += drop.ItemId == "Coin" ? drop.Amount : 0;
    }
    // Cars spread evenly over the places. With 10 cars and two places that give 3 coins and none,
    // an hour brings 10 * (1 + 3 / 2) = 25 coins. Without a place there is no traffic, which also
    // avoids dividing by zero.
    return places ? Traffic{cars, cars * (1 + gives / places)} : Traffic{};
  }
  int32_t earnsAnHour() { return static_cast<int32_t>(computeTraffic().coins); }

 private:
  void watchQuests() {
    questSubscription_ = blob().CompletedQuest.Changed.on(
        [this] { completedQuests.push_back(blob().CompletedQuest.Value().value_or("")); });
  }
  // Whatever the device does in the middle of a quest, the progress is kept.
  void interruptBy(const std::function<void()>& device) {
    const ProtoQuest* before = quest();
    const int32_t progress = blob().QuestProgress.Value();
    // The restart may put another save in place of this one, and loading it must not note a quest
    // twice. So the subscription ends before and a new one begins after.
    questSubscription_.end();
    device();
    watchQuests();
    EXPECT_EQ(quest(), before);
    EXPECT_EQ(blob().QuestProgress.Value(), progress);
  }

  CityData& city() { return **blob().Cities.TryGetValue(kCity); }
  // Gives null for tiles that are not the origin of a building, so a large building is met once,
  // and for ids that are no building.
  const ProtoBuilding* buildingOn(const TileData& tile) const {
    return tile.Offset == TileReference::O ? db.GetDataByTypeAndId<ProtoBuilding>(tile.Id.value_or("")) : nullptr;
  }
  int32_t randomBelow(size_t count) { return random_.between(0, static_cast<int32_t>(count)); }

  std::vector<int32_t> findTiles(const std::function<bool(const TileData&)>& fits) {
    std::vector<int32_t> found;
    for (const auto& [id, tiles] : tilesByPart_) {
      // Tiles on land that is still locked are left out, so no deed can build, merge or clear
      // there.
      if (!id.empty() && !city().UnlockedSubdivisions.Contains(id)) continue;
      for (const int32_t index : tiles) {
        const auto* tile = city().TileDict.TryGetValue(index);
        if (tile && fits(**tile)) found.push_back(index);
      }
    }
    return found;
  }
  std::vector<int32_t> tilesOf(const std::string& id) {
    return findTiles([&](const TileData& tile) { return tile.Offset == TileReference::O && tile.Id == id; });
  }
  int32_t roomInZone(ZoneType zone) {
    const auto zoneTiles = findTiles([&](const TileData& tile) {
      const ProtoBuilding* kind = buildingOn(tile);
      return kind && kind->ZoneData && kind->ZoneData->Type == zone;
    });
    // With a cap of 10 and 7 buildings in the zone, there is room for 3. Buffs can change the cap,
    // so it is computed anew at each call.
    return BuffHelper::Apply(db, blob(), BuffType::ZONE_CAP, 0, zone) - static_cast<int32_t>(zoneTiles.size());
  }

  // The index must belong to a tile in the city, as those from `findTiles` do. If the change costs
  // more than the purse holds, nothing is sent and the answer is false.
  bool placeBuilding(int32_t index, const std::string& id) {
    const auto tile = std::make_shared<TileData>(id, index);
    if (ModifyCity::GetCost(db, blob(), city().TileDict.TryGetValue(index)->get(), tile.get()) > coins()) return false;
    const TileCoordinates coordinates(index);
    return phone.run<ModifyCity>(kCity, std::vector{ModifyCityAction{coordinates.x, coordinates.y, tile}})->IsSuccess();
  }
  void placeAnywhere(const std::string& id) {
    // A full town simply places nothing; `clearTiles` makes room again.
    const auto free = tilesOf(TileData::kEmptyPlotId);
    if (!free.empty()) placeBuilding(free[static_cast<size_t>(randomBelow(free.size()))], id);
  }

  // ---- what a mayor can do ----
  void buildHouse() {
    const ZoneType zone = kZones[randomBelow(std::size(kZones))];
    if (roomInZone(zone) > 0) placeAnywhere(ProtoBuilding::GetCake2(db, zone, 0)->id);
  }
  void layRoad() { placeAnywhere("BuildingRoad_0"); }
  // Surplus streets, and now and then a house.
  void clearTiles() {
    const auto roads = tilesOf("BuildingRoad_0"), free = tilesOf(TileData::kEmptyPlotId);
    // Roads are laid without a limit and would in time fill all plots. When fewer than 8 are free,
    // one road is removed, so that houses and gifts still find a place.
    if (free.size() < 8 && !roads.empty())
      placeBuilding(roads[static_cast<size_t>(randomBelow(roads.size()))], TileData::kEmptyPlotId);
    const auto cottages = tilesOf("BuildingHomeBasic_0");
    // More than two are needed, so at least two cottages remain and can still be merged.
    if (randomBelow(10) == 0 && cottages.size() > 2) placeBuilding(cottages[0], TileData::kEmptyPlotId);
  }
  void mergeTwins() {
    const int32_t mergeCap = BuffHelper::Apply(db, blob(), BuffType::MERGE_CAP, 0);
    std::map<std::string, std::vector<int32_t>> alike;
    for (const int32_t index :
         findTiles([&](const TileData& tile) { return buildingOn(tile) && buildingOn(tile)->ZoneData; }))
      alike[city().TileDict.TryGetValue(index)->get()->Id.value_or("")].push_back(index);
    for (auto& [id, tiles] : alike) {
      const auto* kind = db.GetDataByTypeAndId<ProtoBuilding>(id);
      const ZoneType zone = kind->ZoneData->Type;
      // Skips the highest buildings, which have nothing to become, and zones that the mayor
      // doesn't build in.
      if (kind->ConstructionData.UpgradeTo.empty() ||
          std::find(std::begin(kZones), std::end(kZones), zone) == std::end(kZones))
        continue;
      // Wants 2 to 5 buildings, but no more than the cap or than there are. With a cap of 3 and a
      // draw of 5, three are merged.
      tiles.resize(std::min<size_t>(tiles.size(), static_cast<size_t>(std::min(mergeCap, 2 + randomBelow(4)))));
      const int32_t count = static_cast<int32_t>(tiles.size());
      // A kind that is too dear or has no twin is passed over, and the next one gets its chance.
      // One merge ends the deed.
      if (count < 2 || MergeTiles::GetMergeCost(db, blob(), id, count) > coins()) continue;
      phone.run<MergeTiles>(kCity, id, tiles);
      return;
    }
  }
  // Places gifts and rewards of the books, first the one that the quest is about.
  void placeGift() {
    std::vector<std::string> waiting;
    for (const auto& [id, amount] : blob().Storage.Items()) {
      // The storage counts placed gifts as well. With an amount of 2 and one on the map, one is
      // still waiting.
      if (amount > static_cast<int32_t>(tilesOf(id).size())) waiting.push_back(id);
    }
    const auto found = std::ranges::find(waiting, quest() ? quest()->goalTileId : "");
    if (!waiting.empty()) placeAnywhere(found == waiting.end() ? waiting[0] : *found);
  }
  // Now and then puts placed gifts back into the storage; very rarely all houses of a kind.
  void storeGifts() {
    // A copy, since putting gifts back changes the save during the loop.
    const auto gifts = blob().Storage.Items();
    for (const auto& [id, amount] : gifts) {
      if (const auto tiles = tilesOf(id); !tiles.empty() && randomBelow(4) == 0)
        placeBuilding(tiles[0], TileData::kEmptyPlotId);
    }
    // One call in 2000 clears a whole zone, which may undo what a quest has counted. Even then the
    // quest must remain possible.
    if (randomBelow(2000) != 0) return;
    const ZoneType zone = kZones[randomBelow(std::size(kZones))];
    for (const int32_t index : findTiles([&](const TileData& tile) {
           return buildingOn(tile) && buildingOn(tile)->ZoneData && buildingOn(tile)->ZoneData->Type == zone;
         }))
      placeBuilding(index, TileData::kEmptyPlotId);
  }
  void beginProject() {
    if (blob().GetFlag("jobs") < 1) return;
    const auto books = db.GetDataByType<ProtoProjectSchedule>();
    const ProtoProjectSchedule& book = books[static_cast<size_t>(randomBelow(books.size()))];
    if (!blob().DiscoveredIds.Contains(book.ItemId)) return;
    // Viewed before the choice is read below, as the player would see the page first.
    phone.run<ViewProject>(book.id);
    const auto step = static_cast<size_t>(blob().ProjectScheduleProgress.Items().valueOr(book.id, 0));
    if (step >= book.ProjectChoices.size()) return;
    const base::OptText* other = blob().ProjectChoiceNext.TryGetValue(book.id);  // of the two offered
    // If the save names a project for the next page, that one is completed; otherwise the first of
    // the page.
    phone.run<CompleteProject>(book.id, other && *other ? **other : book.ProjectChoices[step].Project1, now());
  }
  void openLand() {
    for (const ProtoSubdivision& part : db.GetDataByTypeAndId<ProtoCity>("city_0")->Subdivisions) {
      // Land without an amount can't be opened by score, so it is skipped. Otherwise it would
      // count as reached at once.
      const bool opens = part.UnlockAmount > 0 && score() >= part.UnlockAmount;
      if (opens && !city().UnlockedSubdivisions.Contains(part.SubdivisionId))
        phone.run<UnlockLandSubdivision>(kCity, part.SubdivisionId);
    }
  }
  void playAtFair() {
    if (!tilesOf("BuildingStadiumSoccer").empty()) phone.run<AcknowledgeMinigameResult>(kCity, "Pachinko", now());
  }
  void visitNeighbour() {
    if (BuffHelper::Apply(db, blob(), BuffType::SOCIAL, 0) < 1) return;
    phone.run<VisitCity>(int64_t{2}, kCity, now());
    phone.run<AcknowledgeMinigameResult>(kCity, "PachinkoVisit", now());
  }
  // Any change makes the quest check again what the town has reached already.
  void recheckQuest() {
    const auto free = tilesOf(TileData::kEmptyPlotId);
    // An empty plot is replaced by an empty plot, so the town stays as it is while the action
    // still runs.
    if (!free.empty()) placeBuilding(free[0], TileData::kEmptyPlotId);
  }

  void earnForHour() {
    playedHours += 1;
    const int32_t perHour = earnsAnHour();
    // The extra coin keeps a town without traffic from being stuck with an empty purse, as long as
    // there is a roof to collect it from.
    std::vector<CurrencyPair> earned{{"Coin", 1 + perHour}};
    double guests = computeTraffic().cars, targets = 0;
    std::map<std::string, double> drops;
    for (const auto& [index, tile] : city().TileDict) {
      const ProtoBuilding* kind = buildingOn(*tile);
      if (!kind || !kind->OutingData.OutingTarget) continue;
      ++targets;
      for (const ProtoCityLootDrop& drop : kind->OutingData.LootDrops) drops[drop.ItemId] += drop.Amount;
    }
    for (const auto& [id, amount] : drops) {
      const auto* item = db.GetDataByTypeAndId<ProtoCityItem>(id);
      // Coins are already in `perHour`, and locked items are not given out. Their rest doesn't
      // grow either while they are locked.
      if (id == "Coin" || !item->IsUnlocked(db, blob())) continue;
      // The fraction is carried over to the next hour. At 0.4 items an hour the rest goes 0.4,
      // 0.8, 1.2: the third hour pays one item and keeps 0.2. Rounding each hour would never pay
      // it.
      double& left = unpaidItems_[id] += guests * amount / targets;
      const auto whole = static_cast<int32_t>(left);
      left -= whole;
      if (whole > 0) earned.push_back({id, whole});
    }
    // The item waits on a roof, and a tap collects it.
    const auto roofs =
        findTiles([&](const TileData& tile) { return buildingOn(tile) && buildingOn(tile)->OutingData.OutingTarget; });
    // Without a place to visit there is no roof to tap, and this hour brings nothing.
    if (!roofs.empty()) {
      const TileCoordinates roof(roofs[0]);
      using Bank = BankTapToCollectCurrency;
      // The earnings must be put on the roof before the tap can collect them from the same tile.
      phone.run<Bank>(kCity, std::vector{ModifyTapToCollectBankAction{roof.x, roof.y, earned}},
                      Bank::CollectReason::NORMAL, now());
      phone.run<CollectTapToCollectCurrency>(kCity, roof, now());
    }
    // Tells the save the present rate, as building and merging have changed it since the last
    // hour.
    phone.run<SetCityCurrencyPerHour>(kCity, std::vector<CurrencyPair>{{"Coin", perHour}}, now());
  }

  base::Random random_;
  base::Subscription questSubscription_;
  int actCount_ = 0;
  // By subdivision id; the empty id holds the land that is open from the start.
  std::map<std::string, std::set<int32_t>> tilesByPart_;
  // Fractions of items, below one after each payment.
  std::map<std::string, double> unpaidItems_;
};

TEST(WholeStory, EveryQuestCanBeDoneWhateverThePlayerDoesMeanwhile) {
  kit::forSeeds(1, [](uint64_t seed) {
    Mayor mayor(seed);
    sdk::Config::SetCurrent(std::make_shared<sdk::Config>());
    std::vector<std::string> line;
    // Follows the quests from the one that is open now, before any is played, as this is the order
    // expected at the end.
    for (const ProtoQuest* quest = mayor.quest(); quest;
         quest = mayor.db.GetDataByTypeAndId<ProtoQuest>(quest->nextQuestId))
      line.push_back(quest->id);
    const bool tells = std::getenv("CITY_STORY") != nullptr;
    size_t before = 0;
    // Counts hours since the last finished quest, not all hours. A quest that is still open after
    // about 20000 of them is taken as impossible.
    for (int idle = 0; mayor.quest() && idle < 20000; ++idle) {
      mayor.playHour();
      if (mayor.completedQuests.size() == before) continue;
      before = mayor.completedQuests.size(), idle = 0;
      if (tells)
        std::fprintf(stderr, "%s after %.0f h: score %d, %d/h, %d coins\n", mayor.completedQuests.back().c_str(),
                     mayor.playedHours, mayor.score(), mayor.earnsAnHour(), mayor.coins());
    }
    // The message is built just when the check fails, and then there is a quest whose id can be
    // read.
    ASSERT_EQ(mayor.quest(), nullptr) << mayor.quest()->id << " cannot be completed";
    EXPECT_EQ(mayor.completedQuests, line) << "each quest once, in order";
    // Sends what has happened since the last sync; the server's checksum would otherwise belong to
    // an older save.
    mayor.phone.processor().SynchronizeAsync().value();
    EXPECT_EQ(mayor.blob().ComputeChecksum(), mayor.storedChecksum());
  });
}

}  // namespace
}  // namespace backend
