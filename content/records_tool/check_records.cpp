/*
 * Checks the records of a database against each other and gathers what is wrong in Faults. A
 * general pass comes first: FieldChecks walks each record along its wire tables and follows
 * references by id. Then come passes for single kinds of records, which know rules that no table
 * holds, such as chains of upgrades, loot that contains itself or prices above any purse. Several
 * of them skip a target that does not exist instead of reporting it. resourcePaths uses the same
 * walk, but keeps only the paths and drops the faults.
 */
#include "content/records_tool/check_records.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "game/data/definitions/field_access.h"
#include "game/data/expressions/eval_context.h"
#include "game/data/expressions/override_validation.h"
#include "game/data/progress/buff_helper.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/records/agents.h"
#include "game/data/records/buff.h"
#include "game/data/records/building.h"
#include "game/data/records/city.h"
#include "game/data/records/daily_task.h"
#include "game/data/records/experiment.h"
#include "game/data/records/field_facts.h"
#include "game/data/records/loot.h"
#include "game/data/records/project.h"
#include "game/data/records/quest.h"
#include "game/data/records/setting.h"
#include "game/data/save/blob_fields.h"

namespace content {

using namespace game;
using wire::Codec;
using wire::Field;
using wire::Message;
using Encoding = Codec::Encoding;

namespace {

// Checks what the field tables know about their fields: every id leads to a record of its kind, every sound has a file.
// Also collects paths.
class FieldChecks {
 public:
  // Both references are kept, so the database and the faults must outlive this object.
  FieldChecks(const IProtoDatabase& db, Faults& faults) : db_(db), faults_(faults) {}
  // Grows with each call of check. As it is a set, a path that many records share appears once.
  std::set<std::string> paths;

  // Finds the message of the record's own kind among the subtypes of ProtoData. A record whose
  // kind is not listed there is passed over without a fault. The cast takes away const because the
  // field accessors work on a plain void*; the walk itself only reads.
  void check(const ProtoData& record) {
    const Message::Subtype* kind = wire::MessageOf<ProtoData>().SubtypeOf(&record);
    // Must be set before the walk, since test() puts it into the context of each result.
    record_ = &record;
    if (kind) walk("", *kind->message, kind->toSubclass(const_cast<ProtoData*>(&record)));
  }

 private:
  void walk(const std::string& path, const Message& message, void* object) {
    for (const Field& field : message.fields) {
      // A field marked kSubtype adds nothing to the path, so what it holds is named as if it stood
      // in the record itself. Other names are joined by dots: "B" inside "A" gives "A.B", while at
      // the top "A" stays "A".
      const std::string name =
          field.marks & wire::kSubtype ? path : path + (path.empty() ? "" : ".") + std::string(field.entry->name);
      visit(name, FactsOf(*field.entry), *field.codec, field.In(object));
    }
  }

  // The facts belong to the field, not to the value, so they are handed down unchanged through
  // optionals and list elements until a text is reached. A nested message starts afresh, as walk
  // looks up the facts of each of its own fields.
  void visit(const std::string& path, const FieldFacts& facts, const Codec& codec, void* value) {
    if (codec.encoding == Encoding::Message) return walk(path, *codec.message, value);
    if (codec.encoding == Encoding::Optional) {
      // An optional without content gives null, and there is nothing below it to check.
      if (void* content = codec.container->get(value)) visit(path, facts, *codec.element, content);
    } else if (codec.encoding == Encoding::List) {
      // This rule concerns the list as a whole, so it runs once before the elements are visited.
      // The cast relies on isSoundList being set only for lists of strings.
      if (facts.isSoundList) checkSounds(path, *static_cast<const std::vector<std::string>*>(value));
      for (size_t i = 0, size = codec.container->size(value); i < size; ++i) {
        visit(path + "[" + std::to_string(i) + "]", facts, *codec.element, codec.container->at(value, i));
      }
    } else if (codec.encoding == Encoding::Text && facts.refersTo) {
      // A text with a target kind is treated as a reference even if it is also marked as a
      // resource path, so it is not collected in paths.
      checkReference(path, *static_cast<const std::string*>(value), facts.refersTo());
    } else if (codec.encoding == Encoding::Text && facts.isResourcePath) {
      const auto& asset = *static_cast<const std::string*>(value);
      if (!asset.empty()) paths.insert(asset);
    }
  }

