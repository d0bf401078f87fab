/*
 * Turns a tap on a car into one of three outcomes: people leave a moving truck, coins are
 * collected, or the car is merely inspected. Coins are taken out of the car's own next earning,
 * multiplied by a random factor and granted to the player instead, now and then with a few points
 * on top.
 */
#include "game/city/agents/car_tap.h"

#include "base/data/random.h"
#include "game/city/agents/city_sim.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/records/agents.h"
#include "game/data/records/daily_task.h"
#include "game/data/records/project.h"
#include "game/data/save/player_blob.h"
#include "game/shell/statistics.h"

namespace game {

namespace {
constexpr int32_t kCoinFactors[] = {1, 5, 20};
constexpr float kPointsChancePercent = 15;

void trackTap(const CitySim& sim, const Car& car, const char* action) {
  TrackCount(
      {.counter = "game_action",
       .kingdom = "vehicle",
       .phylum = car.Data().id,
       .class_ = "click",
       .family = action,
       .genus = std::to_string(DailyTaskHelper::CalculateCityScore(sim.Session.ProtoDB, sim.Session.LocalBlob))});
}

// Items that the player needs for the current delivery, or else for projects.
std::vector<std::string> wantedPoints(const CitySim& sim) {
  std::vector<std::string> wantedItems;
  const auto* quest =
      sim.Session.ProtoDB.GetDataByTypeAndId<ProtoDynamicQuest>(sim.Board.DynamicQuestId.Value().value_or(""));
  if (quest) {
    for (const auto* goal : {&quest->goal1, &quest->goal2}) {
      // A goal counts while the stock is below its amount: with 5 needed, 4 in stock still counts
      // and 5 does not.
      if (*goal && !(*goal)->item.empty() &&
          sim.Board.GetDynamicQuestInventoryObservable((*goal)->item).Value() < (*goal)->amount)
        wantedItems.push_back((*goal)->item);
    }
  }
  if (!wantedItems.empty()) return wantedItems;
  for (const auto& schedule : sim.Session.ProtoDB.GetDataByType<ProtoProjectSchedule>()) {
    if (sim.Session.LocalBlob.DiscoveredIds.Contains(schedule.ItemId)) wantedItems.push_back(schedule.ItemId);
  }
  return wantedItems;
}
}  // namespace

CarTapResult TapCar(CitySim& sim, Car& car) {
  CarTapResult result;
  const bool mayTapCars = !sim.Board.IsVisiting() && sim.Board.AreCarTapsEnabled();
  const bool hasHomes = sim.Board.GetZoneCount(ZoneType::HOME) > 0;  // otherwise the people stay in their truck
  if (mayTapCars && hasHomes && car.Kind() == AgentKind::MovingTruck) {
    // Read before the people get out, since `LetPeopleOut` runs the truck's timeline to its end.
    const glm::vec2 position = car.Sample().position;
    if (const int32_t people = car.LetPeopleOut(); people > 0) {
      sim.Walkers.Spawn(people, position.x, position.y);
      result.outcome = CarTapOutcome::PeopleOut;
    }
    return result;
  }
  // `TakeCoins` is evaluated last, because it changes the car: it must not run for a tap that may
  // not collect.
  const int32_t coins =
      mayTapCars && sim.CarBlingEnabled && car.VisualState() == Car::State::MONEY ? car.TakeCoins() : 0;
  // Moving trucks end here as well if they cannot unload, as they never show MONEY.
  if (coins < 1) {
    trackTap(sim, car, "inspect");
    result.outcome = CarTapOutcome::Inspect;
    return result;
  }
  trackTap(sim, car, "collect");
  result.outcome = CarTapOutcome::Collected;
  const auto collect = [&](const std::string& item, int32_t amount) {
    sim.Earnings.Grant(
        CityEarnings::CollectReason::CAR_TAP, item, amount,
        [&](const ProtoCityItem& grantedItem, int32_t number) { result.collected.emplace_back(&grantedItem, number); });
  };
  base::Random& random = base::random();
  // The index is 0, 1 or 2 with equal chance, so 10 coins become 10, 50 or 200.
  collect(kCoin, coins * kCoinFactors[random.between(0, 3)]);
  if (sim.Board.AreCarEPTapsEnabled() && random.between(0.0f, 100.0f) <= kPointsChancePercent) {
    const std::vector<std::string> wantedItems = wantedPoints(sim);
    const size_t chosen = random.index(wantedItems.size());
    // With the upper bound excluded, this gives 5 to 14 of the item.
    if (!wantedItems.empty()) collect(wantedItems[chosen], random.between(5, 15));
  }
  sim.Earnings.CollectAccumulatedGold();
  return result;
}

}  // namespace game
