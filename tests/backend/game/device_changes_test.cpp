#include <gtest/gtest.h>

#include "game/data/records/project.h"
#include "game/transactions/actions/collect_bank.h"
#include "game/transactions/actions/collect_city_currency.h"
#include "game/transactions/actions/complete_project.h"
#include "game/transactions/actions/increment_session_count.h"
#include "game/transactions/actions/set_blob_flag.h"
#include "game/transactions/actions/set_city_currency_per_hour.h"
#include "game/transactions/processor/times_ahead.h"
#include "tests/kit/editable.h"
#include "tests/kit/line/world.h"

namespace backend {
namespace {

// The first session of many players: the city grows before there is an account.
TEST(FirstLogin, KeepsTheCityBuiltBeforeIt) {
  for (const bool restarted : {false, true}) {
    kit::World world({.seedCitizens = false});
    kit::Device& phone = world.Phone;
    phone.Kill();
    phone.Player.SetValue(sdk::Pid());
    phone.Id.SetValue(0);
    phone.Start();
    world.Begin(phone);
    for (int i = 0; i < 3; ++i) {
      world.Clock->advance(1.0);
      world.Mark(phone);
    }
    const auto push = [&] { return phone.Processor().PushAsync().value().ResultType; };
    EXPECT_EQ(push(), game::PushResultType::TransactionWantsToRetryLater);
    phone.Player.SetValue(world.Player);
    phone.Id.SetValue(1001);
    if (restarted) phone.Kill(), phone.Start();
    world.Mark(phone);
    EXPECT_EQ(push(), game::PushResultType::HandledCASMismatch) << "the player may already have a city";
    EXPECT_EQ(phone.Processor().PullAsync().value().ResultType, game::PullResultType::NoRemoteBlob);
    EXPECT_EQ(push(), game::PushResultType::PushedAllChanges);
    EXPECT_EQ(world.MarksOf(phone), 4);
    EXPECT_EQ(phone.Blob().ComputeChecksum(), world.StoredChecksum());
    EXPECT_EQ(phone.Processor().PullAsync().value().ResultType, game::PullResultType::AlreadyInSync);
  }
}

// The first device's work never arrived, and the same player has started on a second device since: the first one's
// houses must not be built over the city that exists by now.
TEST(FirstLogin, ChecksAgainWhetherTheServerHasACity) {
  kit::World world({.seedCitizens = false});
  world.Begin(world.Phone);
  world.Mark(world.Phone);
  EXPECT_EQ(world.Phone.Processor().PullAsync().value().ResultType, game::PullResultType::NoRemoteBlob);
  world.Line.Next = [] { return kit::Line::Trouble::Down; };
  EXPECT_EQ(world.Phone.Processor().PushAsync().value().ResultType, game::PushResultType::Exception);
  world.Line.Next = [] { return kit::Line::Trouble::None; };
  world.Clock->advance(3600);
  world.Begin(world.Tablet);
  for (int i = 0; i < 3; ++i) world.Mark(world.Tablet);
  world.Tablet.Processor().SynchronizeAsync().value();
  bool told = false;
  const base::Subscription telling = world.Phone.Processor().CityReturned.on([&] { told = true; });
  world.Phone.Processor().SynchronizeAsync().value();
  EXPECT_TRUE(told);
  EXPECT_EQ(world.MarksOf(world.Phone), 3);
  EXPECT_EQ(world.Phone.Blob().ComputeChecksum(), world.StoredChecksum());
}

// The server has the new city, but the device doesn't know. Created again with the clock turned back, it looks like
// another city; everything done since must still be kept.
TEST(FirstLogin, RecognisesItsOwnCity) {
  kit::World world({.seedCitizens = false});
  kit::Device& phone = world.Phone;
  world.Begin(phone);
  phone.Processor().PullAsync().value();
  world.Line.Next = [] { return kit::Line::Trouble::AnswerLost; };
  phone.Processor().PushAsync().value();
  world.Line.Next = [] { return kit::Line::Trouble::None; };
  world.Clock->turn({-24 * base::TimeSpan::kHour});
  base::syncUtc();
  phone.Kill(), phone.Start();
  for (int i = 0; i < 3; ++i) world.Mark(phone);
  EXPECT_TRUE(phone.Processor().LoadLastSyncedBlobAndRebaseAsync().value());
  phone.Processor().SynchronizeAsync().value();
  phone.Processor().SynchronizeAsync().value();
  EXPECT_EQ(world.MarksOf(phone), 3);
  EXPECT_EQ(phone.Blob().ComputeChecksum(), world.StoredChecksum());
}

// The new version has other prices, and the old one did not store yet what its actions had found.
TEST(Updates, KeepThePagesThatWereBoughtBefore) {
  kit::World world({.seedCitizens = false});
  kit::Device& phone = world.Phone;
  world.Begin(phone);
  phone.Processor().SynchronizeAsync().value();
  for (const char* page : {"ProjectWindowBoxes", "ProjectTownSquare"}) {
    phone.Do<game::CollectCityCurrency>("0", game::CollectCityCurrency::CollectReason::NORMAL,
                                        std::vector<game::CurrencyPair>{{"Coin", 700}, {"EPGreen", 70}}, world.Now());
    EXPECT_TRUE(phone.Do<game::CompleteProject>("ScheduleGreen", page, world.Now())->IsSuccess());
  }
  for (const auto& waiting : phone.Processor().Batcher.AllTransactions()) waiting->Found.reset();
  kit::editable<game::ProtoProjectSchedule>(*world.Shelf.Get({}, {}), "ScheduleGreen")->ProjectChoices[0].Points = 71;
  EXPECT_TRUE(phone.Processor().LoadLastSyncedBlobAndRebaseAsync().value());
  for (int i = 0; i < 2; ++i) phone.Processor().SynchronizeAsync().value();
  EXPECT_EQ(phone.Blob().ProjectScheduleProgress["ScheduleGreen"], 2);
  EXPECT_EQ(phone.Blob().ComputeChecksum(), world.StoredChecksum());
}

// The actions of the old version do not tell that they are late.
TEST(Updates, TurnNoPageThatAnotherDeviceHasTurned) {
  kit::World world({.seedCitizens = false});
  kit::Device& phone = world.Phone;
  world.Begin(phone);
  phone.Do<game::CollectCityCurrency>("0", game::CollectCityCurrency::CollectReason::NORMAL,
                                      std::vector<game::CurrencyPair>{{"Coin", 2000}, {"EPGreen", 70}}, world.Now());
  for (kit::Device* device : {&phone, &world.Tablet}) device->Processor().SynchronizeAsync().value();
  world.Tablet.Processor().PullAsync().value();
  for (kit::Device* device : {&phone, &world.Tablet})
    EXPECT_TRUE(device->Do<game::CompleteProject>("ScheduleGreen", "ProjectWindowBoxes", world.Now())->IsSuccess());
  world.Tablet.Processor().SynchronizeAsync().value();
  for (const auto& waiting : phone.Processor().Batcher.AllTransactions()) waiting->Found.reset();
  phone.Processor().PullAsync().value();
  phone.Processor().SynchronizeAsync().value();
  EXPECT_EQ(phone.Blob().ProjectScheduleProgress["ScheduleGreen"], 1);
}

TEST(Backups, HoldNothingThatTheServerHasNotAnswered) {
  kit::World world({.seedCitizens = false});
  kit::Device& phone = world.Phone;
  world.Begin(phone);
  phone.Processor().SynchronizeAsync().value();
  for (int i = 0; i < 3; ++i) world.Mark(phone);
  world.Line.MostResults = 1;
  phone.Processor().PushAsync().value();
  EXPECT_TRUE(phone.Processor().LoadLastSyncedBlobAndRebaseAsync().value());
  EXPECT_EQ(world.MarksOf(phone), 3);
  world.Line.MostResults.reset();
  for (int i = 0; i < 2; ++i) phone.Processor().SynchronizeAsync().value();
  EXPECT_EQ(world.MarksOf(phone), 3);
  EXPECT_EQ(phone.Blob().ComputeChecksum(), world.StoredChecksum());
}

// Phones are restored from backups that are weeks old.
TEST(Backups, RepeatNothingThatWasSentSince) {
  kit::World world({.seedCitizens = false});
  kit::Device& phone = world.Phone;
  world.Begin(phone);
  phone.Processor().SynchronizeAsync().value();
  world.Mark(phone);
  std::map<std::string, std::string> backup;
  for (const std::string& name : base::listFiles(phone.Folder.path()))
    backup[name] = base::readFile(phone.Folder.file(name));
  for (int i = 0; i < 150; ++i) {
    phone.Processor().PushAsync().value();
    phone.Do<game::SetBlobFlag>("visits", i);
  }
  phone.Processor().PushAsync().value();
  phone.Kill();
  for (const auto& [name, bytes] : backup) base::writeFile(phone.Folder.file(name), bytes);
  phone.Start();
  world.Mark(phone);
  phone.Processor().SynchronizeAsync().value();
  EXPECT_EQ(world.MarksOf(phone), 2);
  EXPECT_EQ(phone.Blob().Flags["visits"], 149);
  EXPECT_EQ(phone.Blob().ComputeChecksum(), world.StoredChecksum());
}

// The player turns the device's clock, or its battery was empty; the server runs on the same device. The player plays
// on each time, and nothing is refused when the clock is right again.
TEST(TurnedClock, CostsThePlayerNothing) {
  constexpr int64_t kYear = 365 * 24;
  for (const int64_t hours : {1, 24, -1, -24, -12 * static_cast<int>(kYear)}) {
    for (const bool syncs : {false, true}) {
      SCOPED_TRACE(std::to_string(hours) + (syncs ? " hours, online" : " hours, offline"));
      kit::World world({.seedCitizens = false});
      kit::Device& phone = world.Phone;
      const auto turn = [&](int64_t by) {
        world.Clock->turn({by * base::TimeSpan::kHour});
        base::syncUtc();
        phone.Kill(), phone.Start();
      };
      if (hours < -kYear) turn(hours);  // before the very first start
      world.Begin(phone);
      if (hours >= -kYear) turn(hours);
      world.Mark(phone);
      if (syncs) phone.Processor().SynchronizeAsync().value();
      turn(-hours);
      world.Mark(phone);
      phone.Processor().SynchronizeAsync().value();
      world.Mark(phone);
      phone.Processor().SynchronizeAsync().value();
      EXPECT_EQ(world.MarksOf(phone), 3);
      EXPECT_EQ(phone.Blob().ComputeChecksum(), world.StoredChecksum());
    }
  }
}

// The first actions of a start carry the device's time, and later ones may not be older.
TEST(TurnedClock, HoldsNothingBackOnceTheRightTimeIsKnown) {
  for (const bool isNew : {false, true}) {
    SCOPED_TRACE(isNew);
    kit::World world({.seedCitizens = false});
    kit::Device& phone = world.Phone;
    if (!isNew) world.Begin(phone), phone.Processor().SynchronizeAsync().value();
    world.Line.ServerTime = base::utcNow();
    world.Clock->turn({base::TimeSpan::kHour});
    base::syncUtc();
    phone.Kill(), phone.Start();
    if (isNew) world.Begin(phone);
    phone.Do<game::IncrementSessionCount>(world.Now().withOffset(120));
    phone.Processor().SynchronizeAsync().value();
    world.Clock->advance(1.0);
    phone.Do<game::IncrementSessionCount>(world.Now().withOffset(120));
    phone.Processor().SynchronizeAsync().value();
    const base::OffsetDate last = phone.Blob().MostRecentTransactionMap[1001];
    EXPECT_LE(last, world.Now());
    EXPECT_EQ(last.offset, 120);
    EXPECT_EQ(phone.Blob().ComputeChecksum(), world.StoredChecksum());
  }
}

// The phone has no line while its clock is behind, and gives its unsent actions the wrong time.
TEST(TurnedClock, LosesNothingThatWasNotSentBefore) {
  kit::World world({.seedCitizens = false});
  kit::Device& phone = world.Phone;
  world.Begin(phone);
  const auto syncs = [&] { phone.Processor().SynchronizeAsync().value(); };
  const auto turn = [&](int64_t days) {
    world.Clock->turn({days * base::TimeSpan::kDay});
    base::syncUtc();
    phone.Kill(), phone.Start();
  };
  world.Mark(phone), syncs();
  world.Clock->advance(60.0);
  world.Mark(phone);
  turn(-3);
  world.Line.Next = [] { return kit::Line::Trouble::Down; };
  syncs();
  turn(3);
  world.Line.Next = [] { return kit::Line::Trouble::None; };
  syncs();
  EXPECT_EQ(world.MarksOf(phone), 2);
  EXPECT_EQ(phone.Blob().ComputeChecksum(), world.StoredChecksum());
  EXPECT_TRUE(phone.Processor().Batcher.BatchList.Batches.empty());
}

// The server has a clock of its own. The phone's was ahead, and it has not met the server since it was started.
TEST(TurnedClock, LosesNothingThatIsSentBeforeTheRightTimeIsKnown) {
  kit::World world({.seedCitizens = false});
  kit::Device& phone = world.Phone;
  world.Begin(phone);
  phone.Processor().SynchronizeAsync().value();
  const auto turn = [&](int64_t hours) {
    world.Clock->turn({hours * base::TimeSpan::kHour});
    base::syncUtc();
  };
  turn(5);
  phone.Kill(), phone.Start();
  world.Mark(phone);
  world.Line.Next = [&, isFirst = true]() mutable {
    if (std::exchange(isFirst, false)) turn(-5);
    return kit::Line::Trouble::None;
  };
  phone.Processor().SynchronizeAsync().value();
  EXPECT_EQ(world.MarksOf(phone), 1);
  EXPECT_EQ(phone.Blob().ComputeChecksum(), world.StoredChecksum());
}

// The bank would calculate back to the day that the clock had shown, at 12,000 coins an hour.
TEST(TurnedClock, LeavesNoDebtBehind) {
  kit::World world({.seedCitizens = false});
  kit::Device& phone = world.Phone;
  world.Begin(phone);
  const auto collects = [&] { EXPECT_TRUE(phone.Do<game::CollectBank>("0", world.Now())->IsSuccess()); };
  const auto syncs = [&] { phone.Processor().SynchronizeAsync().value(); };
  const auto turn = [&](int64_t years) {
    world.Clock->turn({years * 365 * base::TimeSpan::kDay});
    base::syncUtc();
  };
  phone.Do<game::SetCityCurrencyPerHour>("0", std::vector<game::CurrencyPair>{{"Coin", 12000}}, world.Now());
  collects(), syncs();
  turn(1);
  collects(), syncs();
  const int32_t coins = phone.Blob().GetInventoryAmount("Coin");
  EXPECT_GT(coins, 300);
  world.Clock->advance(8 * 3600.0);
  collects();  // the game is closed before this is sent
  phone.Kill();
  turn(-1);
  phone.Start();
  world.Clock->advance(60.0);
  syncs();
  EXPECT_EQ(phone.Blob().GetInventoryAmount("Coin"), coins);
  EXPECT_EQ(phone.Blob().ComputeChecksum(), world.StoredChecksum());
}

// All dates in a save that was written while the clock was a year ahead.
TEST(TurnedClock, LeavesNoDateInTheFuture) {
  kit::World world({.seedCitizens = false});
  game::PlayerBlob& save = world.Phone.Blob();
  const auto fill = [&](const base::OffsetDate& happened, const base::OffsetDate& ends) {
    const auto city = std::make_shared<game::CityData>();
    city->LastBankTime.SetValue(happened);
    const auto site = std::make_shared<game::TileData>("BuildingHomeBasic_0", 1);
    site->ConstructionTime = ends;
    city->TileDict.Set(1, site);
    save.Cities.Set("0", city);
    const auto task = std::make_shared<game::CitizenActionData>();
    task->EndTime = ends;
    save.CitizenActions.Clear();
    save.CitizenActions.Add(task);
    save.DailyTaskStartTime.SetValue(ends);
    save.NewProjects.set("books", happened);
    save.LastMinigameTimes.set("drop", happened);
    save.LastVisitTimes.set(7, happened);
    save.MostRecentTransactionMap.Set(1001, happened);
    save.AppRatingHistory.Set("phone", game::AppRatingData("1", happened));
    save.SessionInfo.SessionTimestamp.SetValue(happened);
  };
  const base::OffsetDate now = world.Now(), ahead = now.plus({365 * base::TimeSpan::kDay});
  fill(now, now.plusSeconds(20 * 3600));
  EXPECT_FALSE(game::ForgetTimesAhead(save));
  fill(ahead, ahead);
  EXPECT_TRUE(game::ForgetTimesAhead(save));
  EXPECT_EQ(save.Serialize().find(std::to_string(ahead.ticks)), std::string::npos) << save.Serialize();
  EXPECT_FALSE(save.Cities["0"]->TileDict[1]->ConstructionTime.isNone()) << "the building is still wrapped";
}

}  // namespace
}  // namespace backend
