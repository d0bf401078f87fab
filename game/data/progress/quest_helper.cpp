/*
 * Moves the player along the chain of quests. The save keeps the last completed quest and the
 * progress of the current one; GetQuest derives the current quest from the former. Most event
 * functions check the goal's type with findQuestOfType, then the details of the event, and pass
 * what counts to AddProgress, which grants the rewards and moves the caller's `quest` on.
 * CityScore instead asks IsReached whether the save already meets the goal.
 */
#include "game/data/progress/quest_helper.h"

#include <algorithm>

#include "base/data/saturating_add.h"
#include "game/data/progress/buff_helper.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/records/building.h"
#include "game/data/records/i_proto_database.h"
#include "game/data/records/loot.h"
#include "game/data/records/project.h"
#include "game/data/records/quest.h"
#include "game/data/save/player_blob.h"
#include "game/data/save/reward_surplus.h"

namespace game {

namespace {

// Finds the current quest, unless the caller has it already. True if it is about this kind of event.
bool findQuestOfType(const PlayerBlob& blob, const IProtoDatabase& db, const ProtoQuest*& quest, QuestGoalType type) {
  // `quest` refers to the caller's pointer, so a quest found here is kept for the caller's next
  // events.
  if (!quest) quest = QuestHelper::GetQuest(blob, db);
  return quest && quest->goalType == type;
}

// A quest whose card sets a flag counts nothing that the player collects before that card appears.
bool hasBeenShown(const PlayerBlob& blob, const ProtoQuest& quest) {
  // Steps of other kinds, or without a flag, pass, so a quest with no such card counts from its
  // start.
  return std::ranges::all_of(quest.Intro, [&](const ProtoQuestSequence& step) {
    return step.type != ProtoQuestSequenceType::QUEST_ONSCREEN || step.param.empty() || blob.GetFlag(step.param) > 0;
  });
}

// Whether the player has this gift in storage, or is building it. A save can be at a quest for a gift from before the
// previous quest brought it.
bool hasGift(const PlayerBlob& blob, const ProtoBuilding& gift) {
  // Each finished copy in a city cancels one from storage; a copy under construction cancels none.
  // With 2 in storage and 1 finished, 1 remains and the answer is true; once both are finished it
  // is false.
  int32_t unplaced = blob.Storage.Items().valueOr(gift.id, 0);
  for (const auto& [id, city] : blob.Cities.Items()) {
    for (const auto& [tileIndex, tileData] : city->TileDict)
      unplaced -=
          tileData->Offset == TileReference::O && tileData->ConstructionTime.isNone() && tileData->Id == gift.id;
  }
  return unplaced > 0;
}

template <class Dictionary>
void add(Dictionary& amounts, const std::string& key, int32_t amount) {
  const auto* before = amounts.TryGetValue(key);
  amounts.Set(key, base::saturatingAdd(before ? *before : 0, amount));
}

// The parts of a reward are independent, and one reward may hold several. A subdivision of a city
// that the save lacks is skipped.
void grant(PlayerBlob& blob, const IProtoDatabase& db, const ProtoQuestReward& reward) {
  if (!reward.flag.empty()) blob.Flags.Set(reward.flag, 1);
  if (!reward.subdivisionCity.empty() && !reward.subdivisionId.empty()) {
    const auto* cityData = blob.Cities.TryGetValue(reward.subdivisionCity);
    if (cityData) (*cityData)->UnlockedSubdivisions.Add(reward.subdivisionId);
  }
  if (!reward.buildingId.empty()) add(blob.Storage, reward.buildingId, std::max(0, reward.buildingAmount));
  if (reward.coinAmount > 0) {
    // A purse that holds more than its limit is cut to the limit.
    const int32_t before = blob.Inventory[kCoin];
    // With a limit of 1000, a purse of 950 and a reward of 100, `after` is 1000: the quest
    // inventory gets 50, and RewardSurplus is told of 100 promised and 50 received.
    const int32_t after = std::min(BuffHelper::GetMaxGold(db, blob), base::saturatingAdd(before, reward.coinAmount));
    blob.Inventory.Set(kCoin, after);
    if (after > before) add(blob.DynamicQuestInventory, kCoin, after - before);
    RewardSurplus::Add(blob, reward.coinAmount, after - before);
  }
}

}  // namespace

// A completed quest that the content no longer has gives null, just like the end of the chain.
const ProtoQuest* QuestHelper::GetQuest(const PlayerBlob& blob, Db db) {
  const Records<ProtoQuest> quests = db.GetDataByType<ProtoQuest>();
  if (const base::OptText& completed = blob.CompletedQuest.Value()) {
    const ProtoQuest* last = quests.find(*completed);
    return last ? quests.find(last->nextQuestId) : nullptr;
  }
  const auto first = std::find_if(quests.begin(), quests.end(), [](const ProtoQuest& quest) { return quest.first; });
  return first == quests.end() ? nullptr : &*first;
}

bool QuestHelper::OffersProject(const PlayerBlob& blob, Db db) {
  const Records<ProtoProjectSchedule> books = db.GetDataByType<ProtoProjectSchedule>();
  return std::any_of(books.begin(), books.end(), [&](const ProtoProjectSchedule& book) {
    const auto* points = db.GetDataByTypeAndId<ProtoCityItem>(book.ItemId);
    // A negative progress must become 0 before the cast; as an unsigned number it would be huge,
    // and the book would look finished.
    const auto progress = static_cast<size_t>(std::max(0, blob.ProjectScheduleProgress.Items().valueOr(book.id, 0)));
    return progress < book.ProjectChoices.size() && points && points->IsUnlocked(db, blob);
  });
}

// Needs a quest that isn't null. With a goal of 10 and a progress of 8, an amount of 5 gives 10;
// the other 3 are dropped, not carried over to the next quest.
void QuestHelper::AddProgress(PlayerBlob& blob, Db db, int32_t amount, Quest quest) {
  const int32_t progress = std::min(base::saturatingAdd(blob.QuestProgress.Value(), amount), quest->goalAmount);
  // A new release has lowered the goal to just this: reaching it must raise a change, too.
  if (progress == quest->goalAmount && progress == blob.QuestProgress.Value()) blob.QuestProgress.SetValue(0);
  blob.QuestProgress.SetValue(progress);
  if (progress != quest->goalAmount) return;
  // The next quest has to start from 0. The rewards are granted while `quest` is still the
  // completed one, and CompletedQuest must be set before GetQuest can find its successor.
  blob.QuestProgress.SetValue(0);
  for (const ProtoQuestReward& reward : quest->Rewards) grant(blob, db, reward);
  blob.CompletedQuest.SetValue(quest->id);
  quest = GetQuest(blob, db);
}

void QuestHelper::ForceComplete(PlayerBlob& blob, Db db, Quest quest) {
  if (!quest) quest = GetQuest(blob, db);
  // Adds just what is missing: 6 for a goal of 10 and a progress of 4. If the progress is already
  // past the goal, adding 0 is enough, as AddProgress cuts it to the goal and completes the quest.
  if (quest) AddProgress(blob, db, std::max(0, quest->goalAmount - blob.QuestProgress.Value()), quest);
}

void QuestHelper::Build(PlayerBlob& blob, Db db, const TileData& tileData, Quest quest) {
  if (!findQuestOfType(blob, db, quest, QuestGoalType::BUILD)) return;
  // Only a finished building counts, so a report made while it is still under construction adds
  // nothing.
  if (tileData.Id.value_or("") == quest->goalTileId && tileData.ConstructionTime.isNone())
    AddProgress(blob, db, 1, quest);
}

void QuestHelper::BuildAnyExcept(PlayerBlob& blob, Db db, const TileData& tileData, Quest quest) {
  if (!findQuestOfType(blob, db, quest, QuestGoalType::BUILD_ANY_EXCEPT)) return;
  const std::string id = tileData.Id.value_or("");
  // Here goalTileId names the building that doesn't count, the opposite of its meaning in Build.
  const bool isBuilt = tileData.ConstructionTime.isNone() && id != quest->goalTileId && id != "BuildingEmpty";
  if (isBuilt) AddProgress(blob, db, 1, quest);
}

void QuestHelper::Collect(PlayerBlob& blob, Db db, std::string_view itemId, int32_t amount, Quest quest) {
  if (findQuestOfType(blob, db, quest, QuestGoalType::COLLECT) && itemId == quest->goalItemId &&
      hasBeenShown(blob, *quest))
    AddProgress(blob, db, amount, quest);
}

void QuestHelper::CoinsPerHour(PlayerBlob& blob, Db db, int32_t amount, Quest quest) {
  // The amount is a rate, so reports don't add up. With a goal of 500, a rate of 499 adds nothing,
  // and 620 completes the quest at once.
  const bool isReached = findQuestOfType(blob, db, quest, QuestGoalType::COINS_PER_HOUR) && amount >= quest->goalAmount;
  if (isReached) AddProgress(blob, db, amount, quest);
}

void QuestHelper::MergeZone(PlayerBlob& blob, Db db, int32_t numResults, std::string_view buildingId, Quest quest) {
  if (!findQuestOfType(blob, db, quest, QuestGoalType::MERGE_ZONE)) return;
  const auto* building = db.GetDataByTypeAndId<ProtoBuilding>(buildingId);
  if (!building) return;
  // The zone is needed only while the current quest is about merging; under other quests, such a
  // building doesn't throw.
  if (!building->ZoneData) throw base::NoObject("\"" + building->id + "\" belongs to no zone.");
  if (building->ZoneData->Type == quest->GoalZoneType) AddProgress(blob, db, numResults, quest);
}

bool QuestHelper::IsReached(const PlayerBlob& blob, Db db, const ProtoQuest& quest) {
  if (blob.QuestProgress.Value() >= quest.goalAmount) return true;  // a new release has lowered the goal
  if (quest.goalType == QuestGoalType::CITY_SCORE)
    return DailyTaskHelper::CalculateCityScore(db, blob) >= quest.goalAmount;
  const auto* goalBuilding =
      db.GetDataByTypeAndId<ProtoBuilding>(quest.goalType == QuestGoalType::BUILD ? quest.goalTileId : "");
  // A gift has no zone. Its goal is met when no unplaced copy is left: either every copy stands
  // finished, or the gift never came, in which case CityScore hands it out.
  if (goalBuilding && !goalBuilding->ZoneData) return !hasGift(blob, *goalBuilding);
  if (!goalBuilding || goalBuilding->ConstructionData.UpgradeFrom.empty())
    return false;                             // must be built with the tools
  std::vector<std::string_view> acceptedIds;  // it may have been merged further
  // If A merges into B and B into C, a goal of B accepts B and C but not A. The chain of upgrades
  // must have an end, or this loop would have none.
  for (const ProtoBuilding* building = goalBuilding; building; building = building->GetUpgradeTo(db))
    acceptedIds.push_back(building->id);
  int32_t builtCount = 0;
  for (const auto& [id, city] : blob.Cities.Items()) {
    for (const auto& [tileIndex, tileData] : city->TileDict)
      builtCount += tileData->Offset == TileReference::O && tileData->ConstructionTime.isNone() &&
                    std::ranges::find(acceptedIds, tileData->Id.value_or("")) != acceptedIds.end();
  }
  return builtCount >= quest.goalAmount;
}

bool QuestHelper::AsksForPoints(const ProtoQuest& quest) {
  return quest.goalType == QuestGoalType::COLLECT && quest.goalItemId != kCoin;
}

// Serves BUILD goals as well as scores. One call completes at most one quest; the next one isn't
// checked until another call.
void QuestHelper::CityScore(PlayerBlob& blob, Db db, Quest quest) {
  if (!quest) quest = GetQuest(blob, db);
  if (!quest || !IsReached(blob, db, *quest)) return;
  const auto* gift =
      db.GetDataByTypeAndId<ProtoBuilding>(quest->goalType == QuestGoalType::BUILD ? quest->goalTileId : "");
  // The previous quest did not bring this gift before a new release.
  if (gift && !gift->ZoneData && blob.Storage.Items().valueOr(gift->id, 0) == 0) add(blob.Storage, gift->id, 1);
  AddProgress(blob, db, quest->goalAmount, quest);
}

void QuestHelper::CompleteProject(PlayerBlob& blob, Db db, Quest quest) {
  if (findQuestOfType(blob, db, quest, QuestGoalType::PROJECT_COMPLETE)) AddProgress(blob, db, 1, quest);
}
void QuestHelper::ViewProject(PlayerBlob& blob, Db db, Quest quest) {
  // The return matters: AddProgress may have moved `quest` on to a PROJECT_COMPLETE quest, which
  // the check below could then complete with the same view.
  if (findQuestOfType(blob, db, quest, QuestGoalType::PROJECT_VIEW)) return AddProgress(blob, db, 1, quest);
  // A player who finished all books before this quest can only look at them.
  if (findQuestOfType(blob, db, quest, QuestGoalType::PROJECT_COMPLETE) && !OffersProject(blob, db))
    AddProgress(blob, db, quest->goalAmount, quest);
}
void QuestHelper::Minigame(PlayerBlob& blob, Db db, Quest quest) {
  if (findQuestOfType(blob, db, quest, QuestGoalType::MINIGAME)) AddProgress(blob, db, 1, quest);
}

}  // namespace game
