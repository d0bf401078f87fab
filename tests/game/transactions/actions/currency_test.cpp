/*
 * Checks how payments reach the save: what goes into the purse, what counts for quests and what
 * waits as surplus. A table supplies one transaction for each way of being paid, and one test runs
 * it with a nearly full and with a nearly empty purse. The other tests follow the bank, whose
 * payments depend on the time since the last visit, and the amounts that wait on buildings for a
 * tap. A new town has 300 coins and a cap of 2500, on which many of the sums rest.
 */
#include "game/data/records/daily_task.h"
#include "game/data/records/project.h"
#include "game/data/records/quest.h"
#include "game/data/save/reward_surplus.h"
#include "game/transactions/actions/acknowledge_minigame_result.h"
#include "game/transactions/actions/advance_population.h"
#include "game/transactions/actions/bank_tap_to_collect_currency.h"
#include "game/transactions/actions/collect_bank.h"
#include "game/transactions/actions/collect_citizen_action.h"
#include "game/transactions/actions/collect_city_currency.h"
#include "game/transactions/actions/collect_tap_to_collect_currency.h"
#include "game/transactions/actions/complete_daily_task.h"
#include "game/transactions/actions/complete_project.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/actions/set_minigame_result.h"
#include "tests/game/transactions/actions/action_town.h"

