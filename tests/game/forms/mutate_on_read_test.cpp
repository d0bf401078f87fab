/*
 * Checks a database that lays experiment overrides over loaded content without changing that
 * content. Reads pass through to the loaded records until ApplyOverrides; after that, a record
 * that is affected is handed out as a changed copy, and so is a record that refers to it.
 * Restoring brings the loaded records back, and queries that keep results are asked again after a
 * change.
 */
#include "game/forms/mutate_on_read_proto_database.h"

#include <gtest/gtest.h>

#include "base/data/json.h"
#include "game/data/definitions/setting_redirect.h"
#include "game/data/records/loot.h"
#include "game/data/records/project.h"
#include "game/data/records/setting.h"
#include "tests/kit/content_maker.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

namespace {

using namespace game;

// Holds the loaded content and, on top of it, the database under test. The order of the members
// matters: db is built on loaded and destroyed before it. The constructor body fills loaded after
// db has been created.
class MutateOnReadTest : public testing::Test {
 protected:
  MutateOnReadTest() {
    loadMade(loaded, [](ContentMaker& content) {
      content.add<ProtoInventoryItem>("gold").Cost = 5;
      content.add<ProtoInventoryItem>("wood").Cost = 1;
      content.add<ProtoChestLootTable>("chest").FixedDrops.resize(1);
      content.add<ProtoChestLootTable>("other").FixedDrops.resize(1);
      content.add<ProtoProject>("p1");
      content.add<ProtoProjectSchedule>("schedule").ProjectChoices.resize(2);
      content.add<ProtoProject>("p2");
      content.add<ProtoProjectSchedule>("steady").ProjectChoices = {{}, {.Project1 = "p2"}};
      // Each override applies to players who are in variant A of the experiment "exp". Together
      // they raise the cost of gold from 5 to 9, name p1 in the second choice of "schedule" and
      // set the gold cost of p2 to 7.
      const auto over = [&](const char* id, const char* record, const char* path, const char* value) {
        auto& made = content.add<ProtoDataOverride>(id);
        made.experimentName = "exp";
        made.protoObjectId = record;
        made.overrideFieldIndex = path;
        made.overrideKeyValuePairs = {{"A", value}};
      };
      over("o1", "gold", "361~4", "9");
      over("o2", "schedule", "445~5~1~2", "p1");
      over("o3", "p2", "446~2", "7");
    });
    // Replaces the chest by one that drops gold, so that it refers to an overridden record. The
    // table "other" names no item and serves as the counterexample.
    loaded.LoadCustom([](ProtoDatabase::DataMap& data) {
      auto chest = std::make_shared<ProtoChestLootTable>();
      chest->FixedDrops.resize(1);
      chest->FixedDrops[0].ItemName = "gold";
      return data.set("chest", chest), true;
    });
  }
  sdk::LogRecorder log;
  ProtoDatabase loaded{true};
  MutateOnReadProtoDatabase db{loaded};
};

TEST_F(MutateOnReadTest, HandsOutCopiesAndLeavesTheContentAlone) {
  const auto* gold = loaded.GetDataByTypeAndId<ProtoInventoryItem>("gold");
  // Without overrides no copy is made, and both databases return the same object.
  EXPECT_EQ(db.GetDataByTypeAndId<ProtoInventoryItem>("gold"), gold);
  int changes = 0;
  const base::Subscription seen = db.Changed.on([&] { ++changes; });
  db.ApplyOverrides(base::parseJson(R"({"exp":"A"})"));
  // A single ApplyOverrides tells Changed twice, so listeners must cope with repeated calls.
  EXPECT_EQ(changes, 2);
  const auto* changed = db.GetDataByTypeAndId<ProtoInventoryItem>("gold");
  EXPECT_EQ(changed->Cost, 9);
  EXPECT_EQ(gold->Cost, 5);
  // The copy is made once: later reads, alone or through the list, return the same object.
  EXPECT_EQ(db.GetDataByTypeAndId<ProtoInventoryItem>("gold"), changed);
  EXPECT_EQ(&db.GetDataByType<ProtoInventoryItem>()[0], changed);
  EXPECT_EQ(&loaded.GetDataByType<ProtoInventoryItem>()[0], gold);
  // A record that refers to a changed one is copied, and the copy refers to the changed copy; others stay themselves.
  const auto* chest = db.GetDataByTypeAndId<ProtoChestLootTable>("chest");
  EXPECT_EQ(chest->FixedDrops[0].Item, changed);
  EXPECT_EQ(db.GetDataByTypeAndId<ProtoChestLootTable>("other"),
            loaded.GetDataByTypeAndId<ProtoChestLootTable>("other"));
  // A schedule that now names a project sets the index in a copy of it.
  db.GetDataByTypeAndId<ProtoProjectSchedule>("schedule");
  // p1 is in the second choice, hence index 1. The schedule was read just before for this effect,
  // and its result is not needed.
  EXPECT_EQ(db.GetDataByTypeAndId<ProtoProject>("p1")->ProjectIndex, 1);
  EXPECT_EQ(loaded.GetDataByTypeAndId<ProtoProject>("p1")->ProjectIndex, 0);
  // A changed project keeps its place in a schedule that has not changed.
  const auto* project = db.GetDataByTypeAndId<ProtoProject>("p2");
  EXPECT_EQ(project->GoldCost, 7);
  // The schedule "steady" has an empty first choice and p2 in its second, so the copy of p2 must
  // still have index 1.
  EXPECT_EQ(project->ProjectIndex, 1);
  EXPECT_EQ(project->ProjectScheduleId, "steady");

  db.RestoreOriginalOverrideValues();
  EXPECT_EQ(db.GetDataByTypeAndId<ProtoInventoryItem>("gold"), gold);
  EXPECT_EQ(changed->Cost, 9);  // still readable
}

TEST_F(MutateOnReadTest, ACachedQueryAsksAgainAfterAChange) {
  // This local string hides the log recorder of the fixture.
  std::string log;
  ProtoDataCachedQuery<ProtoInventoryItem> cheap(
      db,
      [&](const IProtoDatabase& from) {
        log += "asked ";
        std::vector<const ProtoInventoryItem*> found;
        // The loop has to use a reference, since the pointers that are kept must lead to the
        // records and not to a copy that ends with the loop.
        for (const ProtoInventoryItem& item : from.GetDataByType<ProtoInventoryItem>())
          if (item.Cost < 7) found.push_back(&item);
        return found;
      },
      [&](const ProtoInventoryItem& item) { log += "-" + item.id + " "; });
  EXPECT_EQ(cheap.GetResults()->size(), 2u);
  EXPECT_EQ(cheap.GetResults()->size(), 2u);
  db.ApplyOverrides(base::parseJson(R"({"exp":"A"})"));
  // Gold now costs 9 and no longer passes the limit of 7, which leaves wood.
  EXPECT_EQ(cheap.GetResults()->size(), 1u);
  // The second read used the kept result. After the change both old results are released before
  // the query asks again.
  EXPECT_EQ(log, "asked -gold -wood asked ");
  cheap.Dispose();
  // Disposing again releases nothing more, so wood appears once in the log.
  cheap.Dispose();
  EXPECT_EQ(log, "asked -gold -wood asked -wood ");
  EXPECT_THROW(cheap.GetResults(), base::BadOperation);
}

TEST_F(MutateOnReadTest, SettingsComeFromWhereverTheDatabaseTakesThem) {
  const ProtoSetting other("speed", "7");
  GetSettingRedirect() = [&](std::string_view key) { return key == "speed" ? &other : nullptr; };
  EXPECT_EQ(db.GetSetting("speed"), &other);
  // The redirect is shared and refers to a local record, so it must be cleared before the test
  // ends. Without it, the setting is not found, because the content has none of that name.
  GetSettingRedirect() = nullptr;
  EXPECT_EQ(db.GetSetting("speed"), nullptr);
}

}  // namespace
