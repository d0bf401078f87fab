/*
 * Checks when agents on a shared street may set out and who has to react when their ways conflict.
 * Driver is an agent that writes each call it gets from the traffic system into a log shared by
 * the whole test, so the order of events between agents can be compared as text. Street adds
 * drivers, advances time in small steps and hands out the log. Depending on the driver, a blocked
 * way leads to waiting unspawned, a pause built into the trip, a reported meeting or no departure
 * at all.
 */
#include "game/city/traffic/traffic_system.h"

#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include <glm/geometric.hpp>

#include "game/city/traffic/route_shapes.h"
#include "tests/kit/district/district.h"

namespace game {
namespace {

using kit::District;

TEST(TrafficCapsule, CollidesWithWhatIsNearOrCrosses) {
  const auto capsule = [](float x, float z, float dx, float dz, float radius) {
    return TrafficCapsule({{x, z}, {dx, dz}}, 1, radius);
  };
  const TrafficCapsule ahead = capsule(0, 0, 0, 1, 0.1f);
  // Side by side, 0.15 apart is less than the two radii of 0.1 together, and 0.25 in the next
  // check is more.
  EXPECT_TRUE(TrafficCapsule::Collide(ahead, capsule(0.15f, 0, 0, 3, 0.1f)));
  EXPECT_FALSE(TrafficCapsule::Collide(ahead, capsule(0.25f, 0, 0, 1, 0.1f)));
  // A capsule reaches half its length to either side of its point: at 0.3 this one spans -0.2 to
  // 0.8 and cuts the other at 0. At 0.7 it begins at 0.2, farther away than both radii.
  EXPECT_TRUE(TrafficCapsule::Collide(ahead, capsule(0.3f, 0, 1, 0, 0))) << "their paths cross, however thin they are";
  EXPECT_FALSE(TrafficCapsule::Collide(ahead, capsule(0.7f, 0, 1, 0, 0.05f)));
}

// Drives from one end of a street to the other.
struct Driver : ITrafficEntity {
  // The mask lists the same tiles as the route. The trip is planned right here, so a test that
  // adds stops to the route afterwards has to build the trip again.
  Driver(const BoardTiles& board, std::vector<int32_t> xs, std::string name, std::string& log)
      : name(std::move(name)), log(log) {
    for (const int32_t x : xs) route.data.emplace_back(x, 0), mask.push_back(District::at(x, 0));
    trip = std::make_unique<Trip>(board, RouteShapesAsset(), route, Motion{1, 1, 0, false});
  }
  bool ShouldDelaySpawn() const override { return isDelayed; }
  bool ShouldCull() const override { return isCullable; }
  void Spawn() override { log += name + " goes;"; }
  void Cull() override { log += name + " stays;"; }
  // Arrives with true and then with false for one meeting, before Spawn is called.
  void Collide(float time, const TrafficCapsuleChain::Ptr&, bool isColliding) override {
    log += name + (isColliding ? " meets;" : " passes;");
    lastMeetingTime = std::max(lastMeetingTime, time);
  }
  const std::vector<int32_t>& TileMask() const override { return mask; }
  const Trip& PlannedTrip() const override { return *trip; }
  bool IsOutOfSight(float time) const override {
    // With the default distance of 0 this is never true, as no distance is below 0.
    return glm::distance(trip->Sample(time).position, trip->Sample(0).position) < indoorsDistance;
  }
  Trip::Pose PoseAt(float time) const override {
    Trip::Pose pose = trip->Sample(time);
    // Moves only the reported pose to the side; the trip itself and IsOutOfSight do not see the
    // offset.
    pose.position.y += sideOffset;
    return pose;
  }
  bool GivesWay() const override { return givesWay; }
  float LongestDelay() const override { return longestDelay; }
  void AddPause(float time, float seconds) override {
    // The pause becomes part of the trip, so Seconds and Sample include it from here on.
    trip->AddPause(time, seconds);
    log += name + " waits;";
  }

