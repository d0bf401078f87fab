/*
 * Checks how authored JSON becomes game records and how mistakes in it are reported. readRecords
 * fills a RecordMap and notes what it can't use in a Faults list instead of stopping;
 * completeBuildings fills in derived fields; the check functions then look at the records as a
 * whole. They add to the same list, so a test that compares faults.lines() pins the order of the
 * checks too. Faults carry line numbers in the tests that first pass the source to setText.
 */
#include "content/records_tool/records.h"

#include <gtest/gtest.h>

#include "base/data/json.h"
#include "base/io/files.h"
#include "content/records_tool/check_records.h"
#include "content/records_tool/complete_buildings.h"
#include "content/records_tool/expression_text.h"
#include "content/records_tool/template_objects.h"
#include "game/data/records/building.h"
#include "game/data/records/city.h"
#include "game/data/records/daily_task.h"
#include "game/data/records/loot.h"
#include "game/data/records/quest.h"
#include "game/data/records/register_records.h"

namespace {

using content::Faults;
using Lines = std::vector<std::string>;

base::Value json(std::string_view text) { return base::parseAuthoredJson(text, "test.json"); }

TEST(RecordSources, ReadTheFormsThatAuthorsWrite) {
  game::RegisterRecords();
  Faults faults;
  content::RecordMap records;
  // A plain value is a setting, "like" copies a record above and changes single fields, "lots"
  // makes numbered copies, and an array can stand for a record whose fields are given by position.
  content::readRecords("a.json", json(R"({
    "range": 20, "ratio": 0.1, "on": true,
    "prize": {"type": "ProtoDailyTaskReward", "lots": 3, "grant": [["Coin", 5]]},
    "home": {"type": "ProtoBuilding", "MyTags": ["HOME", "PARK"], "ConstructionData": {"UpgradeXpProgression": "CRITTER"}},
    "shop": {"like": "home", "MyTags": ["SHOP"], "ConstructionData": {"Cost": 80}},
    "city": {"type": "ProtoCity", "StartingBuildings": [["home", [3, -2]]],
             "Subdivisions": [{"Tiles": [[0, 0], [1, 0, 2, 1]]}]},
    "loot": {"type": "ProtoCityLootTable", "WeightedDrops": [{"ItemId": "Coin", "Weight": 2}, {"ItemId": "Rep"}]},
    "quest": {"type": "ProtoQuest", "Outro": [{"type": "QUEST_COMPLETE"}]},
    "item": {"type": "ProtoInventoryItem", "UnlockExpression": "'level' 1 Count Call 3 GE"}
  })"),
                       records, faults);
  EXPECT_EQ(faults.lines(), Lines{});
  const auto& home = dynamic_cast<game::ProtoBuilding&>(*records.at("home"));
  // Tags are bits that are added up: HOME and PARK give 16 + 1.
  EXPECT_EQ(home.MyTags, 17);
  EXPECT_EQ(home.ConstructionData.UpgradeXpProgression, game::BuildingXPProgression::CRITTER);
  const auto& shop = dynamic_cast<game::ProtoBuilding&>(*records.at("shop"));
  // The list of tags replaces the copied one instead of adding to it, while ConstructionData is
  // merged field by field: Cost is new and the progression stays CRITTER.
  EXPECT_EQ(shop.MyTags, 8);
  EXPECT_EQ(shop.ConstructionData.Cost, 80);
  EXPECT_EQ(shop.ConstructionData.UpgradeXpProgression, game::BuildingXPProgression::CRITTER);
  // The copy must be an object of its own, so the cost set in shop does not reach home.
  EXPECT_EQ(home.ConstructionData.Cost, 0);
  const auto& city = dynamic_cast<game::ProtoCity&>(*records.at("city"));
  EXPECT_EQ(city.StartingBuildings[0].Tile, (game::ProtoTileCoordinate{3, -2}));
  // Two numbers name one tile, four a rectangle by its first and last corner: 1 to 2 by 0 to 1 are
  // 4 tiles, and with 0,0 that makes 5.
  EXPECT_EQ(city.Subdivisions[0].Tiles.size(), 5u);
  const auto& loot = dynamic_cast<game::ProtoCityLootTable&>(*records.at("loot"));
  EXPECT_EQ(loot.WeightedDrops[0].Weighted->Weight, 2);
  EXPECT_TRUE(loot.WeightedDrops[1].Weighted);
  const auto& quest = dynamic_cast<game::ProtoQuest&>(*records.at("quest"));
  EXPECT_EQ(quest.Outro[0].type, game::ProtoQuestSequenceType::QUEST_COMPLETE);
  // Three lots: the first keeps the id, the others are numbered from 2.
  for (const char* id : {"prize", "prize_2", "prize_3"}) {
    ASSERT_TRUE(records.contains(id)) << id;
    EXPECT_EQ(dynamic_cast<game::ProtoDailyTaskReward&>(*records.at(id)).grant[0].amount, 5);
  }
  EXPECT_FALSE(records.contains("prize_4"));
  EXPECT_EQ(base::writeJson(content::writeRecord(*records.at("ratio"))),
            R"({"type":"ProtoSetting","stringValue":"0.1"})");

