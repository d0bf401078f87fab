/*
 * Leads the player from a daily task to the place where it can be done. A table pairs each kind of
 * goal with a function that calls `leave` to close the list and then moves the camera or requests
 * a screen. Functions that may find no target look for one first and return false without calling
 * `leave`, so the list stays open. What takes longer, such as a hand that follows a car or the
 * wait for the first animal, runs on as a routine after the call has returned.
 */
#include "game/play/tasks/task_guide.h"

#include <array>
#include <cmath>
#include <glm/geometric.hpp>

#include "base/data/per_run.h"
#include "engine/scene/assets.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "game/city/agents/car.h"
#include "game/city/agents/city_sim.h"
#include "game/city/board/footprint.h"
#include "game/city/city_systems.h"
#include "game/city/critters/critter_system.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/city/planning/tool_box.h"
#include "game/city/planning/twins.h"
#include "game/city/projects/project_monitoring_system.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/building.h"
#include "game/data/records/city.h"
#include "game/input/input_system.h"
#include "game/neighbours/players/player_name_cache.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/critters/animal.h"
#include "game/play/hud/screen_requests.h"
#include "game/play/projects/project_screens.h"
#include "game/play/quests/interface_points.h"
#include "game/play/quests/quest_hints.h"
#include "game/play/quests/quest_steps.h"
#include "game/play/quests/quest_story.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/board/shown_board.h"
#include "game/view/camera/gameboard_camera_system.h"