  Route route;
  std::vector<int32_t> mask;
  std::unique_ptr<Trip> trip;
  std::string name;
  std::string& log;
  bool isDelayed = false, isCullable = false, givesWay = false;
  float lastMeetingTime = 0, indoorsDistance = 0, sideOffset = 0, longestDelay = 60;
};

struct Street : testing::Test {
  std::shared_ptr<Driver> addDriver(const char* name, std::vector<int32_t> xs, TrafficPriority priority, float ttl,
                                    float indoorsDistance = 0) {
    const auto driver = std::make_shared<Driver>(city.board, std::move(xs), name, log);
    // Only drivers with an indoors distance give way. The others can merely wait to be spawned.
    driver->indoorsDistance = indoorsDistance, driver->givesWay = indoorsDistance > 0;
    traffic.Add(priority, ttl, driver, 0.3f, 0.1f);
    return driver;
  }
  std::string eventsAfter(float seconds) {
    // Steps of 0.05 add up inexactly in floats, so some durations may take one step more. Emptying
    // the log makes each call return just what happened since the one before.
    for (; seconds > 0; seconds -= 0.05f) traffic.Update(0.05f);
    return std::exchange(log, "");
  }
  District city{{"##########"}};
  TrafficSystem traffic;
  std::string log;
};

TEST_F(Street, WaitsUntilTheWayIsFreeOrTimeIsUp) {
  addDriver("a", {0, 1, 2, 3}, TrafficPriority::LOW, 100);
  EXPECT_EQ(eventsAfter(0.1f), "a goes;");
  // Comes towards a on the same tiles and has one second of patience.
  const auto b = addDriver("b", {3, 2, 1, 0}, TrafficPriority::LOW, 1);
  addDriver("c", {2, 3, 4, 5}, TrafficPriority::LOW, 100);  // its own way would be free, but b was here first
  addDriver("d", {7, 8, 9}, TrafficPriority::LOW, 100);
  EXPECT_EQ(eventsAfter(0.5f), "d goes;");
  // 0.5 and 0.7 seconds exceed the limit of 1, so b sets out although a is still on its way, and
  // hears of the meeting first.
  EXPECT_EQ(eventsAfter(0.7f), "b meets;b passes;b goes;");
  EXPECT_GT(b->lastMeetingTime, 0);
  EXPECT_EQ(eventsAfter(20), "c goes;");
  EXPECT_TRUE(traffic.Waiting().empty());
}

TEST_F(Street, IsFreeInTheNextCity) {
  addDriver("a", {0, 1, 2, 3}, TrafficPriority::LOW, 100);
  eventsAfter(0.1f);
  // After 0.1 seconds a is still driving, so b could not start at once if its tiles were kept.
  traffic.Reset();
  addDriver("b", {3, 2, 1, 0}, TrafficPriority::LOW, 100);
  EXPECT_EQ(eventsAfter(0.1f), "b goes;");
}

TEST_F(Street, StaysIndoorsUntilOthersHavePassed) {
  addDriver("a", {0, 1, 2, 3}, TrafficPriority::LOW, 100);
  eventsAfter(0.1f);
  const auto b = addDriver("b", {3, 2, 1, 0}, TrafficPriority::LOW, 1, 0.1f);
  const float before = b->trip->Seconds();
  EXPECT_EQ(eventsAfter(1.2f), "b waits;b goes;");
  // The growth of the trip is the pause. When it ends, b must still be within 0.1 of its start,
  // which means that it waited out of sight.
  const float pause = b->trip->Seconds() - before;
  EXPECT_GT(pause, 0);
  const glm::vec2 start = b->trip->Sample(0).position;
  EXPECT_LT(glm::distance(b->trip->Sample(pause).position, start), 0.1f);
  EXPECT_LT(b->trip->Sample(b->trip->Seconds()).position.x, 1) << "it still arrives";
}

TEST_F(Street, ACarWaitsBehindAnotherThatStops) {
  const auto truck = std::make_shared<Driver>(city.board, std::vector{1, 2, 3, 4, 5, 6, 7}, "truck", log);
  // Index 3 is tile 4, because this route begins at tile 1.
  truck->route.stops = {{3, 2.0f}};
  truck->trip = std::make_unique<Trip>(city.board, RouteShapesAsset(), truck->route, Motion{1, 1, 0, false});
  std::erase(truck->mask, District::at(4, 0));  // where it stops: agents may leave the tiles of their route a little
  traffic.Add(TrafficPriority::LOW, 0, truck, 0.3f, 0.1f);
  eventsAfter(0.1f);
  const auto car = std::make_shared<Driver>(city.board, std::vector{0, 1, 2, 3, 4, 5, 6, 7}, "car", log);
  car->givesWay = true;
  traffic.Add(TrafficPriority::LOW, 0, car, 0.3f, 0.1f);
  const std::string events = eventsAfter(0.05f);
  EXPECT_THAT(events, testing::Not(testing::HasSubstr("meets")));
  const auto start = car->trip->Sample(0).position.x;
  float last = start, longestStep = 0;
  for (float time = 0; time < car->trip->Seconds(); time += 0.05f) {
    // The truck set out earlier, so it is sampled slightly later in its own trip. Once that trip
    // is over, the gap no longer counts.
    const float x = car->trip->Sample(time).position.x, ahead = truck->trip->Sample(time + 0.05f).position.x;
    EXPECT_TRUE(time + 0.05f > truck->trip->Seconds() || ahead - x > 0.4f) << time;
    longestStep = std::max(longestStep, std::abs(x - last));
    last = x;
  }
  EXPECT_GT(last, 7);
  // At a speed of 1 a step of 0.05 seconds covers 0.05, so 0.06 leaves little room beyond that.
  EXPECT_LT(longestStep, 0.06f) << "it must not jump";
}

// The player is waiting to see it, so it stops on the street instead.
TEST_F(Street, ACarInAHurryDoesNotWaitAtHome) {
  const auto truck = std::make_shared<Driver>(city.board, std::vector{4, 5, 6, 7, 8, 9}, "truck", log);
  truck->route.stops = {{1, 8.0f}};
  truck->trip = std::make_unique<Trip>(city.board, RouteShapesAsset(), truck->route, Motion{1, 1, 0, false});
  traffic.Add(TrafficPriority::LOW, 0, truck, 0.3f, 0.1f);
  eventsAfter(0.1f);
  for (const bool hurries : {false, true}) {
    const auto car = addDriver("car", {0, 1, 2, 3, 4, 5, 6, 7}, TrafficPriority::LOW, 0, 0.1f);
    if (hurries) car->longestDelay = 0.5f;
    const std::string events = eventsAfter(0.1f);
    EXPECT_THAT(events, testing::Not(testing::HasSubstr("meets")));
    EXPECT_TRUE(events.ends_with("car goes;")) << events;
    // After two seconds the patient car is still on tile 0, while the one that may delay for only
    // half a second has left it.
    EXPECT_EQ(car->trip->Sample(2).position.x > 1, hurries);
    // Without this the second round would meet the first car as well as the truck.
    traffic.Remove(*car);
  }
}

TEST_F(Street, CarsKeepFartherFromPeopleThanPeopleDo) {
  const auto person = std::make_shared<Driver>(city.board, std::vector{0, 1, 2, 3, 4}, "person", log);
  person->route.stops = {{2, 60.0f}};
  person->trip = std::make_unique<Trip>(city.board, RouteShapesAsset(), person->route, Motion{1, 1, 0, false});
  traffic.Add(TrafficPriority::HIGH, 0, person, 0.1f, 0.075f);
  // Enough time to reach tile 2, where the person then stands for a minute.
  eventsAfter(5);
  const auto meets = [&](TrafficPriority priority, float length) {
    const auto other = std::make_shared<Driver>(city.board, std::vector{0, 1, 2, 3, 4}, "other", log);
    // This offset lies between the two distances kept: a person still gets by, a car does not.
    other->sideOffset = 0.115f;
    traffic.Add(priority, 0, other, length, 0.075f);
    const std::string events = eventsAfter(0.1f);
    traffic.Remove(*other);
    return events.find("meets") != std::string::npos;
  };
  EXPECT_FALSE(meets(TrafficPriority::HIGH, 0.1f));
  EXPECT_TRUE(meets(TrafficPriority::LOW, 0.3f));
}

TEST_F(Street, SetsOutLaterIfTheWayStaysBlocked) {
  const auto truck = std::make_shared<Driver>(city.board, std::vector{2, 3, 4, 5, 6, 7}, "truck", log);
  truck->route.stops = {{2, 30.0f}};
  truck->trip = std::make_unique<Trip>(city.board, RouteShapesAsset(), truck->route, Motion{1, 1, 0, false});
  traffic.Add(TrafficPriority::LOW, 0, truck, 0.3f, 0.1f);
  eventsAfter(0.1f);
  addDriver("car", {0, 1, 2, 3, 4, 5, 6, 7}, TrafficPriority::LOW, 1, 0.1f);
  // The limit of one second has passed, yet nothing happens: a driver that gives way is not sent
  // into a meeting, unlike b in the first test.
  EXPECT_EQ(eventsAfter(5), "");
  // By now the truck has finished its 30 seconds on tile 4 and moved on.
  const std::string events = eventsAfter(30);
  EXPECT_TRUE(events.ends_with("car goes;")) << events;
  EXPECT_THAT(events, testing::Not(testing::HasSubstr("meets")));
}

TEST_F(Street, WithoutAViewCarsDriveThroughEachOther) {
  TrafficSystemHeadless free;
  for (const char* name : {"a", "b"})
    free.Add(TrafficPriority::LOW, 9, std::make_shared<Driver>(city.board, std::vector{0, 1, 2}, name, log), 0.3f,
             0.1f);
  // Both set out within Add, on the same tiles and without any Update.
  EXPECT_EQ(log, "a goes;b goes;");
}

TEST_F(Street, KnowsBetweenWhichTilesACarIs) {
  const auto driver = addDriver("a", {0, 1, 2, 3}, TrafficPriority::LOW, 100);
  const Trip& trip = driver->PlannedTrip();
  for (float time = 0; time < trip.Seconds(); time += 0.3f) {
    const Trip::Pose pose = trip.Sample(time);
    const TileCoordinates from(pose.edge.start), to(pose.edge.stop);
    // The blend runs from the middle of one tile to the middle of the next: from tile 1 to 2, a
    // blend of 0.25 means x = 1.75.
    const float x = static_cast<float>(from.x) + 0.5f + pose.edge.blend * static_cast<float>(to.x - from.x);
    EXPECT_NEAR(x, pose.position.x, 0.08f) << time;
  }
}

TEST_F(Street, TheLessImportantCarGetsTheCollision) {
  const auto slow = addDriver("car", {0, 1, 2, 3}, TrafficPriority::LOW, 0);
  eventsAfter(0.1f);
  addDriver("hero", {3, 2, 1, 0}, TrafficPriority::HIGH, 0);
  // The car already on the road is told of the meeting, since the newcomer ranks higher. Between
  // equals it was the newcomer.
  EXPECT_EQ(eventsAfter(0.1f), "car meets;car passes;hero goes;");
  const auto late = addDriver("late", {0, 1, 2}, TrafficPriority::LOW, 0);
  // With its way blocked and no time left, a driver that may be culled is dropped instead of
  // spawned.
  late->isCullable = true;
  EXPECT_EQ(eventsAfter(0.1f), "late stays;");
}

TEST_F(Street, ARemovedCarBlocksNoTiles) {
  const auto gone = addDriver("gone", {0, 1, 2}, TrafficPriority::LOW, 5);
  gone->isDelayed = true;
  EXPECT_EQ(eventsAfter(0.5f), "");
  traffic.Remove(*gone);
  // Were it still queued, it would set out now that nothing delays it.
  gone->isDelayed = false;
  EXPECT_EQ(eventsAfter(10), "");
  const auto first = addDriver("first", {0, 1, 2}, TrafficPriority::LOW, 5);
  eventsAfter(0.1f);
  traffic.Remove(*first);
  // Comes the opposite way over the same tiles, so it would have to wait if they were still taken.
  addDriver("next", {2, 1, 0}, TrafficPriority::LOW, 5);
  EXPECT_EQ(eventsAfter(0.1f), "next goes;");
}

}  // namespace
}  // namespace game