  // Printed records can be read again.
  for (const auto& [id, record] : records) {
    content::RecordMap reread;
    base::ValueMap source;
    source.set(id, content::writeRecord(*record));
    content::readRecords("b.json", source, reread, faults);
    EXPECT_EQ(faults.lines(), Lines{});
    EXPECT_EQ(content::writeRecord(*reread.at(id)), content::writeRecord(*record)) << id;
  }
}

TEST(RecordSources, FaultsNameFileRecordAndField) {
  game::RegisterRecords();
  Faults faults;
  content::RecordMap records;
  content::readRecords("a.json", json(R"({"home": {"type": "ProtoBuilding"}})"), records, faults);
  content::readRecords("b.json", json(R"({
    "home": {"type": "ProtoCar"},
    "x": {"type": "ProtoShip"},
    "y": {"type": "ProtoBuilding", "Costs": 1, "NumCars": 2.5, "ZoneData": {"Type": "PIER"},
          "OutingData": {"LootDrops": [{"Amount": 1}, {"Amount": "many"}]}},
    "z": [1],
    "home2": {"like": "home"}
  })"),
                       records, faults);
  // Reading goes on after a fault, so record y alone gives four lines. The last line shows that
  // "like" does not find the home of a.json, although it is in the map: the model must stand
  // further up in the same file.
  EXPECT_EQ(
      faults.lines(),
      (Lines{"b.json: home: another file holds a record with this id", "b.json: x.type: there is no kind \"ProtoShip\"",
             "b.json: y.Costs: there is no such field", "b.json: y.NumCars: Expected int, found double.",
             "b.json: y.ZoneData.Type: \"PIER\" is not one of EMPTY, ROAD, FROSTING, HOME, SHOP, OFFICE, FACTORY, HOLE",
             "b.json: y.OutingData.LootDrops[1].Amount: Expected double, found text.",
             "b.json: z: a record needs a map, a setting a plain value",
             "b.json: home2.like: no record above has this id"}));
  // A key given twice is refused by the parser, before any record is read.
  EXPECT_THROW(json(R"({"a": 1, "a": 2})"), base::BadFormat);
}

TEST(RecordSources, ExpressionsKeepTheirTokens) {
  const char* text = R"('it\'s' 3 3000000000 5L 2.5f 2.0 true GetGameSettingInt Call GE LogicalAnd)";
  const game::ProtoExpression expression = content::readExpression(text);
  EXPECT_EQ(expression.RPNStream.size(), 11u);
  // The C++ text is raw, so the backslash belongs to the expression, where it keeps the quote from
  // ending the string.
  EXPECT_EQ(expression.RPNStream[0].StringValue->str(), "it's");
  // 3000000000 is above 2147483647, the largest 32-bit int, so it becomes a Double although it has
  // no point.
  EXPECT_EQ(expression.RPNStream[2].Type, game::VariantType::Double);
  EXPECT_EQ(expression.RPNStream[8].Type, game::VariantType::Operator);
  // The author's spelling need not survive, but the written form must be stable: reading it and
  // writing it again changes nothing.
  EXPECT_EQ(content::writeExpression(content::readExpression(content::writeExpression(expression))),
            content::writeExpression(expression));
  EXPECT_THROW(content::readExpression("'open"), base::BadFormat);
  EXPECT_THROW(content::readExpression("3x"), base::BadFormat);
}

