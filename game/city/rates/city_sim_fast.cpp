/*
 * Turns the buildings on the board into hourly yields for the city and its tiles, and reports the
 * currency totals. Recalculate drops the old results and marks a run as due; the next Update
 * starts the routine, which waits, simulates, reports and raises OnSimulatingFinished. Questions
 * that need an answer at once go to a short-lived second object, which goes through the same
 * stages without waiting and keeps its own totals and progress.
 */
#include "game/city/rates/city_sim_fast.h"

#include <cmath>

#include "game/city/loot/loot_tables.h"
#include "game/city/rates/run.h"
#include "game/data/records/building.h"
#include "game/data/records/currencies.h"
#include "game/data/save/player_blob.h"
#include "game/transactions/actions/set_city_currency_per_hour.h"
#include "game/transactions/processor/detached.h"

namespace game {

namespace {
constexpr const char* kRatesStoredFlag = "recalculating";  // a player flag; set once rates are being stored
// Progress 0 means that nothing runs, so a run has to start above it.
constexpr float kMinProgress = 0.001f;

// Guards against a division by 0 in the content, which would spoil all earnings.
int32_t roundedUp(float amount) {
  if (!std::isfinite(amount)) return 0;
  // A float cannot hold 2147483647 exactly, so the limits need a double. 0.2 becomes 1 and 3e9
  // becomes 2147483647.
  return static_cast<int32_t>(std::clamp(std::ceil(static_cast<double>(amount)), -2147483648.0, 2147483647.0));
}
}  // namespace

void CitySimFast::Recalculate() {
  jobs_.clear();
  totals_.clear();
  yieldsByTile_.clear();
  // A restart goes on from the progress shown so far, so the bar does not fall back.
  minProgress_ = std::max(kMinProgress, Progress.Value());
  computeRoutine_.stop();
  computeRoutine_ = {};
  assumedBoard_.Clear();
  isSimulating_ = true;
  Progress.SetValue(minProgress_);
}

void CitySimFast::Update() {
  // Repeated in each frame of a visit: no run starts then, and one is due as soon as it ends.
  if (board_.IsVisiting()) return Recalculate();
  if (isSimulating_ && !computeRoutine_ && board_.City()) computeRoutine_ = session_.StartRoutine(computeRates());
}

void CitySimFast::collectSources(Run& run) const {
  if (const BoardTiles::Tiles* tiles = board_.AllTiles()) {
    for (const auto& [tileIndex, tileData] : *tiles) {
      if (tileData->Offset != TileReference::O) continue;
      const std::string* assumed = assumedBoard_.Assumed().find(tileIndex);
      const ProtoBuilding& building = ProtoBuilding::Find(db_, assumed ? *assumed : tileData->Id.value_or(""));
      if (!building.RoutingData) continue;
      run.deliverySources.push_back(tileIndex);
      // One step per tile and two per building, as addDeliveries counts them: 6 for a building of
      // 4 tiles.
      run.totalSteps += Footprint(building, 0).size() + 2;
    }
  }
  run.outingSources = assumedBoard_.OutingSources();
  run.totalSteps += 4 * static_cast<int32_t>(run.outingSources.size());
}

RouteMapPtr CitySimFast::routesFrom(int32_t source) {
  if (!skipsWaiting_) return routing_.FindAllRoutes(source);
  // Only the short-lived objects of simulateAtOnce get here, so these cached routes are not kept
  // past one calculation.
  if (!assumedBoard_.Assumed().contains(source) || board_.ZoneAt(source) != ZoneType::EMPTY)
    return routing_.Route(source);
  RouteMapPtr& routes = assumedRoutes_[source];
  if (!routes) routes = routing_.RouteIfBuilt(source);
  return routes;
}

static void runToEnd(engine::Routine& work) {
  // Runs nested routines to their end and ignores other waits, such as for the next frame, so all
  // the work happens within this call.
  while (work.step()) {
    const engine::Wait wait = work.takeWait();
    if (wait.nested()) runToEnd(*wait.nested());
  }
}

void CitySimFast::simulateAtOnce() {
  skipsWaiting_ = true;
  Run run;
  collectSources(run);
  engine::Routine routine = simulate(&run);
  runToEnd(routine);
}

void CitySimFast::ComputeJobsAtOnce() {
  CitySimFast trial(session_, board_, routing_, happiness_);
  trial.simulateAtOnce();
  jobs_ = std::move(trial.jobs_);
}

float CitySimFast::coinsWith(const GameboardModelWrapper::Changes& changes) const {
  CitySimFast trial(session_, board_, routing_, happiness_);
  trial.assumedBoard_.Assume(changes);
  trial.simulateAtOnce();
  return trial.totals_.valueOr(kCoin, 0.0f);
}

int32_t CitySimFast::CoinsPerHourGained(const GameboardModelWrapper::Changes& changes) const {
  // Both sides are rounded before subtracting, so the gain matches the whole rates that get
  // reported: going from 10.9 to 11.1 coins counts as 12 - 11 = 1.
  return roundedUp(coinsWith(changes)) - roundedUp(coinsWith({}));
}

engine::Routine CitySimFast::computeRates() {
  Run run;
  collectSources(run);

  // Wait a little, as the player may continue to build, and happiness takes time to spread.
  while (run.Seconds() < Run::kWaitSeconds || happiness_.IsWorking()) {
    const auto elapsedSeconds = static_cast<float>(run.Seconds());
    // The wait has no known end, so the bar nears 1 without reaching it: from 0.001 it stands near
    // 0.25 after 1 second and near 0.5 after 3.
    Progress.SetValue(minProgress_ +
                      elapsedSeconds / (elapsedSeconds + static_cast<float>(Run::kMinSeconds)) * (1 - minProgress_));
    co_yield engine::NextFrame{};
  }
  minProgress_ = Progress.Value();
  run.startedAt = base::steadyNow();
  // ComputeJobsAtOnce may have filled this during the wait, and the job routines skip a source
  // that already has a job.
  jobs_.clear();
  co_yield simulate(&run);
  while (run.Seconds() < Run::kMinSeconds) {
    showProgress(run);
    co_yield engine::NextFrame{};
  }
  report();
  co_yield engine::NextFrame{};
  while (pendingReports_ > 0) co_yield engine::NextFrame{};
  minProgress_ = 0;
  isSimulating_ = false;
  Progress.SetValue(0);
  OnSimulatingFinished.raise();
}

// Limits the progress by time, so that the bar fills calmly even if the run finishes early.
void CitySimFast::showProgress(const Run& run) {
  const float timeShare = static_cast<float>(run.Seconds() / Run::kMinSeconds);
  const float progress =
      run.totalSteps > 0 ? static_cast<float>(run.steps) / static_cast<float>(run.totalSteps) : timeShare;
  // With 8 of 10 steps done after 1.5 of 3 seconds, the time decides and the bar covers half of
  // what was left.
  Progress.SetValue(minProgress_ + std::min(progress, timeShare) * (1 - minProgress_));
}

const CitySimFast::Yields& CitySimFast::GetTileAcc(int32_t tileIndex) const {
  static const Yields noYields;
  const Yields* found = yieldsByTile_.find(tileIndex);
  return found ? *found : noYields;
}

void CitySimFast::addLoot(int32_t tileIndex, const char* suffix, const std::vector<ProtoCityLootDrop>& drops,
                          float times, CountFor countFor) {
  for (const ProtoCityLootDrop& drop : drops) {
    if (!drop.ItemId.empty()) addYield(tileIndex, drop.ItemId + suffix, drop.Amount * times, countFor);
  }
}

// Counters, locked items and items with a loot table are also counted under their own id.
void CitySimFast::addYield(int32_t tileIndex, const std::string& item, float times, CountFor countFor) {
  if (!std::isfinite(times)) return;
  const auto add = [](Yields& to, const std::string& id, float value) { to.set(id, to.valueOr(id, 0.0f) + value); };
  Yields expansion;
  if (board_.Blob()) expansion = LootTables(db_, *board_.Blob(), board_.WithheldItem).AverageYield(item, times);
  if (!expansion.contains(item)) expansion.set(item, times);
  Yields& ofTile = yieldsByTile_[tileIndex];
  for (const auto& [id, value] : expansion) {
    add(totals_, id, value);
    if (countFor == CountFor::CityAndTile) add(ofTile, id, value);
  }
}

void CitySimFast::report() {
  std::vector<CurrencyPair> payload;
  const LootTables loot(db_, board_.Blob() ? *board_.Blob() : session_.LocalBlob, board_.WithheldItem);
  // A currency that is locked or earned nothing is sent as 0 instead of being left out.
  for (const Currency& currency : kCurrencies)
    payload.push_back(
        {currency.id, loot.FindUnlocked(currency.id) ? roundedUp(totals_.valueOr(currency.id, 0.0f)) : 0});
  totals_.clear();
  if (session_.LocalBlob.GetFlag(kRatesStoredFlag) > 0 && !board_.IsVisiting()) {
    ++pendingReports_;
    CommitDetached(
        session_.Processor,
        std::make_shared<SetCityCurrencyPerHour>(board_.CityId.Value(), std::move(payload), base::offsetNow()),
        [this, alive = life_.ref()] {
          // The commit can outlive this object, so the counter is touched only while it is alive.
          if (alive) --pendingReports_;
        });
  }
  OnReport.raise();
}

}  // namespace game
