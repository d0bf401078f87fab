/*
 * Builds a repeatable town from a fixed random seed, on a device whose server calls are answered
 * here, and steps it through time. The systems are created first, from the session that begin()
 * makes; the constructor then writes streets, buildings, quests and heroes into the save and
 * starts the board. After that, live() moves the stage and the systems frame by frame and
 * synchronizes about once a minute of town time.
 */
#include "tests/kit/town/living_town.h"
#include "tests/kit/changed_save.h"

#include "base/data/random.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/agents.h"
#include "game/data/records/quest.h"
#include "game/transactions/actions/registry.h"
#include "tests/kit/game_server/link.h"

namespace kit {

namespace {

constexpr double kSyncSeconds = 60;

// The limits add up: a draw of 65 passes 38 and 62 but is below 72, so it gives an office. At
// level 0, max() keeps the lower bound of the suffix from becoming -1.
std::string anyBuilding(base::Random& random, int level) {
  const int32_t draw = random.between(0, 100);
  const char* kind = draw < 38   ? "BuildingHomeBasic_"
                     : draw < 62 ? "BuildingShop_"
                     : draw < 72 ? "BuildingOffice_"
                     : draw < 78 ? "BuildingFactory_"
                                 : "BuildingPark_";
  return kind + std::to_string(random.between(std::max(0, level - 1), level + 1));
}

}  // namespace

base::Task<game::InitEndpointResponse> LivingTown::CallInitEndpointAsync(base::OptText) {
  return base::faulted<game::InitEndpointResponse>(base::Error("offline"));
}
// A server that accepts everything.
base::Task<game::BatchEndpointResponse> LivingTown::CallBatchEndpointAsync(game::BatchEndpointArgs args) {
  const auto answer = std::make_shared<game::BatchResult>();
  for (size_t i = 0; i < args.Batch->Transactions.size(); ++i)
    answer->TransactionResults.push_back(
        std::make_shared<game::TransactionResult>(game::TransactionResultType::Success));
  return base::finished(game::BatchEndpointResponse{200, answer});
}

// Runs while `systems` is being initialized, so `db`, `host` and `device` must stay declared
// before it.
game::CitySession LivingTown::begin() {
  game::RegisterActions();
  if (!db.LoadFile(shippedDefinitions())) throw base::NotFound("The build has made no definitions.");
  device.files = std::make_shared<FilesInMemory>();
  device.start();
  return {db, device.blob(), host, &device.processor()};
}

LivingTown::LivingTown(int buildings, int level, Won won) : systems(begin()) {
  const bool allWon = won == Won::Everything;
  const auto plan = std::make_shared<game::CityData>();
  base::Random random(7);
  // Streets leave 2/3 of the columns and 5/6 of the rows, so 5/9 of the tiles. For 80 buildings
  // that asks for 144 tiles: side 12, with 8 by 10 plots.
  int32_t side = 2;
  while (side * side < buildings * 9 / 5) ++side;
  for (int32_t x = -side / 2; x < side - side / 2; ++x) {
    for (int32_t y = -side / 2; y < side - side / 2; ++y) {
      const bool road = (x + side) % 3 == 0 || (y + side) % 6 == 0;
      const int32_t index = game::TileCoordinates::Index(x, y);
      // Only plots beside the streets count down `buildings`; those left over stay empty.
      const std::string id = road              ? "BuildingRoad_0"
                             : buildings-- > 0 ? anyBuilding(random, level)
                                               : game::TileData::kEmptyPlotId;
      plan->TileDict.Set(index, std::make_shared<game::TileData>(id, index));
    }
  }
  game::PlayerBlob& blob = device.blob();
  for (const char* flag : {"cars", "recalculating", "complaints"}) blob.Flags.Set(flag, 1);
  for (const game::ProtoQuest& quest : db.GetDataByType<game::ProtoQuest>()) {
    // Marks only the quests that end a chain, not the ones before them.
    if (allWon && quest.nextQuestId.empty()) blob.CompletedQuest.SetValue(quest.id);
  }
  for (const game::ProtoCitizen& kind : db.GetDataByType<game::ProtoCitizen>()) {
    if (!allWon || kind.Type != game::CitizenType::HERO) continue;
    const auto hero = std::make_shared<game::CitizenData>();
    hero->Id = kind.id, hero->Number = blob.Citizens.Count() + 1, hero->Level = 1;
    blob.Citizens.Add(hero);
  }
  blob.Cities.Set("0", plan);
  kit::acceptSave(device.processor());
  board.Start().value();
}

// Replaces the tile directly in the city's data, without a transaction.
void LivingTown::put(game::TileCoordinates tile, const std::string& building) {
  board.City()->TileDict.Set(tile.index, std::make_shared<game::TileData>(building, tile.index));
}

// Takes whole frames, so it can overshoot: live(1, 0.3) runs four, or 1.2 seconds. The time since
// the last sync carries over between calls.
void LivingTown::live(double seconds, double frame) {
  for (; seconds > 0; seconds -= frame) {
    if ((secondsSinceSync_ += frame) > kSyncSeconds) {
      secondsSinceSync_ = 0;
      device.processor().SynchronizeAsync();
    }
    stage.frame(frame);
    systems.Update(static_cast<float>(frame));
  }
}

// Asks only after each lived second, so even known rates cost one.
void LivingTown::runUntilRatesAreKnown() {
  do live(1, 1.0 / 60);
  while (rates.Simulating());
}

int64_t LivingTown::collected(const std::string& item) {
  int64_t total = device.blob().GetInventoryAmount(item);
  for (const auto& [tile, held] : board.City()->TapToCollect) total += held->Payload.valueOr(item, 0);
  return total;
}

}  // namespace kit
