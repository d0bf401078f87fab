// The same hours, once undisturbed and once with something in between: the player must own the same afterwards.
#include "tests/game/entry/hours/hours.h"

#include "game/city/agents/city_sim.h"
#include "game/play/hud/hud_screens.h"

namespace game {
namespace {

enum class Moment : uint8_t { None, Returned, ChestOpen, QuestReached };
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
    {"The player leaves while the chest is open", Moment::ChestOpen, [](Hours& hours) { hours.leave(kHour); }},
    {"The player visits a neighbour for an hour", Moment::QuestReached,
     [](Hours& hours) { hours.visitNeighbour(kHour); }},
};

// Until the evening. The player catches a balloon and finds points on a roof, finishes two quests, and opens the fair's
// chest.
Belongings play(const base::TempFolder& town, const Disturbance& disturbance) {
  Hours hours(&town);
  const base::OffsetDate evening = base::offsetNow().plusSeconds(12 * kHour);
  const auto reach = [&](Moment moment) {
    if (moment != disturbance.when) return;
    if (moment == Moment::ChestOpen) hours.awaitScreen("CollectDialog");
    disturbance.happens(hours);
  };
  hours.open();
  hours.root->CitySim->Earnings.Grant(CityEarnings::CollectReason::BALLOON_TAP, kCoin, 300);
  hours.root->CitySim->Earnings.LeaveAtBuilding(kHome, "EPYellow", 20);
  reach(Moment::Returned);
  reach(Moment::ChestOpen);
  hours.closeScreens();
  hours.place({-6, 4}, "BuildingOffice_0");
  reach(Moment::QuestReached);
  hours.closeScreens();
  hours.pass(120);
  ShowMinigameWinnings("0", "Pachinko", {});
  hours.closeScreens();
  hours.leave((evening - base::offsetNow()).totalSeconds());
  hours.closeScreens();
  return hours.count();
}

TEST(Hours, BringTheSameWhateverComesInBetween) {
  constexpr int kAboutTenMinutes = 40, kPointsOfTenMinutes = 8;  // by luck, present players earn more or less
  for (const bool hasFullPurse : {true, false}) {
    SCOPED_TRACE(hasFullPurse ? "The purse is full." : "The purse has room.");
    const auto town = foundTown(hasFullPurse);
    const Belongings undisturbed = play(*town, {"", Moment::None, {}});
    for (const Disturbance& disturbance : kDisturbances) {
      SCOPED_TRACE(disturbance.what);
      const Belongings disturbed = play(*town, disturbance);
      EXPECT_NEAR(disturbed.coins, undisturbed.coins, kAboutTenMinutes);
      EXPECT_NEAR(disturbed.points, undisturbed.points, kPointsOfTenMinutes);
      EXPECT_EQ(disturbed.goals, undisturbed.goals);
    }
  }
}

}  // namespace
}  // namespace game
