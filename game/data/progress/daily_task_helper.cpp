/*
 * Turns what the player does into progress on the daily tasks in the save, and computes the city
 * score and population that two of the goals measure. Events either add a delta through
 * AddProgress or report a new total through MakeProgress, and both let eachOpenTask choose the
 * unfinished tasks whose goal matches the type and the subject exactly. Because of that exact
 * match, the helpers report one event several times, once for each subject and once without any. A
 * table gives each goal type its condition on the player, the goal field that names its subject,
 * and the function for its total.
 */
#include "game/data/progress/daily_task_helper.h"

#include <algorithm>

#include "base/data/saturating_add.h"
#include "game/data/progress/buff_helper.h"
#include "game/data/records/agents.h"
#include "game/data/records/buff.h"
#include "game/data/records/building.h"
#include "game/data/records/i_proto_database.h"
#include "game/data/records/project.h"
#include "game/data/save/player_blob.h"
#include "sdk/tasks/logging/log.h"

namespace game {

using Goal = DailyTaskGoalType;
using Log = sdk::Log<DailyTaskHelper>;

// Starting from 0, a factor alone leaves 0, so at least one addition is needed to switch something
// on. No zone is passed, so buffs tied to a zone do not count. As a template, it yields one plain
// function per buff type that a table row can point to.
template <BuffType Type>
static bool hasBuff(const IProtoDatabase& db, const PlayerBlob& blob) {
  return BuffHelper::Apply(db, blob, Type, 0) > 0;
}

static bool hasCritters(const IProtoDatabase&, const PlayerBlob& blob) { return blob.GetFlag("critter") > 0; }

// Holds for everyone if the content has no such building; otherwise at least one city must have it
// placed.
static bool hasStadium(const IProtoDatabase& db, const PlayerBlob& blob) {
  return !db.GetDataByTypeAndId<ProtoBuilding>(DailyTaskHelper::kStadium) ||
         std::ranges::any_of(blob.Cities.Items(), [](const auto& city) {
           return city.second->Placed.Items().valueOr(DailyTaskHelper::kStadium, 0) > 0;
         });
}

// Progress counts pages, so a book with 5 choices is used up at 5. A book that was never begun
// counts as 0 and has a page left unless it is empty.
static bool hasProjectLeft(const IProtoDatabase& db, const PlayerBlob& blob) {
  const auto books = db.GetDataByType<ProtoProjectSchedule>();
  const auto hasPageLeft = [&](const ProtoProjectSchedule& book) {
    return blob.ProjectScheduleProgress.Items().valueOr(book.id, 0) < static_cast<int32_t>(book.ProjectChoices.size());
  };
  return blob.GetFlag("jobs") > 0 && std::any_of(books.begin(), books.end(), hasPageLeft);
}

// Gives the table a function with the database parameter its rows expect; CalculatePopulation
// takes none and is overloaded.
static int32_t totalPopulation(const IProtoDatabase&, const PlayerBlob& blob) {
  return DailyTaskHelper::CalculatePopulation(blob);
}

// A null condition means that the goal needs nothing from the player. The two rows with a function
// at the end are the goals that GainCityScore and GainPopulation update from a total; the others
// are moved by deltas.
static constexpr DailyTaskKind kDailyTaskKinds[] = {
    {Goal::COLLECT_FROM_CARS, hasBuff<BuffType::CAR_TAPS>, &ProtoDailyTaskGoal::item},
    {Goal::COLLECT_FROM_BALLOONS, hasBuff<BuffType::BALLOONS>, &ProtoDailyTaskGoal::item},
    {Goal::COLLECT_CRITTERS, hasBuff<BuffType::CRITTERS>, &ProtoDailyTaskGoal::critter},
    {Goal::GAIN_CITY_SCORE, nullptr, nullptr, DailyTaskHelper::CalculateCityScore},
    {Goal::PAINT, hasBuff<BuffType::PAINT>},
    {Goal::VISIT_LIKE, hasBuff<BuffType::SOCIAL>},
    {Goal::VISIT, hasBuff<BuffType::SOCIAL>},
    {Goal::FUND_PROJECT, hasProjectLeft, &ProtoDailyTaskGoal::item},
    {Goal::MERGE, nullptr, &ProtoDailyTaskGoal::building},
    {Goal::UPGRADE_BUILDING, hasCritters, &ProtoDailyTaskGoal::building},
    {Goal::PLAY_MINIGAME, hasStadium, &ProtoDailyTaskGoal::item},
    {Goal::PLAY_MINIGAME_VISIT, hasBuff<BuffType::SOCIAL>, &ProtoDailyTaskGoal::item},
    {Goal::GAIN_POPULATION, nullptr, nullptr, totalPopulation},
    {Goal::EMIT_POPULATION, hasBuff<BuffType::CAR_POPULATION>}};
// Compares only the number of rows with the number of names, so a new goal type needs a row of its
// own, not a second row for an existing type.
static_assert(std::size(kDailyTaskKinds) == std::size(base::Names<Goal>::list), "Each kind needs a row.");

// Null if no row has the type, so callers must check the result.
const DailyTaskKind* DailyTaskKind::Find(DailyTaskGoalType type) {
  const auto found = std::ranges::find(kDailyTaskKinds, type, &DailyTaskKind::type);
  return found == std::end(kDailyTaskKinds) ? nullptr : found;
}

// A citizen that the content no longer knows counts 0: every action that changes buildings computes the score, and an
// error would keep the player from ever building again.
int32_t DailyTaskHelper::CitizenScore(Db db, const CitizenData& citizen) {
  const std::string id = citizen.Id.value_or("");
  const auto* kind = db.GetDataByTypeAndId<ProtoCitizen>(id);
  const auto* rarity = kind ? db.GetDataByTypeAndId<ProtoCitizenRarity>(kind->RarityId) : nullptr;
  // A negative level turns into a huge unsigned number, so the single comparison below rejects it
  // as well as a level past the end of the list.
  const auto level = static_cast<size_t>(citizen.Level);
  if (rarity && level < rarity->CityScore.size()) return rarity->CityScore[level];
  Log::Warn("The content has no score for the citizen {0} at level {1}.", id, citizen.Level);
  return 0;
}

int32_t DailyTaskHelper::CalculateCityScore(Db db, const PlayerBlob& blob) {
  int32_t score = 0;
  for (const auto& [id, city] : blob.Cities) {
    for (const auto& [tileIndex, tileData] : city->TileDict) {
      // The null test comes first because the others read through the pointer. A building whose
      // construction time is still set adds no score yet.
      const bool isFinished = tileData && tileData->Offset == TileReference::O && tileData->ConstructionTime.isNone();
      if (isFinished && tileData->Id && !tileData->Id->empty())
        score += ProtoBuilding::Find(db, *tileData->Id).CityScore;
    }
  }
  for (const auto& citizen : blob.Citizens) score += CitizenScore(db, *citizen);
  return score;
}

// Adds up the number stored in each tile that is not under construction. Unlike the city score, it
// neither tests the offset nor looks anything up in the content.
int32_t DailyTaskHelper::CalculatePopulation(const CityData& cityData) {
  int32_t population = 0;
  for (const auto& [tileIndex, tileData] : cityData.TileDict)
    if (tileData && tileData->ConstructionTime.isNone()) population += tileData->Population;
  return population;
}

int32_t DailyTaskHelper::CalculatePopulation(const PlayerBlob& blob) {
  int32_t population = 0;
  for (const auto& [id, city] : blob.Cities) population += CalculatePopulation(*city);
  return population;
}

// Calls the change for each matching task that is still open. All three subject fields must agree,
// including the empty ones: a goal for one item ignores a call without an item, and a goal without
// an item ignores a call that names one.
template <class Change>
static void eachOpenTask(const IProtoDatabase& db, PlayerBlob& blob, Goal type, const DailyTaskHelper::Subject& subject,
                         Change change) {
  for (const auto& task : blob.DailyTasks) {
    // Finished tasks are never touched again, so a total that falls later cannot reopen them.
    if (task->Progress.Value() >= task->Requirement) continue;
    const std::string id = task->GoalId.value_or("");
    const auto* goal = db.GetDataByTypeAndId<ProtoDailyTaskGoal>(id);
    // A goal that is gone from the content only skips its own task; the remaining tasks still get
    // their progress.
    if (!goal) {
      Log::Warn("The content has no daily task {0}.", id);
      continue;
    }
    const bool fits = goal->goalType == type && goal->building == subject.building &&
                      goal->critter == subject.critter && goal->item == subject.item;
    if (fits) change(*task);
  }
}

// Progress stops at the requirement: 8 plus 5 with a requirement of 10 gives 10. The saturating
// sum comes before the limit, since a sum that wrapped around to a negative number would slip
// under it.
void DailyTaskHelper::AddProgress(Db db, PlayerBlob& blob, Goal goalType, int32_t delta, const Subject& subject) {
  eachOpenTask(db, blob, goalType, subject, [&](DailyTaskData& task) {
    task.Progress.SetValue(std::min(base::saturatingAdd(task.Progress.Value(), delta), task.Requirement));
  });
}

// Takes the new total, not the gain, and measures it from the amount noted in the task. With a
// start of 40 and a requirement of 20, a total of 55 gives 15. If the total then drops to 50, the
// gain of 10 is below 15 and the progress stays, so selling or losing something does not set a
// task back.
void DailyTaskHelper::MakeProgress(Db db, PlayerBlob& blob, Goal goalType, int32_t newAmount, const Subject& subject) {
  eachOpenTask(db, blob, goalType, subject, [&](DailyTaskData& task) {
    const int32_t gained = newAmount - task.StartAmount;
    if (gained >= task.Progress.Value()) task.Progress.SetValue(std::min(gained, task.Requirement));
  });
}

// Goals that name an item count amounts, goals without one count collections. A payload of 30
// coins adds 30 to a goal for coins but 1 to a goal for any item, and an empty payload still adds
// that 1.
static void addCollectProgress(const IProtoDatabase& db, PlayerBlob& blob, Goal type,
                               const std::vector<CurrencyPair>& payload) {
  for (const CurrencyPair& pair : payload) {
    if (pair.Id && !pair.Id->empty()) DailyTaskHelper::AddProgress(db, blob, type, pair.Amount, {.item = *pair.Id});
  }
  DailyTaskHelper::AddProgress(db, blob, type, 1, {});
}

// Null results mean that no winnings are counted; the game itself still adds 1 to goals without an
// item.
static void addMinigameProgress(const IProtoDatabase& db, PlayerBlob& blob, Goal type,
                                const MinigameWinnings* results) {
  if (results) {
    for (const auto& [id, amount] : *results)
      DailyTaskHelper::AddProgress(db, blob, type, amount.Value(), {.item = id});
  }
  DailyTaskHelper::AddProgress(db, blob, type, 1, {});
}

// Counts for goals that name the subject, and for goals that name none.
static void addBoth(const IProtoDatabase& db, PlayerBlob& blob, Goal type, int32_t delta,
                    const DailyTaskHelper::Subject& subject) {
  DailyTaskHelper::AddProgress(db, blob, type, delta, subject);
  // Without a subject the first call has already reached the goals that name none, and a second
  // one would count the event twice.
  const bool hasSubject = !subject.building.empty() || !subject.critter.empty() || !subject.item.empty();
  if (hasSubject) DailyTaskHelper::AddProgress(db, blob, type, delta, {});
}

void DailyTaskHelper::CollectFromCars(Db db, PlayerBlob& blob, const std::vector<CurrencyPair>& payload) {
  addCollectProgress(db, blob, Goal::COLLECT_FROM_CARS, payload);
}
void DailyTaskHelper::CollectFromBallons(Db db, PlayerBlob& blob, const std::vector<CurrencyPair>& payload) {
  addCollectProgress(db, blob, Goal::COLLECT_FROM_BALLOONS, payload);
}
// Goals without a critter get the full delta too, so 3 critters count as 3 there, whereas a
// collection from cars counts as 1 whatever it contained.
void DailyTaskHelper::CollectCritters(Db db, PlayerBlob& blob, int32_t delta, std::string_view critterId) {
  addBoth(db, blob, Goal::COLLECT_CRITTERS, delta, {.critter = critterId});
}
void DailyTaskHelper::Paint(Db db, PlayerBlob& blob, int32_t delta) { AddProgress(db, blob, Goal::PAINT, delta, {}); }
void DailyTaskHelper::Like(Db db, PlayerBlob& blob, int32_t delta) {
  AddProgress(db, blob, Goal::VISIT_LIKE, delta, {});
}
void DailyTaskHelper::Visit(Db db, PlayerBlob& blob, int32_t delta) { AddProgress(db, blob, Goal::VISIT, delta, {}); }
void DailyTaskHelper::FundProject(Db db, PlayerBlob& blob, int32_t delta, std::string_view itemId) {
  addBoth(db, blob, Goal::FUND_PROJECT, delta, {.item = itemId});
}
void DailyTaskHelper::Merge(Db db, PlayerBlob& blob, int32_t delta, std::string_view buildingId) {
  addBoth(db, blob, Goal::MERGE, delta, {.building = buildingId});
}
void DailyTaskHelper::UpgradeBuilding(Db db, PlayerBlob& blob, int32_t delta, std::string_view buildingId) {
  addBoth(db, blob, Goal::UPGRADE_BUILDING, delta, {.building = buildingId});
}
void DailyTaskHelper::PlayMinigame(Db db, PlayerBlob& blob, const MinigameWinnings* results) {
  addMinigameProgress(db, blob, Goal::PLAY_MINIGAME, results);
}
void DailyTaskHelper::PlayMinigameVisit(Db db, PlayerBlob& blob, const MinigameWinnings* results) {
  addMinigameProgress(db, blob, Goal::PLAY_MINIGAME_VISIT, results);
}
// Adds up the population of single events, while GainPopulation measures how far the current total
// has grown.
void DailyTaskHelper::EmitPopulation(Db db, PlayerBlob& blob, int32_t delta) {
  AddProgress(db, blob, Goal::EMIT_POPULATION, delta, {});
}
// Reads the buildings and citizens as they are now, so it has to be called after an action has
// changed them; called before, it would miss that action's gain.
void DailyTaskHelper::GainCityScore(Db db, PlayerBlob& blob) {
  MakeProgress(db, blob, Goal::GAIN_CITY_SCORE, CalculateCityScore(db, blob), {});
}
// Needs the changed tiles in the save as well, because the total is summed anew over all cities.
void DailyTaskHelper::GainPopulation(Db db, PlayerBlob& blob) {
  MakeProgress(db, blob, Goal::GAIN_POPULATION, CalculatePopulation(blob), {});
}

}  // namespace game
