// What developers may do to a save, where the session allows it.
#include "game/data/records/project.h"
#include "game/data/records/quest.h"
#include "game/transactions/actions/cheat_citizens.h"
#include "game/transactions/actions/cheat_grants.h"
#include "game/transactions/actions/cheat_progress.h"
#include "game/transactions/actions/cheat_saves.h"
#include "game/transactions/actions/cheat_server.h"
#include "tests/game/transactions/actions/action_town.h"

namespace game {
namespace {

using enum TransactionResultType;

// A town stocked with things for the cheats to change, so that an effect shows as a difference: an
// action to clear, a visit to forget, three FTUEs to reset and two subdivisions to unlock. The
// constructor body relies on the base having set up the blob and the city first.
struct CheatTown : ActionTown {
  CheatTown()
      : ActionTown([](ContentMaker& content) {
          content.add<ProtoCitizen>("teacher");
          content.add<ProtoChestLootTable>("box");
          // Three choices make 3 the highest progress that the cheat accepts; 4 is refused and
          // leaves the 3 in place.
          content.add<ProtoProjectSchedule>("parks").ProjectChoices.resize(3);
          for (const char* id : {"one", "two"}) content.add<ProtoQuest>(id).goalAmount = 9;
          // The chain runs from start to one and ends there. Nothing leads to two, so skipping the
          // quests must leave one as the completed quest.
          auto& first = content.add<ProtoQuest>("start");
          first.first = true;
          first.nextQuestId = "one";
          auto& land = content.add<ProtoCity>("city_0").Subdivisions;
          land.resize(2);
          land[0].SubdivisionId = "hill";
          land[1].SubdivisionId = "lake";
        }) {
    build(0, 0, "BuildingRoad");
    home = build(1, 0, "BuildingHomeBasic_0");
    // Level 6 stands for the top of the range: the level-up cheat moves 0 to 1 and 5 to 6 but must
    // leave 6 as it is.
    for (const int32_t level : {0, 5, 6}) {
      const auto citizen = std::make_shared<CitizenData>();
      // Gives the numbers 0, 1 and 4. The gap at 2 and 3 shows that an added citizen does not take
      // a number in between.
      citizen->Number = level == 6 ? 4 : level / 5;
      citizen->Level = level;
      blob.Citizens.Add(citizen);
    }
    blob.CitizenActions.Add(std::make_shared<CitizenActionData>());
    cityData->VisitData.Set(home, std::make_shared<std::vector<TileVisit>>(1));
    for (const char* id : {"welcome", "merge", "paint"}) blob.CompletedFTUEs.Add(id);
  }
  // Lists the citizens in their stored order, so one comparison covers order, numbers and levels.
  // Name and number have no separator: digits at the end of a name would run into the number. The
  // citizens made by the constructor have no name and show only their numbers.
  std::string citizens() const {
    std::string text;
    for (const auto& citizen : blob.Citizens)
      text += citizen->Name.value_or("") + std::to_string(citizen->Number) + ":" + std::to_string(citizen->Level) + " ";
    return text;
  }
  int32_t home;
  // Passed to run in place of the town's usual context. It takes the addresses of members of the
  // base, which are complete before this one is initialised.
  TransactionContext developer{
      {ClientServerType::Client, "city", &player, &device, &db, nullptr, &expressions, &services, true}};
};

// The cases share one town and run in the order of the table, so an expected value often builds on
// earlier ones: 300 coins plus 4700 make 5000, switching the gold cap cheat on keeps them,
// switching it off cuts them to 2500, and the server's cheats must still find 2500. Moving or
// inserting a case can change what later ones see.
TEST(Cheats, ChangeTheSaveAsTheySay) {
  CheatTown town;
  PlayerBlob& blob = town.blob;
  const auto text = [](auto value) { return std::to_string(value); };
  const struct {
    std::shared_ptr<Transaction> cheat;
    TransactionResultType ends;
    // A function, because the whole table is built before the first cheat runs; a value taken here
    // would show the town as the constructor left it.
    std::function<std::string()> state;
    const char* expected;
  } cases[] = {
      {std::make_shared<CheatAddCitizen>("teacher"), Success, [&] { return town.citizens(); },
       "teacher55:0 0:0 1:5 4:6 "},
      {std::make_shared<CheatAddCitizen>("nobody"), UnknownProtoDataID, [&] { return text(blob.Citizens.Count()); },
       "4"},
      {std::make_shared<CheatLevelUpCitizens>(), Success,
       [&] { return town.citizens() + text(blob.CitizenActions.Count()); }, "teacher55:1 0:1 1:6 4:6 0"},
      {std::make_shared<CheatWipeCitizens>(), Success, [&] { return town.citizens(); }, ""},
      {std::make_shared<CheatAddPopulation>("0", 5), Success, [&] { return text(town.tile(town.home).Population); },
       "5"},
      {std::make_shared<CheatAddPopulation>("1", 5), UnknownCity, [&] { return text(town.tile(town.home).Population); },
       "5"},
      {std::make_shared<CheatGrantStorageItem>("statue", 2), Success, [&] { return text(blob.Storage["statue"]); },
       "2"},
      {std::make_shared<CheatGrantChest>("box"), Success, [&] { return *blob.GrantedChests[0]; }, "box"},
      {std::make_shared<CheatGrantChest>("nothing"), UnknownProtoDataID,
       [&] { return text(blob.GrantedChests.Count()); }, "1"},
      {std::make_shared<CheatInventoryItem>("Coin", 4700), Success, [&] { return text(town.coins()); }, "5000"},
      {std::make_shared<CheatModifyGoldCap>(true), Success,
       [&] { return text(town.coins()) + " " + text(blob.Flags["CheatGoldCap"]); }, "5000 1"},
      {std::make_shared<CheatModifyGoldCap>(false), Success,
       [&] { return text(town.coins()) + " " + text(blob.Flags["CheatGoldCap"]); }, "2500 0"},
      {std::make_shared<CheatSkipQuests>(), Success, [&] { return *blob.CompletedQuest.Value(); }, "one"},
      {std::make_shared<CheatResetFTUEs>("merge", false), Success, [&] { return text(blob.CompletedFTUEs.Count()); },
       "2"},
      {std::make_shared<CheatResetFTUEs>("", true), Success, [&] { return text(blob.CompletedFTUEs.Count()); }, "0"},
      {std::make_shared<CheatSetProjectScheduleProgress>("parks", 3), Success,
       [&] { return text(blob.ProjectScheduleProgress["parks"]); }, "3"},
      {std::make_shared<CheatSetProjectScheduleProgress>("parks", 4), InvalidEnhancementIndex,
       [&] { return text(blob.ProjectScheduleProgress["parks"]); }, "3"},
      {std::make_shared<CheatSetProjectScheduleProgress>("roads", 0), UnknownProtoDataID,
       [&] { return text(blob.ProjectScheduleProgress.Count()); }, "1"},
      {std::make_shared<CheatUnlockAllLandSubdivisions>("0"), Success,
       [&] { return text(town.cityData->UnlockedSubdivisions.Count()); }, "2"},
      {std::make_shared<CheatClearVisitData>("0"), Success, [&] { return text(town.cityData->VisitData.Count()); },
       "0"},
      {std::make_shared<CheatSetTimestampCheckingMode>(TimestampCheckingMode::DisableAll), Success,
       [&] { return text(static_cast<int32_t>(blob.TimestampCheckingMode.Value())); }, "-1"},
      // Only the server does these.
      {std::make_shared<CheatSaveSharedBlob>("my town"), Success, [&] { return text(town.services.texts.size()); },
       "0"},
      {std::make_shared<CheatLoadSharedBlob>("my town"), Success, [&] { return text(town.coins()); }, "2500"},
      {std::make_shared<CheatDeleteSharedBlob>("my town"), Success, [&] { return text(town.coins()); }, "2500"},
      {std::make_shared<CheatImpersonate>(), Success, [&] { return text(town.coins()); }, "2500"},
      {std::make_shared<CheatUnrecoverableServerError>(), Success, [&] { return text(town.coins()); }, "2500"},
      {std::make_shared<CheatSetBlob>(R"({"inventory":{"Coin":7}})"), Success, [&] { return text(town.coins()); }, "7"},
  };
  // The last case loads JSON with 7 coins into the same blob. A case placed after it would start
  // from that save and not from the one built up so far.
  for (const auto& [cheat, resultType, state, expected] : cases) {
    SCOPED_TRACE(cheat->ToString());
    EXPECT_EQ(town.run(*cheat, town.developer)->ResultType, resultType);
    EXPECT_EQ(state(), expected);
  }
}

}  // namespace
}  // namespace game
