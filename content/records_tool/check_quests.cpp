#include <algorithm>
#include <set>

#include "content/records_tool/check_records.h"
#include "game/data/records/buff.h"
#include "game/data/records/building.h"
#include "game/data/records/city.h"
#include "game/data/records/loot.h"
#include "game/data/records/project.h"
#include "game/data/records/quest.h"

namespace content {

using namespace game;

namespace {

// The quests in the order of the story.
std::vector<const ProtoQuest*> storyOf(const Records<ProtoQuest>& quests) {
  std::vector<const ProtoQuest*> story;
  std::set<const ProtoQuest*> visited;
  const auto first = std::ranges::find_if(quests, [](const ProtoQuest& quest) { return quest.first; });
  const ProtoQuest* quest = first == quests.end() ? nullptr : &*first;
  for (; quest && visited.insert(quest).second; quest = quests.find(quest->nextQuestId)) story.push_back(quest);
  return story;
}

int32_t roomGiven(const IProtoDatabase& db, const ProtoQuest& quest, ZoneType zone) {
  int32_t room = 0;
  for (const ProtoQuestReward& reward : quest.Rewards) {
    const auto* buff = db.GetDataByTypeAndId<ProtoBuff>(reward.buffId);
    if (!buff) continue;
    for (const ProtoBuffEffectGeneral& effect : buff->TileData) {
      if (effect.Type == BuffType::ZONE_CAP && effect.Tile && effect.Tile->TileType == zone) room += effect.Amount;
    }
  }
  return room;
}

// All of the player's room may be taken by buildings that cannot merge any further. So the quest before one that asks
// to build or merge must give enough new room.
void checkRoom(const IProtoDatabase& db, const ProtoQuest& before, const ProtoQuest& quest, Faults& faults) {
  ZoneType zone = quest.GoalZoneType;
  int32_t needed = quest.goalAmount > 1 ? 3 : 2;  // a matching pair, and a place for the result of the first merge
  if (quest.goalType == QuestGoalType::BUILD) {
    const auto* building = db.GetDataByTypeAndId<ProtoBuilding>(quest.goalTileId);
    if (!building || !building->ZoneData) return;
    zone = building->ZoneData->Type;
    needed = quest.goalAmount + building->Level(db);
  } else if (quest.goalType != QuestGoalType::MERGE_ZONE) {
    return;
  }
  if (!IsHomeOrWorkplace(zone)) return;  // the player needs no room for others
  const int32_t room = roomGiven(db, before, zone);
  if (room >= needed) return;
  faults.add(before.id, "Rewards",
             "must give room for " + std::to_string(needed) + " more buildings of the kind " + base::nameOf(zone) +
                 ", not " + std::to_string(room) + ": \"" + quest.id + "\" could be impossible");
}

// The score that a player can reach with the room given by quests, if the best building of its kind fills each place.
void checkScores(const IProtoDatabase& db, Faults& faults) {
  int32_t reach = 0;
  for (const ProtoQuest* quest : storyOf(db.GetDataByType<ProtoQuest>())) {
    if (quest->goalType == QuestGoalType::CITY_SCORE && quest->goalAmount > reach) {
      faults.add(quest->id, "goalAmount",
                 "could be impossible: with the room that earlier quests give, the highest city score is " +
                     std::to_string(reach));
    }
    for (const ZoneType zone : {ZoneType::HOME, ZoneType::SHOP, ZoneType::OFFICE, ZoneType::FACTORY}) {
      const ProtoBuilding* best = ProtoBuilding::GetCake2(db, zone, 0);
      const auto better = [&](const ProtoBuilding& building) {
        return db.GetDataByTypeAndId<ProtoBuilding>(building.ConstructionData.UpgradeTo);
      };
      for (int level = 0; best && better(*best) && level < 99; ++level) best = better(*best);
      if (best) reach += roomGiven(db, *quest, zone) * best->CityScore;
    }
  }
}

bool opensBook(const IProtoDatabase& db, const ProtoQuest& quest) {
  const auto books = db.GetDataByType<ProtoProjectSchedule>();
  return std::any_of(quest.Rewards.begin(), quest.Rewards.end(), [&](const ProtoQuestReward& reward) {
    const auto waitsForFlag = [&](const ProtoProjectSchedule& book) {
      const auto* points = db.GetDataByTypeAndId<ProtoCityItem>(book.ItemId);
      return points && points->UnlockFlag == reward.flag;
    };
    return !reward.flag.empty() && (reward.flag == "jobs" || std::any_of(books.begin(), books.end(), waitsForFlag));
  });
}

// A player who has filled every book could not begin another project. So a book must have been opened just before: the
// first by the flag "jobs", others by the flag that unlocks their points. Only quests to look at books may be between.
void checkProjectQuests(const IProtoDatabase& db, Faults& faults) {
  const Records<ProtoQuest> quests = db.GetDataByType<ProtoQuest>();
  std::set<std::string> possible;
  for (const ProtoQuest& quest : quests) {
    const ProtoQuest* next = opensBook(db, quest) ? quests.find(quest.nextQuestId) : nullptr;
    while (next && next->goalType == QuestGoalType::PROJECT_VIEW && next != &quest)
      next = quests.find(next->nextQuestId);
    if (next) possible.insert(next->id);
  }
  for (const ProtoQuest& quest : quests) {
    if (quest.goalType == QuestGoalType::PROJECT_COMPLETE && !possible.contains(quest.id))
      faults.add(quest.id, "goalType", "could be impossible: no book is opened just before it");
  }
}

// A building that is not for sale must be given by the quest just before: one given earlier may be placed already, and
// then does not count. Points that are still locked cannot be collected.
void checkGifts(const IProtoDatabase& db, Faults& faults) {
  std::set<std::string> flags;
  const ProtoQuest* before = nullptr;
  for (const ProtoQuest* quest : storyOf(db.GetDataByType<ProtoQuest>())) {
    const auto* building =
        db.GetDataByTypeAndId<ProtoBuilding>(quest->goalType == QuestGoalType::BUILD ? quest->goalTileId : "");
    if (building && (!building->ZoneData || building->ZoneData->Type == ZoneType::FROSTING)) {
      int32_t rewardedAmount = 0;
      for (const ProtoQuestReward& reward : before ? before->Rewards : std::vector<ProtoQuestReward>())
        rewardedAmount += reward.buildingId == building->id ? reward.buildingAmount : 0;
      if (rewardedAmount < quest->goalAmount)
        faults.add(quest->id, "goalTileId",
                   "\"" + building->id + "\" is not for sale, so the previous quest must give it as a reward");
    }
    const auto* item =
        db.GetDataByTypeAndId<ProtoCityItem>(quest->goalType == QuestGoalType::COLLECT ? quest->goalItemId : "");
    if (item && !item->UnlockFlag.empty() && !flags.contains(item->UnlockFlag))
      faults.add(quest->id, "goalItemId",
                 "\"" + item->id + "\" waits for the flag \"" + item->UnlockFlag + "\", which no earlier quest sets");
    for (const ProtoQuestReward& reward : quest->Rewards) flags.insert(reward.flag);
    before = quest;
  }
}

// A quest that no other leads to is never played, and what it would have unlocked stays locked.
void checkStoryOrder(const IProtoDatabase& db, Faults& faults) {
  const Records<ProtoQuest> quests = db.GetDataByType<ProtoQuest>();
  std::set<std::string> followed;
  for (const ProtoQuest& quest : quests) followed.insert(quest.nextQuestId);
  for (const ProtoQuest& quest : quests) {
    if (!quest.first && !followed.contains(quest.id)) faults.add(quest.id, "", "no other quest leads here");
  }
  for (const ProtoQuest* quest : storyOf(quests)) {
    if (quest->goalType == QuestGoalType::MERGE_ZONE)
      return faults.add(quest->id, "goalType", "is impossible: no earlier quest gives a buff with MERGE_CAP");
    for (const ProtoQuestReward& reward : quest->Rewards) {
      const auto* buff = db.GetDataByTypeAndId<ProtoBuff>(reward.buffId);
      for (const ProtoBuffEffectGeneral& effect : buff ? buff->GeneralData : std::vector<ProtoBuffEffectGeneral>())
        if (effect.Type == BuffType::MERGE_CAP) return;
    }
  }
}

// Without its target the quest could never be completed.
void checkGoal(const ProtoQuest& quest, Faults& faults) {
  using enum QuestGoalType;
  if (quest.goalType == BUILD && quest.goalTileId.empty())
    faults.add(quest.id, "goalTileId", "must name what is to be built");
  if (quest.goalType == COLLECT && quest.goalItemId.empty())
    faults.add(quest.id, "goalItemId", "must name what is to be collected");
  if (quest.goalType == MERGE_ZONE && !IsHomeOrWorkplace(quest.GoalZoneType))
    faults.add(quest.id, "GoalZoneType", "must name what is to be merged: HOME, SHOP, OFFICE or FACTORY");
}

}  // namespace

void checkQuests(const ProtoDatabase& db, Faults& faults) {
  checkStoryOrder(db, faults);
  checkScores(db, faults);
  checkProjectQuests(db, faults);
  checkGifts(db, faults);
  const Records<ProtoQuest> quests = db.GetDataByType<ProtoQuest>();
  int firsts = 0;
  for (const ProtoQuest& quest : quests) {
    firsts += quest.first;
    checkGoal(quest, faults);
    size_t steps = 0;
    for (const ProtoQuest* next = &quest; next && steps <= quests.size(); ++steps)
      next = quests.find(next->nextQuestId);
    if (steps > quests.size()) faults.add(quest.id, "nextQuestId", "the quests lead back to themselves");
    if (const ProtoQuest* next = quests.find(quest.nextQuestId)) checkRoom(db, quest, *next, faults);
    if (quest.goalAmount < 1) faults.add(quest.id, "goalAmount", "must be at least 1, or the quest never ends");
    for (const ProtoQuestReward& reward : quest.Rewards) {
      const auto* city = db.GetDataByTypeAndId<ProtoCity>("city_" + reward.subdivisionCity);
      const auto isRewarded = [&](const ProtoSubdivision& land) { return land.SubdivisionId == reward.subdivisionId; };
      if (reward.subdivisionId.empty()) continue;
      if (!city || std::none_of(city->Subdivisions.begin(), city->Subdivisions.end(), isRewarded)) {
        faults.add(quest.id, "Rewards.subdivisionId", "there is no such land \"" + reward.subdivisionId + "\"");
      }
    }
    const auto completes = [](const ProtoQuestSequence& step) {
      return step.type == ProtoQuestSequenceType::QUEST_COMPLETE;
    };
    if (std::none_of(quest.Outro.begin(), quest.Outro.end(), completes)) {
      faults.add(quest.id, "Outro", "needs a step QUEST_COMPLETE, or the shown inventory stays frozen");
    }
  }
  if (!quests.empty() && firsts != 1) faults.add("exactly one quest must be the first, not " + std::to_string(firsts));
}

}  // namespace content