TEST(RecordChecks, RefuseContentThatTheGameWouldOnlyShowAsGaps) {
  game::ProtoDatabase db;
  Faults faults;
  db.LoadCustom([&](content::RecordMap& records) {
    content::readRecords("a.json", json(R"({
      "BuildingEmpty": {"type": "ProtoBuilding", "ConstructionData": [1, 1]},
      "villa": {"type": "ProtoBuilding", "ConstructionData": {"X": 1, "Z": 2, "Cost": 9}, "ZoneData": {"Type": "HOME", "Weight": 1}},
      "home": {"type": "ProtoBuilding", "ConstructionData": {"X": 1, "Z": 1, "Cost": 5, "UpgradeTo": "villa"},
               "ZoneData": {"Type": "HOME", "Weight": 2}, "TapSound": "villa",
               "OutingData": {"LootDrops": [{"ItemId": "Coins"}]}},
      "city": {"type": "ProtoCity", "Width": 4, "Height": 4, "StartingBuildings": [["home", [2, 0]]],
               "Subdivisions": [{"SubdivisionId": "east", "Tiles": [[0, 0]], "SignCoordinate": [1, 0]}]},
      "box": {"type": "ProtoCityItem", "LootTable": "boxes"},
      "boxes": {"type": "ProtoCityLootTable", "FixedDrops": [{"ItemId": "box"}]},
      "hush": {"type": "ProtoSound"},
      "chest": {"type": "ProtoChestLootTable", "FixedDrops": [{"Amount": 5}], "RandomDrops": [{"protoRandomLootInfos": []}]},
      "cheap": {"type": "ProtoBuff", "TileData": [{"Type": "ZONE_COST"}]},
      "exp": {"type": "ProtoDataOverride", "protoObjectId": "home", "overrideFieldIndex": "400~2~99"}
    })"),
                         records, faults);
    return true;
  });
  // The JSON lists, for each kind, the ids that must exist. Coin is missing from the records and
  // gives a line, home is there and gives none.
  checkRecords(db, json(R"({"ProtoCityItem": ["Coin"], "ProtoBuilding": ["home"]})"), faults);
  // completeBuildings has not run, so villa has no UpgradeFrom and does not lead back to home. Its
  // two tiles in z also keep it from being merged into. villa stands first in its zone with weight
  // 1, while home has 2. In a city 4 wide, tile 2 is already outside, so tiles are not counted
  // from 0. The group without rates adds up to 0, not 1.
  EXPECT_EQ(faults.lines(),
            (Lines{
                "a.json: home.OutingData.LootDrops[0].ItemId: there is no ProtoCityItem \"Coins\"",
                "a.json: home.TapSound: \"villa\" is a ProtoBuilding, not a ProtoSound",
                "a.json: hush.soundFiles: names no file, so nothing would be heard",
                "a.json: chest.FixedDrops: each must name its item",
                "there is no ProtoCityItem \"Coin\", see needed_records.json",
                "a.json: villa.ZoneData.Weight: the first building of a zone must be its heaviest",
                "a.json: home.ConstructionData.UpgradeTo: \"villa\" does not lead back here",
                "a.json: home.ConstructionData.UpgradeTo: buildings that merge must cover a single tile",
                "a.json: city.StartingBuildings: 2,0 is outside the city",
                "a.json: city.Subdivisions.east: the sign does not stand on its land",
                "a.json: chest.RandomDrops: the rates of a group must add up to 1",
                "a.json: box.LootTable: leads back to the item itself",
                "a.json: cheap.TileData: each effect must name its \"TileType\"",
                "a.json: exp.overrideFieldIndex: leads to no field of [ProtoBuilding : \"home\"]",
            }));
}

TEST(RecordChecks, RefuseABuildingWithoutALook) {
  game::RegisterRecords();
  // villa clears the UpgradeTo that it copies from home, or it would upgrade to itself. shed
  // copies villa as it is written, before completion, so it gets no path from there and needs a
  // look of its own.
  const std::string source = R"({
  "land": {"type": "ProtoBuilding", "ZoneData": {"Type": "EMPTY"}},
  "home": {"type": "ProtoBuilding", "ConstructionData": {"UpgradeTo": "villa"}},
  "villa": {"like": "home", "ConstructionData": {"UpgradeTo": ""}},
  "cabin": {"like": "villa", "ConstructionData": {"BuildingAssetPath": "Buildings/villa"}},
  "shed": {"like": "villa"}
})";
  Faults faults;
  faults.setText("a.json", source);
  content::RecordMap records;
  content::readRecords("a.json", json(source), records, faults);
  // The set names the looks that exist. An empty BuildingAssetPath becomes "Buildings/" and the
  // id: villa is found, shed is not. cabin keeps the path that it names, and land, of the zone
  // EMPTY, is left without one.
  content::completeBuildings(records, {"home", "villa"}, faults);
  EXPECT_EQ(faults.lines(), (Lines{"a.json:6: shed: there is no look \"Buildings/shed\": "
                                   "content/looks/buildings.json must list one"}));
  const auto plan = [&](const char* id) {
    return dynamic_cast<game::ProtoBuilding&>(*records.at(id)).ConstructionData;
  };
  // The source gives just UpgradeTo; the way back is filled in from it.
  EXPECT_EQ(plan("villa").UpgradeFrom, "home");
  EXPECT_EQ(plan("villa").BuildingAssetPath, "Buildings/villa");
  EXPECT_EQ(plan("cabin").BuildingAssetPath, "Buildings/villa");
  EXPECT_EQ(plan("land").BuildingAssetPath, "");
}

