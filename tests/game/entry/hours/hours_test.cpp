// The same hours, once undisturbed and once with something in between: the player must own the same afterwards.
#include "tests/game/entry/hours/hours.h"

#include "game/city/agents/city_sim.h"
#include "game/city/board/gameboard_model.h"
#include "game/entry/game_component.h"
#include "game/play/tasks/task_screens.h"

namespace game {
namespace {

// The points in play() at which a disturbance can strike. None is never reached, so the
// undisturbed run needs no function.
enum class Moment : uint8_t { None, Returned, ChestOpen, QuestReached, FairsChestOpen };
// Gets nothing but the running hours, so a disturbance can't carry anything over from one run to
// the next.
struct Disturbance {
  const char* what;
  Moment when;
  void (*happens)(Hours& hours);
};

const TileCoordinates kHome(-5, 2);

const Disturbance kDisturbances[] = {
    {"The connection is lost for an hour", Moment::Returned,
     [](Hours& hours) {
       hours.services->setUnreachable(true);
       hours.closeScreens();
       hours.leave(kHour);
       hours.closeScreens();
       hours.services->setUnreachable(false);
     }},
    {"The player opens the tasks first, and the game is killed at the chest", Moment::Returned,
     [](Hours& hours) {
       ShowDailyTasks();
       hours.awaitScreen("CollectDialog");
       hours.kill();
     }},
    {"The chest stays open for an hour", Moment::ChestOpen, [](Hours& hours) { hours.pass(kHour); }},
    {"The player leaves while the chest is open", Moment::ChestOpen, [](Hours& hours) { hours.leave(kHour); }},
    {"The player leaves just as the chest closes", Moment::ChestOpen,
     [](Hours& hours) {
       // Steps of a tenth of a second make the player leave right after the earnings stop waiting,
       // while their effects may still be under way.
       hours.back();
       while (hours.root->GameboardModel->AreOfflineEarningsWaiting()) hours.pass(0.1, 0.1);
       hours.leave(kHour);
     }},
    {"The player quits at the chest", Moment::ChestOpen,
     [](Hours& hours) {
       hours.close();
       hours.open();
     }},
    {"The game is killed at the chest", Moment::ChestOpen, [](Hours& hours) { hours.kill(); }},
    {"A new release comes in while the chest is open", Moment::ChestOpen,
     [](Hours&) { GameComponent::Instance()->SwitchToNewRelease(); }},
    {"The game is killed while a reward is on its way", Moment::QuestReached, [](Hours& hours) { hours.kill(); }},
    {"A point comes to a roof while a reward is on its way", Moment::QuestReached,
     [](Hours& hours) {
       // count() doesn't add this kind to the points, so the totals stay comparable. If the roof
       // failed to show it, it would turn up as hidden.
       hours.root->CitySim->Earnings.LeaveAtBuilding(kHome, "EPGreen", 1);
       hours.root->GameboardModel->BankEarnings();
     }},
    {"A citizen's card stays open for an hour", Moment::QuestReached,
     [](Hours& hours) {
       hours.openCitizensCard();
       // Unlike leave(), this runs the frames of the whole hour with the card open.
       hours.pass(kHour);
     }},
    {"The game is killed at a citizen's card", Moment::QuestReached,
     [](Hours& hours) {
       hours.openCitizensCard();
       hours.pass(90);  // until the services know of the quest
       hours.kill();
     }},
    {"The player visits a neighbour for an hour", Moment::QuestReached,
     [](Hours& hours) { hours.visitNeighbour(kHour); }},
    {"The player leaves while the fair's chest is open, and the game is killed at the next one", Moment::FairsChestOpen,
     [](Hours& hours) {
       hours.leave(kHour);
       hours.back();
       hours.pass(10);
       hours.kill();
     }},
};

// Until the evening. The player catches a balloon and finds points on a roof, finishes two quests, and opens the fair's
// chest.
Belongings play(const base::TempFolder& town, const Disturbance& disturbance) {
  Hours hours(&town);
  // A fixed time for the end, 12 hours after the return. A disturbance of one hour just shortens
  // the last absence, so both runs earn for equally long. Together, a run's steps must stay below
  // 12 hours.
  const base::OffsetDate evening = base::offsetNow().plusSeconds(12 * kHour);
  const auto reach = [&](Moment moment) {
    if (moment != disturbance.when) return;
    // Only the chest moments wait for the dialog; the others strike at once, whatever is on the
    // screen.
    if (moment == Moment::ChestOpen || moment == Moment::FairsChestOpen) hours.awaitScreen("CollectDialog");
    disturbance.happens(hours);
  };
  hours.open();
  // Given before the first moment, so that even the earliest disturbance meets these 300 coins and
  // 20 points.
  hours.root->CitySim->Earnings.Grant(CityEarnings::CollectReason::BALLOON_TAP, kCoin, 300);
  hours.root->CitySim->Earnings.LeaveAtBuilding(kHome, "EPYellow", 20);
  hours.root->GameboardModel->BankEarnings();
  reach(Moment::Returned);
  reach(Moment::ChestOpen);
  hours.closeScreens();
  hours.place({-6, 4}, "BuildingOffice_0");
  // No frame has run since the building was placed, so the reward is still on its way.
  reach(Moment::QuestReached);
  hours.closeScreens();
  hours.pass(120);
  hours.openFairsChest();
  reach(Moment::FairsChestOpen);
  hours.closeScreens();
  // Does nothing if the chest was collected. After a kill that came before this was saved, it
  // offers the chest again.
  hours.openFairsChest();
  hours.closeScreens();
  hours.leave((evening - base::offsetNow()).totalSeconds());
  hours.closeScreens();
  return hours.count();
}

TEST(Hours, BringTheSameWhateverComesInBetween) {
  // Small enough to notice a loss: the balloon's 300 coins or the 20 points on the roof, missing
  // or paid twice, would exceed these limits.
  constexpr int kCoinsOfTenMinutes = 40, kPointsOfTenMinutes = 8;  // by luck, a player earns more or less in between
  for (const bool hasFullPurse : {true, false}) {
    SCOPED_TRACE(hasFullPurse ? "The purse is full." : "The purse has room.");
    const auto town = foundTown(hasFullPurse);
    const Belongings undisturbed = play(*town, {"", Moment::None, {}});
    // The goals begin with the last completed quest, so this proves that the run got through both
    // quests and the comparisons below mean something.
    EXPECT_TRUE(undisturbed.goals.starts_with("Quest013")) << undisturbed.goals;
    EXPECT_EQ(undisturbed.hidden, 0);
    for (const Disturbance& disturbance : kDisturbances) {
      SCOPED_TRACE(disturbance.what);
      const Belongings disturbed = play(*town, disturbance);
      EXPECT_NEAR(disturbed.coins, undisturbed.coins, kCoinsOfTenMinutes);
      EXPECT_NEAR(disturbed.points, undisturbed.points, kPointsOfTenMinutes);
      // Luck has no part in what is hidden or in the goals, so these two must match exactly, down
      // to which tasks are paid.
      EXPECT_EQ(disturbed.hidden, 0);
      EXPECT_EQ(disturbed.goals, undisturbed.goals);
    }
  }
}

}  // namespace
}  // namespace game
