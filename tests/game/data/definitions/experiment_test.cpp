/*
 * Checks that experiments can change single fields of game records and that each change can be
 * undone. The first tests read, write and copy records through paths of numbers joined by ~, which
 * usually begin with the number of a type and go on through fields and list positions.
 * ExperimentTest builds a small database on top of this: overrides name an experiment, a record, a
 * path and a value for each variant, and ApplyOverrides picks values by the variants in a JSON
 * text. Applying always starts from the original values, so variants do not pile up.
 */
#include <gtest/gtest.h>

#include "base/data/json.h"
#include "game/data/definitions/field_access.h"
#include "game/data/progress/currency_pair.h"
#include "game/data/records/agents.h"
#include "game/data/records/buff.h"
#include "game/data/records/building.h"
#include "game/data/records/loot.h"
#include "game/data/records/project.h"
#include "game/data/records/register_records.h"
#include "game/data/records/setting.h"
#include "tests/kit/content_maker.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

namespace {

using namespace game;
using base::Any;
using Access = GeneratedSerializerOverrides;

TEST(FieldAccess, ReadsAndWritesByNumber) {
  RegisterRecords();
  ProtoBuilding home;
  home.ConstructionData.Cost = 100;
  home.Reference = "other";
  home.ZoneData.emplace();
  home.OutingData.LootDrops.resize(2);
  home.OutingData.LootDrops[1].Weighted.emplace();
  const auto get = [&](const char* path) { return Access::GetValue(home, path); };
  EXPECT_EQ(get("400~2~3"), Any(100));
  // The path goes on beyond a text; the rest is ignored when reading.
  EXPECT_EQ(get("400~1~9~9"), Any("other"));
  // Reading an unknown field, or a type that the record does not have, gives an empty value and
  // does not throw.
  EXPECT_FALSE(get("400~99"));
  EXPECT_FALSE(get("999~1"));

  // stored is what the path reads afterwards, converted to the type of the field: 2.5 turns into 2
  // for a whole number, 3 into true and 7 into "7". The rows share one record, so each write
  // replaces the one before.
  const struct {
    const char* path;
    Any value;
    Any stored;
  } writes[] = {{"400~2~3", "250", 250},
                {"400~2~3", 2.5f, 2},
                {"400~2~3", {}, 0},
                {"400~2~4", "1.5", 1.5f},
                {"400~20", " FALSE ", false},
                {"400~20", 3, true},
                {"400~1", 7, "7"},
                {"400~1", true, "True"},
                {"400~3~1", 3, ZoneType::HOME},
                {"400~3~1", RoutingType::ADJACENT, ZoneType::ROAD},
                {"400~9~5~1~400~4", "0.5", 0.5f},
                {"400~9~5~1~4", "9", {}},  // belongs to the subtype, which the path must name
                {"400~9~5~1~400~1", "Coin", "Coin"}};
  for (const auto& [path, value, expected] : writes) {
    SCOPED_TRACE(path);
    Access::OverrideValue(home, path, value);
    EXPECT_EQ(get(path), expected);
  }
  EXPECT_EQ(home.OutingData.LootDrops[1].ItemId, "Coin");

  ProtoProject park;
  park.DescriptionIcons = {std::nullopt, ProtoProjectDescriptionIcon{.Icon = "tree"}};
  EXPECT_EQ(Access::GetValue(park, "446~13~1~1"), Any("tree"));
  // Entry 0 exists in the list but holds no object. Unlike an unknown field, this throws.
  EXPECT_THROW(Access::GetValue(park, "446~13~0~1"), base::NoObject);

  // An optional text is read and written like any other.
  CurrencyPair pair;
  // The template argument already names the type, so the path starts directly with the field.
  EXPECT_FALSE(Access::GetValue<CurrencyPair>(pair, "1"));
  const std::pair<Any, const char*> texts[] = {{"Coin", "Coin"}, {7, "7"}, {Any(), ""}};
  for (const auto& [value, expected] : texts) {
    Access::OverrideValue<CurrencyPair>(pair, "1", value);
    EXPECT_EQ(pair.Id, expected);
    EXPECT_EQ(Access::GetValue<CurrencyPair>(pair, "1"), Any(expected));
  }
  EXPECT_THROW(Access::OverrideValue<CurrencyPair>(pair, "1", std::vector<uint8_t>{1}), base::WrongType);
}

TEST(FieldAccess, RefusesWhatDoesNotFitAndChangesNothing) {
  RegisterRecords();
  ProtoBuilding home;
  home.ConstructionData.Cost = 100;
  home.OutingData.LootDrops.resize(1);
  const auto write = [&](const char* path, Any value) { Access::OverrideValue(home, path, value); };
  // A path has to end at a single value, not at a record or a list, and must consist of numbers.
  for (const char* path : {"400", "400~2", "", "400~x", "400~9~5"})
    EXPECT_THROW(write(path, 1), base::BadFormat) << path;
  EXPECT_THROW(write("400~2~99999999999", 1), base::Overflow);
  EXPECT_THROW(write("400~2~3", "1.5"), base::BadFormat);
  // The field holds 32 bits, at most 2147483647, so this fails both as a text and as a number.
  EXPECT_THROW(write("400~2~3", "3000000000"), base::Overflow);
  EXPECT_THROW(write("400~2~3", int64_t{3'000'000'000}), base::Overflow);
  EXPECT_THROW(write("400~2~3", std::vector<uint8_t>{1}), base::WrongType);
  EXPECT_THROW(write("400~1", std::vector<uint8_t>{1}), base::WrongType);
  EXPECT_THROW(write("400~2~10", "1"), base::WrongType);  // a text does not convert to an enumeration
  EXPECT_THROW(write("400~20", "1"), base::BadFormat);
  // Writing through the number of another type throws, where reading would just give an empty
  // value.
  EXPECT_THROW(write("410~3", 1), base::WrongType);
  // ZoneData is not set on this record, and a write does not create it.
  EXPECT_THROW(write("400~3~1", 1), base::NoObject);
  // The list has one entry, so 0 is its only valid position.
  EXPECT_THROW(write("400~9~5~1~2", 1), base::OutOfRange);
  EXPECT_THROW(write("400~9~5~-1~2", 1), base::OutOfRange);
  // Entry 0 exists but has no Weighted part, so the subtype named by the second 400 does not fit
  // it.
  EXPECT_THROW(write("400~9~5~0~400~4", 1), base::WrongType);
  EXPECT_EQ(home.ConstructionData.Cost, 100);
}

TEST(FieldAccess, ListsOfASubtypeNeedNoTag) {
  RegisterRecords();
  ProtoCityLootTable table;
  table.WeightedDrops.resize(1);
  table.WeightedDrops[0].Weighted.emplace().Weight = 3;
  EXPECT_EQ(Access::GetValue(table, "416~2~0~4"), Any(3.0f));
  EXPECT_TRUE(Access::GetValue(table, "416~2~0~1"));
  // The number that had to name the subtype in the LootDrops of a building leads nowhere here.
  EXPECT_FALSE(Access::GetValue(table, "416~2~0~400~4"));
}

TEST(FieldAccess, CopiesWhatIsStored) {
  RegisterRecords();
  ProtoProject project;
  project.id = "p";
  project.GoldCost = 5;
  project.BuildingReward = ProtoBuildingReward{"home", 2};
  project.ProjectScheduleId = "yellow";
  const auto copy = Access::GeneratedClone(project);
  // The clone comes back as its base type; casting to a reference throws if it is of another kind.
  const auto& clone = dynamic_cast<ProtoProject&>(*copy);
  EXPECT_EQ(clone.id, "p");
  EXPECT_EQ(clone.BuildingReward->Amount, 2);
  EXPECT_EQ(clone.DescriptionIcons.size(), 1u);
  // A clone is not complete: "yellow" is not carried over.
  EXPECT_EQ(clone.ProjectScheduleId, "");
  // Some types cannot be cloned and give null, so callers have to check the result.
  EXPECT_EQ(Access::GeneratedClone(ProtoDataOverride()), nullptr);
  EXPECT_EQ(Access::GeneratedClone<ProtoProject>(project)->GoldCost, 5);
  EXPECT_EQ(Access::GeneratedClone<ProtoBuildingReward>(*project.BuildingReward)->Amount, 2);
}

class ExperimentTest : public testing::Test {
 protected:
  // Returns the new record so that callers can set what only some overrides need, such as a
  // variable name or a condition.
  static ProtoDataOverride& addOverride(ContentMaker& content, const char* id, const char* experiment,
                                        const char* record, const char* path, std::vector<OverrideText> values) {
    auto& dataOverride = content.add<ProtoDataOverride>(id);
    dataOverride.experimentName = experiment;
    dataOverride.protoObjectId = record;
    dataOverride.overrideFieldIndex = path;
    dataOverride.overrideKeyValuePairs = std::move(values);
    return dataOverride;
  }
  static void makeRecords(ContentMaker& content) {
    content.add<ProtoBuilding>("home").ConstructionData.Cost = 100;
    content.addSetting("speed", "1");
    addOverride(content, "cost", "exp1", "home", "400~2~3", {{"A", "200"}, {"B", "250"}});
    // Aims at the same field as the override above and is added after it, which decides between
    // them when both experiments run.
    addOverride(content, "again", "exp2", "home", "400~2~3", {{"X", "300"}});
    // Has no values of its own: it takes its value from the "vars" of the variant, under the name
    // set here.
    addOverride(content, "speedy", "exp1", "speed", "300~2", {}).variableName = "speed";
    content.add<ProtoInventoryItem>("gold");
    content.add<ProtoInventoryItem>("gems");
    auto& chest = content.add<ProtoChestLootTable>("chest");
    chest.FixedDrops.resize(1);
    chest.FixedDrops[0].ItemName = "gold";
    addOverride(content, "chested", "exp3", "chest", "430~2~0~1", {{"gems", "gems"}, {"none", ""}, {"bad", "x"}});
  }
  void applyVariants(const char* variants) { db.ApplyOverrides(base::parseJson(variants)); }
  int32_t homeCost() { return db.GetDataByTypeAndId<ProtoBuilding>("home")->ConstructionData.Cost; }
  // Follows the resolved Item pointer and not ItemName, so it shows whether references were
  // renewed after a change. The text for no item is static because a reference to it is returned.
  const std::string& chestItem() {
    static const std::string none = "none";
    const auto* item = db.GetDataByTypeAndId<ProtoChestLootTable>("chest")->FixedDrops[0].Item;
    return item ? item->id : none;
  }

  ExperimentTest() {
    loadMade(db, makeRecords);
    // Drops whatever loading has logged, so that tests compare only their own messages.
    log.take();
  }
  sdk::LogRecorder log{sdk::LogLevel::Error};
  ProtoDatabase db;
  int changeCount = 0;
  // Declared last, so it ends first, while the counter and the database still exist.
  base::Subscription changedSubscription = db.Changed.on([this] { ++changeCount; });
};

TEST_F(ExperimentTest, AVariantChangesItsFieldsUntilItIsUndone) {
  applyVariants(R"({"exp1":"B"})");
  EXPECT_EQ(homeCost(), 250);
  EXPECT_EQ(changeCount, 1);
  applyVariants(R"({"exp1":"A","exp2":"X"})");  // the later override wins
  EXPECT_EQ(homeCost(), 300);
  // A variant can also be a text that itself holds JSON with the variant and its variables. exp2
  // is no longer listed, so the cost falls from 300 to 200 instead of staying.
  applyVariants(R"({"exp1":"{\"variant\":\"A\",\"vars\":{\"speed\":2.5}}"})");
  EXPECT_EQ(homeCost(), 200);
  EXPECT_EQ(db.GetSetting("speed")->stringValue, "2.5");
  db.RestoreOriginalOverrideValues();
  EXPECT_EQ(homeCost(), 100);
  EXPECT_EQ(db.GetSetting("speed")->stringValue, "1");
  // Three applications and one restore, each announced once.
  EXPECT_EQ(changeCount, 4);
}

TEST_F(ExperimentTest, AVariantWithoutAValueDropsItsExperiment) {
  applyVariants(R"({"exp1":"C"})");
  EXPECT_EQ(homeCost(), 100);
  // Both overrides of exp1 complain, since neither finds a value for C.
  EXPECT_EQ(log.take(), (std::vector<std::string>{"ERROR Missing experiment data for override: cost",
                                                  "ERROR Missing experiment data for override: speedy"}));
  // Unlike C, this variant is accepted without an error, though no override lists it.
  applyVariants(R"({"exp1":"holdout"})");
  EXPECT_EQ(homeCost(), 100);
  EXPECT_EQ(log.take(), std::vector<std::string>{});
  // An object instead of a text, a variant that is a number, broken inner JSON and no experiment
  // at all: none may throw or change the cost.
  for (const char* odd : {R"({"exp1":{"variant":"A"}})", R"({"exp1":"{\"variant\":7}"})", R"({"exp1":"{"})", "{}"}) {
    applyVariants(odd);
    EXPECT_EQ(homeCost(), 100) << odd;
  }
}

TEST_F(ExperimentTest, ReferencesFollowTheChangedFields) {
  applyVariants(R"({"exp3":"gems"})");
  EXPECT_EQ(chestItem(), "gems");
  applyVariants(R"({"exp3":"none"})");
  EXPECT_EQ(chestItem(), "none");
  // Has to bring back the reference as well as the item's name.
  db.RestoreOriginalOverrideValues();
  EXPECT_EQ(chestItem(), "gold");
}

TEST_F(ExperimentTest, NothingOfOldContentReachesTheNew) {
  applyVariants(R"({"exp1":"B"})");
  const auto* old = db.GetDataByTypeAndId<ProtoBuilding>("home");
  db.Clear();
  loadMade(db, makeRecords);
  EXPECT_EQ(homeCost(), 100);
  // The new content has no variant applied, so there is nothing to undo, and the old record must
  // keep its 250.
  db.RestoreOriginalOverrideValues();
  EXPECT_EQ(old->ConstructionData.Cost, 250);
  applyVariants(R"({"exp1":"B"})");
  db.Clear();
  EXPECT_FALSE(db.LoadStream(""));  // restores the content, and the overridden values in it
  EXPECT_EQ(homeCost(), 250);
  // The original values have to return together with the content, otherwise the cost would stay at
  // 250.
  db.RestoreOriginalOverrideValues();
  EXPECT_EQ(homeCost(), 100);
}

TEST_F(ExperimentTest, AConditionThatThrowsLeavesNoVariantHalfApplied) {
  // Adds to what the constructor loaded; home and chest are still there.
  loadMade(db, [](ContentMaker& content) {
    auto condition = std::make_shared<ProtoExpression>();
    // Operands come before the call. The function does not exist, so evaluating the condition
    // throws.
    condition->RPNStream = {0, Variant::Identifier("noSuch"), Operator::Call};
    addOverride(content, "broken", "exp4", "home", "400~2~3", {{"A", "7"}}).validateExpression = condition;
  });
  applyVariants(R"({"exp3":"gems"})");
  EXPECT_THROW(applyVariants(R"({"exp3":"gems","exp4":"A"})"), base::Error);
  // Neither the new variants nor the gems applied earlier remain: after a failure everything is
  // back at its original value.
  EXPECT_EQ(chestItem(), "gold");
  // The failed attempt is announced too, since it undid the first one.
  EXPECT_EQ(changeCount, 2);
}

TEST_F(ExperimentTest, AFailedConditionIsReportedAndTheValueWritten) {
  loadMade(db, [](ContentMaker& content) {
    auto condition = std::make_shared<ProtoExpression>();
    condition->RPNStream = {3, 1, Variant::Identifier("validateStringLength"), Operator::Call};
    addOverride(content, "checked", "exp4", "home", "400~2~3", {{"A", "7"}}).validateExpression = condition;
  });
  std::string failed;
  const base::Subscription subscription =
      db.Overrides.ValidationFailed.on([&](const ProtoDataOverride& dataOverride) { failed += dataOverride.id; });
  applyVariants(R"({"exp4":"A"})");
  // Listeners get the override itself, while the log names both the experiment and the override.
  EXPECT_EQ(failed, "checked");
  EXPECT_EQ(log.take(), std::vector<std::string>{"ERROR exp4 failed validation: checked"});
  EXPECT_EQ(homeCost(), 7);
}

}  // namespace
