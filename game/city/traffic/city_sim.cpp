/*
 * Sends cars from buildings to customers or outings and back, and gathers what they earn. Update
 * works in short steps: waiting times run down, trySend picks targets, depart joins the routes
 * into one trip, and arrive pays the loot of each stop. Earnings pile up in `earned_` or, where
 * the player must tap, in `tapToCollect_`, until CollectAccumulatedGold hands both piles to the
 * save as transactions. Cars refer to buildings by tile index, so the board is asked again
 * whenever one arrives.
 */
#include "game/city/traffic/city_sim.h"

#include "base/tasks/clock.h"
#include "game/data/records/agents.h"
#include "game/data/records/building.h"
#include "game/transactions/actions/bank_tap_to_collect_currency.h"
#include "game/transactions/actions/collect_city_currency.h"
#include "game/transactions/processor/detached.h"

namespace game {

namespace {
constexpr float kBankSeconds = 5, kStep = 0.1f;
constexpr float kNoCar = 0.001f;  // fewer an hour are none
// Ends the search through loot tables that contain each other.
constexpr int32_t kDeepestLoot = 32;
constexpr const char* kUsualCar = "CarSedan";
}  // namespace

// Earnings that are not banked yet are dropped as well.
void CitySim::Reset() {
  cars_.clear();
  waits_.clear();
  earned_.clear();
  tapToCollect_.clear();
}

int32_t CitySim::ActiveCars(int32_t building) const {
  return static_cast<int32_t>(std::ranges::count(cars_, building, &Car::home));
}

void CitySim::Update(float seconds) {
  if (!board_.City() || board_.visiting()) return;
  // A frame of 0.25 seconds runs as 0.1, 0.1 and 0.05. A car reaches at most one stop per step and
  // loses the rest of that step, so long steps would slow trips down.
  for (; seconds > 0; seconds -= kStep) {
    const float step = std::min(seconds, kStep);
    if (board_.AreCarsEnabled()) sendCars(step);
    move(step);
    sinceBanked_ += step;
  }
  if (sinceBanked_ > kBankSeconds) CollectAccumulatedGold();
}

// About as long as it should be, in a bell around it.
float CitySim::delay(float secondsPerTask) {
  // Averages 16 draws, so waits near the middle are far more frequent than extreme ones. If the
  // draws average 500, the sum is 16 and the result is exactly `secondsPerTask`.
  float sum = 0;
  for (int32_t i = 0; i < 16; ++i) sum += static_cast<float>(random(1000)) / 500;
  return secondsPerTask * sum / 16;
}

void CitySim::sendCars(float seconds) {
  const auto each = [&](int32_t source) {
    const CitySimFast::JobData* job = rates_.GetJobData(source);
    if (!job || job->rawCarsSent < kNoCar) return;
    // 120 cars an hour make one every 30 seconds. The check above keeps this from dividing by
    // zero.
    const float secondsPerCar = 3600 / job->rawCarsSent;
    const auto [wait, fresh] = waits_.try_emplace(source);
    // Buildings that begin together do not send in step.
    if (fresh) wait->second = delay(secondsPerCar * static_cast<float>(random(1000)) / 1000);
    if ((wait->second -= seconds) > 0) return;
    // The next wait begins whether or not a car can leave, so a refused car is skipped and not
    // tried again at each step.
    wait->second = delay(secondsPerCar);
    trySend(source, *job);
  };
  for (const int32_t source : board_.OutingSources()) each(source);
  for (const int32_t source : board_.carSources) {
    const TilePtr tile = board_.Get(source);
    // Sources without routing data send outings and have their turn in the loop above.
    if (tile && ProtoBuilding::Find(db_, tile->Id.value_or("")).RoutingData) each(source);
  }
}

void CitySim::trySend(int32_t source, const CitySimFast::JobData& job) {
  const TilePtr tile = board_.Get(source);
  const ProtoBuilding* building = tile ? &ProtoBuilding::Find(db_, tile->Id.value_or("")) : nullptr;
  // The building may be gone since the rates were worked out, or have its full number of cars on
  // the road.
  if (!building || ActiveCars(source) >= building->NumCars) return;
  const RouteMapPtr routes = routing_.FindAllRoutes(source);
  if (!routes) return;  // it is being searched: the next car finds it
  if (!building->RoutingData) {
    std::vector<int32_t> open;  // where there is room for one more
    for (const int32_t target : job.outingTargets) {
      // `front` relies on depart being called with at least one target, as both calls below do.
      // Cars still on their way there, and those already going home, count as guests.
      const auto guests = std::ranges::count_if(cars_, [&](const Car& car) { return car.targets.front() == target; });
      const TilePtr there = board_.Get(target);
      if (there && guests < ProtoBuilding::Find(db_, there->Id.value_or("")).OutingData.MaxCrowd)
        open.push_back(target);
    }
    const RoutingCoord* chosen = RoutingSystem::SelectTarget(*routes, open, random(1 << 24));
    if (chosen) depart(source, {chosen->coord}, false);
    return;
  }
  const ProtoBuildingRouting& plan = *building->RoutingData;
  std::vector<int32_t> customers =
      routing_.FindValidTargets(source, board_.GetDeliveryTargets(plan.TargetTag), RoutingSystem::Reachable(routes));
  std::vector<int32_t> chosen;
  // Removing each chosen customer keeps a car from visiting one twice in a trip. If the customers
  // run out early, the car leaves with fewer.
  for (int32_t left = plan.MinTargets + random(plan.MaxTargets - plan.MinTargets); left > 0; --left) {
    const RoutingCoord* next = RoutingSystem::SelectTarget(*routes, customers, random(1 << 24));
    if (!next) break;
    chosen.push_back(next->coord);
    std::erase(customers, next->coord);
  }
  if (!chosen.empty()) depart(source, std::move(chosen), true);
}

// Joins the ways from home through the targets and back home. False if a leg has no known route or
// the car's data is unusable; nothing has been granted or added by then.
bool CitySim::depart(int32_t source, std::vector<int32_t> targets, bool delivers) {
  std::vector<TileCoordinates> tiles{TileCoordinates(source)};
  std::vector<size_t> stops;
  int32_t from = source;
  std::vector<int32_t> legs = targets;
  legs.push_back(source);
  for (const int32_t to : legs) {
    const RouteMapPtr routes = routing_.FindAllRoutes(from);
    const RoutingCoord* way = routes ? routes->find(to) : nullptr;
    if (!way) return false;  // not known yet
    const std::vector<TileCoordinates> leg = way->Walk();
    // The first tile of a leg is the last of the one before. Kept twice, it would leave CarTrip a
    // step without direction.
    tiles.insert(tiles.end(), leg.begin() + 1, leg.end());
    // One stop for each leg, in order: arrive relies on this to tell targets from home.
    stops.push_back(tiles.size() - 1);
    from = to;
  }
  // The shortest round trip is home, target, home.
  if (tiles.size() < 3) return false;
  const ProtoBuilding& home = ProtoBuilding::Find(db_, board_.Get(source)->Id.value_or(""));
  const auto* car = db_.GetDataByTypeAndId<ProtoCar>(home.CarType.empty() ? kUsualCar : home.CarType);
  if (!car || car->Acceleration <= 0 || car->MaxSpeed <= 0) return false;
  grant(source, "CarSent", 1);
  cars_.push_back({++lastId_, source, car->Prefab,
                   CarTrip(std::move(tiles), std::move(stops), car->Acceleration, car->MaxSpeed), std::move(targets),
                   delivers});
  return true;
}

void CitySim::move(float seconds) {
  for (auto car = cars_.begin(); car != cars_.end();) {
    const int32_t stop = car->trip.Update(seconds);
    // Arriving comes before erasing, because the last stop is reached in the same update that
    // makes the trip done; otherwise the loot for coming home would be lost.
    if (stop >= 0) arrive(*car, stop);
    car = car->trip.Done() ? cars_.erase(car) : std::next(car);
  }
}

void CitySim::arrive(const Car& car, int32_t stop) {
  const TilePtr own = board_.Get(car.home);
  const ProtoBuilding* home = own ? &ProtoBuilding::Find(db_, own->Id.value_or("")) : nullptr;
  // With two targets, stops 0 and 1 are the targets and stop 2 is home.
  const bool back = static_cast<size_t>(stop) >= car.targets.size();
  const int32_t place = back ? car.home : car.targets[static_cast<size_t>(stop)];
  const TilePtr there = board_.Get(place);
  if (!home || !there) return;  // it was pulled down meanwhile
  // The routing data is checked again because another building may stand at home by now.
  if (car.delivers && home->RoutingData) {
    if (back) return earnLoot(place, home->RoutingData->LootReturn);
    earnLoot(car.home, home->RoutingData->LootDepart);
    earnLoot(place, home->RoutingData->LootArrive);
    earnLoot(car.home, home->RoutingData->LootArriveCar);
  } else if (!back) {
    // An outing pays once, at the target and by the target's own drops; coming home brings
    // nothing.
    earnLoot(place, ProtoBuilding::Find(db_, there->Id.value_or("")).OutingData.LootDrops);
  }
}

void CitySim::earnLoot(int32_t tile, const std::vector<ProtoCityLootDrop>& drops) {
  for (const ProtoCityLootDrop& drop : drops) {
    if (!drop.ItemId.empty()) grant(tile, drop.ItemId, drop.Amount);
  }
}

// What the player has to collect himself waits at the building.
void CitySim::grant(int32_t tile, const std::string& item, float amount) {
  Payload payload;
  expand(payload, item, amount, 0);
  // Loot for any part of a building goes to one pile at its origin.
  const int32_t origin = board_.GetOriginTile(TileCoordinates(tile)).index;
  for (const auto& [id, count] : payload) {
    if (count == 0) continue;
    const bool shown = board_.IsAutoCollectEnabled(id);
    // The pile is made only for an item with a count, so buildings without such loot add nothing
    // to the transaction.
    if (!shown && !tapToCollect_.contains(origin)) tapToCollect_.set(origin, Payload());
    Payload& held = shown ? earned_ : *tapToCollect_.find(origin);
    held.set(id, held.valueOr(id, 0) + count);
    // The player sees the amount at once, before it is banked.
    if (shown) board_.AddCurrency(id, count);
  }
}

void CitySim::expand(Payload& into, const std::string& id, float amount, int32_t depth) {
  const auto* item = db_.GetDataByTypeAndId<ProtoCityItem>(id);
  // An unknown or locked item gives nothing, and neither does anything in its table.
  if (depth > kDeepestLoot || !item || !item->IsUnlocked(db_, *board_.Blob())) return;
  const auto* table = item->LootTable.empty() ? nullptr : db_.GetDataByTypeAndId<ProtoCityLootTable>(item->LootTable);
  if (!table) {
    auto whole = static_cast<int32_t>(amount);
    const float rest = amount - static_cast<float>(whole);
    // The fraction becomes a chance: 2.3 gives 2, and 3 in about 30 of 100 cases, so small amounts
    // are right on average.
    if (rest > 0 && static_cast<float>(random(1000)) / 1000 < rest) ++whole;
    into.set(id, into.valueOr(id, 0) + whole);
    return;
  }
  for (const ProtoCityLootDrop& drop : table->FixedDrops) expand(into, drop.ItemId, drop.Amount * amount, depth + 1);
  base::OrderedMap<std::string, std::vector<const ProtoCityLootDrop*>> groups;  // one of each comes
  for (const ProtoCityLootDrop& drop : table->WeightedDrops) {
    const auto* dropped = db_.GetDataByTypeAndId<ProtoCityItem>(drop.ItemId);
    // Locked items are left out before the weights are added up, so the others in the group share
    // their chance.
    if (!drop.Weighted || !dropped || !dropped->IsUnlocked(db_, *board_.Blob())) continue;
    if (!groups.contains(drop.Weighted->XorGroup))
      groups.set(drop.Weighted->XorGroup, std::vector<const ProtoCityLootDrop*>());
    groups.find(drop.Weighted->XorGroup)->push_back(&drop);
  }
  for (const auto& [name, drops] : groups) {
    float total = 0;
    for (const auto* drop : drops) total += drop->Weighted->Weight;
    if (total <= 0) continue;
    // With weights 1 and 3 and a draw of 2.5, the first leaves 1.5 and the second goes below zero,
    // so the second is taken.
    float left = static_cast<float>(random(1'000'000)) / 1'000'000 * total;
    for (const auto* drop : drops) {
      if ((left -= drop->Weighted->Weight) >= 0) continue;
      expand(into, drop->ItemId, drop->Amount * amount, depth + 1);
      break;
    }
  }
}

void CitySim::CollectAccumulatedGold() {
  const auto pairs = [](const Payload& payload) {
    std::vector<CurrencyPair> list;
    for (const auto& [id, amount] : payload) list.push_back({id, amount});
    return list;
  };
  const base::OffsetDate now = base::OffsetDate::utc(base::utcNow());
  const std::string city = board_.CityId.Value();
  if (!earned_.empty()) {
    auto action =
        std::make_shared<CollectCityCurrency>(city, CollectCityCurrency::CollectReason::NORMAL, pairs(earned_), now);
    // The pile is emptied before the transaction starts, so later earnings begin a new one and
    // nothing is banked twice.
    earned_.clear();
    bank(std::move(action));
  }
  if (!tapToCollect_.empty()) {
    std::vector<ModifyTapToCollectBankAction> payloads;
    for (const auto& [index, payload] : tapToCollect_) {
      const TileCoordinates tile(index);
      payloads.push_back({tile.x, tile.y, pairs(payload)});
    }
    tapToCollect_.clear();
    bank(std::make_shared<BankTapToCollectCurrency>(city, std::move(payloads),
                                                    BankTapToCollectCurrency::CollectReason::NORMAL, now));
  }
  // An early call from elsewhere also starts the interval anew.
  sinceBanked_ = 0;
}

void CitySim::bank(std::shared_ptr<Transaction> action) {
  if (board_.visiting()) return;
  // The shown amounts wait until the save has them, also when this fails.
  const auto paused = std::make_shared<base::Hold>(board_.PauseGoldAccumulation());
  // The callback has nothing to do; its capture keeps the hold alive for as long as the callback
  // itself exists.
  CommitDetached(session_.Processor, std::move(action), [paused] {});
}

}  // namespace game
