/*
 * Plays the city game as a simulated resident and records how it went. play() alternates between
 * letting time pass and doing one deed, the first that succeeds in a fixed order of priority; a
 * deed runs a transaction or works through the town's own systems and tools. leave() ends a visit,
 * moves the clock on while the phone is off, and builds the systems anew. Along the way day_
 * gathers income, waiting times and quest times, and waitsFor_ holds the reason why a turn brought
 * nothing.
 */
#include "tests/content/story/resident.h"

#include "base/data/random.h"
#include "base/io/files.h"
#include "engine/scene/assets.h"
#include "engine/scene/world.h"
#include "game/city/agents/car_tap.h"
#include "game/city/agents/citizen.h"
#include "game/city/agents/city_sim.h"
#include "game/city/complaints/complaint_system.h"
#include "game/city/critters/critter_system.h"
#include "game/city/happiness/happiness_system.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/city/planning/build_mode_model.h"
#include "game/city/planning/sites.h"
#include "game/city/projects/project_monitoring_system.h"
#include "game/city/tools/build_tool.h"
#include "game/city/tools/held_building.h"
#include "game/data/progress/buff_helper.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/agents.h"
#include "game/data/records/building.h"
#include "game/data/records/city.h"
#include "game/data/records/presentation.h"
#include "game/data/records/project.h"
#include "game/data/records/quest.h"
#include "game/entry/entry_types.h"
#include "game/transactions/actions/acknowledge_minigame_result.h"
#include "game/transactions/actions/advance_population.h"
#include "game/transactions/actions/collect_citizen_action.h"
#include "game/transactions/actions/collect_tap_to_collect_currency.h"
#include "game/transactions/actions/complete_daily_task.h"
#include "game/transactions/actions/complete_project.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/actions/paint_building.h"
#include "game/transactions/actions/refresh_daily_tasks.h"
#include "game/transactions/actions/set_blob_flag.h"
#include "game/transactions/actions/set_minigame_result.h"

