#include "game/city/rates/city_sim_fast.h"

#include <cmath>

#include "game/city/rates/run.h"
#include "game/data/records/building.h"
#include "game/transactions/actions/set_city_currency_per_hour.h"
#include "game/transactions/processor/detached.h"

namespace game {

namespace {
constexpr const char* kReported[] = {"Coin", "EPYellow", "EPGreen", "EPViolet", "EPPink", "EPWhite"};
constexpr const char* kReports = "recalculating";  // the player's flag: from now on rates are stored
constexpr float kLeastProgress = 0.001f;
constexpr int32_t kDeepestLoot = 32;  // tables that lead back to themselves end there
}  // namespace

void CitySimFast::Recalculate() {
  jobs_.clear();
  acc_.clear();
  perTile_.clear();
  minProgress_ = std::max(kLeastProgress, Progress.Value());
  loop_.stop();
  loop_ = {};
  simulating_ = true;
  Progress.SetValue(minProgress_);
}

void CitySimFast::Update() {
  if (board_.visiting()) return Recalculate();
  if (simulating_ && !loop_ && board_.City()) loop_ = session_.StartRoutine(loop(this));
}

engine::Routine CitySimFast::loop(CitySimFast* self) {
  Run run;
  if (const BoardTiles::Tiles* tiles = self->board_.data()) {
    for (const auto& [index, tile] : *tiles) {
      if (tile->Offset != TileReference::O) continue;
      const ProtoBuilding& building = ProtoBuilding::Find(self->db_, tile->Id.value_or(""));
      if (!building.RoutingData) continue;
      run.deliveries.push_back(index);
      run.totalSteps += building.ConstructionData.X * building.ConstructionData.Z + 2;
    }
  }
  run.outings = self->board_.OutingSources();
  run.totalSteps += 4 * static_cast<int32_t>(run.outings.size());

  // The player may go on building, and happiness travels for a while.
  while (run.seconds() < Run::kWaitSeconds || self->happiness_.IsWorking()) {
    const auto passed = static_cast<float>(run.seconds());
    self->Progress.SetValue(self->minProgress_ +
                            passed / (passed + static_cast<float>(Run::kLeastSeconds)) * (1 - self->minProgress_));
    co_yield engine::NextFrame{};
  }
  self->minProgress_ = self->Progress.Value();
  run.started = base::steadyNow();
  co_yield simulate(self, &run);
  while (run.seconds() < Run::kLeastSeconds) {
    self->showProgress(run);
    co_yield engine::NextFrame{};
  }
  self->report();
  co_yield engine::NextFrame{};
  while (self->reporting_ > 0) co_yield engine::NextFrame{};
  self->minProgress_ = 0;
  self->simulating_ = false;
  self->Progress.SetValue(0);
  self->OnSimulatingFinished.raise();
}

// Never ahead of the clock: a run that is done at once fills the bar as calmly as any other.
void CitySimFast::showProgress(const Run& run) {
  const float time = static_cast<float>(run.seconds() / Run::kLeastSeconds);
  const float done = run.totalSteps > 0 ? static_cast<float>(run.steps) / static_cast<float>(run.totalSteps) : time;
  Progress.SetValue(minProgress_ + std::min(done, time) * (1 - minProgress_));
}

const CitySimFast::Yields& CitySimFast::GetTileAcc(int32_t tile) const {
  static const Yields none;
  const Yields* found = perTile_.find(tile);
  return found ? *found : none;
}

bool CitySimFast::unlocked(const std::string& id) const {
  const auto* item = db_.GetDataByTypeAndId<ProtoCityItem>(id);
  return item && board_.Blob() && item->IsUnlocked(db_, *board_.Blob());
}

void CitySimFast::addLoot(int32_t tile, const char* suffix, const std::vector<ProtoCityLootDrop>& drops, float times,
                          bool perTile) {
  for (const ProtoCityLootDrop& drop : drops) {
    if (!drop.ItemId.empty()) grant(tile, drop.ItemId + suffix, drop.Amount * times, perTile);
  }
}

// Counters, locked items and items with a table of their own count under their own name, too.
void CitySimFast::grant(int32_t tile, const std::string& item, float times, bool perTile) {
  Yields expansion;
  expand(expansion, item, times, 0);
  if (!expansion.contains(item)) expansion.set(item, times);
  if (!perTile_.contains(tile)) perTile_.set(tile, Yields());
  const auto add = [](Yields& to, const std::string& id, float value) { to.set(id, to.valueOr(id, 0.0f) + value); };
  for (const auto& [id, value] : expansion) {
    add(acc_, id, value);
    if (perTile) add(*perTile_.find(tile), id, value);
  }
}

void CitySimFast::expand(Yields& into, const std::string& id, float amount, int32_t depth) const {
  if (depth > kDeepestLoot || !unlocked(id)) return;
  const auto* item = db_.GetDataByTypeAndId<ProtoCityItem>(id);
  if (item->LootTable.empty()) {
    into.set(id, into.valueOr(id, 0.0f) + amount);
    return;
  }
  const auto* table = db_.GetDataByTypeAndId<ProtoCityLootTable>(item->LootTable);
  if (!table) return;
  for (const ProtoCityLootDrop& drop : table->FixedDrops) expand(into, drop.ItemId, drop.Amount * amount, depth + 1);

  // One of each group comes, by its weight.
  base::OrderedMap<std::string, float> totals;
  const auto open = [this](const ProtoCityLootDrop& drop) { return drop.Weighted && unlocked(drop.ItemId); };
  for (const ProtoCityLootDrop& drop : table->WeightedDrops) {
    if (open(drop))
      totals.set(drop.Weighted->XorGroup, totals.valueOr(drop.Weighted->XorGroup, 0.0f) + drop.Weighted->Weight);
  }
  for (const ProtoCityLootDrop& drop : table->WeightedDrops) {
    const float total = open(drop) ? totals.valueOr(drop.Weighted->XorGroup, 0.0f) : 0;
    if (total != 0) expand(into, drop.ItemId, drop.Amount * amount * drop.Weighted->Weight / total, depth + 1);
  }
}

void CitySimFast::report() {
  std::vector<CurrencyPair> payload;
  for (const char* id : kReported)
    payload.push_back({id, unlocked(id) ? static_cast<int32_t>(std::ceil(acc_.valueOr(id, 0.0f))) : 0});
  acc_.clear();
  if (session_.LocalBlob.Flags.Items().valueOr(kReports, 0) > 0 && !board_.visiting()) {
    ++reporting_;
    CommitDetached(session_.Processor,
                   std::make_shared<SetCityCurrencyPerHour>(board_.CityId.Value(), std::move(payload),
                                                            base::OffsetDate::utc(base::utcNow())),
                   [this, alive = life_.ref()] {
                     if (alive) --reporting_;
                   });
  }
  OnReport.raise();
}

}  // namespace game