  DataValidatorTestResult test(const std::string& path, std::string_view check) const {
    return {{.ProtoDB = &db_, .ValidationTargetName = path, .ProtoDataContext = record_}, check};
  }

  void checkReference(const std::string& path, const std::string& to, const base::Type& kind) {
    // An empty reference passes. Where one is required, another check has to say so, as
    // checkCitizens does for RarityId.
    if (to.empty()) return;
    const auto* target = db_.GetDataByTypeAndId<ProtoData>(to);
    // A field that refers to ProtoData itself accepts a record of whatever kind. The kinds are
    // told apart by the address of their type object.
    const bool takesAnyKind = &kind == &base::typeOf<ProtoData>();
    const std::string kindName(takesAnyKind ? "record" : kind.shortName());
    DataValidatorTestResult found = test(path, "ProtoIdReferenceValidator");
    found.TrackAssert(target, "there is no " + kindName + " \"" + to + "\"");
    // The message reads the target's type name and is built even if the assertion holds, so a
    // missing target must not get here.
    if (target)
      found.TrackAssert(takesAnyKind || target->TypeName() == kind.shortName(),
                        "\"" + to + "\" is a " + std::string(target->TypeName()) + ", not a " + kindName);
    faults_.add(found);
  }

  void checkSounds(const std::string& path, const std::vector<std::string>& files) {
    DataValidatorTestResult found = test(path, "SoundListValidator");
    // An empty list and a nameless entry are separate faults, and the second test finds nothing in
    // an empty list. Whether a named file exists is not looked at here.
    found.TrackAssert(!files.empty(), "names no file, so nothing would be heard");
    for (const std::string& file : files) found.TrackAssert(!file.empty(), "has a file without a name");
    faults_.add(found);
  }