TEST(RecordChecks, RefuseNegativeAmountsUnknownSettingsAndSilentSounds) {
  const std::string source = R"({
  "far": -1, "range": 20, "sound": 5, "rnge": 20,
  "home": {"type": "ProtoBuilding", "HappinessRange": -1, "ConstructionData": {
    "X": 1, "Z": 1, "ConstructionSeconds": -3}},
  "gift": {"type": "ProtoDailyTaskReward", "grant": [["Coin", -5]]},
  "Coin": {"type": "ProtoCityItem"}, "place": {"type": "ProtoNamedCoordinate", "TileCoordinate": [-1, -2]},
  "bell": {"type": "ProtoSound", "soundFiles": ["Bell", "Ball"]}
})";
  game::RegisterRecords();
  game::ProtoDatabase db;
  Faults faults;
  faults.setText("a.json", source);
  db.LoadCustom([&](content::RecordMap& records) {
    content::readRecords("a.json", json(source), records, faults);
    return true;
  });
  // far and range are known settings, rnge is not. sound is also listed as a switch, so its 5 is
  // refused.
  checkRecords(db, json(R"({"ProtoSetting": ["far", "range", "sound"], "switches": ["sound"]})"), faults);
  checkSounds(db, {"Bell"}, faults);
  EXPECT_EQ(faults.lines(),
            (Lines{"a.json:2: far: must not be negative",
                   "a.json:4: home.ConstructionData.ConstructionSeconds: must not be negative",
                   "a.json:5: gift.grant[0].amount: must not be negative", "a.json:2: sound: must be true or false",
                   "a.json:2: rnge: no code reads this setting: see ProtoSetting in needed_records.json",
                   "a.json:7: bell.soundFiles: no file in looks/sounds describes \"Ball\""}));
}

// Of two offered projects, the one not taken fills the next step, so the project defined there is skipped.
TEST(RecordChecks, RefuseAPageThatIsNeverOffered) {
  game::RegisterRecords();
  game::ProtoDatabase db;
  Faults faults;
  db.LoadCustom([&](content::RecordMap& records) {
    content::readRecords("a.json", json(R"({
    "one": {"type": "ProtoProject"}, "two": {"type": "ProtoProject"}, "three": {"type": "ProtoProject"},
    "good": {"type": "ProtoProjectSchedule", "ProjectChoices": [{"Project1": "one", "Project2": "two"}, {"Points": 5}]},
    "bad": {"type": "ProtoProjectSchedule", "ProjectChoices": [{"Project1": "four", "Project2": "five"}, {"Project1": "three"}]}
  })"),
                         records, faults);
    return true;
  });
  checkRecords(db, json("{}"), faults);
  // Counts the lines that hold the words and ignores the others. The projects four and five are
  // not defined, so further faults about "bad" must not decide this test.
  const auto countFaults = [&](const char* words) {
    int times = 0;
    for (const std::string& line : faults.lines()) times += line.find(words) != std::string::npos;
    return times;
  };
  EXPECT_EQ(countFaults("\"three\" would never be offered"), 1);
  EXPECT_EQ(countFaults("good.ProjectChoices"), 0);
}

