// A whole town of shipped content, running for an hour.
#include <gtest/gtest.h>
#include <malloc.h>

#include <glm/geometric.hpp>

#include "game/city/agents/car_tap.h"
#include "game/city/agents/car_tap_reminder.h"
#include "game/city/agents/citizen.h"
#include "game/transactions/actions/execute_citizen_action.h"
#include "game/transactions/actions/set_blob_flag.h"
#include "tests/kit/town/living_town.h"

namespace game {
namespace {

using kit::LivingTown;

// A player who watches the city earns as much as one who is away: an improvement must be felt, and leaving the game
// open must not pay.
TEST(LivingCity, EarnsWhatThePurseShows) {
  struct Case {
    int buildings, level, hours;
  };
  // Small towns run for more hours, so that single payments weigh less in the average.
  for (const auto& [buildings, level, hours] :
       {Case{10, 0, 4}, Case{20, 0, 3}, Case{40, 1, 1}, Case{80, 1, 1}, Case{100, 3, 1}}) {
    LivingTown town(buildings, level, LivingTown::Won::Everything);
    town.runUntilRatesAreKnown();
    const int32_t rate = town.board.City()->AverageCurrencyPerHour.Items().valueOr("Coin", 0);
    const int64_t before = town.collected("Coin");
    town.live(3600 * hours);
    // The income per hour is divided by the promised rate. With a rate of 200 over 4 hours, 800
    // coins are expected and 720 to 880 pass.
    EXPECT_NEAR(static_cast<double>(town.collected("Coin") - before) / hours / rate, 1, 0.1)
        << rate << " coins an hour";
  }
}

// Everybody is on the road, or on their way straight through a gate.
bool standsFree(const LivingTown& town, const Agent& agent) {
  const glm::vec2 position = agent.Sample().position;
  if (town.board.IsRoad(TileUnder(position))) return true;
  const Agent::GatePassage* gate = agent.CurrentGate();
  if (!gate) return false;
  // Subtracting the part of the offset that runs along the gate's direction leaves the distance to
  // the side. With inside (1, 0), an offset of (0.3, 0.005) leaves 0.005 and passes, while (0.3,
  // 0.2) leaves 0.2 and fails. This needs inside to have length 1.
  const glm::vec2 offset = position - gate->edge;
  return glm::distance(offset, gate->inside * glm::dot(offset, gate->inside)) < 0.01f;
}

TEST(LivingCity, CarsAndPeopleComeAndGo) {
  LivingTown town(80, 1, LivingTown::Won::Everything);
  town.runUntilRatesAreKnown();
  std::map<AgentKind, int> came;
  std::set<int32_t> heroes;
  // Agents already exist after the warm-up and raise no event here, so the count starts from them
  // and not from 0.
  size_t people = town.sim.Agents().size();
  const auto coming = town.sim.OnAgentCreated.on([&](Agent& agent) {
    ++came[agent.Kind()], ++people;
    if (agent.Kind() == AgentKind::Hero) heroes.insert(static_cast<Citizen&>(agent).Number());
  });
  const auto going = town.sim.OnAgentGone.on([&](Agent&) { --people; });
  size_t seen = 0, hidden = 0, offers = 0;
  // 1200 steps of 3 seconds make one hour.
  for (int step = 0; step < 1200; ++step) {
    town.live(3);
    ASSERT_LT(town.sim.Agents().size(), 60u);
    ASSERT_LT(town.sim.Traffic.Waiting().size(), 60u);
    for (const auto& agent : town.sim.Agents()) {
      // Counts sightings, not agents: one that stays visible for 30 seconds adds ten to seen.
      ++(agent->IsHidden() ? hidden : seen);
      ASSERT_TRUE(agent->IsHidden() || standsFree(town, *agent)) << "an agent is visible inside a wall";
    }
    for (const auto& [number, hero] : town.sim.Heroes.Wandering()) offers += hero->OffersErrands();
  }
  EXPECT_GT(seen, hidden) << "most people should be visible";
  EXPECT_EQ(people, town.sim.Agents().size()) << "every arrival and departure must raise an event";
  EXPECT_GT(came[AgentKind::Car], 500);
  EXPECT_GT(came[AgentKind::MovingTruck], 10);
  EXPECT_EQ(heroes.size(), 4u) << "each hero must appear";
  EXPECT_GT(offers, 0u) << "some heroes must offer to run an errand";
}

// The way out would hide them in front of the door, as if they were behind it.
TEST(LivingCity, VisitorsAreVisibleUntilTheyReachTheDoor) {
  LivingTown town(300, 2, LivingTown::Won::Everything);
  town.runUntilRatesAreKnown();
  // 6000 steps of 0.05 seconds cover five minutes. The steps are this short so that agents are
  // also caught close to the moment they pass a gate.
  for (int step = 0; step < 6000; ++step) {
    town.live(0.05);
    for (const auto& agent : town.sim.Agents()) {
      const Agent::GatePassage* gate = agent->CurrentGate();
      // Only ways out are checked; agents without a gate, or on their way in, are skipped.
      if (!gate || gate->enters) continue;
      const Trip::Pose pose = agent->Sample();
      // The gate's time is on the same clock as SecondsUnderWay. Before it, the agent must not yet
      // stand on a road tile. From then on, its heading must not point inwards, which a positive
      // dot product with inside would show.
      const bool hasLeft = gate->time <= agent->SecondsUnderWay();
      EXPECT_TRUE(hasLeft || !town.board.IsRoad(TileUnder(pose.position))) << "it has yet to come in";
      EXPECT_FALSE(hasLeft && glm::dot(pose.heading, gate->inside) > 0) << "it has come back";
    }
  }
}

TEST(LivingCity, OnlyAWatchedAgentStaysVisibleWhenItMeetsAnother) {
  LivingTown town(80, 1, LivingTown::Won::Everything);
  town.runUntilRatesAreKnown();
  // Looks four seconds ahead in steps of 0.1. An agent that would soon vanish by its own route is
  // no use here, since the test could not tell that from the effect of the collision.
  const auto staysOutdoors = [](const auto& agent) {
    for (float time = 0; time < 4; time += 0.1f) {
      if (agent->IsOutOfSight(agent->SecondsUnderWay() + time)) return false;
    }
    return !agent->IsHidden();
  };
  const auto& agents = town.sim.Agents();
  for (int i = 0; i < 600 && std::ranges::none_of(agents, staysOutdoors); ++i) town.live(1);
  const auto found = std::ranges::find_if(agents, staysOutdoors);
  ASSERT_NE(found, agents.end());
  // Copies the shared pointer: the agent must outlive the next second even if the town drops it,
  // and the iterator may not survive a change to the list.
  const auto agent = *found;
  agent->Collide(1, std::make_shared<TrafficCapsuleChain>(), true);
  town.live(1);
  // Hidden but not inside: the agent has vanished out in the open, not by going through a door.
  EXPECT_TRUE(agent->IsHidden());
  EXPECT_FALSE(agent->IsInside());
}

TEST(LivingCity, HeroesBringDreamsHome) {
  LivingTown town(80, 1, LivingTown::Won::Everything);
  town.device.run<SetBlobFlag>("cars", 0);
  town.device.run<SetBlobFlag>("dreams", 1);
  const CitizenData& busy = *town.device.blob().Citizens[0];
  const auto& errands = town.db.GetDataByType<ProtoCitizenAction>();
  // Takes the first errand that belongs to this citizen, as an action for another one would not
  // make this hero busy.
  const auto errand = std::ranges::find(errands, busy.Id, &ProtoCitizenAction::CitizenId);
  ASSERT_TRUE(town.device.run<ExecuteCitizenAction>(errand->id, busy.Number, 0, base::offsetNow())->IsSuccess());
  int journeys = 0;
  // Listens only after the errand has begun, so a hero created from here on must be one of the
  // others.
  const auto coming = town.sim.OnAgentCreated.on([&](Agent& agent) {
    if (agent.Kind() != AgentKind::Hero) return;
    ++journeys;
    EXPECT_NE(static_cast<Citizen&>(agent).Number(), busy.Number) << "this hero is on an errand";
  });
  const int64_t before = town.collected("EPViolet");
  town.live(1800);
  EXPECT_GT(journeys, 40);
  EXPECT_GT(town.collected("EPViolet"), before);
}

// Memory in use; 0 if a sanitizer replaces the allocator.
int64_t memoryInUse() {
  const struct mallinfo2 all = mallinfo2();
  // The first figure covers ordinary blocks, the second large ones that are mapped separately.
  // Without the second, growth in large blocks would go unnoticed.
  return static_cast<int64_t>(all.uordblks + all.hblkhd);
}

// A grown city runs by itself. CITY_HOURS=10 runs it for a whole working day.
TEST(LivingCity, EarnsTheSameEveryHour) {
  const char* setting = std::getenv("CITY_HOURS");
  // Two hours are the least that is useful: the first sets the baseline for memory and agents, and
  // the second is compared with it.
  const int hours = setting ? std::atoi(setting) : 2;
  LivingTown town(300, 2);
  town.runUntilRatesAreKnown();
  const int32_t rate = town.board.City()->AverageCurrencyPerHour.Items().valueOr("Coin", 0);
  int64_t before = town.collected("Coin");
  size_t firstHour = 0;
  int64_t memoryBefore = 0;
  for (int hour = 1; hour <= hours; ++hour) {
    town.live(3600);
    const int64_t now = town.collected("Coin");
    // The exchange returns the previous total and stores the new one, so each hour is judged by
    // itself and a bad hour is not averaged away. At a rate of 1000, 880 to 1040 coins pass.
    EXPECT_NEAR(static_cast<double>(now - std::exchange(before, now)) / rate, 0.96, 0.08) << "hour " << hour;
    const size_t about = town.sim.Agents().size() + town.sim.Traffic.Waiting().size();
    // The baseline is taken after an hour, when caches and traffic have filled up. In that hour
    // the checks below compare the town with itself.
    if (hour == 1) firstHour = about, memoryBefore = memoryInUse();
    EXPECT_LT(memoryInUse() - memoryBefore, 2'000'000) << "hour " << hour;  // allows for a few more cars
    // With 41 agents after the first hour the limit is 61 + 20 = 81. The fixed 20 keeps small
    // towns from failing on chance.
    EXPECT_LT(about, firstHour * 3 / 2 + 20) << "hour " << hour;
  }
}

TEST(LivingCity, TrucksBringPeopleWhoMoveIn) {
  LivingTown town(80, 1, LivingTown::Won::Everything);
  town.runUntilRatesAreKnown();
  std::shared_ptr<Agent> truck;
  const auto coming = town.sim.OnAgentCreated.on([&](Agent& agent) {
    // The test shares ownership, so the truck can still be tapped if the simulation lets go of it.
    if (agent.Kind() == AgentKind::MovingTruck) truck = agent.shared_from_this();
  });
  for (int i = 0; i < 600 && !truck; ++i) town.live(1);
  ASSERT_TRUE(truck);
  town.live(8);
  const int32_t before = town.board.Population.Value();
  EXPECT_EQ(static_cast<Car&>(*truck).CurrentJob().key, "MovingTruck_out");
  EXPECT_EQ(TapCar(town.sim, static_cast<Car&>(*truck)).outcome, CarTapOutcome::PeopleOut);
  EXPECT_EQ(TapCar(town.sim, static_cast<Car&>(*truck)).outcome, CarTapOutcome::Nothing)
      << "the passengers have already got out";
  // No time passes between the two readings of the population, so the rise comes from the tap
  // alone.
  const int32_t after = town.board.Population.Value();
  EXPECT_GT(after, before) << "they count before they reach their homes";
  int32_t arrived = 0;
  const auto home = town.sim.Walkers.MovedIn.on([&](TileCoordinates, int32_t people) { arrived += people; });
  town.live(120);
  // Moving in must not count people again. If the tap raises the population from 40 to 43, three
  // must arrive and the total must remain 43.
  EXPECT_EQ(town.board.Population.Value(), after);
  EXPECT_EQ(arrived, after - before);
}

TEST(LivingCity, TwoHeroesOfferErrandsAndAnotherFollowsTheOneWhoGoesHome) {
  LivingTown town(80, 1, LivingTown::Won::Everything);
  Heroes& heroes = town.sim.Heroes;
  // Builds a new list at each call, so every check sees the heroes as they are now.
  const auto offering = [&] {
    std::vector<std::shared_ptr<Citizen>> found;
    for (const auto& [number, hero] : heroes.Wandering()) {
      if (hero->OffersErrands()) found.push_back(hero);
    }
    return found;
  };
  for (int second = 0; second < 900; ++second) {
    town.live(1);
    ASSERT_LE(offering().size(), 2u);
  }
  // Waits for two heroes with errands and for a third who can take over; without the third, the
  // last check could not succeed.
  for (int i = 0; i < 600 && (offering().size() < 2 || heroes.Wandering().size() < 3); ++i) town.live(1);
  ASSERT_EQ(offering().size(), 2u);
  for (const auto& hero : offering()) {
    for (const std::string& errand : hero->Errands())
      EXPECT_EQ(town.db.GetDataByTypeAndId<ProtoCitizenAction>(errand)->CitizenId, hero->Data().Id);
  }
  // Called directly, with no time running, so the replacement must be chosen within this call. The
  // temporary list keeps the hero alive until the call ends.
  heroes.OnReturned(*offering()[0]);
  EXPECT_EQ(offering().size(), 2u);
}

TEST(LivingCity, AHeroFindsAPlaceForEachErrand) {
  LivingTown town(80, 1, LivingTown::Won::Everything);
  for (int i = 0; i < 600 && town.sim.Heroes.Wandering().empty(); ++i) town.live(1);
  ASSERT_FALSE(town.sim.Heroes.Wandering().empty());
  Citizen& hero = *town.sim.Heroes.Wandering().begin()->second;
  for (const ProtoCitizenAction& errand : town.db.GetDataByType<ProtoCitizenAction>()) {
    const auto place = town.sim.Heroes.GetCitizenActionTarget(hero, errand);
    ASSERT_TRUE(place) << errand.id;
    // An errand that names no building only needs some place, so there is nothing further to
    // compare.
    if (errand.TargetBuilding.empty()) continue;
    EXPECT_EQ(town.board.Get(*place)->Id, errand.TargetBuilding) << errand.id;
    // The same hero gets one errand after another without finishing any, so each must replace the
    // route of the one before. The last tile of the route is the destination.
    ASSERT_TRUE(town.sim.Heroes.ExecuteCitizenAction(hero, errand));
    EXPECT_EQ(town.board.Get(hero.Route().data.back().index)->Id, errand.TargetBuilding) << "the hero goes there";
  }
}

TEST(LivingCity, AHeroWithANewRouteWaitsUntilTheWayIsFree) {
  LivingTown town(80, 1, LivingTown::Won::Everything);
  std::shared_ptr<Citizen> hero;
  const auto coming = town.sim.OnAgentCreated.on([&](Agent& agent) {
    if (agent.Kind() == AgentKind::Hero) hero = std::static_pointer_cast<Citizen>(agent.shared_from_this());
  });
  for (int i = 0; i < 600 && !hero; ++i) town.live(1);
  ASSERT_TRUE(hero);
  town.live(5);
  const glm::vec2 start = hero->Sample().position;
  const auto away = [&] { return glm::distance(hero->Sample().position, start); };
  hero->Reroute({hero->Route().data, {}, {}});  // starts again at home
  // Updates the hero alone, without the rest of the town. He counts as running but must not move
  // yet; only the next second of the whole town sets him going.
  hero->Update(1);
  EXPECT_TRUE(hero->IsRunning());
  EXPECT_NEAR(away(), 0, 1e-4f);
  town.live(1);
  EXPECT_GT(away(), 0.1f);
}

TEST(LivingCity, ATapTakesTheMoneyOutOfTheCar) {
  LivingTown town(80, 1, LivingTown::Won::Everything);
  town.runUntilRatesAreKnown();
  CarTapReminder& reminder = *town.systems.CarTapReminder;
  std::shared_ptr<Car> rich;
  for (int i = 0; i < 600 && !rich; ++i) {
    town.live(0.5);
    for (const auto& agent : town.sim.Agents()) {
      // The reminder gives a plain pointer, so the owning one is looked up in the list of agents.
      if (agent.get() == reminder.TaggedCar()) rich = std::static_pointer_cast<Car>(agent);
    }
  }
  ASSERT_TRUE(rich) << "the player has never tapped a car";
  EXPECT_EQ(rich->VisualState(), Car::State::MONEY);
  const int64_t before = town.collected("Coin");
  const CarTapResult tap = TapCar(town.sim, *rich);
  ASSERT_EQ(tap.outcome, CarTapOutcome::Collected);
  EXPECT_EQ(tap.collected[0].first->id, "Coin");
  // The purse must grow by at least the amount the tap reports.
  EXPECT_GE(town.collected("Coin") - before, tap.collected[0].second);
  EXPECT_EQ(rich->VisualState(), Car::State::TAPPED);
  // The car pays once; a second tap only inspects it.
  EXPECT_EQ(TapCar(town.sim, *rich).outcome, CarTapOutcome::Inspect);
  // Two ways to make the player count as new: clearing the flag that records a tap, and starting
  // the board again.
  const std::function<void()> forgets[] = {[&] { town.device.run<SetBlobFlag>("has_tapped_car", 0); },
                                           [&] { town.board.Start().value(); }};
  for (const auto& forget : forgets) {
    reminder.ConsumeCarTapReminder();
    // The reminder must first stay away for a minute. Otherwise its return below would not show
    // that forgetting brought it back.
    town.live(60);
    EXPECT_FALSE(reminder.TaggedCar());
    forget();
    for (int i = 0; i < 600 && !reminder.TaggedCar(); ++i) town.live(0.5);
    EXPECT_TRUE(reminder.TaggedCar()) << "the reminder appears again, as for a new player";
  }
  town.board.Start().value();
  EXPECT_FALSE(reminder.TaggedCar()) << "its car is gone with the others";
}

}  // namespace
}  // namespace game
