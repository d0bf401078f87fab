/*
 * Loads small sets of made-up records into a ProtoDatabase and checks what can be looked up
 * afterwards: settings read as numbers or text, references between records, upgrade chains of
 * buildings and weighted picks. Content arrives as a byte string, as a file or through loadMade,
 * and lookups hand out pointers to the records held. A failure shows as a false result, an
 * exception or a logged error, so tests empty the recorder with take() to tie messages to a call.
 * Clear() must be followed by a load, which replaces the content or, on failure, brings it back.
 */
#include "game/data/definitions/proto_database.h"

#include <gtest/gtest.h>

#include "base/data/hash.h"
#include "base/io/files.h"
#include "game/data/definitions/proto_database_file.h"
#include "game/data/records/agents.h"
#include "game/data/records/building.h"
#include "game/data/records/loot.h"
#include "game/data/records/presentation.h"
#include "game/data/records/project.h"
#include "game/data/records/setting.h"
#include "game/data/wire/generated_serializer.h"
#include "tests/kit/content_maker.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

namespace {

using namespace game;
using Lines = std::vector<std::string>;

constexpr const char* kEmpty =
    "ERROR PROTO DATABASE LOAD FAILURE ---------- The proto database is empty, which indicates that it is not set up "
    "properly. The game cannot run without the ProtoDatabase.";

class ProtoDatabaseTest : public testing::Test {
 protected:
  // The bytes of a file with one setting for each id.
  static std::string serializeSettings(std::initializer_list<std::pair<const char*, const char*>> values) {
    ProtoDatabaseFile file;
    for (const auto& [id, value] : values) file.Data.set(std::string(id), std::make_shared<ProtoSetting>(id, value));
    return GeneratedSerializer::Serialize(file);
  }
  std::string saveFile(const char* name, const std::string& bytes) {
    base::writeFile(folder.file(name), bytes);
    return folder.file(name);
  }