namespace content {

using namespace game;
using namespace kit;

namespace {

constexpr double kFrameSeconds = 0.5;
// 15 frames in half a second, which is 30 frames a second.
constexpr int kFramesAPhoneDraws = 15;  // in `kFrameSeconds`
constexpr double kCarTapSeconds = 12, kBallGameSeconds = 45, kJourneySeconds = 20, kSyncSeconds = 60,
                 kLastPurchasesSeconds = 60;
constexpr int64_t kNeighbourNumber = 1;
constexpr int32_t kHousesPerStroke = 4;  // side by side
// The order decides between equal prices in spendCoins(), where the earliest of the cheapest and
// the last of the dearest are taken.
constexpr ZoneType kZones[] = {ZoneType::HOME, ZoneType::SHOP, ZoneType::OFFICE, ZoneType::FACTORY};
constexpr const char* kStadium = DailyTaskHelper::kStadium;
constexpr const char* kHomeGame = "Pachinko";

// Seconds between two actions.
double secondsPerDeed() {
  // Read once and then kept, so a later change of the variable has no effect. The value must be
  // above zero, because play() reaches its end by adding it up.
  static const char* setting = std::getenv("CITY_FINGER");
  return setting ? std::atof(setting) : 2.5;
}

}  // namespace

// The order matters: the random numbers are seeded before anything draws from them, the player
// exists before start() builds the systems, and the quest is tracked last because that reads the
// board.
Resident::Resident(Trusts trusts) : trusts_(trusts) {
  const char* seed = std::getenv("CITY_SEED");
  // Without CITY_SEED the seed is 7, so that two runs with the same settings draw the same
  // numbers.
  base::random() = base::Random(seed ? std::strtoull(seed, nullptr, 10) : 7);
  RegisterGameTypes();
  // Goes up two levels from the definitions: for a/b/c the folder is a/built-in.
  stage_.app->assets().addFolder(base::joinPath(base::folderOf(base::folderOf(shippedDefinitions())), "built-in"));
  // The phone is stopped while its files are exchanged, so it starts with the new store and
  // nothing from the old one.
  world_.phone.kill();
  world_.phone.files = std::make_shared<FilesInMemory>();
  world_.phone.start();
  world_.createPlayer(world_.phone);
  for (const char* card : {"coins_wanted", "helmet_round"}) world_.phone.run<SetBlobFlag>(card, 1);  // not shown here
  start();
  trackCurrentQuest();
}

// Deleting CitySystems through its unique pointer needs the complete type, which is known here.
Resident::~Resident() = default;

// Runs at the beginning and after each return. The systems are new each time, so the subscription
// to complaints has to be made again as well.
void Resident::start() {
  host_ = &engine::makeObject("session");
  systems_ = std::make_unique<CitySystems>(CitySession{db, blob(), *host_, &world_.phone.processor()});
  board().Start().value();
  // Only a resident who trusts the game reacts to complaints. The handler just sets a flag, which
  // doNextDeed() takes up at its next turn.
  if (trusts_ == Trusts::TheGame)
    complaints_ = systems_->ComplaintSystemHappiness->SpawnComplaint.on([this](int32_t) { hearsComplaint_ = true; });
}

void Resident::noteQuests() {
  // Nothing to record while the same quest is still open.
  if (trackedQuest_ == currentQuest()) return;
  trackedTimes_.minutes = (playedSeconds_ - playedAtQuestStart_) / 60;
  trackedTimes_.days = (world_.now() - questStartedAt_).totalHours() / 24;
  // The visit in which the quest began counts too: begun and finished in visit 3 gives 1.
  trackedTimes_.visits = visitNumber_ - visitAtQuestStart_ + 1;
  // One deed can finish several quests, so this follows the chain up to the current one. The first
  // gets the whole time measured and those after it get zeros, as no time passed on them. A chain
  // without a next quest ends the loop.
  for (; trackedQuest_ && trackedQuest_ != currentQuest(); trackedTimes_ = {}) {
    day_.quests[trackedQuest_->id] = trackedTimes_;
    trackedQuest_ = db.GetDataByTypeAndId<ProtoQuest>(trackedQuest_->nextQuestId);
  }
  trackCurrentQuest();
}

void Resident::trackCurrentQuest() {
  trackedQuest_ = currentQuest();
  if (!trackedQuest_) return;
  const QuestGoalType goal = trackedQuest_->goalType;
  // Keeps the goal and the value at the start. Goals for earnings and score are measured on the
  // town itself, the others by the progress stored for the quest.
  trackedTimes_ = {trackedQuest_->goalAmount, goal == QuestGoalType::COINS_PER_HOUR ? coinsAnHour()
                                              : goal == QuestGoalType::CITY_SCORE   ? board().CityScore.Value()
                                                                                    : blob().QuestProgress.Value()};
  playedAtQuestStart_ = playedSeconds_;
  questStartedAt_ = world_.now();
  visitAtQuestStart_ = visitNumber_;
}

// Takes the session down in order: bank and synchronize while the systems still exist, then remove
// the systems before the host object that they were given, then stop the phone. The clock moves
// while the phone is off, so the whole absence is met at once on return.
void Resident::leave(double seconds) {
  systems_->GameboardModel->BankEarnings();
  world_.phone.processor().SynchronizeAsync();
  stage_.frame(kFrameSeconds);
  systems_.reset();
  engine::destroy(*host_);
  stage_.frame(kFrameSeconds);
  world_.phone.kill();
  ++visitNumber_;
  world_.clock->advance(seconds);
  world_.phone.start();
  // Taken before start(), so that what is paid on return counts as income while away.
  const int32_t before = blob().Inventory["Coin"];
  start();
  recordIncome("while away", before);
  // After more than ten minutes the number of animals is drawn afresh, not added to those that
  // were left.
  if (seconds > 600) wildAnimals_ = base::random().between(1, 5);
  // Stays set over later short visits until collectTask() uses it up.
  hasSlept_ = hasSlept_ || seconds >= 4 * 3600;
}

void Resident::recordIncome(const char* source, int32_t before) {
  // Only a net gain counts: a deed that earns 50 and spends 80 adds nothing here.
  if (coins() > before) day_.income[source] += coins() - before;
}

int32_t Resident::coins() { return board().GetInventoryObservable("Coin").Value(); }
int32_t Resident::purse() { return BuffHelper::GetMaxGold(db, blob()); }
int32_t Resident::coinsAnHour() { return board().City()->AverageCurrencyPerHour.Items().valueOr("Coin", 0); }

// In percent, rounded down: 3 happy homes of 8 give 37. The lower bound of 1 avoids a division by
// zero, so a town without homes gives 0.
int32_t Resident::happyHomes() {
  const TileSet homes = board().GetTilesByType(ZoneType::HOME);
  const auto happy =
      std::ranges::count_if(homes, [&](int32_t home) { return systems_->HappinessSystem->GetHappiness(home) > 0; });
  return static_cast<int32_t>(100 * happy / std::max<int64_t>(1, std::ranges::distance(homes)));
}

// Each turn first lets the time of one deed pass and then tries one deed. A ball game passes more
// time inside its turn, so a visit can last a little longer than asked.
void Resident::play(double seconds) {
  secondsSinceStep_ = 0;
  for (const double deedSeconds = secondsPerDeed(), until = playedSeconds_ + seconds; playedSeconds_ < until;) {
    isLeavingSoon_ = until - playedSeconds_ < kLastPurchasesSeconds;
    int32_t before = coins();
    passTime(deedSeconds);
    recordIncome("traffic", before);
    // Cleared before the deed, so the reason found afterwards belongs to this turn.
    waitsFor_.clear();
    before = coins();
    const int32_t tasks = tasksDone();
    const bool did = doNextDeed();
    // Progress in a task of the day counts as a step forward even if the deed itself, such as
    // tapping a car, does not.
    if (tasksDone() > tasks) secondsSinceStep_ = 0;
    recordIncome("deeds", before);
    noteQuests();
    // The turn's own time is added after a step has reset the count, so with 2.5 seconds a deed
    // even an unbroken row of steps gives 2.5, not 0.
    day_.longestStill = std::max(day_.longestStill, secondsSinceStep_ += deedSeconds);
    if (did) {
      waitedSeconds_ = 0;
      continue;
    }
    // Booked under the last reason that was set in this turn. waitedSeconds_ goes back to zero
    // only with a deed, so a wait can run on into the next visit.
    day_.waited[waitsFor_] += deedSeconds;
    day_.longestWait = std::max(day_.longestWait, waitedSeconds_ += deedSeconds);
  }
  day_.coinsLeft = coins();
  // Counts as rich when more than three hours of earnings lie unspent.
  day_.richVisits += coins() > 3 * coinsAnHour();
  // Advice is remembered for one visit only, because the town has changed by the next.
  tags_.clear(), tips_.clear();
}

// Advances the clock, the stage and the systems together in half seconds. A remainder takes a full
// frame: 2.5 seconds are 5 frames, but 2.7 are 6, which move the clock by 3.
void Resident::passTime(double seconds) {
  playedSeconds_ += seconds, secondsSinceTap_ += seconds;
  if ((secondsSinceSync_ += seconds) > kSyncSeconds) {
    secondsSinceSync_ = 0;
    world_.phone.processor().SynchronizeAsync();
  }
  spawnAnimals(seconds);
  for (; seconds > 0; seconds -= kFrameSeconds) {
    // The clock goes first, so the frame and the systems already see the new time.
    world_.clock->advance(kFrameSeconds);
    stage_.frame(kFrameSeconds);
    systems_->Update(kFrameSeconds);
    // The town's earnings are computed a little in each frame, and a phone draws more frames.
    for (int frame = 0; frame < kFramesAPhoneDraws && systems_->CitySimFast->Simulating(); ++frame) stage_.frame(0);
  }
  finishSites();
}

// Finished buildings are revealed.
void Resident::finishSites() {
  const base::OffsetDate now = world_.now();
  for (const int32_t index : board().constructing.items()) {
    const TilePtr tile = board().Get(index);
    // ConstructionTime is the moment when the work ends, not a duration.
    if (tile && tile->ConstructionTime <= now)
      FinishSite(&world_.phone.processor(), board(), TileCoordinates(index), [] {});
  }
}

void Resident::spawnAnimals(double seconds) {
  // The countdown runs only while the CRITTERS buff is above zero; without it the pause stands
  // still.
  if (BuffHelper::Apply(db, blob(), BuffType::CRITTERS, 0) > 0 && (secondsToAnimal_ -= seconds) <= 0) {
    wildAnimals_ = std::min(wildAnimals_ + 1, db.SettingAsInt("critterWildernessCap"));
    secondsToAnimal_ = systems_->CritterSystem->PauseBetweenAnimals();
  }
  // In the same way, the time to the next balloon runs only once merging is open.
  if (board().MergeCap() < 1 || (secondsToBalloon_ -= seconds) > 0) return;
  secondsToBalloon_ = CritterSystem::PauseBetweenBalloons();
  for (const ProtoCritter& critter : db.GetDataByType<ProtoCritter>()) {
    if (critter.CritterType != CritterType::Balloon || critter.Rewards.empty()) continue;
    const ProtoCritterReward& reward = critter.Rewards[0];
    // A balloon counts as tapped at once. The amount is drawn between the two parameters of its
    // first reward; further rewards are not looked at.
    const int32_t coins = base::random().between(reward.RewardParam1, reward.RewardParam2);
    day_.income["balloons"] += coins;
    systems_->CitySim->Earnings.Grant(CityEarnings::CollectReason::BALLOON_TAP, "Coin", coins);
    countDeed("balloon");
  }
}

// Tries the deeds from left to right and stops at the first that succeeds, so each turn does at
// most one. Those inside forward() also restart the count of seconds without a step; roofs, cars,
// animals and heroes do not.
bool Resident::doNextDeed() {
  const auto forward = [this](bool did) {
    if (did) secondsSinceStep_ = 0;
    return did;
  };
  return collectFromRoof() || forward(placeGift() || openLand() || collectTask() || claimMilestone() || paintHouse()) ||
         tapCar() || sendAnimalToPark() || sendHero() ||
         forward((std::exchange(hearsComplaint_, false) && cheerUp()) || beginProject() || playBall(false) ||
                 followQuest() || spendCoins() || cheerUp() || playBall(true));
}

// ---- small things --------------------------------------------------------------------------------------------------

// Not what the town collects by itself.
bool Resident::collectFromRoof() {
  const auto needsTap = [&](const auto& item) { return !board().IsAutoCollectEnabled(item.first); };
  for (const auto& [tile, income] : board().City()->TapToCollect) {
    // Passes over roofs where nothing needs a tap, and those whose income has no room now.
    if (std::ranges::none_of(income->Payload, needsTap) ||
        !systems_->CitySim->Earnings.HasRoomFor(TileCoordinates(tile)))
      continue;
    return commit<CollectTapToCollectCurrency>("roof", "0", TileCoordinates(tile), world_.now());
  }
  return false;
}

// Now and then; one after the other when a task of the day asks for it.
bool Resident::tapCar() {
  const bool isWanted = hasTaskFor(DailyTaskGoalType::COLLECT_FROM_CARS);
  // At most one tap in 12 seconds, unless a task of the day wants them.
  if ((secondsSinceTap_ < kCarTapSeconds && !isWanted) || !board().AreCarTapsEnabled()) return false;
  for (const auto& agent : systems_->CitySim->Agents()) {
    const auto car = std::dynamic_pointer_cast<Car>(agent);
    if (!car || car->IsHidden()) continue;
    // A car must show money. A moving truck may be tapped without it, but not while a task asks
    // for cars, when only those with money are of use.
    if ((isWanted || car->Kind() != AgentKind::MovingTruck) && car->VisualState() != Car::State::MONEY) continue;
    const int32_t before = coins();
    const CarTapOutcome tap = TapCar(*systems_->CitySim, *car).outcome;
    recordIncome("cars", before);
    // Other outcomes bring nothing, so the next car is tried and the pause does not start again.
    if (tap != CarTapOutcome::Collected && tap != CarTapOutcome::PeopleOut) continue;
    secondsSinceTap_ = 0;
    return countDeed(tap == CarTapOutcome::Collected ? "car" : "truck");
  }
  return false;
}

bool Resident::sendAnimalToPark() {
  // A park is searched for only if there is an animal to send.
  const auto park = wildAnimals_ > 0 ? systems_->CritterSystem->FindPark(glm::vec3(0), true) : std::nullopt;
  if (!park) return false;
  --wildAnimals_;
  // Rounds down before the cast, which alone would cut towards zero: -0.5 lies on tile -1, not on
  // 0.
  const TileCoordinates tile(static_cast<int32_t>(std::floor(park->x)), static_cast<int32_t>(std::floor(park->z)));
  const TilePtr data = board().Get(tile);
  // The swan comes only when 0 is drawn, so ducks are more frequent. The last argument says
  // whether the tile has no animal yet.
  systems_->BuildModeModel->AddCritterXP(tile, base::random().between(0, 4) ? "critter_duck" : "critter_swan",
                                         !data->CritterId || data->CritterId->empty());
  systems_->BuildModeModel->UpgradeBuildingLevel(tile);
  return countDeed("animal");
}

bool Resident::sendHero() {
  for (const auto& action : blob().CitizenActions) {
    // Takes the first action whose time is over, one for each deed.
    if (action->EndTime < world_.now()) return commit<CollectCitizenAction>("hero", action->ActionNumber, world_.now());
  }
  return false;
}

// Places gifts beside a road; in a full town they replace the cheapest houses.
bool Resident::placeGift() {
  for (const auto& [id, owned] : blob().Storage.Items()) {
    // Those in planning count as placed: of 2 owned with 1 placed and 1 planned, none is left to
    // put down.
    if (board().City()->Placed.Items().valueOr(id, 0) + systems_->BuildModeModel->GetPlanningCount(id) >= owned)
      continue;
    const ProtoBuilding& kind = ProtoBuilding::Find(db, id);
    const auto gift = std::make_shared<TileData>(id, base::random().between(0, 65535));
    gift->Rotation = 1;
    auto coordinates = board().FindOpenPlacementForBuilding(kind, -4, 1, gift->Rotation);
    if (!coordinates) {
      int32_t least = std::numeric_limits<int32_t>::min();
      for (const auto& [index, tile] : *board().AllTiles()) {
        // Each trial holds a copy of the gift, so the one placed at the end is untouched by the
        // search.
        HeldBuilding building(db, board(), *systems_->BuildModeModel, *systems_->LandSubdivisionSystem, gift->Clone(),
                              TileCoordinates(index));
        // Looks at the whole footprint, as a building wider than one tile could cover a road away
        // from its first corner.
        bool street = false;
        for (int32_t x = 0; x < building.Width(); ++x) {
          for (int32_t y = 0; y < building.Depth(); ++y)
            street |= board().IsRoad(TileCoordinates(index) + TileCoordinates(x, y));
        }
        if (street || !isNearRoad(index) || building.PutDownOutcome() == HeldBuilding::Outcome::Nothing ||
            building.PlacingCost() <= least)
          continue;
        least = building.PlacingCost();
        coordinates = TileCoordinates(index);
      }
    }
    if (!coordinates) {
      // A gift without a place does not end the search, since another may still fit.
      waitsFor_ = "land for " + id;
      continue;
    }
    HeldBuilding building(db, board(), *systems_->BuildModeModel, *systems_->LandSubdivisionSystem, gift, *coordinates);
    if (building.PutDown({})) return countDeed("gift");
    waitsFor_ = "coins to place " + id;
  }
  return false;
}

bool Resident::openLand() {
  for (const ProtoSubdivision* part : systems_->LandSubdivisionSystem->GetActiveSignSubdivisions()) {
    // Only land with a sign can be opened, and only once the town's score is high enough.
    if (!part->SignCoordinate || board().CityScore.Value() < part->UnlockAmount) continue;
    systems_->LandSubdivisionSystem->TryUnlockSubdivision(
        TileCoordinates(part->SignCoordinate->X, part->SignCoordinate->Z));
    // The attempt returns no answer here, so success is read from the town. It is then counted
    // twice, as land in general and under its own name.
    if (board().City()->UnlockedSubdivisions.Contains(part->SubdivisionId))
      return countDeed("land") && countDeed(part->SubdivisionId);
  }
  return false;
}

bool Resident::collectTask() {
  if (blob().GetFlag("dailytasks") < 1) return false;
  const bool isOver = (world_.now() - blob().DailyTaskStartTime.Value()).totalHours() >= 24;
  // After a long absence it asks once whether the rewards have been outgrown. When the day is over
  // anyway, that question is not reached and hasSlept_ stays for later.
  if (isOver || (std::exchange(hasSlept_, false) && RefreshDailyTasks::HasOutgrownReward(db, blob()))) {
    constexpr int kMidnight = -10 * 60;  // the tasks change at 10:00 UTC
    // In a zone ten hours behind, 10:00 UTC is midnight, so the date changes there: 09:59 UTC
    // still belongs to the day before.
    if (!commit<RefreshDailyTasks>(isOver ? "day of tasks" : "better rewards", world_.now().withOffset(kMidnight)))
      return false;
    noteTasks();
    return true;
  }
  // An empty list must not pass for a day on which everything has been collected.
  bool areAllCollected = !blob().DailyTasks.empty();
  for (int32_t i = 0; i < static_cast<int32_t>(blob().DailyTasks.size()); ++i) {
    const DailyTaskData& task = *blob().DailyTasks[static_cast<size_t>(i)];
    if (!task.Collected.Value() && task.Progress.Value() >= task.Requirement)
      return commit<CompleteDailyTask>("task", i, world_.now());
    areAllCollected &= task.Collected.Value();
  }
  // The index -1 asks for the reward for the whole set, once each task in it has been collected.
  return areAllCollected && !blob().DailyTasksRewardCollected.Value() &&
         commit<CompleteDailyTask>("all tasks", -1, world_.now());
}

// Notes what the coin rewards are worth in minutes of the town's earnings: 200 coins at 1200 an
// hour are 10 minutes. While the town earns nothing there is no such measure, and the rewards are
// left out.
void Resident::noteTasks() {
  day_.taskMinutes.clear();
  for (const auto& task : blob().DailyTasks) {
    const auto* reward = db.GetDataByTypeAndId<ProtoDailyTaskReward>(task->RewardId.value_or(""));
    for (const auto& grant : reward ? reward->grant : std::vector<ProtoDailyTaskRewardPair>()) {
      if (grant.item == kCoin && coinsAnHour() > 0) day_.taskMinutes.push_back(60.0 * grant.amount / coinsAnHour());
    }
  }
}

bool Resident::hasTaskFor(DailyTaskGoalType goal) {
  // Finished tasks don't count, so residents stop going out of their way once the requirement is
  // met.
  return std::ranges::any_of(blob().DailyTasks, [&](const auto& task) {
    const auto* kind = db.GetDataByTypeAndId<ProtoDailyTaskGoal>(task->GoalId.value_or(""));
    return kind && kind->goalType == goal && task->Progress.Value() < task->Requirement;
  });
}

bool Resident::paintHouse() {
  if (!hasTaskFor(DailyTaskGoalType::PAINT)) return false;
  for (const int32_t home : board().GetTilesByType(ZoneType::HOME)) {
    const TileCoordinates tile(home);
    // Returns in the first round: one home is painted for each deed, and the loop serves only to
    // find the first, if there is one.
    return commit<PaintBuilding>("paint", "0", tile.x, tile.y, std::nullopt);
  }
  return false;
}

int32_t Resident::tasksDone() {
  int32_t progress = 0;
  // Capped at the requirement, so that going beyond it doesn't look like progress: 7 of 5 counts
  // as 5.
  for (const auto& task : blob().DailyTasks) progress += std::min(task->Progress.Value(), task->Requirement);
  return progress;
}

bool Resident::claimMilestone() {
  const auto* plan = db.GetDataByTypeAndId<ProtoPopulationMilestones>("city1_population");
  const auto* next = plan ? plan->After(blob().PopulationMilestoneIndex.Value()) : nullptr;
  // No milestone left, or too few people, ends this before anything is committed.
  return next && DailyTaskHelper::CalculatePopulation(*board().City()) >= next->Population &&
         commit<AdvancePopulation>("milestone", "0");
}

bool Resident::playBall(bool visits) {
  for (const ProtoMinigame& game : db.GetDataByType<ProtoMinigame>()) {
    // The home game is played only in the town's own stadium, the others only on a visit to a
    // neighbour.
    if (visits == (game.id == kHomeGame)) continue;
    const base::OffsetDate* last = blob().LastMinigameTimes.find(game.id);
    // A game that has never been played has no last time and is open at once.
    if (last && (world_.now() - *last).totalSeconds() < game.CooldownSeconds) continue;
    if (visits ? BuffHelper::Apply(db, blob(), BuffType::SOCIAL, 0) < 1 : !board().TryFindBuilding(kStadium)) continue;
    // The time is spent before the prize is given: 45 seconds at home, 65 with the journey.
    passTime(visits ? kBallGameSeconds + kJourneySeconds : kBallGameSeconds);
    const float minutes = base::random().between(4.5f, 10.0f);  // of the town's earnings
    // At 1200 coins an hour, 6 minutes bring 120. The floor of 75 keeps the prize worthwhile in a
    // town that earns little.
    const std::vector<MinigameResult> prizes{
        {"Coin", std::max(75, static_cast<int32_t>(static_cast<float>(coinsAnHour()) * minutes / 60))},
        {"EPYellow", base::random().between(0, 60)}};
    // The result has to be stored before it can be acknowledged, so the second transaction runs
    // only if the first succeeds.
    return world_.phone.run<SetMinigameResult>(visits ? kNeighbourNumber : 0, "0", game.id, prizes)->IsSuccess() &&
           commit<AcknowledgeMinigameResult>(visits ? "fair of a neighbour" : "fair", "0", game.id, world_.now());
  }
  return false;
}

// ---- actions that cost coins ---------------------------------------------------------------------------------------

bool Resident::beginProject() {
  if (blob().GetFlag("jobs") < 1) return false;
  ProjectMonitoringSystem& books = *systems_->ProjectMonitoringSystem;
  for (const ProtoProjectSchedule& book : db.GetDataByType<ProtoProjectSchedule>()) {
    if (!books.IsUnlocked(book) || books.IsComplete(book)) continue;
    // The page is used as an index directly, which relies on complete books having been skipped
    // above.
    const auto page = static_cast<size_t>(blob().ProjectScheduleProgress.Items().valueOr(book.id, 0));
    const ProtoProjectChoice& choice = book.ProjectChoices[page];
    // Looking into a new book is a deed of its own; its project can be bought in a later turn.
    if (books.HasNew(book)) {
      books.MarkProjectAsViewed(book.id);
      return countDeed("looked into a book");
    }
    const base::OptText* other = blob().ProjectChoiceNext.TryGetValue(book.id);  // of the two offered
    const auto& project = *db.GetDataByTypeAndId<ProtoProject>(other && *other ? **other : choice.Project1);
    if (blob().Inventory[book.ItemId] < choice.Points) continue;
    // The captured references are good only during this call, which is enough because buy() runs
    // the purchase at once or drops it.
    if (buy(Purchase{project.id, project.GoldCost, [&] {
                       if (commit<CompleteProject>("project", book.id, project.id, world_.now())) countDeed(project.id);
                     }}))
      return true;  // else another book may be cheaper
  }
  return false;
}

// A Purchase only describes what would be done; nothing changes until it is run here. When coins
// are short, the reason is left in waitsFor_ for play() to book.
bool Resident::buy(const std::optional<Purchase>& purchase) {
  if (!purchase) return false;
  if (purchase->price > coins()) {
    waitsFor_ = "coins for " + purchase->what;
    // Replaces the first reason when the price is above what the purse can hold, because then
    // waiting for coins would not help.
    if (purchase->price > purse()) waitsFor_ = "a larger purse for " + purchase->what;
    return false;
  }
  board().BankEarnings();
  purchase->execute();
  return countDeed("bought " + purchase->what);
}

bool Resident::followQuest() {
  // Decided anew each time, so a quest that has ended leaves no saving behind.
  savesCoins_ = false;
  const ProtoQuest* quest = currentQuest();
  if (!quest) return false;
  // If no buildings can merge yet, it builds some.
  const auto buyOr = [&](const std::optional<Purchase>& merge, ZoneType zone) {
    const std::optional<Purchase> purchase = merge ? merge : buildingPurchase(zone, true);
    // Saves only if the purse can hold the price and less than ten minutes of earnings are
    // missing. At 1200 an hour and a price of 900 it saves with 750 coins, but not with 650, where
    // 250 are missing.
    savesCoins_ = purchase && purchase->price > coins() && purchase->price < purse() &&
                  purchase->price - coins() < coinsAnHour() / 6;
    return buy(purchase);
  };
  switch (quest->goalType) {
    case QuestGoalType::BUILD: {
      const ProtoBuilding& kind = ProtoBuilding::Find(db, quest->goalTileId);
      if (!kind.ZoneData || kind.ZoneData->Type == ZoneType::FROSTING) return false;
      const auto rising = std::ranges::count_if(board().constructing.items(),
                                                [&](int32_t site) { return board().Get(site)->Id == kind.id; });
      // Sites still under construction count towards the goal: with 1 of 3 done and 2 rising,
      // another would be one too many.
      if (blob().QuestProgress.Value() + rising >= quest->goalAmount) return countDeed("looked at a site");
      if (kind.ZoneData->Type == ZoneType::ROAD) return buy(roadPurchase());
      // This kind comes from a merge, so the merge that yields it is looked for first. Without
      // one, a building of the same zone is bought.
      if (!kind.ConstructionData.UpgradeFrom.empty())
        return buyOr(mergePurchase(kind.ZoneData->Type, true, kind.id), kind.ZoneData->Type);
      return buy(buildingPurchase(kind.ZoneData->Type, true));
    }
    case QuestGoalType::MERGE_ZONE:
      return buyOr(mergePurchase(quest->GoalZoneType, true), quest->GoalZoneType);
    case QuestGoalType::MINIGAME:
      return playBall(true);
    case QuestGoalType::PROJECT_VIEW:
      // Looks into the first unlocked book only, even if it has been seen before.
      for (const ProtoProjectSchedule& book : db.GetDataByType<ProtoProjectSchedule>()) {
        if (!systems_->ProjectMonitoringSystem->IsUnlocked(book)) continue;
        systems_->ProjectMonitoringSystem->MarkProjectAsViewed(book.id);
        return countDeed("looked into a book");
      }
      return false;
    case QuestGoalType::CITY_SCORE:
      // Any change makes the quest check again what the town has reached already.
      if (board().CityScore.Value() < quest->goalAmount) return false;
      // Writes an empty plot back as it is, so the town stays the same and only the check is set
      // off.
      for (const int32_t plot : board().empty) {
        const TileCoordinates tile(plot);
        return commit<ModifyCity>("score", "0",
                                  std::vector{ModifyCityAction{tile.x, tile.y, board().Get(plot)->Clone()}});
      }
      return false;
    case QuestGoalType::COINS_PER_HOUR:
      // Reports no deed, so the turn goes on. A recalculation already under way is not started
      // again.
      if (coinsAnHour() >= quest->goalAmount && !systems_->CitySimFast->Simulating())
        systems_->CitySimFast->Recalculate();
      return false;
    case QuestGoalType::COLLECT:
    case QuestGoalType::PROJECT_COMPLETE:
    case QuestGoalType::BUILD_ANY_EXCEPT:
      return false;  // reached by what residents do anyway
  }
  return false;
}

// Buys the cheapest first. In the last minute of a visit it puts what is left into the dearest merges that it can pay.
bool Resident::spendCoins() {
  if (savesCoins_) return false;  // saving for the quest, for ten minutes at most
  std::vector<Purchase> purchases;
  const auto add = [&](std::optional<Purchase> purchase) {
    if (purchase) purchases.push_back(std::move(*purchase));
  };
  // Up to two offers from each of four zones, a new building and a merge.
  for (const ZoneType zone : kZones) add(buildingPurchase(zone)), add(mergePurchase(zone));
  if (purchases.empty()) {
    // A reason set while the offers were made, such as missing land, says more and is kept.
    if (waitsFor_.empty()) waitsFor_ = "anything to buy";
    return false;
  }
  const auto [cheapest, dearest] = std::ranges::minmax_element(purchases, {}, &Purchase::price);
  // If the dearest is out of reach, the choice falls back to the cheapest, and buy() then reports
  // what is missing.
  return buy(isLeavingSoon_ && dearest->price <= coins() ? *dearest : *cheapest);
}

// Near happy homes, and without smoke.
bool Resident::isPleasant(int32_t plot) {
  const HappinessSystem& mood = *systems_->HappinessSystem;
  // Happiness is read on the streets beside the plot, because an empty plot has no mood of its own
  // to go by.
  return !mood.IsBlighted(plot) && std::ranges::any_of(TileCoordinates::CardinalNeighbors, [&](TileCoordinates step) {
    const TileCoordinates street = TileCoordinates(plot) + step;
    return board().IsRoad(street) && mood.GetHappiness(street.index) > 0;
  });
}

// Moves a sad home to a better place: a free plot, or that of a building that needs no happiness.
bool Resident::cheerUp() {
  // Waits until the happiness is worked out, since moods read halfway could move the wrong home.
  if (systems_->HappinessSystem->IsWorking()) return false;
  std::vector<int32_t> betterPlots;
  for (const int32_t plot : board().empty) {
    if (isOpen(plot) && isNearRoad(plot) && isPleasant(plot)) betterPlots.push_back(plot);
  }
  // Shops and offices come after the free plots. Only the front of the list is used, so they are
  // given up only when no pleasant plot is free.
  for (const ZoneType zone : {ZoneType::SHOP, ZoneType::OFFICE}) {
    for (const int32_t tile : board().GetTilesByType(zone)) {
      if (isPleasant(tile)) betterPlots.push_back(tile);
    }
  }
  if (betterPlots.empty()) return false;
  for (const int32_t home : board().GetTilesByType(ZoneType::HOME)) {
    if (systems_->HappinessSystem->GetHappiness(home) > 0 || !IsBuilt(*board().Get(home))) continue;
    // Without a new tile to hold, this picks up the building that stands there.
    HeldBuilding building(db, board(), *systems_->BuildModeModel, *systems_->LandSubdivisionSystem,
                          TileCoordinates(home));
    building.MoveTo(TileCoordinates(betterPlots.front()));
    // Ends with the first sad home, whether or not it could be put down, so a turn moves one at
    // most.
    return building.PutDown({}) && countDeed("home carried to a better street");
  }
  return false;
}

int32_t Resident::roomInZone(ZoneType zone) { return board().GetZoneLimit(zone) - board().GetZoneCount(zone); }

bool Resident::isNearRoad(int32_t tile) {
  // Only the four sides count; a road that touches a corner doesn't.
  return std::ranges::any_of(TileCoordinates::CardinalNeighbors,
                             [&](TileCoordinates step) { return board().IsRoad(TileCoordinates(tile) + step); });
}

bool Resident::isOpen(int32_t tile) {
  return board().empty.contains(tile) && systems_->LandSubdivisionSystem->IsUnlocked(tile);
}

// How much new land a road on this plot would open.
int32_t Resident::newLandBeside(int32_t plot) {
  int32_t land = 0;
  for (const TileCoordinates step : TileCoordinates::CardinalNeighbors) {
    const int32_t next = (TileCoordinates(plot) + step).index;
    // Counts neighbours that are open and have no road yet. Beside an existing road this is at
    // most 3, since one side is taken by the road.
    land += isOpen(next) && !isNearRoad(next);
  }
  return land;
}

// Plots beside a road, for homes not next to places that people drive to. The way to new land stays free.
std::vector<int32_t> Resident::plotsForZone(ZoneType zone) {
  std::vector<int32_t> good, poor;
  const std::optional<int32_t> roadPlot = bestRoadPlot();
  for (const int32_t plot : board().empty) {
    // The best plot for a road is left out, as a building there would close the way to new land.
    if (!isOpen(plot) || !isNearRoad(plot) || plot == roadPlot) continue;
    const bool isClose = std::ranges::any_of(TileCoordinates::AllNeighbors, [&](TileCoordinates step) {
      const TileCoordinates tile = TileCoordinates(plot) + step;
      // Beyond the edge of the board there is no zone to ask for.
      if (!board().Has(tile.index)) return false;
      const ZoneType other = board().ZoneAt(tile.index);
      return zone == ZoneType::HOME ? other == ZoneType::SHOP || other == ZoneType::OFFICE || other == ZoneType::FACTORY
                                    : other == ZoneType::HOME;
    });
    (isClose ? poor : good).push_back(plot);
  }
  // Puts pleasant plots first and otherwise keeps the order, so results stay repeatable.
  if (zone == ZoneType::HOME)
    std::stable_partition(good.begin(), good.end(), [&](int32_t plot) { return isPleasant(plot); });
  // Poor plots are still offered, but only behind the good ones.
  good.insert(good.end(), poor.begin(), poor.end());
  return good;
}

std::optional<int32_t> Resident::bestRoadPlot() {
  std::optional<int32_t> best;
  int32_t mostLand = 0;
  for (const int32_t plot : board().empty) {
    if (!isOpen(plot) || !isNearRoad(plot)) continue;
    const int32_t land = newLandBeside(plot);
    // Starts from zero and asks for more, so a road that opens no land is never chosen, and the
    // first of equal plots wins.
    if (land > mostLand) best = plot, mostLand = land;
  }
  return best;
}

std::optional<Resident::Purchase> Resident::buildingPurchase(ZoneType zone, bool isAskedFor) {
  if (roomInZone(zone) < 1) return {};
  const std::vector<int32_t> places = plotsForZone(zone);
  // With room in the zone but no plot, a road comes first, to open land.
  if (places.empty()) return roadPurchase();
  const ProtoBuilding* kind = ProtoBuilding::GetCake2(db, zone, 0);
  // Advice is asked only for a building of the resident's own choice; what a quest needs is bought
  // regardless.
  if (trusts_ == Trusts::TheGame && !isAskedFor && !isAdvisable(*kind, places.front())) return {};
  const int32_t price = kind->GetCost(db, blob());
  // As many as the coins pay for: 700 coins at 200 each give 3, within 4, the room in the zone and
  // the plots. At least one is offered even without the coins, so buy() can name what is missing.
  // The checks above keep the upper bound from falling below 1.
  const int64_t row =
      std::clamp<int64_t>(coins() / std::max(price, 1), 1,
                          std::min({kHousesPerStroke, roomInZone(zone), static_cast<int32_t>(places.size())}));
  return Purchase{kind->id, price * static_cast<int32_t>(row),
                  [this, zone, kind, price, here = std::vector(places.begin(), places.begin() + row)] {
                    // The payback in hours is worked out before building, and only the first
                    // purchase for a quest is kept. No gain counts as never paid back.
                    if (const ProtoQuest* quest = currentQuest(); quest && quest->goalTileId == kind->id) {
                      const int32_t gain = systems_->CitySimFast->CoinsPerHourGained({{here.front(), kind->id}});
                      day_.questPayback.emplace(quest->id, gain > 0 ? static_cast<double>(price) / gain : INFINITY);
                    }
                    BuildTool tool(db, board(), *systems_->BuildModeModel, *systems_->LandSubdivisionSystem);
                    tool.SelectTool(BuildModeType::ZONE, zone);
                    // Taps only mark the plots; they are applied together.
                    for (const int32_t plot : here) tool.Tap(TileCoordinates(plot));
                    tool.Apply({});
                    tool.PutAway();
                  }};
}

// A road where it opens the most land. If houses are in the way, one of them is moved.
std::optional<Resident::Purchase> Resident::roadPurchase() {
  if (const auto roadPlot = bestRoadPlot()) {
    return Purchase{"BuildingRoad_0", ProtoBuilding::GetCakeRoads(db)->GetCost(db, blob()),
                    [this, at = TileCoordinates(*roadPlot)] {
                      BuildTool tool(db, board(), *systems_->BuildModeModel, *systems_->LandSubdivisionSystem);
                      tool.SelectTool(BuildModeType::ROAD);
                      tool.Tap(at);
                      tool.Apply({});
                      tool.PutAway();
                    }};
  }
  // No road would open land, so look for a building between a street and open land. With a step of
  // (1, 0) from the street, behind is one further and aside lies beside that at (0, 1). Moving the
  // building aside frees its plot for a road in a later turn.
  for (const int32_t street : board().roads) {
    for (const TileCoordinates step : TileCoordinates::CardinalNeighbors) {
      const TileCoordinates house = TileCoordinates(street) + step, behind = house + step;
      const TileCoordinates aside = behind + TileCoordinates(step.y, step.x);
      const TilePtr tile = board().Get(house);
      if (!tile || !isOpen(behind.index) || !isOpen(aside.index) || board().IsRoad(house) || tile->IsEmptyPlot())
        continue;
      const ProtoBuilding& kind = tile->Building(db);
      // Only a finished building of a single tile will do; moving a larger one would need more
      // free plots than were checked.
      if (tile->Offset != TileReference::O || kind.ConstructionData.X * kind.ConstructionData.Z != 1 || !IsBuilt(*tile))
        continue;
      return Purchase{"a way through", 0, [=, this] {
                        HeldBuilding building(db, board(), *systems_->BuildModeModel, *systems_->LandSubdivisionSystem,
                                              house);
                        building.MoveTo(aside);
                        building.PutDown({});
                      }};
    }
  }
  waitsFor_ = "land";
  return {};
}

// The first of these groups that its tag doesn't talk the player out of, in the order that the tag names.
std::vector<int32_t> Resident::groupByTag(const std::string& id, const std::vector<int32_t>& twins, size_t size,
                                          int32_t price) {
  constexpr int32_t kPatienceHours = 14 * 24;  // until a merge has earned its price
  // Groups don't overlap, and a rest is ignored: 5 twins in pairs give the first two and the next
  // two.
  for (size_t i = 0; i + size <= twins.size(); i += size) {
    std::vector<int32_t> group(twins.begin() + static_cast<ptrdiff_t>(i),
                               twins.begin() + static_cast<ptrdiff_t>(i + size));
    // The advice is asked for once in a visit for each group. The key keeps the original order,
    // even if the group is turned round below.
    auto [tag, isNew] = tags_.try_emplace({id, group});
    if (isNew) tag->second = AdviseMerge(db, board(), *systems_->CitySimFast, group);
    if (tag->second.carriesTwin) std::swap(group[0], group[1]);
    const std::optional<int32_t> gain = tag->second.gain;
    // Without a known gain the group is accepted. Otherwise the price must come back within 336
    // hours: 10000 coins at 50 an hour take 200 and pass, at 20 an hour they take 500 and don't.
    if (!gain || (*gain > 0 && price / *gain < kPatienceHours)) return group;
  }
  return {};
}

bool Resident::isAdvisable(const ProtoBuilding& kind, int32_t plot) {
  // The game's advice is about shops and offices; other zones always pass.
  if (kind.ZoneData->Type != ZoneType::SHOP && kind.ZoneData->Type != ZoneType::OFFICE) return true;
  auto [tip, isNew] = tips_.try_emplace({kind.id, plot});
  // Asked once in a visit for each kind and plot. It is a yes if the building pays from some level
  // on.
  if (isNew) tip->second = AdviseShops(db, *systems_->CitySimFast, {{plot, kind.id}}).paysFromLevel.has_value();
  return tip->second;
}

// Merges two equal buildings, or five: the cheapest or, before it leaves, the dearest that it can pay. They count as
// already moved side by side.
std::optional<Resident::Purchase> Resident::mergePurchase(std::optional<ZoneType> zone, bool isAskedFor,
                                                          const std::string& wantedId) {
  if (board().MergeCap() < 2) return {};
  std::optional<Purchase> best;
  for (const ProtoBuilding& kind : db.GetDataByType<ProtoBuilding>()) {
    const ProtoBuildingConstruction& plan = kind.ConstructionData;
    const bool merges = kind.ZoneData && (!zone || kind.ZoneData->Type == *zone) && !plan.UpgradeTo.empty() &&
                        plan.UpgradeXpProgression == BuildingXPProgression::NONE;
    const TileSet* tiles = merges ? board().GetTilesById(kind.id) : nullptr;
    if (!tiles) continue;
    std::vector<int32_t> twins;
    for (const int32_t tile : *tiles) {
      // Buildings still under construction can't merge.
      if (IsBuilt(*board().Get(tile))) twins.push_back(tile);
    }
    if (twins.size() < 2) continue;
    const bool mayMergeFive = twins.size() >= 5 && board().MergeCap() >= 5;
    const int32_t pair = kind.GetUpgradeCost(db, blob());
    // Five cost two and a half times a pair: with a pair at 100, five are merged from 250 coins
    // on, and below that only two.
    const size_t size = mayMergeFive && pair * 5 / 2 <= coins() ? 5 : 2;
    const int32_t price = pair * static_cast<int32_t>(size) / 2;
    if (best && (isLeavingSoon_ ? price > coins() || best->price >= price : best->price <= price)) continue;
    // The tag is read only for a merge that can be paid for now, and not when a quest names the
    // building it wants.
    const bool readsTag = trusts_ == Trusts::TheGame && wantedId.empty() && price <= coins();
    if (readsTag) {
      const std::vector<int32_t> advised = groupByTag(kind.id, twins, size, price);
      // Without a group worth merging the kind is passed over, unless a quest asks for a merge;
      // then the first twins are taken as they come.
      if (advised.empty() && !isAskedFor) continue;
      if (!advised.empty()) twins = advised;
    }
    twins.resize(size);
    // The building that a quest wants ends the search at once, and a pair is enough for it.
    if (!wantedId.empty() && plan.UpgradeTo == wantedId) {
      return Purchase{plan.UpgradeTo, pair,
                      [this, two = std::vector{twins[0], twins[1]}] { systems_->BuildModeModel->Merge(two, {}); }};
    }
    best = Purchase{plan.UpgradeTo, price, [=, this]() mutable {
                      // The card names the gain, so players merge where it is highest.
                      int32_t bestGain = INT32_MIN;
                      // Tries each twin in first place, since the gain depends on which one leads.
                      // With the tag read, the order has been settled already and one round only
                      // measures it.
                      for (size_t i = 0; i < (readsTag ? 1 : twins.size()); ++i) {
                        std::vector<int32_t> group = twins;
                        std::swap(group[0], group[i]);
                        const int32_t gain = MergeGain(db, board(), *systems_->CitySimFast, group);
                        if (gain > bestGain) bestGain = gain, std::swap(twins[0], twins[i]);
                      }
                      double& longest = day_.payback[plan.UpgradeTo];
                      // In days: 4800 coins at a gain of 20 an hour take 10. A gain of zero or
                      // less is counted as 1 to keep the division sound.
                      if (coinsAnHour() > 0) longest = std::max(longest, price / 24.0 / std::max(bestGain, 1));
                      systems_->BuildModeModel->Merge(twins, {});
                    }};
  }
  return best;
}

}  // namespace content