  const IProtoDatabase& db_;
  Faults& faults_;
  const ProtoData* record_ = nullptr;
};

// A chest that gives nothing, or something without a name, would stay closed.
void checkChests(const IProtoDatabase& db, Faults& faults) {
  for (const ProtoChestLootTable& chest : db.GetDataByType<ProtoChestLootTable>()) {
    const auto namesItem = [](const ProtoFixedLootInfo& drop) { return !drop.ItemName.empty(); };
    DataValidatorTestResult result({.ProtoDB = &db, .ValidationTargetName = "FixedDrops", .ProtoDataContext = &chest},
                                   "ChestLootTableValidator");
    // Either kind of drop is enough to fill a chest.
    result.TrackAssert(!chest.FixedDrops.empty() || !chest.RandomDrops.empty(), "there is nothing in this chest");
    // all_of holds for an empty list, so a chest with random drops alone passes here. A random
    // group without drops passes the same test below, but checkLoot reports it because its rates
    // add up to 0.
    result.TrackAssert(std::ranges::all_of(chest.FixedDrops, namesItem), "each must name its item");
    for (const ProtoRandomLootInfoList& group : chest.RandomDrops)
      result.TrackAssert(std::ranges::all_of(group.protoRandomLootInfos, namesItem),
                         "each random one must name its item");
    faults.add(result);
  }
}

void checkNeeded(const IProtoDatabase& db, const base::Value& needed, Faults& faults) {
  // The expected shape is a map from the name of a kind to a list of ids. Anything else means that
  // nothing is needed.
  if (!needed.isMap()) return;
  for (const auto& [kind, ids] : needed.asMap()) {
    if (kind.view() == "flags" || kind.view() == "switches") continue;  // not records
    for (const base::Value& id : ids.asList()) {
      const auto* record = db.GetDataByTypeAndId<ProtoData>(id.asText());
      // The kind must match too: a record of another kind with this id counts as missing.
      if (!record || record->TypeName() != kind.view()) {
        faults.add("there is no " + kind.str() + " \"" + std::string(id.asText()) + "\", see needed_records.json");
      }
    }
  }
}

// No code would read a setting with a misspelt name.
void checkSettings(const IProtoDatabase& db, const base::Value& needed, Faults& faults) {
  // A list that is absent contains nothing. So without "ProtoSetting" each setting is reported as
  // unread, and without "switches" no setting has to be true or false.
  const auto lists = [&](const char* list, const std::string& id) {
    const base::Value* ids = needed.find(list);
    return ids && std::ranges::any_of(ids->asList(), [&](const base::Value& known) { return known.asText() == id; });
  };
  for (const ProtoSetting& setting : db.GetDataByType<ProtoSetting>()) {
    if (!lists("ProtoSetting", setting.id))
      faults.add(setting.id, "", "no code reads this setting: see ProtoSetting in needed_records.json");
    if (lists("switches", setting.id) && setting.stringValue != "true" && setting.stringValue != "false")
      faults.add(setting.id, "", "must be true or false");
  }
}

// The next sync would end longer waits, as the save attributes them to a wrong clock.
void checkWait(const ProtoData& record, const char* field, float seconds, Faults& faults) {
  // A wait of exactly kLongestWait still passes.
  if (seconds > static_cast<float>(kLongestWait.totalSeconds())) faults.add(record.id, field, "must be a day at most");
}

void checkBuildings(const IProtoDatabase& db, Faults& faults) {
  // Tests one direction of a link, with back as the member of the other building that must point
  // here. If A has UpgradeTo B, then B must have UpgradeFrom A. An id that leads to no building
  // passes.
  const auto linked = [&](const ProtoBuilding& building, const std::string& to, const char* field,
                          std::string ProtoBuildingConstruction::*back) {
    const auto* other = db.GetDataByTypeAndId<ProtoBuilding>(to);
    if (other && other->ConstructionData.*back != building.id) {
      faults.add(building.id, std::string("ConstructionData.") + field, "\"" + to + "\" does not lead back here");
    }
  };
  // Without a loop, n buildings can have levels from 0 to n - 1 at most. So a level of n or more
  // shows that the chain runs in a circle.
  const size_t count = db.GetDataByType<ProtoBuilding>().size();
  // The zones whose first base building has been seen. A zone is entered only for a building of
  // level 0; otherwise an upgraded building listed earlier would use up the zone, and its base
  // building would never be compared.
  std::set<ZoneType> zones;
  for (const ProtoBuilding& building : db.GetDataByType<ProtoBuilding>()) {
    linked(building, building.ConstructionData.UpgradeTo, "UpgradeTo", &ProtoBuildingConstruction::UpgradeFrom);
    linked(building, building.ConstructionData.UpgradeFrom, "UpgradeFrom", &ProtoBuildingConstruction::UpgradeTo);
    if (static_cast<size_t>(building.Level(db)) >= count) {
      faults.add(building.id, "ConstructionData.UpgradeFrom", "the levels lead back to themselves");
      // The remaining rules build on a sound chain of levels, so they are left out for this
      // building.
      continue;
    }
    checkWait(building, "ConstructionData.ConstructionSeconds", building.ConstructionData.ConstructionSeconds, faults);
    if (building.ConstructionData.X < 1 || building.ConstructionData.Z < 1) {
      faults.add(building.id, "ConstructionData", "X and Z must be at least 1");
    }
    // A building without zone data is treated as one of the zone EMPTY.
    const ZoneType zone = building.ZoneData ? building.ZoneData->Type : ZoneType::EMPTY;
    const bool isForSale = zone == ZoneType::ROAD || IsHomeOrWorkplace(zone);
    if (isForSale && building.ConstructionData.Cost < 1)
      faults.add(building.id, "ConstructionData.Cost", "a building of this zone needs a price");
    // A merge replaces single tiles.
    const auto isLarge = [](const ProtoBuilding* candidate) {
      return candidate && (candidate->ConstructionData.X > 1 || candidate->ConstructionData.Z > 1);
    };
    const auto* next = db.GetDataByTypeAndId<ProtoBuilding>(building.ConstructionData.UpgradeTo);
    // Both ends of the merge are tested, as a building of 1 by 1 may lead to one of 1 by 2.
    // Buildings that are not for sale may grow.
    if (isForSale && next && (isLarge(&building) || isLarge(next))) {
      faults.add(building.id, "ConstructionData.UpgradeTo", "buildings that merge must cover a single tile");
    }
    // The HUD shows the price of the first base building, the tool places the heaviest.
    if (building.ZoneData && building.Level(db) == 0 && zones.insert(building.ZoneData->Type).second &&
        ProtoBuilding::GetCakeRandom(db, building.ZoneData->Type, 0, 0) != &building) {
      faults.add(building.id, "ZoneData.Weight", "the first building of a zone must be its heaviest");
    }
  }
}

void checkCities(const IProtoDatabase& db, Faults& faults) {
  for (const ProtoCity& city : db.GetDataByType<ProtoCity>()) {
    const CityDimensions size = city.GetDimensions();
    // The borders belong to the city on all four sides.
    const auto isInside = [&](ProtoTileCoordinate tile) {
      return tile.X >= size.MinX && tile.X <= size.MaxX && tile.Z >= size.MinZ && tile.Z <= size.MaxZ;
    };
    if (size.MinX < -TileCoordinates::halfSize || size.MinZ < -TileCoordinates::halfSize) {
      faults.add(city.id, "", "is larger than " + std::to_string(TileCoordinates::maxSize) + " tiles");
    }
    // Two separate sets, new for each city: a starting building may stand on the land of a
    // subdivision, but two buildings must not share a tile, nor two subdivisions.
    std::set<int32_t> built, taken;
    for (const ProtoStartingBuilding& start : city.StartingBuildings) {
      // A start without a tile counts as the default coordinate, so two of them are reported as
      // built on the same tile.
      const ProtoTileCoordinate tile = start.Tile.value_or(ProtoTileCoordinate());
      const std::string tileName = tile.ToTileCoordinates().ToString();
      if (!isInside(tile)) faults.add(city.id, "StartingBuildings", tileName + " is outside the city");
      if (!built.insert(tile.GetIndex()).second)
        faults.add(city.id, "StartingBuildings", tileName + " is built on twice");
    }
    for (const ProtoSubdivision& land : city.Subdivisions) {
      const std::string field = "Subdivisions." + land.SubdivisionId;
      const auto& tiles = land.Tiles;
      for (const ProtoTileCoordinate tile : tiles) {
        const std::string tileName = tile.ToTileCoordinates().ToString();
        if (!isInside(tile)) faults.add(city.id, field, tileName + " is outside the city");
        if (!taken.insert(tile.GetIndex()).second)
          faults.add(city.id, field, tileName + " belongs to two subdivisions");
      }
      // A missing sign is a fault as well. It is tested first because the search reads the
      // coordinate through the optional.
      if (!land.SignCoordinate || std::find(tiles.begin(), tiles.end(), *land.SignCoordinate) == tiles.end()) {
        faults.add(city.id, field, "the sign does not stand on its land");
      }
    }
  }
}

void checkCitizens(const IProtoDatabase& db, Faults& faults) {
  for (const ProtoCitizen& citizen : db.GetDataByType<ProtoCitizen>()) {
    if (citizen.Type == CitizenType::HERO && citizen.RarityId.empty()) faults.add(citizen.id, "RarityId", "is missing");
  }
  for (const ProtoCitizenRarity& rarity : db.GetDataByType<ProtoCitizenRarity>()) {
    // The level is the index into the list, so the levels 0 to 6 need seven entries. More do no
    // harm.
    if (rarity.CityScore.size() < 7) faults.add(rarity.id, "CityScore", "must cover the levels 0 to 6");
  }
  for (const ProtoCitizenAction& action : db.GetDataByType<ProtoCitizenAction>()) {
    checkWait(action, "Duration", action.Duration, faults);
    // Both texts hold lists of numbers that belong together by position: three levels with two
    // amounts would leave one level without an amount.
    const size_t levels = ProtoSetting::ParseStringToIntArray(action.Levels, action.id + ".Levels").size();
    const size_t amounts = ProtoSetting::ParseStringToIntArray(action.LootAmounts, action.id + ".LootAmounts").size();
    if (levels != amounts) faults.add(action.id, "LootAmounts", "must have as many numbers as Levels");
  }
}

void checkLoot(const IProtoDatabase& db, Faults& faults) {
  for (const ProtoChestLootTable& chest : db.GetDataByType<ProtoChestLootTable>()) {
    for (const ProtoRandomLootInfoList& group : chest.RandomDrops) {
      float sum = 0;
      for (const ProtoFixedLootInfo& drop : group.protoRandomLootInfos) {
        if (!drop.Random) faults.add(chest.id, "RandomDrops", "each random drop needs its \"Random\"");
        // A drop without "Random" counts as 0, so it can cause a second fault for the sum.
        sum += drop.Random ? drop.Random->DropRate : 0;
      }
      // Sums of floats are seldom exact, hence the tolerance. Rates of 0.5, 0.3 and 0.2 pass,
      // while 0.5, 0.3 and 0.1 give 0.9 and are reported.
      if (std::abs(sum - 1) > 0.001f) faults.add(chest.id, "RandomDrops", "the rates of a group must add up to 1");
    }
  }
  // An item whose own table contains it would expand for ever.
  for (const ProtoCityItem& item : db.GetDataByType<ProtoCityItem>()) {
    // Each item begins its own search through all that its table can lead to. The visited ids keep
    // the search from running for ever in a loop that does not contain this item: if A drops B,
    // and B and C drop each other, the search from A ends quietly, and the loop is found when B
    // has its turn.
    std::set<std::string> visited;
    std::vector<const ProtoCityItem*> open{&item};
    while (!open.empty()) {
      // The table must be read before pop_back removes the item it comes from.
      const auto* table = db.GetDataByTypeAndId<ProtoCityLootTable>(open.back()->LootTable);
      open.pop_back();
      if (!table) continue;
      for (const auto* drops : {&table->FixedDrops, &table->WeightedDrops}) {
        for (const ProtoCityLootDrop& drop : *drops) {
          // Compared before the id is looked up or marked as visited, so the way back is noticed
          // at once. The return ends the whole check: only the first such item is reported, and
          // later ones are not searched.
          if (drop.ItemId == item.id) return faults.add(item.id, "LootTable", "leads back to the item itself");
          const auto* next = db.GetDataByTypeAndId<ProtoCityItem>(drop.ItemId);
          if (next && visited.insert(next->id).second) open.push_back(next);
        }
      }
    }
  }
}

// Without a zone a buff has no effect.
void checkBuffs(const IProtoDatabase& db, Faults& faults) {
  // Only the effects in TileData are tied to a zone here; those in GeneralData are not looked at.
  for (const ProtoBuff& buff : db.GetDataByType<ProtoBuff>()) {
    for (const ProtoBuffEffectGeneral& effect : buff.TileData)
      if (!effect.Tile || effect.Tile->TileType == ZoneType::EMPTY)
        faults.add(buff.id, "TileData", "each effect must name its \"TileType\"");
  }
}

// A purse has a limit, even with everything that enlarges it.
void checkPrices(const IProtoDatabase& db, Faults& faults) {
  // An upper bound: the basic limit plus each GOLD_CAP effect that a quest or project can give.
  // With a limit of 1000 and effects of 200 and 300, a price of 1500 passes and 1501 does not. All
  // rewards must be added before the first price is compared, or prices would be measured against
  // too small a purse.
  int32_t largestPurse = BuffHelper::kMaxGold;
  // An id that is empty or unknown leads to no buff and adds nothing. A buff that two quests give
  // is counted twice.
  const auto enlarge = [&](const std::string& id) {
    const auto* buff = db.GetDataByTypeAndId<ProtoBuff>(id);
    for (const ProtoBuffEffectGeneral& effect : buff ? buff->GeneralData : std::vector<ProtoBuffEffectGeneral>())
      largestPurse += effect.Type == BuffType::GOLD_CAP ? effect.Amount : 0;
  };
  for (const ProtoQuest& quest : db.GetDataByType<ProtoQuest>())
    for (const ProtoQuestReward& reward : quest.Rewards) enlarge(reward.buffId);
  for (const ProtoProject& project : db.GetDataByType<ProtoProject>()) enlarge(project.BuffReward);
  const auto check = [&](const ProtoData& record, const char* field, int32_t price) {
    if (price > largestPurse)
      faults.add(record.id, field,
                 std::to_string(price) + " coins are more than any purse holds: " + std::to_string(largestPurse));
  };
  for (const ProtoBuilding& building : db.GetDataByType<ProtoBuilding>())
    check(building, "ConstructionData.Cost", building.ConstructionData.Cost);
  for (const ProtoProject& project : db.GetDataByType<ProtoProject>()) check(project, "GoldCost", project.GoldCost);
}

void checkProjects(const IProtoDatabase& db, Faults& faults) {
  // Shared by all schedules, so a project that appears in two different schedules is reported as
  // well.
  std::set<std::string> scheduled;
  for (const ProtoProjectSchedule& schedule : db.GetDataByType<ProtoProjectSchedule>()) {
    if (schedule.ProjectChoices.empty()) faults.add(schedule.id, "ProjectChoices", "must have a step");
    // True while the step before offered two projects, which means that the current step must be
    // empty. The steps (A, B), (), (C) are right. In (A, B), (C) the project C is reported, and in
    // (A), () the empty step is.
    bool otherFollows = false;  // of two offered
    for (const ProtoProjectChoice& choice : schedule.ProjectChoices) {
      for (const std::string* project : {&choice.Project1, &choice.Project2}) {
        if (!project->empty() && !scheduled.insert(*project).second) {
          faults.add(schedule.id, "ProjectChoices", "\"" + *project + "\" belongs to two steps");
        }
      }
      const bool isEmpty = choice.Project1.empty() && choice.Project2.empty();
      if (otherFollows && !isEmpty) {
        faults.add(schedule.id, "ProjectChoices",
                   "\"" + (choice.Project1.empty() ? choice.Project2 : choice.Project1) +
                       "\" would never be offered: a choice of two needs an empty step after it");
      }
      if (!otherFollows && isEmpty)
        faults.add(schedule.id, "ProjectChoices", "has an empty step that follows no choice of two");
      // Set last, because the tests above still need the answer for the previous step.
      otherFollows = !choice.Project1.empty() && !choice.Project2.empty();
    }
    // The loop can only judge a choice of two by the step after it, so one at the very end is
    // caught here.
    if (otherFollows) faults.add(schedule.id, "ProjectChoices", "must not end with a choice of two: add an empty step");
  }
}

void checkDailyTasks(const IProtoDatabase& db, Faults& faults) {
  for (const ProtoDailyTaskGoal& goal : db.GetDataByType<ProtoDailyTaskGoal>()) {
    // Null for a goal type that is not known. Then no subject is accepted below.
    const DailyTaskKind* kind = DailyTaskKind::Find(goal.goalType);
    // The smaller of the two is tested, so one fault covers both, although it is always filed
    // under minAmount.
    if (std::min(goal.minAmount, goal.maxAmount) < 1)
      faults.add(goal.id, "minAmount", "must be at least 1, or the task is never done");
    // Pairs the name of each field with a pointer to its member. A kind of task counts at most one
    // subject, so a filled field is accepted only if it is the very member that the kind points
    // to.
    for (const auto& [field, id] : {std::pair("item", &ProtoDailyTaskGoal::item),
                                    {"building", &ProtoDailyTaskGoal::building},
                                    {"critter", &ProtoDailyTaskGoal::critter}}) {
      if (!(goal.*id).empty() && (!kind || kind->subject != id))
        faults.add(goal.id, field, "this kind of task counts none");
    }
  }
}

// The game would log the fault and continue without the change; a condition that fails ends all experiments.
void checkValue(const ProtoDataOverride& dataOverride, ProtoData& copy, const std::string& value,
                ProtoExpressionOverrideValidationContext& context, Faults& faults) {
  // Follows the progress of the try block, so that the handler blames the right field: the value
  // while it is being written, the expression while it is being evaluated.
  const char* field = "overrideKeyValuePairs";
  try {
    GeneratedSerializerOverrides::OverrideValue(copy, dataOverride.overrideFieldIndex, value);
    field = "validateExpression";
    // The context is shared by all overrides, so both fields must be set again before each
    // evaluation.
    context.overrideValue = value;
    context.overriddenProtoDataId = dataOverride.protoObjectId;
    // An override without an expression takes the default true and passes.
    if (!EvaluateOrDefault(dataOverride.validateExpression.get(), true, &context)) {
      faults.add(dataOverride.id, field, "does not hold for \"" + value + "\"");
    }
  } catch (const base::Error& error) {
    faults.add(dataOverride.id, field, "\"" + value + "\": " + error.message());
  }
}

void checkOverrides(const IProtoDatabase& db, Faults& faults) {
  ProtoExpressionOverrideValidationContext context(&db);
  // The functions must be in the table before the first expression is evaluated.
  OverrideValidationExpressionFunctionRegistry::ProtoExpressionInit(*context.FunctionTable);
  for (const ProtoDataOverride& dataOverride : db.GetDataByType<ProtoDataOverride>()) {
    const auto* target = db.GetDataByTypeAndId<ProtoData>(dataOverride.protoObjectId);
    if (!target) continue;
    try {
      // The index is tried by reading before anything is written. Whether it leads to no field or
      // the read throws, the values are skipped, as each would only fail for the same reason.
      if (!GeneratedSerializerOverrides::GetValue(*target, dataOverride.overrideFieldIndex)) {
        faults.add(dataOverride.id, "overrideFieldIndex", "leads to no field of " + target->ToString());
        continue;
      }
    } catch (const base::Error& error) {
      faults.add(dataOverride.id, "overrideFieldIndex", error.message());
      continue;
    }
    // Values are written into a copy, so the record in the database stays as it is for other
    // checks. One copy serves all values of an override: they go to the same field, and each
    // replaces the one before.
    const std::unique_ptr<ProtoData> copy = GeneratedSerializerOverrides::GeneratedClone(*target);
    for (const OverrideText& pair : dataOverride.overrideKeyValuePairs) {
      // A pair without a value has nothing to try.
      if (pair.Value) checkValue(dataOverride, *copy, *pair.Value, context, faults);
    }
  }
}

}  // namespace

std::set<std::string> resourcePaths(const ProtoDatabase& db) {
  // The walk cannot run without a place for faults. These are dropped, so a caller who wants them
  // must use checkRecords.
  Faults faults;
  FieldChecks fields(db, faults);
  for (const ProtoData& record : db.GetDataByType<ProtoData>()) fields.check(record);
  // A member is not moved out by itself on return; without the move the whole set would be copied.
  return std::move(fields.paths);
}

// No pass holds back the next, even after faults. So each must cope with what an earlier one has
// found wrong, such as missing targets, empty lists and chains that run in a circle.
void checkRecords(const ProtoDatabase& db, const base::Value& needed, Faults& faults) {
  FieldChecks fields(db, faults);
  for (const ProtoData& record : db.GetDataByType<ProtoData>()) fields.check(record);
  checkChests(db, faults);
  checkNeeded(db, needed, faults);
  checkSettings(db, needed, faults);
  checkBuildings(db, faults);
  checkCities(db, faults);
  checkCitizens(db, faults);
  checkLoot(db, faults);
  checkBuffs(db, faults);
  checkQuests(db, faults);
  checkPrices(db, faults);
  checkProjects(db, faults);
  checkDailyTasks(db, faults);
  checkSteps(db, faults);
  checkOverrides(db, faults);
}

}  // namespace content