// All of the player's room may already be taken, by buildings that can't merge further.
TEST(RecordChecks, RefuseAQuestThatAPlayerCouldNotDo) {
  // The quests form a chain from a to f and are judged by what earlier quests give; no quest leads
  // to g. The text is kept in one variable because setText needs the very lines that are read, or
  // the line numbers would be wrong.
  const char* text = R"({
  "home": {"type": "ProtoBuilding", "ConstructionData": [1, 1], "ZoneData": {"Type": "HOME", "Weight": 1}},
  "two": {"type": "ProtoBuff", "TileData": [{"Type": "ZONE_CAP", "Amount": 2, "TileType": "HOME"}]},
  "a": {"type": "ProtoQuest", "first": true, "goalAmount": 1, "nextQuestId": "b",
    "Rewards": [{"buffId": "two"}], "Intro": [{"type": "QUEST_ONSCREEN"}], "Outro": [{"type": "QUEST_COMPLETE"}]},
  "b": {"type": "ProtoQuest", "goalTileId": "home", "goalAmount": 2, "nextQuestId": "c",
    "Intro": [{"type": "QUEST_ONSCREEN"}], "Outro": [{"type": "QUEST_COMPLETE"}],
    "Rewards": [{"buffId": "two"}]},
  "c": {"type": "ProtoQuest", "goalType": "MERGE_ZONE", "GoalZoneType": "HOME", "goalAmount": 3, "nextQuestId": "d",
    "Intro": [{"type": "QUEST_ONSCREEN"}], "Outro": [{"type": "QUEST_COMPLETE"}]},
  "d": {"type": "ProtoQuest", "goalType": "PROJECT_COMPLETE", "goalAmount": 1, "nextQuestId": "e",
    "Intro": [{"type": "QUEST_ONSCREEN"}], "Outro": [{"type": "QUEST_COMPLETE"}]},
  "e": {"type": "ProtoQuest", "goalTileId": "square", "goalAmount": 1, "nextQuestId": "f",
    "Intro": [{"type": "QUEST_ONSCREEN"}], "Outro": [{"type": "QUEST_COMPLETE"}, {"type": "FOCUS_TILE", "param": "moon"}]},
  "f": {"type": "ProtoQuest", "goalType": "COLLECT", "goalItemId": "leaf", "goalAmount": 1,
    "Intro": [{"type": "QUEST_ONSCREEN"}], "Outro": [{"type": "QUEST_COMPLETE"}]},
  "g": {"type": "ProtoQuest", "goalType": "MERGE_ZONE", "goalAmount": 1,
    "Intro": [{"type": "QUEST_ONSCREEN"}], "Outro": [{"type": "QUEST_COMPLETE"}]},
  "leaf": {"type": "ProtoCityItem", "UnlockFlag": "spring"},
  "square": {"type": "ProtoBuilding", "ConstructionData": {"X": 2, "Z": 2, "Cost": 2501}}
})";
  game::RegisterRecords();
  game::ProtoDatabase db;
  Faults faults;
  faults.setText("a.json", text);
  db.LoadCustom([&](content::RecordMap& records) {
    content::readRecords("a.json", json(text), records, faults);
    return true;
  });
  checkRecords(db, json("{}"), faults);
  // Just the reward right before a quest counts as free room. a gives 2 places, what b needs to
  // build 2 homes, so a gets no such line. b gives 2 again, but c asks for 3, and the fault is
  // placed at the reward that is too small, not at c. square costs one coin more than the limit of
  // 2500. The lines come check by check, not quest by quest, which is why c is named before a.
  EXPECT_EQ(
      faults.lines(),
      (Lines{
          "a.json:2: home.ConstructionData.Cost: a building of this zone needs a price",
          "a.json:17: g: no other quest leads here",
          "a.json:9: c.goalType: is impossible: no earlier quest gives a buff with MERGE_CAP",
          "a.json:11: d.goalType: could be impossible: no book is opened just before it",
          "a.json:13: e.goalTileId: \"square\" is not for sale, so the previous quest must give it as a reward",
          "a.json:15: f.goalItemId: \"leaf\" waits for the flag \"spring\", which no earlier quest sets",
          "a.json:4: a.goalTileId: must name what is to be built",
          "a.json:8: b.Rewards: must give room for 3 more buildings of the kind HOME, not 2: \"c\" could be impossible",
          "a.json:17: g.GoalZoneType: must name what is to be merged: HOME, SHOP, OFFICE or FACTORY",
          "a.json:20: square.ConstructionData.Cost: 2501 coins are more than any purse holds: 2500",
          "a.json:14: e.Outro: there is no ProtoNamedCoordinate \"moon\""}));
}

