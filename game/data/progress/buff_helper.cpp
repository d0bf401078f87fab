/*
 * Collects the ids of the buffs a player has earned from quests and finished projects, folds their
 * effects into one sum and one factor per type and zone, and applies those to amounts. Apply
 * fetches the folded effects from a cache kept with the content and rebuilds them only when the
 * save fields they depend on differ from the last call. The gold limit and the building costs go
 * through Apply, while the unlock check searches the plain id list and so bypasses the cache.
 */
#include "game/data/progress/buff_helper.h"

#include <algorithm>
#include <mutex>

#include "game/data/progress/finished_projects.h"
#include "game/data/records/building.h"
#include "game/data/records/i_proto_database.h"
#include "game/data/records/loot.h"
#include "game/data/records/quest.h"
#include "game/data/save/player_blob.h"
#include "sdk/tasks/logging/log.h"

namespace game {

namespace {

// The buffs of all quests up to the last completed one.
void addQuestBuffs(const IProtoDatabase& db, const std::string& completed, std::vector<std::string>& ids) {
  const Records<ProtoQuest> quests = db.GetDataByType<ProtoQuest>();
  for (const ProtoQuest& first : quests) {
    if (!first.first) continue;
    // A chain without repeats has at most as many steps as there are quests. With 3 quests, a
    // fourth step can only be a repeat, so the walk logs an error and stops; ids collected by then
    // stay in the list.
    size_t left = quests.size();
    for (const ProtoQuest* quest = &first; quest; quest = quests.find(quest->nextQuestId)) {
      if (left-- == 0) {
        sdk::Log<BuffHelper>::Error("The quests after {0} form a loop.", first.id);
        break;
      }
      for (const ProtoQuestReward& reward : quest->Rewards)
        if (!reward.buffId.empty()) ids.push_back(reward.buffId);
      // Tested after the rewards are taken, so the completed quest grants its own buffs too: with
      // A, B, C in a chain and B completed, A and B count and C does not.
      if (quest->id == completed || quest->nextQuestId.empty()) break;
    }
  }
}

// All of a player's effects by type. 32-bit additions and products give the same result in any order.
class HeldBuffs {
 public:
  // An id that occurs twice is added twice: +10 becomes +20, and a factor of 2 becomes 4. Ids
  // without a record are skipped, and so are tile effects without a tile, which would otherwise
  // act on every zone.
  HeldBuffs(const IProtoDatabase& db, const std::vector<std::string>& ids) {
    for (const std::string& id : ids) {
      const auto* buff = db.GetDataByTypeAndId<ProtoBuff>(id);
      if (!buff) continue;
      for (const ProtoBuffEffectGeneral& effect : buff->GeneralData) add(effect, {});
      for (const ProtoBuffEffectGeneral& effect : buff->TileData)
        if (effect.Tile) add(effect, effect.Tile->TileType);
    }
  }
  // Effects without a zone act on every amount, those with a zone only on that zone. Say +20 and
  // x2 have no zone, and +10 and x3 belong to HOME: 100 becomes (100 + 30) * 6 = 780 for HOME, but
  // 120 * 2 = 240 for a call without a zone.
  int32_t apply(BuffType type, BuffHelper::Zone zone, int32_t amount) const {
    int32_t factor = 1;
    for (const Effect& effect : effects_) {
      if (effect.type != type || (effect.zone && effect.zone != zone)) continue;
      amount += effect.sum;
      factor *= effect.factor;
    }
    return amount * factor;
  }

 private:
  struct Effect {
    BuffType type;
    BuffHelper::Zone zone;
    int32_t sum = 0, factor = 1;
  };
  // Keeps a single entry per pair of type and zone. A new entry starts at sum 0 and factor 1,
  // which change nothing, so an operation other than the two below has no effect.
  void add(const ProtoBuffEffectGeneral& effect, BuffHelper::Zone zone) {
    const auto isSame = [&](const Effect& known) { return known.type == effect.Type && known.zone == zone; };
    auto found = std::find_if(effects_.begin(), effects_.end(), isSame);
    if (found == effects_.end()) found = effects_.insert(found, {effect.Type, zone});
    if (effect.Op == BuffOperation::ADD) found->sum += effect.Amount;
    if (effect.Op == BuffOperation::MUL) found->factor *= effect.Amount;
  }
  std::vector<Effect> effects_;
};

// Caches the buffs of the last player asked for. New content creates a new cache.
class BuffCache {
 public:
  explicit BuffCache(const IProtoDatabase&) {}