namespace game {

using engine::SceneObject;
using Goal = DailyTaskGoalType;
using Leave = std::function<void()>;

// Filled by goToBuilding when it opens a building for a paint task, and read by homeToPaint, which
// puts these homes last.
static base::PerRun<TileSet> openedToPaint;

// Each time another home, first those in their first colours.
static std::optional<TileCoordinates> homeToPaint(const CitySystems& systems) {
  const GameboardModel& board = *systems.GameboardModel;
  std::optional<std::pair<std::array<bool, 2>, int32_t>> best;
  for (const auto& [index, tileData] : *board.AllTiles()) {
    // Only the tile with offset O stands for a building, so a home on several tiles is weighed
    // once and under one index.
    if (tileData->Offset != TileReference::O || tileData->ZoneType(systems.Session.ProtoDB) != ZoneType::HOME ||
        !IsBuilt(*tileData))
      continue;
    // Pairs compare from left to right, and false sorts before true: a home not opened yet beats
    // an opened one, then one without a palette beats a painted one, then the lower index wins. Of
    // {false, true, 40} and {true, false, 12}, tile 40 is chosen. Once all homes have been opened,
    // the first flag is equal everywhere and the other two decide.
    const std::pair home(std::array{openedToPaint->contains(index), tileData->PaletteId.has_value()}, index);
    if (!best || home < *best) best = home;
  }
  return best ? std::optional(TileCoordinates(best->second)) : std::nullopt;
}

// The order of the checks matters: a building named by the goal wins over the search for a home to
// paint, and a goal without either ends at the search for a home.
static std::optional<TileCoordinates> tileForGoal(const CitySystems& systems, const ProtoDailyTaskGoal& goal) {
  const GameboardModel& board = *systems.GameboardModel;
  if (goal.goalType == Goal::PLAY_MINIGAME) return board.TryFindBuilding(PlayerNameCache::kMinigameBuilding);
  if (!goal.building.empty()) return board.TryFindBuilding(goal.building);
  if (goal.goalType == Goal::PAINT) return homeToPaint(systems);
  // The search takes a mask with one bit per zone type, so the enumerator has to be shifted;
  // passed as it is, it would be a different mask.
  return board.TryFindBuildingByZoneType(1 << static_cast<int32_t>(ZoneType::HOME));  // homes can be merged
}

// A car with something to collect, or a truck with new residents; the one with the longest way left.
static SceneObject* carOnItsWay(const CityRoot& root, AgentKind kind) {
  const QuestStory* story = root.QuestStory;
  SceneObject* best = nullptr;
  // A candidate must be strictly better than this. A vehicle with money is, even with no time
  // left, while one without money needs some of its trip ahead.
  std::pair<bool, float> bestWorth(false, 0);
  for (const CitySim::AgentPtr& agent : root.CitySim->Agents()) {
    const auto* car = dynamic_cast<const Car*>(&*agent);
    if (!car || car->IsHidden() || car->Kind() != kind) continue;
    const bool hasMoney = car->VisualState() == Car::State::MONEY;
    if (kind == AgentKind::Car && !hasMoney) continue;
    // The flag is compared first, so {true, 2} beats {false, 30}. Between two cars with money the
    // longer remaining trip wins, as that one can be followed for longer.
    const std::pair worth(hasMoney, car->PlannedTrip().Seconds() - car->SecondsUnderWay());
    // The view is asked for only if the car would be the new best. A car without a view leaves
    // `best` and `bestWorth` as they were, so it cannot displace one that can be shown. Without a
    // quest story the result is null.
    SceneObject* view = worth > bestWorth && story && story->ViewOfAgent ? story->ViewOfAgent(*car) : nullptr;
    if (!view) continue;
    best = view;
    bestWorth = worth;
  }
  return best;
}

// The nearest animal without a park.
static SceneObject* animalOutside(const glm::vec2& camera) {
  SceneObject* nearest = nullptr;
  float nearestDistance = INFINITY;
  for (Animal* animal : engine::World::current().all<Animal>()) {
    // The camera's point lies in the ground plane, so its y is the z of the scene.
    const float away = glm::distance(animal->transform().position(), {camera.x, 0, camera.y});
    // Starting from infinity, the first animal outside a park is taken at any distance; a later
    // one must be strictly nearer.
    if (animal->State().IsInPark || away >= nearestDistance) continue;
    nearest = &animal->object();
    nearestDistance = away;
  }
  return nearest;
}

// Something the player can tap for this task now.
static SceneObject* targetToTap(const CityRoot& root, Goal type) {
  // The critter system may have no view yet, which counts as having no balloon.
  const ICritterView* critters = root.Systems->CritterSystem->View();
  const Critter* balloon = critters ? critters->ActiveBalloon() : nullptr;
  switch (type) {
    case Goal::COLLECT_FROM_CARS:
      return carOnItsWay(root, AgentKind::Car);
    case Goal::EMIT_POPULATION:
      return carOnItsWay(root, AgentKind::MovingTruck);
    case Goal::COLLECT_CRITTERS:
      return animalOutside(root.GameboardCameraSystem->FocusPoint.Value());
    case Goal::COLLECT_FROM_BALLOONS:
      return balloon ? &balloon->object() : nullptr;
    default:
      return nullptr;
  }
}

// Runs on the hand and keeps it over the target. It ends when the target is gone, when another
// screen opens, or when the time is up and the camera does not follow the target. With 0 seconds
// the hand depends on the camera alone; with 3 it stays for that long at a target the camera does
// not follow.
static engine::Routine follow(engine::Ref<SceneObject> hand, engine::Ref<SceneObject> target, double seconds) {
  const double endsAt = engine::frameTime().now + seconds;
  const auto isPointedTo = [&] {
    const ModelRoot* root = ModelRoot::Current();
    if (!target || !root || !root->GameboardCameraSystem) return false;
    return root->GameboardCameraSystem->followTransform == target || engine::frameTime().now < endsAt;
  };
  bool isListClosing = true;                                       // the list of tasks that led here
  while (isPointedTo() && (isListClosing || !ToDoList::Busy())) {  // otherwise the hand would be over a panel
    // Turns false for good in the first frame in which the to-do list is not busy. Until then a
    // busy list is taken for the one still closing; afterwards it means a new screen, and the hand
    // goes.
    isListClosing = isListClosing && ToDoList::Busy();
    // Converted anew each frame, because both the target and the camera can move.
    hand->transform().setPosition(CityToInterface(target->transform().position()));
    co_yield engine::NextFrame{};
  }
  engine::destroy(hand);
}

// Shows a hand at a car as long as the camera follows it, to tell it from the others; at an animal, which is small and
// may be between trees, for some seconds.
static void pointTo(SceneObject& target, double seconds = 0) {
  // The hand hangs below the quest hints. Without them none is shown, and the camera's move has to
  // be enough.
  const QuestHints* hints = QuestHints::Instance();
  SceneObject* hand = hints ? engine::spawn("quests/hand", &hints->object()) : nullptr;
  if (hand) hand->start(follow(engine::Ref<SceneObject>(hand), engine::Ref<SceneObject>(&target), seconds));
}

// Moves the camera there; it follows a car until the player touches something.
static void lookAt(const CityRoot& root, SceneObject& target, bool drives) {
  // Given the object, the camera follows it; given just a position, as below, it stays there. That
  // is why the hand at an animal needs a time of its own.
  if (drives) return root.GameboardCameraSystem->ShowCloseUp(target);
  const glm::vec3 position = target.transform().position();
  root.GameboardCameraSystem->ShowCloseUp(position);
  constexpr double kFindSeconds = 3;
  if (root.ShownBoard) root.ShownBoard->buildings.RevealPlace(position, kFindSeconds);  // houses fold down
  pointTo(target, kFindSeconds);
}

// Right after the start no car or animal is out yet. The camera waits in the middle of the city and moves to the first
// one, unless the player has opened something by then. No quest ends meanwhile, which would cover the streets.
static engine::Routine lookOnceThere(const CityRoot& root, Goal type) {
  constexpr double kLongestWaitSeconds = 45;
  const bool isCar = type == Goal::COLLECT_FROM_CARS;
  LookAtPlace(root, kTownCentre);
  // The text needs an object to rise from, and there is no car or animal yet. This empty one is
  // put where the camera is heading and is removed after 3 seconds.
  SceneObject& street = engine::makeObject("Street", &root.ShownBoard->root);
  const glm::vec2 middle = root.GameboardCameraSystem->FocusTarget();
  street.transform().setLocalPosition({middle.x, 0, middle.y});
  engine::destroyLater(&street, 3);
  SpawnFlyoff<FlyoffTextSimple>("ui/refusal", street).Initialize(isCar ? "NextCarSoon" : "NextAnimalSoon", 0);
  const base::Hold presenting = root.GameboardCameraSystem->Present();
  bool hasLeft = false;
  // Declared after `hasLeft`, which its callback writes to, so that it ends first. It and
  // `presenting` are locals of the routine and go with it, whichever way it ends.
  const base::Subscription touchSubscription = root.InputSystem->AnyTouch.on([&](const auto&) { hasLeft = true; });
  const engine::Wait found([&, latestAt = engine::frameTime().now + kLongestWaitSeconds] {
    // Once set, `hasLeft` stays set: a touch, an opened screen or 45 seconds without a find ends
    // the wait for good.
    hasLeft = hasLeft || ToDoList::Busy() || engine::frameTime().now > latestAt;
    return hasLeft || targetToTap(root, type);
  });
  co_yield found;
  // The wait tells only that something was there, so the target is looked up again. If there is
  // none, the routine ends without moving the camera.
  SceneObject* target = hasLeft ? nullptr : targetToTap(root, type);
  if (!target) co_return;
  RaiseAudio(isCar ? "Horn" : "TapAnimal");
  lookAt(root, *target, isCar);
}

// To a car, an animal or a balloon.
static bool goToTarget(const CityRoot& root, const ProtoDailyTaskGoal& task, const Leave& leave) {
  const Goal goal = task.goalType;
  SceneObject* target = targetToTap(root, goal);
  // A car is sure to come at some time, an animal only while there is wilderness. For a balloon or
  // a truck there is no waiting: without one, the list stays open.
  const bool willAppear = goal == Goal::COLLECT_FROM_CARS ||
                          (goal == Goal::COLLECT_CRITTERS && root.Systems->CritterSystem->HasWilderness());
  // The wait runs on the root of the shown board, so without a board it cannot be started.
  if (!target && !(willAppear && root.ShownBoard)) return false;
  leave();
  if (target) {
    lookAt(root, *target, goal == Goal::COLLECT_FROM_CARS || goal == Goal::EMIT_POPULATION);
  } else {
    root.ShownBoard->root.start(lookOnceThere(root, goal));
  }
  // For things that drive, lookAt returns before it shows a hand, so a truck gets its hand here,
  // for as long as the camera follows it. `target` is not null: this goal is not among those that
  // wait, so without a truck the function has already returned false.
  if (goal == Goal::EMIT_POPULATION) pointTo(*target);
  return true;
}

static bool goToProject(const CityRoot& root, const ProtoDailyTaskGoal&, const Leave& leave) {
  const ProtoProjectSchedule* best = root.ProjectMonitoringSystem->SuggestedSchedule();
  if (!best) return false;
  leave();
  ShowProjectBooks(best);
  return true;
}

// The zones are alternatives: one with room left is enough, but there must also be an empty tile
// on unlocked land. Coins are not looked at.
static bool mayBuild(const CitySystems& systems, std::initializer_list<ZoneType> zones) {
  const auto isFree = [&systems](int32_t tileIndex) { return systems.LandSubdivisionSystem->IsUnlocked(tileIndex); };
  return std::ranges::any_of(zones, [&](ZoneType zone) { return systems.ToolBox->ZoneCountRemaining(zone) > 0; }) &&
         std::ranges::any_of(systems.GameboardModel->empty, isFree);
}

// The city's score grows by merges if the player can afford one, otherwise by new buildings. More residents need homes;
// if no more are allowed, merging two makes room for one. In a full city, a project does.
static bool goToGrowth(const CityRoot& root, const ProtoDailyTaskGoal& goal, const Leave& leave) {
  using enum ZoneType;
  const bool needsHomes = goal.goalType == Goal::GAIN_POPULATION;
  const bool canBuild =
      needsHomes ? mayBuild(*root.Systems, {HOME}) : mayBuild(*root.Systems, {HOME, SHOP, OFFICE, FACTORY});
  const auto twins =
      CheapestTwins(*root.ProtoDB, *root.GameboardModel, needsHomes ? std::optional(HOME) : std::nullopt);
  const int32_t coins = root.GameboardModel->GetInventoryObservable(kCoin).Value();
  // Stored buildings are no answer to a goal that needs homes.
  const bool hasStored = root.ToolBox->HasStorageBuilding() && !needsHomes;
  // `leave` is handed on uncalled, so goToProject can still return false with the list open.
  if (!twins && !canBuild && !hasStored) return goToProject(root, goal, leave);
  leave();
  const bool canMerge = twins && !needsHomes && twins->price <= coins;
  // With a price of 500 and 300 coins, the tools open if anything can be built or taken from
  // storage; otherwise the pair is shown although it costs too much. `twins` holds a pair here:
  // without one, and with nothing to build or store, the function has returned above.
  if (canMerge || !(canBuild || hasStored))
    root.ScreenRequests->TwinsRequested.raise(&*twins);
  else
    root.ScreenRequests->BuildRequested.raise({canBuild ? BuildModeType::NONE : BuildModeType::STORAGE});
  return true;
}

static bool goToNeighbours(const CityRoot& root, const ProtoDailyTaskGoal&, const Leave& leave) {
  leave();
  root.ScreenRequests->TeamRequested.raise();
  return true;
}

static bool goToBuilding(const CityRoot& root, const ProtoDailyTaskGoal& goal, const Leave& leave) {
  const auto tile = tileForGoal(*root.Systems, goal);
  if (!tile) return false;
  leave();
  // Remembered so that the next visit leads to another home.
  if (goal.goalType == Goal::PAINT) openedToPaint->add(tile->index);
  if (goal.goalType != Goal::PLAY_MINIGAME) {
    root.GameboardInputSystem->Inspect(*tile);
  } else {
    const TilePtr stadium = root.GameboardModel->Get(*tile);
    const Footprint ground(stadium->Building(*root.ProtoDB), stadium->Rotation);
    // The tile is the building's anchor. Adding the centre of the footprint, which depends on the
    // rotation, aims the camera at the middle instead.
    const glm::vec2 middle = glm::vec2(tile->x, tile->y) + glm::vec2(ground.CentreX(), ground.CentreZ());
    root.GameboardCameraSystem->LookAtMe(middle, 0.5f);
  }
  return true;
}

static bool goToTwins(const CityRoot& root, const ProtoDailyTaskGoal&, const Leave& leave) {
  leave();
  const auto twins = CheapestTwins(*root.ProtoDB, *root.GameboardModel);
  // Without a pair the screen is requested all the same, with null, so this function does not
  // return false.
  root.ScreenRequests->TwinsRequested.raise(twins ? &*twins : nullptr);
  return true;
}

// The order of the rows is free, as Find compares types. The last value is `happensAnywhere`: for
// those rows the tooltip's button just closes the tooltip.
static constexpr TaskGuide kTaskGuides[] = {{Goal::COLLECT_FROM_CARS, "Car", goToTarget},
                                            {Goal::COLLECT_FROM_BALLOONS, "Balloon", goToTarget, true},
                                            {Goal::COLLECT_CRITTERS, "Critter", goToTarget, true},
                                            {Goal::GAIN_CITY_SCORE, "CityScore", goToGrowth},
                                            {Goal::PAINT, "Building", goToBuilding},
                                            {Goal::VISIT_LIKE, "Like", goToNeighbours},
                                            {Goal::VISIT, "City", goToNeighbours},
                                            {Goal::FUND_PROJECT, "Project", goToProject},
                                            {Goal::MERGE, "Building", goToTwins},
                                            {Goal::UPGRADE_BUILDING, "Building", goToBuilding},
                                            {Goal::PLAY_MINIGAME, "Attraction", goToBuilding},
                                            {Goal::PLAY_MINIGAME_VISIT, "Attraction", goToNeighbours},
                                            {Goal::GAIN_POPULATION, "", goToGrowth},
                                            {Goal::EMIT_POPULATION, "CarMovingTruck_name", goToTarget, true}};
// Only the numbers are compared, so a new kind needs exactly one row; a repeated row could stand
// in for a missing one.
static_assert(std::size(kTaskGuides) == std::size(base::Names<Goal>::list), "Each kind needs a row.");

const TaskGuide* TaskGuide::Find(const ProtoDailyTaskGoal* goal) {
  // A null goal matches no row, so callers may pass one and get null back.
  const auto isForGoal = [&](const TaskGuide& guide) { return goal && guide.type == goal->goalType; };
  const auto found = std::ranges::find_if(kTaskGuides, isForGoal);
  return found == std::end(kTaskGuides) ? nullptr : found;
}

bool HasPlaceFor(const CitySystems& systems, const ProtoDailyTaskGoal& goal) {
  const TaskGuide* guide = TaskGuide::Find(&goal);
  // Goals are told apart by their function, so a new row with one of these two is covered without
  // a change here. A kind without a row counts as having a place.
  const bool needsBuilding = guide && (guide->show == goToBuilding || guide->show == goToTwins);
  return !needsBuilding || tileForGoal(systems, goal);
}

}  // namespace game
