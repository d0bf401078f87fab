#include <gtest/gtest.h>

#include "base/tasks/clock.h"
#include "game/data/records/loot.h"
#include "game/transactions/actions/increment_session_count.h"
#include "tests/kit/changed_save.h"
#include "tests/kit/district/district.h"

namespace game {
namespace {

using kit::District;

struct CityAfterAbsence : District {
  explicit CityAfterAbsence(base::TimeSpan away, bool asks)
      : District({"H#S"}, [](ContentMaker& content) {
          for (const char* id : {"Coin", "Cone", "EPGreen"}) content.add<ProtoCityItem>(id);
        }) {
    PlayerBlob& blob = device.blob();
    CityData& cityData = *blob.Cities["0"];
    cityData.AverageCurrencyPerHour.Set("Cone", 100);
    cityData.LastBankTime.SetValue(base::offsetNow().plus(base::TimeSpan{-away.ticks}));
    blob.Flags.Set("offlinecollect", asks);
    kit::acceptSave(device.processor());
  }
  int32_t cones() { return device.blob().GetInventoryAmount("Cone"); }
  void earnCones(int32_t amount) {
    sim.Earnings.Earn({at(2, 0)}, "Cone", static_cast<float>(amount));
    sim.Earnings.CollectAccumulatedGold();
  }
};

TEST(Offline, PaysWhatTheCityHasEarnedMeanwhile) {
  const std::pair<double, int32_t> cases[] = {{290, 0}, {300, 0}, {3600, 100}, {86400, 2400}};
  for (const auto& [seconds, paid] : cases) {
    CityAfterAbsence city(base::TimeSpan::exactSeconds(seconds), false);
    int32_t reported = 0;
    const auto subscription =
        city.board.OfflineEarningsBanked.on([&](const auto& earned) { reported += earned.valueOr("Cone", 0); });
    city.reloadBoard();
    city.board.BankGoldOffline();
    EXPECT_EQ(city.cones(), paid) << seconds;
    EXPECT_EQ(reported, paid) << seconds;
  }
}

// The game notices the sleep only afterwards, and a coin from before is still in the air.
TEST(Offline, PaysForTheSleepOfALaptop) {
  CityAfterAbsence city(base::TimeSpan::exactSeconds(0), false);
  city.reloadBoard();
  city.systems.Update(0.1f);
  city.sim.Earnings.Earn({District::at(2, 0)}, "Cone", 5);
  city.stage.clock->advance(7200);
  city.systems.OnPaused();
  city.systems.OnResumed();
  EXPECT_EQ(city.cones(), 205);
}

TEST(Offline, TheStreetsChangeMeanwhile) {
  CityAfterAbsence city(base::TimeSpan::exactSeconds(0), true);
  const auto subscription = city.board.OfflineEarningsFound.on([](const std::string&) {});
  city.reloadBoard();
  city.systems.Update(0.1f);
  bool hasArrived = false;
  city.sim.Trips.Timeline.Insert(20, [&] { hasArrived = true; });
  city.systems.OnPaused();
  city.stage.clock->advance(7200);
  city.systems.OnResumed();
  city.systems.Update(0.1f);
  EXPECT_TRUE(hasArrived) << "cars and people would be where they were hours ago";
}

// The player is asked to collect the earnings; whatever happens then, they are paid once.
TEST(Offline, WaitsForThePlayerAndIsPaidOnce) {
  CityAfterAbsence city(base::TimeSpan::exactSeconds(7200), true);
  std::vector<std::string> questions;
  const auto foundSubscription =
      city.board.OfflineEarningsFound.on([&](const std::string& id) { questions.push_back(id); });
  const auto bankedSubscription = city.board.OfflineEarningsBanked.on(
      [](const auto&) { ADD_FAILURE() << "the player already saw these earnings when collecting them"; });
  city.reloadBoard();
  EXPECT_EQ(questions.size(), 1u);
  city.earnCones(5);
  EXPECT_EQ(city.cones(), 0) << "the bank pays for this";
  EXPECT_EQ(city.board.GetInventoryObservable("Cone").Value(), 0) << "the counter would fall again";
  city.sim.Earnings.Grant(CollectCityCurrency::CollectReason::CAR_TAP, "Cone", 7);
  city.sim.Earnings.CollectAccumulatedGold();
  EXPECT_EQ(city.cones(), 7) << "what the player has caught would be lost if the game ended now";
  // The game ends on that screen, and starts again.
  city.board.BankGoldOffline();
  EXPECT_EQ(questions.size(), 2u);
  city.sim.Earnings.Earn({District::at(2, 0)}, "Cone", 9);  // a part of the offline earnings
  city.board.CollectBankAction("0", base::offsetNow()).value();
  EXPECT_EQ(city.cones(), 207);
  city.board.BankGoldOffline();
  EXPECT_EQ(questions.size(), 2u);
  city.earnCones(5);
  EXPECT_EQ(city.cones(), 212);
  city.stage.clock->advance(7200);
  city.board.BankGoldOffline();
  city.board.CollectBankAction("elsewhere", base::offsetNow()).value();
  city.earnCones(5);
  EXPECT_EQ(city.cones(), 217) << "after a refusal, the city must continue to earn";
}

// The city stands still behind a citizen's card, or while the game is closed. Two minutes are too short for a chest,
// but they are paid with the next absence.
TEST(Offline, PaysForEachPauseOnce) {
  CityAfterAbsence city(base::TimeSpan::exactSeconds(0), false);
  city.device.blob().Cities["0"]->AverageCurrencyPerHour.Set("Cone", 3600);
  kit::acceptSave(city.device.processor());
  city.reloadBoard();
  city.systems.Update(0);  // with the time that nobody has seen
  int32_t earned = 0;
  const auto run = [&](int seconds) {
    for (int i = 0; i < seconds; ++i) {
      city.stage.frame(1);
      city.systems.Update(1);
      city.earnCones(1);
      ++earned;
    }
  };
  const auto pause = [&](double seconds) {
    const base::Hold card = city.sim.Pause();
    city.stage.clock->advance(seconds);
  };
  run(10);
  for (int i = 0; i < 2; ++i) {
    pause(120);
    run(10);
  }
  EXPECT_EQ(city.cones(), earned);
  pause(7200);
  EXPECT_EQ(city.cones(), earned += 2 * 120 + 7200);
  run(10);
  city.stage.clock->advance(200);
  city.board.BankGoldOffline();  // the player has left the game shortly
  run(10);
  EXPECT_EQ(city.cones(), earned);
  city.stage.clock->advance(200);
  city.board.BankGoldOffline();
  EXPECT_EQ(city.cones(), earned += 400);
}

// On a slow device, game time falls behind the clock. A glance at another window then brings no chest.
TEST(Offline, ASlowDeviceIsNoAbsence) {
  CityAfterAbsence city(base::TimeSpan::exactSeconds(0), false);
  city.reloadBoard();
  city.stage.app->time().maxAdvance = 1.0 / 60;
  for (int i = 0; i < 20 * 60 * 15; ++i) {
    city.stage.frame(1.0 / 15);
    city.systems.Update(engine::frameSeconds());
    if (i % 100 == 0) city.earnCones(1);
  }
  const int32_t earned = city.cones();
  city.board.BankGoldOffline();
  EXPECT_EQ(city.cones(), earned);
}

// The player closes the game before the chest opens, and the device's clock is set back.
TEST(Offline, PaysTheHoursBeforeAClockWasSetBack) {
  CityAfterAbsence city(base::TimeSpan::exactSeconds(3000), false);
  city.device.run<IncrementSessionCount>(base::offsetNow());
  city.stage.clock->changeDeviceClock({-45 * base::TimeSpan::kMinute});
  base::syncUtc();
  city.reloadBoard();  // only five minutes after the last banking
  city.earnCones(1);
  city.stage.clock->changeDeviceClock({45 * base::TimeSpan::kMinute});
  base::syncUtc();
  city.stage.clock->advance(600);
  city.board.BankGoldOffline();
  EXPECT_EQ(city.cones(), 1 + 100);
}

// What waits for a tap by day is in the chest, too.
TEST(Offline, LeavesNothingOnRoofsThatTheChestIncludes) {
  CityAfterAbsence city(base::TimeSpan::exactSeconds(7200), true);
  const auto subscription = city.board.OfflineEarningsFound.on([](const std::string&) {});
  city.device.blob().Cities["0"]->AverageCurrencyPerHour.Set("EPGreen", 100);
  kit::acceptSave(city.device.processor());
  city.reloadBoard();
  const auto& roofs = city.device.blob().Cities["0"]->TapToCollect;
  const auto earn = [&] {
    city.sim.Earnings.Earn({District::at(0, 0)}, "EPGreen", 4);
    city.sim.Earnings.CollectAccumulatedGold();
  };
  earn();
  EXPECT_EQ(roofs.size(), 0u);
  city.board.CollectBankAction("0", base::offsetNow()).value();
  earn();
  EXPECT_EQ(roofs.size(), 1u);
}

// Another device has collected them meanwhile, so nobody will ask here any more.
TEST(Offline, TheCityEarnsAgainOnceItsBankIsEmpty) {
  CityAfterAbsence city(base::TimeSpan::exactSeconds(7200), true);
  const auto subscription = city.board.OfflineEarningsFound.on([](const std::string&) {});
  city.reloadBoard();
  ASSERT_TRUE(city.board.AreOfflineEarningsWaiting());
  city.device.blob().Cities["0"]->LastBankTime.SetValue(base::offsetNow());
  kit::acceptSave(city.device.processor());
  city.reloadBoard();
  city.earnCones(5);
  EXPECT_EQ(city.cones(), 5);
}

// What a neighbour's city earns during a visit is not the player's, and must not make the bank forget what it owes.
TEST(Offline, PaysForTheTimeOfAVisit) {
  CityAfterAbsence city(base::TimeSpan::exactSeconds(60), false);
  city.reloadBoard();
  const auto neighbour = std::make_shared<PlayerBlob>(0, &city.db);
  const auto theirs = std::make_shared<CityData>();
  theirs->TileDict.Set(District::at(2, 0), std::make_shared<TileData>("BuildingShop", 1));
  city.board.Visit(sdk::Pid(int64_t{42}), neighbour, "0", theirs);
  city.earnCones(5);
  city.sim.Earnings.Earn({District::at(2, 0)}, "Cone", 5);  // still to be banked when the visit ends
  CityData& mine = *city.device.blob().Cities["0"];
  mine.LastBankTime.SetValue(base::offsetNow().plusSeconds(-7200));
  kit::acceptSave(city.device.processor());
  city.board.EndVisit();
  EXPECT_EQ(city.cones(), 200);
}

// Holds a like that another player has left in the city.
struct Guestbook final : kit::NoServices {
  std::function<void()> onRead = [] {};
  const sdk::BlobDataResult text = sdk::BlobDataResult::Success({"~1|0|1|42|0,0,like", sdk::Cas{1}});
  base::Task<sdk::BlobDataResult> GetBlob(sdk::BlobId, sdk::BlobType, std::optional<sdk::Cas>) override {
    onRead();
    return base::finished(text);
  }
  base::Task<sdk::MultiBlobDataResult> GetBlobs(std::vector<sdk::BlobId> ids, bool, bool) override {
    sdk::BlobDataResults results;
    for (const sdk::BlobId& id : ids) results.set(id, text);
    return base::finished(sdk::MultiBlobDataResult::Success(results));
  }
};

TEST(Offline, ALikeIsNotLostIfThePlayerVisitsANeighbourMeanwhile) {
  const auto guestbook = std::make_shared<Guestbook>();
  struct LikedCity : District {
    explicit LikedCity(const std::shared_ptr<Guestbook>& guestbook)
        : District({"H"}, [&](ContentMaker&) { device.services = guestbook; }) {}
  } city(guestbook);
  CitySession session = city.systems.Session;
  session.Storage = guestbook.get();
  session.LocalPlayer = [&] { return city.device.player.Value(); };
  OfflineProgress offline(session, city.board, city.board);
  const auto theirs = std::make_shared<CityData>();
  theirs->Salt = 7;  // likes are only valid with the salt of their city
  guestbook->onRead = [&] {
    city.board.Visit(sdk::Pid(int64_t{42}), std::make_shared<PlayerBlob>(0, &city.db), "0", theirs);
  };
  offline.BankGoldOffline();
  ASSERT_TRUE(city.board.IsVisiting());
  city.board.EndVisit();
  guestbook->onRead = [&] { city.stage.clock->advance(7 * 86400); };
  offline.BankGoldOffline();
  EXPECT_EQ(city.device.blob().Cities["0"]->VisitIndex, 0) << "the new week's list has another length";
  guestbook->onRead = [] {};
  offline.BankGoldOffline();
  EXPECT_EQ(city.device.blob().Cities["0"]->VisitData.Count(), 1);
}

}  // namespace
}  // namespace game