namespace game {
namespace {

using enum TransactionResultType;

// Each way to gain coins, set up so that it brings `amount`.
struct PaymentCase {
  const char* name;
  // Sets up content and save and returns the action without running it, so that the test can clear
  // the counters in between. The amount may be negative.
  std::function<std::unique_ptr<Transaction>(ActionTown&, int32_t amount)> prepare;
  int32_t whenCapped;        // how much of 300 the running quest counts, with 2400 coins and a cap of 2500
  int32_t surplus;           // how much of it then waits for a building
  int32_t balanceAfterLoss;  // the balance after losing 5 of 3
  // False where the full 300 is paid in spite of the cap, for a balance of 2700.
  bool isCapped = true;
};

// With 2400 coins only 100 of 300 fit. The quest counts 100 where it goes by what fitted, 300
// where it goes by what was offered, and 0 where the payment is no quest matter; a capped way with
// a surplus of 0 loses the other 200. For the loss, -2 means that debt is allowed, 0 that the
// balance stops there, and 3 that nothing is taken.
std::vector<PaymentCase> paymentCases() {
  // Content shared by several cases. The functions in the table hold a copy of this lambda, since
  // they are called after paymentCases has returned.
  const auto rewards = [](ActionTown& town, int32_t amount) {
    loadMade(town.db, [&](ContentMaker& content) {
      content.add<ProtoCityItem>("Coin");
      content.add<ProtoDailyTaskReward>("reward").grant = {{"Coin", amount}};
      // The first milestone is where a city begins. The second asks for 0 people, so it can be
      // reached at once.
      content.add<ProtoPopulationMilestones>("city1_population").Milestones = {{}, {0, "", "", "", "", amount}};
      auto& action = content.add<ProtoCitizenAction>("walk");
      action.Levels = "1";
      action.LootItem = "Coin";
      action.LootAmounts = std::to_string(amount);
      content.add<ProtoProject>("park").CurrencyReward = ProtoCurrencyItemReward{"Coin", amount};
      // The project asks for 0 points, so it can be completed without earning any first.
      content.add<ProtoProjectSchedule>("parks").ProjectChoices = {{0, "park", "", ""}};
    });
  };
  return {
      {"earned",
       [](ActionTown&, int32_t amount) {
         return std::make_unique<CollectCityCurrency>("0", CollectCityCurrency::CollectReason::NORMAL,
                                                      std::vector<CurrencyPair>{{"Coin", amount}}, kNoon);
       },
       100, 0, -2},
      {"banked",
       [](ActionTown& town, int32_t amount) {
         // An hourly average of the amount and exactly one hour since the last visit make the bank
         // hold the amount itself.
         town.cityData->AverageCurrencyPerHour.Set("Coin", amount);
         town.cityData->LastBankTime.SetValue(kNoon.plusSeconds(-3600));
         return std::make_unique<CollectBank>("0", kNoon);
       },
       300, 0, -2},
      {"brought by a citizen",
       [rewards](ActionTown& town, int32_t amount) {
         rewards(town, amount);
         const auto action = std::make_shared<CitizenActionData>();
         action->Id = "walk";
         town.blob.CitizenActions.Add(action);
         return std::make_unique<CollectCitizenAction>(0, kNoon);
       },
       300, 200, -2},
      {"milestone",
       [rewards](ActionTown& town, int32_t amount) {
         rewards(town, amount);
         return std::make_unique<AdvancePopulation>("0");
       },
       0, 200, 3},
      {"daily task",
       [rewards](ActionTown& town, int32_t amount) {
         rewards(town, amount);
         const auto task = std::make_shared<DailyTaskData>();
         task->RewardId = "reward";
         town.blob.DailyTasks.push_back(task);
         return std::make_unique<CompleteDailyTask>(0, kNoon);
       },
       100, 200, 0},
      {"minigame",
       [rewards](ActionTown& town, int32_t amount) {
         rewards(town, amount);
         // Only stores the winnings in the save; the returned action pays them out.
         town.code(SetMinigameResult(0, "0", "drop", {{"Coin", amount}}));
         return std::make_unique<AcknowledgeMinigameResult>("0", "drop", kNoon);
       },
       100, 200, 0},
      {"project",
       [rewards](ActionTown& town, int32_t amount) {
         rewards(town, amount);
         return std::make_unique<CompleteProject>("parks", "park", kNoon);
       },
       300, 0, -2, false},
      {"building torn down",
       [](ActionTown& town, int32_t amount) {
         loadMade(town.db, [&](ContentMaker& content) {
           ActionTown::building(content, "BuildingOld", ZoneType::SHOP, amount);
           ActionTown::building(content, "BuildingEmpty", ZoneType::EMPTY, 0);
         });
         // The old building cost the amount, and putting an empty plot in its place gives the
         // whole price back: 100 to the purse and 200 to the surplus.
         const int32_t index = town.build(0, 0, "BuildingOld");
         return std::make_unique<ModifyCity>(
             "0", std::vector<ModifyCityAction>{{0, 0, std::make_shared<TileData>("BuildingEmpty", index)}});
       },
       100, 200, 0},
  };
}

TEST(Credit, EachReasonAppliesItsOwnLimit) {
  for (const PaymentCase& way : paymentCases()) {
    SCOPED_TRACE(way.name);
    ActionTown rich;
    rich.coins(2400);
    const auto gain = way.prepare(rich, 300);
    // Drops whatever was counted during preparation, so that the figure below belongs to the
    // payment alone.
    rich.blob.DynamicQuestInventory.Clear();
    EXPECT_EQ(rich.run(*gain)->ResultType, Success);
    EXPECT_EQ(rich.coins(), way.isCapped ? 2500 : 2700);
    EXPECT_EQ(rich.blob.DynamicQuestInventory["Coin"], way.whenCapped);
    EXPECT_EQ(RewardSurplus::Of(rich.blob), way.surplus);

    ActionTown poor;
    poor.coins(3);
    const auto loss = way.prepare(poor, -5);
    EXPECT_EQ(poor.run(*loss)->ResultType, Success);
    EXPECT_EQ(poor.coins(), way.balanceAfterLoss);
    // A loss must not turn into negative progress.
    EXPECT_EQ(poor.blob.DynamicQuestInventory["Coin"], 0);
  }
}

TEST(Credit, OnlyCoinsHaveACap) {
  ActionTown town;
  EXPECT_EQ(town.code(CollectCityCurrency("0", {}, {{"EPYellow", 3000}}, kNoon)), Success);
  EXPECT_EQ(town.blob.Inventory["EPYellow"], 3000);
  constexpr int32_t kMaxAmount = std::numeric_limits<int32_t>::max();
  // Added to the 3000 already there, this does not fit into 32 bits, so the sum has to stop at the
  // maximum. Coins stop at their cap even for such an amount.
  EXPECT_EQ(town.code(CollectCityCurrency("0", {}, {{"EPYellow", kMaxAmount}}, kNoon)), Success);
  EXPECT_EQ(town.blob.Inventory["EPYellow"], kMaxAmount) << "the amount must not overflow";
  EXPECT_EQ(town.code(CollectCityCurrency("0", {}, {{"Coin", kMaxAmount}}, kNoon)), Success);
  EXPECT_EQ(town.coins(), 2500);
}

TEST(CollectBank, PaysWholeUnitsForTheTimeSinceTheLastVisit) {
  ActionTown town;
  town.cityData->AverageCurrencyPerHour.Set("EPYellow", 3);
  CollectBank first("0", kNoon);
  // Without an earlier visit there is no time to measure from, so the bank is empty.
  EXPECT_TRUE(CollectBank::GetBank(town.db, town.blob, *town.cityData, kNoon).empty());
  EXPECT_EQ(town.run(first)->ResultType, Success);
  EXPECT_EQ(town.blob.Inventory["EPYellow"], 0) << "the first collection only starts the clock";

  // An hour and a half at 3 per hour makes 4.5, of which 4 are paid.
  CollectBank later("0", kNoon.plusSeconds(5400));
  const auto result = town.run<CollectBankResult>(later);
  EXPECT_EQ(town.blob.Inventory["EPYellow"], 4) << "half a unit is lost";
  ASSERT_EQ(result->CurrencyChangeEvents.size(), 1u);
  EXPECT_EQ(result->CurrencyChangeEvents[0].SourceType, "session_start");

  // This is 3000 seconds after the last collection, for which the bank would owe 2.5, so 2.
  // Collecting currency has moved the clock to the same moment, so only its own 1 arrives: 4 + 1 =
  // 5.
  const auto played = kNoon.plusSeconds(8400);
  EXPECT_EQ(town.code(CollectCityCurrency("0", {}, {{"EPYellow", 1}}, played)), Success);
  EXPECT_EQ(town.code(CollectBank("0", played)), Success);
  EXPECT_EQ(town.blob.Inventory["EPYellow"], 5) << "the player was there, and has got what the city earned";

  CollectBank earlier("0", kNoon);
  EXPECT_TRUE(town.run<CollectBankResult>(earlier)->CurrencyChangeEvents.empty());
  EXPECT_EQ(town.blob.Inventory["EPYellow"], 5) << "setting the clock back must not cost anything";
}

// The book for these points opens with the first one that the player touches.
TEST(CollectBank, FulfilsNoQuestForPointsThatThePlayerHasNotDiscovered) {
  ActionTown town;
  loadMade(town.db, [](ContentMaker& content) {
    content.add<ProtoCityItem>("EPYellow").Celebrate = true;
    auto& quest = content.add<ProtoQuest>("first sun");
    quest.first = true;
    quest.goalType = QuestGoalType::COLLECT;
    quest.goalItemId = "EPYellow";
    quest.goalAmount = 100;
  });
  town.cityData->AverageCurrencyPerHour.Set("EPYellow", 3);
  town.cityData->LastBankTime.SetValue(kNoon.plusSeconds(-3600));
  EXPECT_EQ(town.code(CollectBank("0", kNoon)), Success);
  EXPECT_EQ(town.blob.Inventory["EPYellow"], 3);
  EXPECT_EQ(town.blob.QuestProgress.Value(), 0);
  // Discovery does not work backwards: the second hour brings 3 more points, and the progress is
  // 3, not 6.
  town.blob.DiscoveredIds.Add("EPYellow");
  EXPECT_EQ(town.code(CollectBank("0", kNoon.plusSeconds(3600))), Success);
  EXPECT_EQ(town.blob.QuestProgress.Value(), 3);
}

TEST(TapToCollect, WaitsOnBuildingsAndPassesOnFromPlots) {
  ActionTown town;
  const int32_t home = town.build(1, 0, "BuildingHomeBasic_0");
  town.build(0, 0, "BuildingRoad");
  std::string changes;
  // Records the kind, place, currency and amount of each change; a missing currency shows as a
  // dash.
  const auto subscription =
      town.cityData->TapToCollectModified.on([&](const auto&, auto kind, int32_t index, auto id, int32_t amount) {
        changes += std::to_string(static_cast<int>(kind)) + (index == home ? "home " : "road ") + id.value_or("-") +
                   std::to_string(amount) + ", ";
      });
  // Puts the same amount on the home and on the road. The home keeps it for a tap, while the road
  // passes it on to the player.
  const auto bank = [&](int32_t amount) {
    return town.code(
        BankTapToCollectCurrency("0", {{1, 0, {{"Coin", amount}}}, {0, 0, {{"Coin", amount}}}}, {}, kNoon));
  };
  EXPECT_EQ(bank(5), Success);
  // Takes 7 from a home that holds 5, so it stops at 0. The player is not charged for the road's
  // share either: 300 + 5 + 4 = 309.
  EXPECT_EQ(bank(-7), Success);
  EXPECT_EQ(bank(4), Success);
  EXPECT_EQ(changes, "2home Coin5, 1road -0, 2home Coin0, 1road -0, 2home Coin4, 1road -0, ");
  EXPECT_EQ(town.coins(), 309);
  EXPECT_FALSE(town.cityData->TapToCollect.contains(TileCoordinates::Index(0, 0)))
      << "otherwise the road would pay again";
  // Leaves room for 2 of the 5 coins that the road passes on, so 3 become surplus. The home goes
  // from 4 to 9 and the next call takes it back to 4, so the tap below brings 309 + 4 = 313.
  town.blob.Inventory.Set("Coin", 2498);
  EXPECT_EQ(bank(5), Success);
  EXPECT_EQ(RewardSurplus::Of(town.blob), 3) << "the rest is left at another building";
  EXPECT_EQ(bank(-5), Success);
  town.blob.Inventory.Set("Coin", 309);

  CollectTapToCollectCurrency tap("0", TileCoordinates(1, 0), kNoon);
  const auto result = town.run<CollectTapToCollectCurrencyResult>(tap);
  EXPECT_EQ(town.coins(), 313);
  EXPECT_TRUE(town.blob.DiscoveredIds.Contains("Coin"));
  EXPECT_EQ(result->CurrencyChangeEvents.at(0).SourceType, "home:BuildingHomeBasic_0");
  // The first tap has emptied the home, so a repeated one pays nothing.
  EXPECT_TRUE(town.run<CollectTapToCollectCurrencyResult>(tap)->CurrencyChangeEvents.empty());
}

}  // namespace
}  // namespace game
