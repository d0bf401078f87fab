/*
 * Pins down how a player's save is written, read back, summed and changed, mostly by sending a
 * PlayerBlob through Serialize and Deserialize and comparing fields or ComputeChecksum. The tests
 * share two helpers: checksumOf calls ChecksumHelper without a log, and city() builds a new sample
 * city on each call, so a test may change its copy freely. Checksums, key order and random draws
 * are compared with fixed constants, so a change to them fails here even when writer and reader
 * still agree with each other. Further tests cover paid absences, seeded random numbers and the
 * text that an OperationLog collects and sends.
 */
#include "game/data/save/player_blob.h"

#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include "game/data/save/blob_fields.h"
#include "game/data/save/paid_hours.h"
#include "game/data/save/save_values.h"
#include "game/data/wire/generated_serializer.h"
#include "sdk/core/json.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

namespace game {
namespace {

using base::OffsetDate;
using base::OptText;

// The last argument is the log. Null takes the path without one, which
// WritesTheCurrentTilesAfterEachChange compares with the path that has one.
int32_t checksumOf(const auto& value) { return ChecksumHelper::GetChecksum(value, "", nullptr); }

TEST(Checksum, FollowsTheAgreedRulesToTheBit) {
  EXPECT_EQ(checksumOf(std::string("abc")), 910072233);
  EXPECT_EQ(checksumOf(std::string()), -291292710);
  // A null text sums to 0 while an empty one has a sum of its own, so turning one into the other
  // on loading would change the checksum.
  EXPECT_EQ(checksumOf(OptText()), 0);
  // The two 32-bit halves are combined by exclusive or: 1 ^ 2 = 3. For -1 both halves are equal
  // and cancel to 0, where an addition would give -2.
  EXPECT_EQ(checksumOf(int64_t{0x0000000100000002}), 3);
  EXPECT_EQ(checksumOf(int64_t{-1}), 0);
  EXPECT_EQ(checksumOf(OffsetDate::utc(636634080000000000)), -1768224942);
  // The ticks are those of the line above. Only the offset differs, so the offset must enter the
  // sum.
  EXPECT_EQ(checksumOf(OffsetDate::of(636634080000000000, 60)), -144740518);
  EXPECT_EQ(checksumOf(OffsetDate()), 0);
  EXPECT_EQ(checksumOf(base::OrderedMap<std::string, int32_t>{{"abc", 5}}), 910070697);
  // Position counts in a list: 11 fits doubling the sum before each element, as in 1, then 1 * 2 +
  // 2 = 4, then 4 * 2 + 3 = 11. The set below gives 6, the plain sum of 1, 2 and 3, which is the
  // same in any order.
  EXPECT_EQ(checksumOf(std::vector<int32_t>{1, 2, 3}), 11);
  EXPECT_EQ(checksumOf(base::OrderedSet<int32_t>{1, 2, 3}), 6);

  // A surrogate pair across the sixteenth unit is cut in two.
  const std::string straddling = std::string(15, 'a') + "\xF0\x9F\x98\x80";
  EXPECT_EQ(checksumOf(straddling), -1835875648);
  // The emoji takes two UTF-16 units. After 15 letters they are units 16 and 17, one on each side
  // of the cut, and each lone half counts like the replacement character U+FFFD, whose bytes are
  // EF BF BD.
  EXPECT_EQ(checksumOf(straddling), checksumOf(std::string(15, 'a') + "\xEF\xBF\xBD\xEF\xBF\xBD"));
  // After 14 letters the pair fills units 15 and 16, so it stays whole and must not sum like two
  // replacement characters.
  const std::string whole = std::string(14, 'a') + "\xF0\x9F\x98\x80";
  EXPECT_NE(checksumOf(whole), checksumOf(std::string(14, 'a') + "\xEF\xBF\xBD\xEF\xBF\xBD"));

  TileData tile("BuildingShop_0", 7), painted = tile;
  // These four fields stay outside the checksum: two saves that differ only in them count as
  // equal, so a test of saving has to compare them one by one.
  painted.PaletteId = "red", painted.CritterId = "owl", painted.Xp = 3, painted.Population = 4;
  EXPECT_EQ(checksumOf(tile), checksumOf(painted));
  CityData cityData;
  // An empty plot adds nothing to the sum. This lets a city with its plots filled in match one
  // that never stored them.
  cityData.TileDict.Set(5, std::make_shared<TileData>(TileData::kEmptyPlotId, 5));
  EXPECT_EQ(checksumOf(cityData), checksumOf(CityData()));
}

// Builds a city with one house, one tap reward and three visit marks, all at tile index 32896.
// Just the first mark survives saving: the second has player 0 and the third has an empty text.
std::shared_ptr<CityData> city() {
  auto cityData = std::make_shared<CityData>(base::Value(), nullptr);
  cityData->Salt = 7;
  auto house = std::make_shared<TileData>("BuildingHomeBasic_0", 11);
  house->Population = 4;
  house->ConstructionTime = OffsetDate::of(638397650456000000, 60);
  cityData->TileDict.Set(32896, house);
  cityData->VisitData.Set(
      32896, std::make_shared<std::vector<TileVisit>>(std::vector<TileVisit>{{42, "like"}, {0, "x"}, {5, ""}}));
  auto tap = std::make_shared<TapToCollectData>();
  tap->Payload.set("Coin", 12);
  cityData->TapToCollect.set(32896, tap);
  return cityData;
}

TEST(PlayerBlob, ReadsBackWhatItWrites) {
  // The id is 2^32 + 1, too large for 32 bits. Cut to its lower 32 bits it leaves 1, the seed
  // expected below.
  PlayerBlob blob(sdk::Pid((int64_t{1} << 32) + 1), nullptr, nullptr);
  EXPECT_EQ(blob.ChestSeed.Value(), 1);
  blob.PlayerName.SetValue("J\"\xF0\x9F\x98\x80");
  blob.Inventory.Set("Coin", 300);
  blob.Cities.Set("0", city());
  blob.MostRecentTransactionMap.Set(12, OffsetDate::utc(638397650456000000));
  blob.Minigames.Set("Pachinko",
                     std::make_shared<MinigameWinnings>(MinigameWinnings{{"balls", Observable<int32_t>(3)}}));
  blob.DailyTasks.push_back(std::make_shared<DailyTaskData>());
  blob.Rep.Set(3, 9);
  blob.TimestampCheckingMode.SetValue(static_cast<TimestampCheckingMode>(5));
  blob.AppRatingHistory.Set("Android", AppRatingData("1.0", OffsetDate()));
  const std::string text = blob.Serialize();

  PlayerBlob other;
  other.Deserialize(text);
  // Writing the loaded copy must give the same text although it now holds 900 tiles and the source
  // held one, so plots filled in on loading may not reach the output.
  EXPECT_EQ(other.Serialize(), text);
  EXPECT_EQ(other.Cities["0"]->VisitData[32896]->size(), 1u);  // marks without a player are not kept
  EXPECT_EQ(other.Cities["0"]->TileDict.Count(), 900);
  // city() sets no tile at 29041. Loading has put one there, with its own index as the seed.
  EXPECT_EQ(other.Cities["0"]->TileDict[29041]->Seed, 29041);
  EXPECT_EQ(static_cast<int>(other.TimestampCheckingMode.Value()), 5);
  // The source still holds all three marks in memory. It is cut down to the one that was kept
  // before the checksums are compared.
  blob.Cities["0"]->VisitData.Set(32896,
                                  std::make_shared<std::vector<TileVisit>>(std::vector<TileVisit>{{42, "like"}}));
  EXPECT_EQ(other.ComputeChecksum(), blob.ComputeChecksum());
}

TEST(PlayerBlob, ForgetsNothingOfACity) {
  const auto original = city();
  const auto tile = std::make_shared<TileData>("BuildingPark_1", 12);
  // Each value from here on is meant to differ from what a new tile or city holds. A field left at
  // its default would pass the comparison below even if it were never saved.
  tile->Offset = TileReference::XZ;
  tile->Rotation = 3;
  tile->ConstructionTime = OffsetDate::of(638397650456000000, -60);
  tile->PaletteId = "red";
  tile->CritterId = "owl";
  tile->Xp = 5;
  tile->Population = 6;
  original->TileDict.Set(32900, tile);
  original->LastBankTime.SetValue(OffsetDate::utc(638397650456000000));
  original->AverageCurrencyPerHour.Set("Coin", 9);
  original->Placed.Set("BuildingPark_1", 2);
  original->MinigameHosts.set("drop", 42);
  original->VisitWeek = 200;
  original->VisitIndex = 31;
  original->UnlockedSubdivisions.Add("hill");
  PlayerBlob blob, loaded;
  blob.Cities.Set("0", original);
  loaded.Deserialize(blob.Serialize());

  const CityData& sameCity = *loaded.Cities["0"];
  EXPECT_EQ(sameCity.Salt, 7);
  // Walks the fields that the record of TileData lists, so a field added there is compared without
  // a change to this loop. It still needs a value of its own above to prove anything.
  for (const base::Record::Member& field : base::recordOf<TileData>().members) {
    const void* same = field.value(sameCity.TileDict[32900].get());
    EXPECT_TRUE(field.entry->type().equal(same, field.value(tile.get()))) << field.entry->name;
  }
  EXPECT_EQ(sameCity.TileDict[32896]->Population, 4);
  EXPECT_EQ(sameCity.LastBankTime.Value(), original->LastBankTime.Value());
  EXPECT_EQ(sameCity.AverageCurrencyPerHour["Coin"], 9);
  EXPECT_EQ(sameCity.Placed.Items(), original->Placed.Items());
  EXPECT_EQ(sameCity.TapToCollect.at(32896)->Payload, original->TapToCollect.at(32896)->Payload);
  EXPECT_EQ(sameCity.MinigameHosts, original->MinigameHosts);
  EXPECT_EQ(sameCity.VisitData[32896]->at(0).Data, "like");
  EXPECT_EQ(sameCity.VisitWeek, 200);
  EXPECT_EQ(sameCity.VisitIndex, 31);
  EXPECT_TRUE(sameCity.UnlockedSubdivisions.Contains("hill"));
}

// Changes one city step by step and compares it each time with a city built anew from the same
// tiles. Text or sums remembered from before a change would show up as a difference.
TEST(PlayerBlob, WritesTheCurrentTilesAfterEachChange) {
  CityData changed;
  const auto house = std::make_shared<TileData>("BuildingHomeBasic_0", 1);
  const auto tower = std::make_shared<TileData>("BuildingHomeBasic_12", 2);
  const auto plot = std::make_shared<TileData>(TileData::kEmptyPlotId, 3);
  // The steps build on each other and must run in this order. They cover adding, replacing a tile
  // by another, by an empty plot and a plot by a tile, and removing. At the end 6 and 8 hold the
  // house and 7 the plot.
  const std::function<void()> changes[] = {
      [&] { changed.TileDict.Add(5, house); }, [&] { changed.TileDict.Add(6, plot); },
      [&] { changed.TileDict.Add(7, tower); }, [&] { changed.TileDict.Set(5, tower); },
      [&] { changed.TileDict.Set(7, plot); },  [&] { changed.TileDict.Set(6, house); },
      [&] { changed.TileDict.Remove(5); },     [&] { changed.TileDict.Add(8, house); },
  };
  for (size_t i = 0; i < std::size(changes); ++i) {
    changes[i]();
    CityData fresh;
    // Shares the tile objects with the changed city, so a difference can come only from what the
    // city itself keeps.
    for (const auto& [tileIndex, tileData] : changed.TileDict) fresh.TileDict.Add(tileIndex, tileData);
    EXPECT_EQ(sdk::Json::Serialize(changed), sdk::Json::Serialize(fresh)) << "after change " << i;
    OperationLog log;  // with a log, each tile is summed again
    EXPECT_EQ(checksumOf(changed), ChecksumHelper::GetChecksum(changed, "", &log)) << "after change " << i;
  }
}

TEST(PlayerBlob, ForgetsNothingOfAPlayer) {
  const OffsetDate time = OffsetDate::of(638397650456000000, 60);
  PlayerBlob blob, loaded;
  DailyTaskData task;
  // The numbers within one object differ from each other, so two fields swapped by writer or
  // reader would be noticed.
  task.GoalId = "merge", task.Requirement = 5, task.StartAmount = 2, task.RewardId = "coins";
  task.Progress.SetValue(4), task.Collected.SetValue(true);
  blob.DailyTasks.push_back(std::make_shared<DailyTaskData>(task));
  CitizenData baker;
  baker.Number = 7, baker.Id = "baker", baker.Name = "Ida", baker.Level = 3;
  blob.Citizens.Add(std::make_shared<CitizenData>(baker));
  CitizenActionData errand;
  errand.ActionNumber = 9, errand.Number = 7, errand.Level = 3, errand.Id = "baker", errand.Tile = 32896;
  errand.EndTime = time;
  blob.CitizenActions.Add(std::make_shared<CitizenActionData>(errand));
  blob.SessionInfo.SessionCount.SetValue(12);
  blob.SessionInfo.SessionTimestamp.SetValue(time);
  blob.AppRatingHistory.Set("Android", AppRatingData("1.0", time));
  loaded.Deserialize(blob.Serialize());

  const DailyTaskData& sameTask = *loaded.DailyTasks.at(0);
  EXPECT_EQ(sameTask.GoalId, "merge");
  EXPECT_EQ(sameTask.Requirement, 5);
  EXPECT_EQ(sameTask.StartAmount, 2);
  EXPECT_EQ(sameTask.Progress.Value(), 4);
  EXPECT_EQ(sameTask.RewardId, "coins");
  EXPECT_TRUE(sameTask.Collected.Value()) << "the reward could be fetched again";
  const CitizenData& sameBaker = *loaded.Citizens[0];
  EXPECT_EQ(sameBaker.Number, 7);
  EXPECT_EQ(sameBaker.Id, "baker");
  EXPECT_EQ(sameBaker.Name, "Ida");
  EXPECT_EQ(sameBaker.Level, 3);
  const CitizenActionData& sameErrand = *loaded.CitizenActions[0];
  EXPECT_EQ(sameErrand.ActionNumber, 9);
  EXPECT_EQ(sameErrand.Number, 7);
  EXPECT_EQ(sameErrand.Level, 3);
  EXPECT_EQ(sameErrand.Id, "baker");
  EXPECT_EQ(sameErrand.Tile, 32896);
  EXPECT_EQ(sameErrand.EndTime, time);
  EXPECT_EQ(loaded.SessionInfo.SessionCount.Value(), 12);
  EXPECT_EQ(loaded.SessionInfo.SessionTimestamp.Value(), time);
  EXPECT_EQ(loaded.AppRatingHistory["Android"].LastRating, time) << "the player would be asked again";
}

TEST(PlayerBlob, WritesTheAgreedKeysInOrder) {
  const auto keys = [](PlayerBlobType type) {
    // Reads the text back as plain JSON and joins the keys in the order of the map, each followed
    // by a space. Counting the spaces therefore counts the keys.
    const base::Value save = sdk::Json::Deserialize(PlayerBlob().Serialize(type));
    std::string text;
    for (const auto& [key, value] : save.asMap()) text += key.str() + " ";
    return text;
  };
  EXPECT_EQ(keys(PlayerBlobType::Summary),
            "Initialized PlayerName Loc ProfileStats SessionTimestamp Ver UsedValiditySignatures "
            "UsedValiditySignatureTimestamps ");
  const std::string full = keys(PlayerBlobType::Full);
  // There is one key more than there are fields. The inventory appears under two spellings,
  // "Inventory" and "inventory", and the next test shows that only the second is loaded.
  EXPECT_EQ(std::count(full.begin(), full.end(), ' '), BlobFields().size() + 1);
  size_t index = 0;
  for (const char* key : {"Initialized ", "PlayerName ", "Loc ", "ProfileStats ", "Inventory ", "inventory ",
                          "LastVisitTimes ", "Ver ", "UsedValiditySignatures "}) {
    // Each search starts where the previous key was found, so a key that comes too early is not
    // found. The space at the end keeps "Ver" from matching the start of a longer key.
    index = full.find(key, index);
    ASSERT_NE(index, std::string::npos) << key << "is missing, or before its predecessor: " << full;
  }
  // Dates are written as ticks, a colon and the offset, so an unset date becomes 0:0.
  EXPECT_THAT(PlayerBlob().Serialize(), testing::HasSubstr("\"dtst\":\"0:0\""));
}

TEST(PlayerBlob, ReadsOldAndOddSavesAsAgreed) {
  PlayerBlob blob;
  // The same blob is read into again and again, so each step also shows that nothing of the step
  // before remains.
  const auto read = [&](const std::string& text) {
    blob.Deserialize(text);
    return blob.Serialize();
  };
  read(R"({"Inventory":{"Coin":5}})");
  EXPECT_EQ(blob.Inventory.Count(), 0);  // only "inventory" counts
  // Numbers may arrive as text, and halves go to the even neighbour: 2.5 becomes 2 and 3.5 becomes
  // 4. Null counts as 0. An empty list for Flags and an empty object for ChestGrant are accepted
  // as well.
  read(R"({"ProfileStats":{"a":"12","b":2.5,"c":3.5,"d":null},"Flags":[],"ChestGrant":{}})");
  EXPECT_EQ(blob.PlayerStats.Items(),
            (base::OrderedMap<std::string, int32_t>{{"a", 12}, {"b", 2}, {"c", 4}, {"d", 0}}));
  // Entries with a key that is no number or a date that cannot be read are dropped one by one,
  // here "x" and "5". Null is a valid empty date, so 6 stays.
  read(R"({"MostRecentTransactionMap":{"x":"0:0","5":"12ab","6":null,"7":"638397650456000000:0"}})");
  EXPECT_EQ(blob.MostRecentTransactionMap.Keys(), (std::vector<int64_t>{6, 7}));
  read(R"({"TimestampCheckingMode":"DisableAll"})");
  EXPECT_EQ(blob.TimestampCheckingMode.Value(), TimestampCheckingMode::DisableAll);
  // Names are matched with their case. An unknown one gives EnableAll and does not leave the
  // DisableAll of the step before.
  read(R"({"TimestampCheckingMode":"disableall"})");
  EXPECT_EQ(blob.TimestampCheckingMode.Value(), TimestampCheckingMode::EnableAll);
  // The old building name is replaced on loading, and an empty name means an empty plot.
  read(R"({"Cities":{"0":{"citytiles":{"32896":{"n":"BuildingHome_0"},"32897":{"n":""}}}}})");
  EXPECT_EQ(blob.Cities["0"]->TileDict[32896]->Id, "BuildingHomeBasic_0");
  EXPECT_TRUE(blob.Cities["0"]->TileDict[32897]->IsEmptyPlot());

  // Here one bad value makes the whole load fail. The same faults are tolerated elsewhere: a
  // broken date is fatal in "dtst" but only drops its entry in the transaction map. "Inventory" is
  // checked although its amounts are not used.
  for (const char* bad : {R"({"dtst":"12ab"})", "[]", R"({"Inventory":{"Coin":null}})", R"({"test3_rep":{"x":1}})",
                          R"({"Flags":5})", R"({"ChestGrant":[["gold"]]})", R"({"StarterPackReminderViews":true})"}) {
    EXPECT_THROW(read(bad), base::Error) << bad;
  }
  blob.PlayerName.SetValue("Anna");
  // Without the exception the blob is still reset: the name set above is gone afterwards. A caller
  // who wants to keep the old content must not load into it this way.
  blob.Deserialize("[]", /*throwIfBadJson=*/false);
  EXPECT_EQ(blob.PlayerName.Value(), OptText());
}

// The game never writes null for these texts, but older versions did.
TEST(PlayerBlob, KeepsNullTexts) {
  PlayerBlob blob;
  blob.Deserialize(R"({"projectsc":{"bridge":null}})");
  EXPECT_EQ(blob.ComputeChecksum(), 462987567);
  EXPECT_THAT(blob.Serialize(), testing::HasSubstr(R"("projectsc":{"bridge":null})"));
  blob.Deserialize(R"({"citizenHoles":[12,null],"Discovered":["a",null]})");
  // Null becomes 0 in a list of numbers, but stays an entry of its own in the set of texts below,
  // which therefore counts 2.
  EXPECT_EQ(blob.CitizenNumberHoles, (std::vector<int32_t>{12, 0}));
  EXPECT_EQ(blob.DiscoveredIds.Count(), 2);
}

TEST(PlayerBlob, LoadingFillsTheInventoryOnce) {
  PlayerBlob blob;
  blob.Inventory.Set("Coin", 1);
  std::string log;
  const base::Subscription subscription =
      blob.Inventory.CollectionModified.on([&](const auto& change) { log += base::nameOf(change.Modification) + " "; });
  blob.Deserialize(R"({"inventory":{"Coin":2}})");
  // One Clear removes the old amount and one Add brings the new one. Listeners must not see the
  // inventory filled with anything in between.
  EXPECT_EQ(log, "Clear Add ");
}

// Checks the order in which CopyFrom updates its parts, by looking at other parts from within the
// event handlers: the inventory comes before the cities, and MaxPlaced before CompletedQuest.
// Handlers may rely on this.
TEST(PlayerBlob, CopyingRaisesOneEventForAllCities) {
  PlayerBlob blob, source;
  source.Cities.Set("0", city());
  source.Cities.Set("1", city());
  source.Inventory.Set("Coin", 5);
  source.MaxPlaced.Set("BuildingShop_0", 2);
  source.CompletedQuest.SetValue("Quest007");
  int changes = 0;
  base::Subscriptions following;
  following += blob.Cities.CollectionModified.on([&](const auto& change) {
    ++changes;
    EXPECT_EQ(change.Modification, DictionaryModification::ReplaceRange);
    EXPECT_EQ(blob.Inventory["Coin"], 5) << "the inventory must be updated before the city";
  });
  following += blob.CompletedQuest.Changed.on([&] {
    EXPECT_TRUE(blob.MaxPlaced.ContainsKey("BuildingShop_0")) << "a quest's counts must be updated before the quest";
  });
  blob.CopyFrom(source);
  // Two cities were copied, yet the handler ran once, with ReplaceRange.
  EXPECT_EQ(changes, 1);
  EXPECT_EQ(blob.ComputeChecksum(), source.ComputeChecksum());
}

TEST(PlayerBlob, AmountsStayWithinTheirBounds) {
  PlayerBlob blob;
  EXPECT_EQ(blob.AddInventoryAmount("Coin", std::numeric_limits<int32_t>::max(), false),
            std::numeric_limits<int32_t>::max());
  EXPECT_EQ(blob.AddInventoryAmount("Coin", 5, false), std::numeric_limits<int32_t>::max());  // never overflows
  // The last argument marks the amount as paid. Taking 30 from these 25 stops at 0, and the paid
  // share drops to 0 with it.
  EXPECT_EQ(blob.AddInventoryAmount("gold", 25, true), 25);
  EXPECT_EQ(blob.AddInventoryAmount("gold", -30, false), 0);
  EXPECT_EQ(blob.GetPaidInventoryAmount("gold"), 0);
  blob.IsDirty = false;
  blob.SetInventoryAmount("gold", 0);
  blob.SetFlag("cars", 1);
  EXPECT_TRUE(std::exchange(blob.IsDirty, false));
  // Setting the value that is already there must not mark the blob as changed.
  blob.SetFlag("cars", 1);
  EXPECT_FALSE(blob.IsDirty);
  // The arguments are the paid amount, the free amount and whether it is a credit: 0 and 5 give
  // "free", 3 and 0 give "paid", 3 and 2 give "mixed".
  EXPECT_EQ(PlayerBlob::GetCurrencyFlow(0, 5, true) + PlayerBlob::GetCurrencyFlow(3, 0, false) +
                PlayerBlob::GetCurrencyFlow(3, 2, true),
            "free_creditpaid_spendmixed_credit");
}

TEST(PlayerBlob, ADamagedStoredCopyNeverEmptiesIt) {
  PlayerBlob blob;
  blob.PlayerName.SetValue("Anna");
  // This is valid JSON with a number where Flags needs a map, so it fails only while the fields
  // are read. Name, state and Cas must then be as before.
  sdk::BlobData data{"{\"Flags\":5}", sdk::Cas{3}};
  blob.HandleFetchResult(sdk::BlobDataResult::Success(data));
  EXPECT_EQ(blob.PlayerName.Value(), "Anna");
  EXPECT_EQ(blob.LoadState.Value(), BlobLoadState::NotLoaded);
  EXPECT_FALSE(blob.Cas());
  // Only the answer that no save exists turns the blob into a new one; its content stays as it is.
  blob.HandleFetchResult(sdk::BlobDataResult::Error(sdk::StorageError::DoesNotExist));
  EXPECT_EQ(blob.LoadState.Value(), BlobLoadState::CreatedNew);
  EXPECT_EQ(blob.PlayerName.Value(), "Anna");
  blob.HandleFetchResult(sdk::BlobDataResult::Success({blob.Serialize(), sdk::Cas{4}}));
  EXPECT_EQ(blob.Cas(), sdk::Cas{4}) << "without it, the server would refuse the changed save";
}

// A device that was last used long ago may still report about all of them.
TEST(PaidHours, AllAbsencesStayKnownHoweverManyThereAre) {
  PlayerBlob player;
  const auto hour = [](int number) { return OffsetDate::fromUnixSeconds(1'600'000'000 + 3600 * number); };
  player.MostRecentTransactionMap.Set(7, hour(0));
  constexpr int kAbsences = 410, kHours = 5, kLongSession = 200;
  // Absences begin 5 hours apart and last 4. After number 200, which covers hours 1000 to 1004, a
  // gap of 100 hours is added, so number 201 begins at 1105 and hour 1050 lies in no absence.
  const auto begin = [&](int absence) { return kHours * absence + (absence > kLongSession ? 100 : 0); };
  // This absence runs from 3:30 to 3:40 and lies within absence 0, recorded next, from hour 0 to
  // 4. The query at 3:50 succeeds only through the longer one.
  PaidHours::Record(player, hour(3).plusSeconds(1800), hour(3).plusSeconds(2400));  // paid on another device, too
  for (int i = 0; i < kAbsences; ++i) PaidHours::Record(player, hour(begin(i)), hour(begin(i) + kHours - 1));
  for (int i = 0; i < kAbsences; ++i) EXPECT_TRUE(PaidHours::EndOf(player, hour(begin(i) + 2))) << i;
  EXPECT_TRUE(PaidHours::EndOf(player, hour(3).plusSeconds(3000))) << "the longer absence counts";
  EXPECT_FALSE(PaidHours::EndOf(player, hour(begin(kLongSession) + 50))) << "the player was there";

  PlayerBlob twice;  // on two devices
  // Hour 2 lies in both absences, 0 to 9 and 1 to 3. EndOf must give the end at hour 3, although
  // the one ending at 9 was recorded first.
  for (const auto& [from, to] : {std::pair(0, 9), {1, 3}}) PaidHours::Record(twice, hour(from), hour(to));
  EXPECT_EQ(PaidHours::EndOf(twice, hour(2)), hour(3).unixSeconds()) << "the first payment counts";
}

TEST(SubtractiveRandom, GivesEveryDeviceTheSameCity) {
  // These are the first draws of .NET's System.Random for the seeds 0 and 42, so a replacement by
  // a standard C++ generator would change them.
  const std::pair<int32_t, std::array<int32_t, 3>> rows[] = {{0, {1559595546, 1755192844, 1649316166}},
                                                             {42, {1434747710, 302596119, 269548474}}};
  for (const auto& [seed, draws] : rows) {
    SubtractiveRandom random(seed);
    for (const int32_t draw : draws) EXPECT_EQ(random.Next(), draw);
  }
  // The smallest int32_t has no positive counterpart in 32 bits, so seeding must cope with its
  // absolute value. The draw only has to complete.
  SubtractiveRandom(std::numeric_limits<int32_t>::min()).Next();
}

TEST(OperationLog, WritesALineInPiecesAndKnowsItsHighestLevel) {
  OperationLog log;
  log.Append(sdk::LogLevel::Info, "a");
  log.AppendLineFormat(sdk::LogLevel::Info, "b{0}", 1);
  EXPECT_EQ(log.TextSince(0), "I ab1\n");
  EXPECT_EQ(log.LogLevel, sdk::LogLevel::Info);
  log.Warn("careful");
  // The argument counts neither characters nor lines: the two calls above made one line, and 2
  // skips both of them.
  EXPECT_EQ(log.TextSince(2), "W careful\n");
  EXPECT_EQ(log.LogLevel, sdk::LogLevel::Warn);
}

TEST(OperationLog, IsSentInMessagesOfLimitedLength) {
  OperationLog log;
  // Everything goes into one line of 20,000 letters, so the split cannot wait for a line end.
  for (int i = 0; i < 20'000; ++i) log.Append(sdk::LogLevel::Info, "x");
  const sdk::LogRecorder recorder;
  log.MakeLogCall(sdk::LoggerFactory::Instance().ForName("saves"));
  const std::vector<sdk::LogMessage> messages = recorder.lines();
  ASSERT_EQ(messages.size(), 3);
  EXPECT_TRUE(messages[0].Message.starts_with("I x"));
  // The mark begins exactly at kMaxLength, counted from the start of the message, so the heading
  // of a later part uses up some of its room. Each later part repeats the level letter before the
  // text goes on.
  for (const size_t i : {0, 1}) {
    EXPECT_EQ(messages[i].Message.find("(continued..."), OperationLog::kMaxLength);
    const std::string next = ", Part " + std::to_string(i + 2) + "\nI x";
    EXPECT_THAT(messages[i + 1].Message, testing::HasSubstr(next));
  }
}

}  // namespace
}  // namespace game