  // The lock covers both the comparison and the rebuild, since they share the mutable fields.
  // Returning a shared pointer lets a caller go on using its effects while another call replaces
  // them. A further save field that grants buffs must join both the comparison and the copies, or
  // stale effects would be returned.
  std::shared_ptr<const HeldBuffs> of(const IProtoDatabase& db, const PlayerBlob& blob) const {
    std::lock_guard guard(lock_);
    const bool isCurrent = buffs_ && completed_ == blob.CompletedQuest.Value() &&
                           progress_ == blob.ProjectScheduleProgress.Items() &&
                           projectChoices_ == blob.ProjectChoiceNext.Items();
    if (!isCurrent) {
      buffs_ = std::make_shared<const HeldBuffs>(db, BuffHelper::GetBuffIds(db, blob));
      completed_ = blob.CompletedQuest.Value();
      progress_ = blob.ProjectScheduleProgress.Items();
      projectChoices_ = blob.ProjectChoiceNext.Items();
    }
    return buffs_;
  }

 private:
  mutable std::mutex lock_;
  mutable std::shared_ptr<const HeldBuffs> buffs_;
  mutable base::OptText completed_;
  mutable base::OrderedMap<std::string, int32_t> progress_;
  mutable base::OrderedMap<std::string, base::OptText> projectChoices_;
};

}  // namespace

std::vector<std::string> BuffHelper::GetBuffIds(const IProtoDatabase& db, const PlayerBlob& blob) {
  std::vector<std::string> ids;
  if (const base::OptText& completed = blob.CompletedQuest.Value()) addQuestBuffs(db, *completed, ids);
  for (const ProtoProject* project : FinishedProjects(db, blob)) {
    if (!project->BuffReward.empty()) ids.push_back(project->BuffReward);
  }
  return ids;
}

int32_t BuffHelper::Apply(const IProtoDatabase& db, const PlayerBlob& blob, BuffType type, int32_t amount,
                          Zone tileType) {
  // The temporary shared pointer lives until the end of this expression, so the effects outlast
  // the call to apply.
  return db.Derived<BuffCache>()->of(db, blob)->apply(type, tileType, amount);
}

int32_t BuffHelper::GetMaxGold(const IProtoDatabase& db, const PlayerBlob& blob) {
  return Apply(db, blob, BuffType::GOLD_CAP, kMaxGold);
}

// ---- records whose answers depend on buffs ----

static int32_t costOfLevel(const ProtoBuilding& building, const IProtoDatabase& db, const PlayerBlob& blob) {
  const int32_t cost = building.ConstructionData.Cost;
  return building.ZoneData ? BuffHelper::Apply(db, blob, BuffType::ZONE_COST, cost, building.ZoneData->Type) : cost;
}

// Each level is merged from two buildings of the level below; one base building was there already.
int32_t ProtoBuilding::GetCost(const IProtoDatabase& db, const PlayerBlob& blob) const {
  // Runs from this building down to its base, so the base is at the back. Each step dereferences
  // the previous result, so every level above 0 needs a predecessor.
  std::vector<const ProtoBuilding*> levels{this};
  for (int32_t level = Level(db); level > 0; --level) levels.push_back(levels.back()->GetUpgradeFrom(db));
  const int32_t base = costOfLevel(*levels.back(), db, blob);
  int32_t cost = base;
  // Starts just above the base and ends at this building. With a base of 100 and own costs of 50
  // and 80, level 1 costs 50 + 200 - 100 = 150 and level 2 costs 80 + 300 - 100 = 280.
  for (size_t i = levels.size() - 1; i-- > 0;) cost = costOfLevel(*levels[i], db, blob) + 2 * cost - base;
  return cost;
}

int32_t ProtoBuilding::GetBaseCost(const IProtoDatabase& db, const PlayerBlob& blob) const {
  return GetBase(db)->GetCost(db, blob);
}

// Only the next level's own cost, without the buildings merged into it; 0 at the top level.
int32_t ProtoBuilding::GetUpgradeCost(const IProtoDatabase& db, const PlayerBlob& blob) const {
  const ProtoBuilding* next = GetUpgradeTo(db);
  return next ? costOfLevel(*next, db, blob) : 0;
}

// Flag and buff must both be satisfied, and an empty name sets no condition. The cheaper flag test
// comes first, as the buff list is built anew on each call.
bool ProtoCityItem::IsUnlocked(const IProtoDatabase& db, const PlayerBlob& blob) const {
  if (!UnlockFlag.empty() && blob.GetFlag(UnlockFlag) < 1) return false;
  if (UnlockBuff.empty()) return true;
  const std::vector<std::string> buffs = BuffHelper::GetBuffIds(db, blob);
  return std::find(buffs.begin(), buffs.end(), UnlockBuff) != buffs.end();
}

}  // namespace game