  base::TempFolder folder;
  sdk::LogRecorder log{sdk::LogLevel::Info};
  ProtoDatabase db;
};

TEST_F(ProtoDatabaseTest, ReadsTheBytesOfTheContentFile) {
  EXPECT_TRUE(db.LoadStream(base::fromHex("0a0a0a01411205e221020801")));
  const auto* cooldown = db.GetDataByTypeAndId<ProtoCooldown>("A");
  ASSERT_TRUE(cooldown);
  EXPECT_EQ(cooldown->CooldownHours, 1);
  EXPECT_EQ(cooldown->ToString(), "[ProtoCooldown : \"A\"]");
  EXPECT_EQ(db.GetDataByTypeAndId<ProtoCar>("A"), nullptr);
  EXPECT_EQ(db.GetDataByTypeAndId<ProtoData>("A"), cooldown);
  EXPECT_TRUE(db.IsLoaded().Value());
}

TEST_F(ProtoDatabaseTest, LaterFilesReplaceRecordsAndKeepTheirPlace) {
  // Files load in array order. The second brings c=3 and a new a=4, and that a takes over the
  // first place instead of moving behind c, hence a4b2c3.
  const std::string files[] = {saveFile("one", serializeSettings({{"a", "1"}, {"b", "2"}})),
                               saveFile("two", serializeSettings({{"c", "3"}, {"a", "4"}}))};
  ASSERT_TRUE(db.LoadFiles(files));
  std::string text;
  for (const ProtoSetting& setting : db.GetDataByType<ProtoSetting>()) text += setting.id + setting.stringValue;
  EXPECT_EQ(text, "a4b2c3");
  EXPECT_EQ(db.SettingAsInt("a"), 4);

  ProtoDatabase other;
  ASSERT_TRUE(other.LoadStream(serializeSettings({{"b", "5"}, {"d", "6"}})));
  // Merging follows the same rule: b is replaced where it stands and d is appended at index 3. The
  // equal addresses below show that both databases then share one record object.
  db.MergeWith(other);
  EXPECT_EQ(db.SettingAsInt("b"), 5);
  EXPECT_EQ(&db.GetDataByType<ProtoSetting>()[3], other.GetSetting("d"));
}

TEST_F(ProtoDatabaseTest, ANewLoadLeavesOldRecordsReadable) {
  ASSERT_TRUE(db.LoadStream(serializeSettings({{"a", "old"}, {"gone", "x"}})));
  const ProtoSetting* old = db.GetSetting("a");
  // Clear() hides the content from lookups without destroying it, because callers may still hold
  // pointers such as old. A successful load afterwards starts from nothing, so gone does not
  // return.
  db.Clear();
  EXPECT_EQ(db.GetSetting("a"), nullptr);
  EXPECT_TRUE(db.GetDataByType<ProtoSetting>().empty());
  ASSERT_TRUE(db.LoadStream(serializeSettings({{"a", "new"}})));
  EXPECT_EQ(db.GetSetting("a")->stringValue, "new");
  EXPECT_EQ(db.GetSetting("gone"), nullptr);
  EXPECT_EQ(old->stringValue, "old");
}

TEST_F(ProtoDatabaseTest, AFailedLoadLeavesTheContentInPlace) {
  ASSERT_TRUE(db.LoadStream(serializeSettings({{"a", "1"}})));
  const std::string bytes = serializeSettings({{"a", "2"}, {"b", "3"}});
  // Cutting three bytes ends the last entry too early. The two entries in bytes are equally long,
  // so the first half is the entry for a; appending it names a twice in one file, which is refused
  // and not read as a replacement.
  const struct {
    std::string path;
    bool readable;  // its bytes are a valid message without a record
  } files[] = {{folder.file("missing"), false},
               {saveFile("cut", bytes.substr(0, bytes.size() - 3)), false},
               {saveFile("zero", ""), true},
               {saveFile("twice", bytes + bytes.substr(0, bytes.size() / 2)), false}};
  // After a Clear() the failed load has to bring the content back; without one it has to leave the
  // content untouched.
  for (const bool cleared : {true, false}) {
    for (const auto& [path, readable] : files) {
      if (readable && !cleared) continue;  // adding nothing to existing content is not a failure
      SCOPED_TRACE(path);
      log.take();
      if (cleared) db.Clear();
      EXPECT_FALSE(db.LoadFile(path));
      EXPECT_EQ(log.take().back(), readable ? kEmpty : "ERROR Cannot load protoDB: " + path);
      // The cut and doubled files carry a=2, so a load that applied entries while still reading
      // would show 2 here.
      EXPECT_EQ(db.SettingAsInt("a"), 1);
      EXPECT_TRUE(db.IsLoaded().Value());
    }
  }
  // LoadStream passes the format error on to its caller, while LoadFile above turned such damage
  // into false and a log message.
  EXPECT_THROW(db.LoadStream(bytes.substr(0, 9)), base::BadFormat);
  EXPECT_EQ(db.SettingAsInt("a"), 1);

  ProtoDatabase newDatabase;
  EXPECT_FALSE(newDatabase.LoadStream(""));
  EXPECT_FALSE(newDatabase.IsLoaded().Value());
}

TEST_F(ProtoDatabaseTest, AListenersExceptionReachesTheLoadingCaller) {
  ASSERT_TRUE(db.LoadStream(serializeSettings({{"a", "1"}})));
  // Clear() runs before the listener is attached, so the exception can only come from within
  // LoadFile. The missing file makes the load restore the content, and the change of IsLoaded
  // calls the listener. Its exception must not be turned into a false result.
  db.Clear();
  const base::Subscription subscription =
      db.IsLoaded().Changed.on([](const auto&...) { throw base::BadOperation("listener"); });
  EXPECT_THROW(db.LoadFile(folder.file("missing")), base::BadOperation);
  EXPECT_EQ(db.SettingAsInt("a"), 1);
}

TEST_F(ProtoDatabaseTest, AnEntryWithoutARecordIsDropped) {
  ASSERT_TRUE(db.LoadStream(serializeSettings({{"a", "1"}}) + base::fromHex("0a030a0162")));
  EXPECT_EQ(log.take().back(), "ERROR The definition \"b\" holds no record.");
  EXPECT_EQ(db.GetDataByType<ProtoData>().size(), 1u);
}

TEST_F(ProtoDatabaseTest, FixUpsResolveReferencesBetweenRecords) {
  ProtoDatabase mapped(true);
  loadMade(mapped, [](ContentMaker& content) {
    auto& first = content.add<ProtoProjectSchedule>("yellow");
    // p1 is named at index 0 in yellow and at index 1 in green; the schedule added last wins,
    // giving green and 1. p2 stands beside a Project1 that does not exist and stays without a
    // schedule.
    first.ProjectChoices.resize(2);
    first.ProjectChoices[0].Project1 = "p1";
    first.ProjectChoices[1].Project1 = "missing";
    first.ProjectChoices[1].Project2 = "p2";
    auto& second = content.add<ProtoProjectSchedule>("green");
    second.ProjectChoices.resize(2);
    second.ProjectChoices[1].Project1 = "p1";
    content.add<ProtoProject>("p1");
    content.add<ProtoProject>("p2");
    auto& chest = content.add<ProtoChestLootTable>("chest");
    // The second fixed drop keeps an empty ItemName and yields the message without a name. The
    // first random drop has no loot infos and yields none.
    chest.FixedDrops.resize(2);
    chest.FixedDrops[0].ItemName = "gold";
    chest.RandomDrops.resize(2);
    chest.RandomDrops[1].protoRandomLootInfos.resize(1);
    chest.RandomDrops[1].protoRandomLootInfos[0].ItemName = "nothing";
    content.add<ProtoInventoryItem>("gold");
    content.add<ProtoCyclicFixupExample>("x").StrRef = "y";
    content.add<ProtoCyclicFixupExample>("y").StrRef = "x";
  });
  const auto* p1 = mapped.GetDataByTypeAndId<ProtoProject>("p1");
  EXPECT_EQ(p1->ProjectIndex, 1);
  EXPECT_EQ(p1->ProjectScheduleId, "green");
  EXPECT_EQ(mapped.GetDataByTypeAndId<ProtoProject>("p2")->ProjectScheduleId, "");
  const auto* chest = mapped.GetDataByTypeAndId<ProtoChestLootTable>("chest");
  EXPECT_EQ(chest->FixedDrops[0].Item, mapped.GetDataByTypeAndId<ProtoInventoryItem>("gold"));
  EXPECT_EQ(mapped.GetDataByTypeAndId<ProtoCyclicFixupExample>("x")->ResolvedRef->ResolvedRef->id, "x");
  // The map follows the names that records mention, not the records found: "nothing" has no
  // record, yet chest is listed as its user.
  EXPECT_TRUE(mapped.UsedByMap()->at("nothing").contains("chest"));
  EXPECT_EQ(db.UsedByMap(), nullptr);
  EXPECT_EQ(log.take(),
            (Lines{"ERROR ProtoChestLootTable chest FixedDrops has an invalid ProtoInventoryItem.ItemName",
                   "ERROR ProtoChestLootTable chest RandomDrops has an invalid ProtoInventoryItem.ItemName: nothing"}));

  ProtoDatabase other;
  loadMade(other, [](ContentMaker& content) { content.add<ProtoInventoryItem>("gold"); });
  // The merge brings in another object for gold. Running PostLoadFixup again must redirect Item to
  // it, although Item already held a resolved pointer.
  mapped.MergeWith(other);
  EXPECT_TRUE(mapped.PostLoadFixup());
  EXPECT_EQ(chest->FixedDrops[0].Item, other.GetDataByTypeAndId<ProtoInventoryItem>("gold"));
}

TEST_F(ProtoDatabaseTest, FindsARecordWithItsScopes) {
  // The bare id comes first and its scopes follow in alphabetical order, whatever the load order.
  // caps merely starts with the same letters and is left out.
  ASSERT_TRUE(db.LoadStream(serializeSettings({{"cap@b", "3"}, {"cap", "1"}, {"caps", "9"}, {"cap@a", "2"}})));
  std::string text;
  for (const auto* entry : db.GetTopLevelMultiscopeEntries<ProtoSetting>("cap")) text += entry->stringValue;
  EXPECT_EQ(text, "123");
}

TEST_F(ProtoDatabaseTest, SettingsBecomeWhatTheirReaderNeeds) {
  // An empty optional means that the reader returns 0 or false and logs one error. Group commas,
  // decimals and parentheses for negatives are accepted by AsFloat alone, so "(2)" is -2 there and
  // an error for the others. 5000000000 exceeds the int32 maximum of 2147483647, so AsInt32 fails
  // where AsInt64 succeeds.
  const struct {
    const char* text;
    std::optional<bool> flag;
    std::optional<int32_t> whole;
    std::optional<int64_t> large;
    std::optional<float> real;
  } cases[] = {{" TRUE ", true, {}, {}, {}}, {"0", false, 0, 0, 0.f},   {"1", true, 1, 1, 1.f},
               {"yes", {}, {}, {}, {}},      {"1.5", {}, {}, {}, 1.5f}, {"1,000.5", {}, {}, {}, 1000.5f},
               {"(2)", {}, {}, {}, -2.f},    {" -7", {}, -7, -7, -7.f}, {"5000000000", {}, {}, 5'000'000'000, 5e9f}};
  for (const auto& [text, flag, whole, large, real] : cases) {
    SCOPED_TRACE(text);
    const ProtoSetting setting("key", text);
    // The value argument is computed before the body runs, so take() sees the message of that one
    // conversion.
    const auto check = [&](auto value, const auto& expected) {
      EXPECT_EQ(value, expected.value_or(0));
      EXPECT_EQ(log.take(), expected ? Lines{} : Lines{"ERROR Failed to parse setting key !"});
    };
    check(AsBool(&setting), flag);
    check(AsInt32(&setting), whole);
    check(AsInt64(&setting), large);
    check(AsFloat(&setting), real);
  }
  // A null setting is a silent 0 for AsFloat, but AsText logs it: the message with a gap in place
  // of the key comes from AsText(nullptr).
  EXPECT_EQ(AsFloat(nullptr), 0);
  EXPECT_EQ(log.take(), Lines{});
  EXPECT_EQ(AsText(nullptr), base::OptText());
  const ProtoSetting empty("key", "");
  EXPECT_EQ(AsInt32(&empty), 0);
  EXPECT_EQ(log.take(), (Lines{"ERROR No value for setting  !", "ERROR No value for setting key !"}));
  // An empty element is skipped silently, while text that is no number keeps its place as 0 and is
  // logged, so five elements become four.
  EXPECT_EQ(ProtoSetting("key", "3, 4,x,,5").ParseIntArray(), (std::vector<int32_t>{3, 4, 0, 5}));
  EXPECT_EQ(log.take(), Lines{"ERROR Failed to parse value x for setting key"});
}

// Homes of three levels, a second chain that is rarer, and one building of each other kind.
class BuildingTest : public testing::Test {
 protected:
  static ProtoBuilding& addBuilding(ContentMaker& content, const char* id, std::optional<ZoneType> zone, int weight = 0,
                                    const char* from = "", const char* to = "") {
    auto& record = content.add<ProtoBuilding>(id);
    if (zone) record.ZoneData = ProtoBuildingZone{*zone, AdjacencyRule::FREE, weight};
    record.ConstructionData.UpgradeFrom = from;
    record.ConstructionData.UpgradeTo = to;
    return record;
  }
  BuildingTest() {
    loadMade(db, [](ContentMaker& content) {
      addBuilding(content, "BuildingEmpty", ZoneType::EMPTY);
      addBuilding(content, "Villa", ZoneType::HOME, 1);
      addBuilding(content, "Home_0", ZoneType::HOME, 3, "", "Home_1");
      addBuilding(content, "Home_1", ZoneType::HOME, 9, "Home_0", "Home_2");
      addBuilding(content, "Home_2", ZoneType::HOME, 9, "Home_1");
      addBuilding(content, "Flat", ZoneType::HOME, 3);
      addBuilding(content, "Broken", ZoneType::SHOP, 1, "Nowhere");
      addBuilding(content, "Statue", {});
      addBuilding(content, "Loop_0", {}, 0, "Loop_1");
      addBuilding(content, "Loop_1", {}, 0, "Loop_0");
    });
  }
  sdk::LogRecorder log;
  // Dereferences the lookup unchecked, so id must be a building added above.
  const ProtoBuilding& at(const char* id) { return *db.GetDataByTypeAndId<ProtoBuilding>(id); }
  ProtoDatabase db;
};

TEST_F(BuildingTest, LevelsFollowTheChain) {
  EXPECT_EQ(at("Home_2").Level(db), 2);
  EXPECT_EQ(at("Home_2").GetBase(db)->id, "Home_0");
  EXPECT_EQ(at("Home_1").GetUpgradeTo(db)->id, "Home_2");
  EXPECT_EQ(at("Home_2").GetUpgradeTo(db), nullptr);
  EXPECT_EQ(at("Broken").Level(db), 1);  // its base is the empty plot
  EXPECT_TRUE(at("Home_2").IsDescendantOf(db, "Home_0"));
  EXPECT_TRUE(at("Home_0").IsDescendantOf(db, "Home_0"));
  EXPECT_FALSE(at("Home_0").IsDescendantOf(db, "Home_1"));
  EXPECT_FALSE(at("Home_0").IsDescendantOf(db, ""));
  EXPECT_FALSE(at("Loop_0").IsDescendantOf(db, "Home_0"));  // and the search ends
  for (const char* unknown : {"", "Nowhere"}) EXPECT_EQ(ProtoBuilding::Find(db, unknown).id, "BuildingEmpty");
}

TEST_F(BuildingTest, EachZoneIsRepresentedByItsHeaviestBase) {
  // Upgrades do not compete, so the 9s of Home_1 and Home_2 are ignored. Home_0 and Flat tie at 3,
  // Home_0 was added first and wins, and the 1 asks for its level 1.
  EXPECT_EQ(ProtoBuilding::GetCake2(db, ZoneType::HOME, 1)->id, "Home_1");
  EXPECT_EQ(ProtoBuilding::GetCakeHole(db), nullptr);
  // Without the last argument the premium Villa and Flat are passed over, so 5 gives Home_0; with
  // false below, 5 gives Flat.
  EXPECT_EQ(ProtoBuilding::GetCakeRandom(db, ZoneType::HOME, 0, 5)->id, "Home_0");
  EXPECT_FALSE(at("Home_2").IsPremium(db));
  for (const char* premium : {"Villa", "Flat", "Statue"}) EXPECT_TRUE(at(premium).IsPremium(db)) << premium;
  // The bases in load order fill 1 + 3 + 3 = 7 slots: 0 is Villa, 1 to 3 Home_0, 4 to 6 Flat.
  // Numbers wrap around, so 7 is Villa again.
  const char* drawn[] = {"Villa", "Home_0", "Home_0", "Home_0", "Flat", "Flat", "Flat", "Villa"};
  for (int32_t rnd = 0; rnd < 8; ++rnd) {
    EXPECT_EQ(ProtoBuilding::GetCakeRandom(db, ZoneType::HOME, 0, rnd, false)->id, drawn[rnd]) << rnd;
  }
  EXPECT_EQ(at("Home_1").GetZoneTrackingName(), "home");
  EXPECT_EQ(at("Statue").GetZoneTrackingName(), "recreation");
  EXPECT_EQ(at("BuildingEmpty").GetZoneTrackingName(), "empty");
}

TEST(Picks, TheSameNumberAlwaysChoosesTheSameCar) {
  ProtoDatabase db;
  loadMade(db, [](ContentMaker& content) {
    content.add<ProtoCar>("bus").Type = CarType::SPECIAL;
    content.add<ProtoCar>("sedan");
    content.add<ProtoCar>("coupe");
  });
  // Without the SPECIAL bus, sedan has index 0 and coupe index 1. In C++ -3 % 2 is -1, which is no
  // index, so negative numbers need care. The smallest int32 has no positive counterpart in its
  // type; being even, it gives index 0.
  EXPECT_EQ(ProtoCar::GetRandomCar(db, CarType::HOME, 0)->id, "sedan");
  EXPECT_EQ(ProtoCar::GetRandomCar(db, CarType::HOME, -3)->id, "coupe");
  EXPECT_EQ(ProtoCar::GetRandomCar(db, CarType::HOME, std::numeric_limits<int32_t>::min())->id, "sedan");
  EXPECT_EQ(ProtoCitizen::GetRandomCitizen(db, CitizenType::HERO, 1), nullptr);
}

}  // namespace