// Authors see the fault when they build the story; otherwise a player would get stuck in it.
TEST(RecordChecks, RefuseStepsThatLeadNowhere) {
  game::RegisterRecords();
  game::ProtoDatabase db;
  Faults faults;
  db.LoadCustom([&](content::RecordMap& records) {
    // "part" is a macro, and lesson may name it as if it were a step; ShowTip is neither. hill
    // exists, but as a coordinate, so ShowDialog, which needs a ProtoPrefab, can't use it.
    content::readRecords("a.json", json(R"({
    "hill": {"type": "ProtoNamedCoordinate", "TileCoordinate": [1, 1]},
    "good": {"type": "ProtoQuest", "first": true, "goalAmount": 1, "Rewards": [{"flag": "cars"}], "Hints": [["CITY", "Tools/Road"]],
      "Intro": [{"type": "FOLLOW_CAR"}, {"type": "FOCUS_TILE", "param": "hill"}, {"type": "QUEST_SILENT"}], "Outro": [{"type": "QUEST_COMPLETE"}]},
    "bad": {"type": "ProtoQuest", "goalAmount": 1, "Rewards": [{"flag": "crs"}], "Hints": [["CITY", "Tools/Raod"]],
      "Intro": [{"type": "ENSURE_HOME_CUPCAKE", "param": "hil"}], "Outro": [{"type": "ANNOUNCE", "param": "gift"}, {"type": "QUEST_COMPLETE"}]},
    "part": {"type": "ProtoActionSequenceMacro", "actions": [{"actionType": "WaitForLocator", "locator": "Road"},
      {"actionType": "WaitForLocator", "locator": "Tools/Rate"}]},
    "lesson": {"type": "ProtoFTUE", "flag": "cars", "actions": [{"actionType": "part"}, {"actionType": "ShowTip"},
      {"actionType": "ShowDialog", "protoId": "hill"}]}
  })"),
                         records, faults);
    return true;
  });
  checkSteps(db, faults);
  // Both directions count: crs is set by a quest but nothing waits for it, and dreams is waited
  // for but no quest sets it. cars is set by "good" and is in the set, so it gives no line.
  checkFlags(db, {"cars", "dreams"}, faults);
  // A path fits if it is the end of an object's full path, as Tools/Road is of /HUD/Tools/Road.
  // Rate exists, but below Coins, so Tools/Rate fits nothing.
  checkObjectPaths(db, {"/HUD/Tools/Road", "/HUD/Coins/Rate"}, faults);
  EXPECT_EQ(faults.lines(),
            (Lines{"a.json: bad.Intro: there is no ProtoNamedCoordinate \"hil\"",
                   "a.json: bad.Outro: there is no ProtoBuff \"gift\"",
                   "a.json: bad.Intro: needs a step QUEST_ONSCREEN or QUEST_SILENT, or no building can be tapped",
                   "a.json: lesson.actions: there is no step \"ShowTip\"",
                   "a.json: lesson.actions: there is no ProtoPrefab \"hill\"",
                   "a.json: bad.Rewards: nothing waits for the flag \"crs\"", "no quest sets the flag \"dreams\"",
                   "a.json: bad.Hints: no object of the interface is called \"Tools/Raod\"",
                   "a.json: part.actions: no object of the interface is called \"Tools/Rate\""}));
}

TEST(TemplateObjects, AreFoundInTheTemplatesThatAScreenIsMadeOf) {
  const base::TempFolder folder;
  const auto write = [&](const char* name, const char* text) {
    base::replaceFile(base::joinPath(folder.path(), name), text);
  };
  // screen takes over panel with its name, as it gives none itself. Tools is a second panel under
  // a new name, and "at" puts Road into the Row of that one. The full path of Road is thus
  // Panel/Tools/Row/Road.
  write("panel.json", R"({"name": "Panel", "children": [{"name": "Row"}]})");
  write("screen.json", R"({"use": "panel", "children": [{"name": "Tools", "use": "panel",
    "children": [{"at": "Row", "children": [{"name": "Road"}]}]}]})");
  const std::set<std::string> paths = content::objectPathsIn(folder.path());
  for (const char* path : {"Road", "Tools/Row/Road", "Panel/Row", "Panel/Tools/Row"})
    EXPECT_TRUE(content::hasObject(paths, path)) << path;
  // A path must be made of whole names that follow each other without a gap: Tools/Road leaves out
  // Row, Panel/Row/Road takes the wrong Row, and oad is just a piece of Road.
  for (const char* wrong : {"Tools/Road", "Panel/Road", "Panel/Row/Road", "oad"})
    EXPECT_FALSE(content::hasObject(paths, wrong)) << wrong;
}

}  // namespace
