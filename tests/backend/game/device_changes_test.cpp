/*
 * Puts a phone, and sometimes a tablet, through first logins, new content, restored backups and
 * changed clocks. A test queues actions on a device, disturbs the link, the clock or the files,
 * and synchronizes; then the number of markers shows whether an action was lost or repeated, and
 * equal checksums show that device and server hold the same city. A turned clock takes effect with
 * base::syncUtc, and a restart makes the phone rely on what it has saved. The last test needs no
 * server and cleans a filled save directly.
 */
#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include "game/data/records/project.h"
#include "game/transactions/actions/collect_bank.h"
#include "game/transactions/actions/collect_city_currency.h"
#include "game/transactions/actions/complete_project.h"
#include "game/transactions/actions/increment_session_count.h"
#include "game/transactions/actions/set_blob_flag.h"
#include "game/transactions/actions/set_city_currency_per_hour.h"
#include "game/transactions/processor/future_times.h"
#include "tests/kit/editable.h"
#include "tests/kit/game_server/world.h"

namespace backend {
namespace {

// The first session of many players: the city grows before there is an account.
TEST(FirstLogin, KeepsTheCityBuiltBeforeIt) {
  // The device id may be known already, from a stored account.
  for (const auto& [restarted, idBefore] : {std::pair(false, 0), {true, 0}, {false, 1001}}) {
    kit::World world({.seedCitizens = false});
    kit::Device& phone = world.phone;
    // The phone is already running with a player, so it has to be stopped before it can start as
    // one without an account.
    phone.kill();
    phone.player.SetValue(sdk::Pid());
    phone.id.SetValue(idBefore);
    phone.start();
    world.createPlayer(phone);
    for (int i = 0; i < 3; ++i) {
      world.clock->advance(1.0);
      world.addMarker(phone);
    }
    const auto push = [&] { return phone.processor().PushAsync().value().ResultType; };
    // Without a player nothing can be sent, and the three markers must go on waiting.
    EXPECT_EQ(push(), game::PushResultType::TransactionWantsToRetryLater);
    phone.player.SetValue(world.player);
    phone.id.SetValue(1001);
    // After a restart the waiting actions come from the files instead of from memory.
    if (restarted) phone.kill(), phone.start();
    world.addMarker(phone);
    // The order of answers matters: this push is turned away because the phone has not asked for a
    // city yet, the pull finds none, and only then may the phone's own city be stored.
    EXPECT_EQ(push(), game::PushResultType::HandledCASMismatch) << "the player may already have a city";
    EXPECT_EQ(phone.processor().PullAsync().value().ResultType, game::PullResultType::NoRemoteBlob);
    EXPECT_EQ(push(), game::PushResultType::PushedAllChanges);
    // Three markers from before the login and one from after it.
    EXPECT_EQ(world.markersOf(phone), 4);
    EXPECT_EQ(phone.blob().ComputeChecksum(), world.storedChecksum());
    EXPECT_EQ(phone.processor().PullAsync().value().ResultType, game::PullResultType::AlreadyInSync);
  }
}

// The device's clock was reset, and only the login corrects it.
TEST(FirstLogin, IsAwaitedBeforeActionsGetAnotherTime) {
  kit::World world({.seedCitizens = false});
  kit::Device& phone = world.phone;
  phone.kill();
  phone.player.SetValue(sdk::Pid());
  phone.id.SetValue(1001);
  phone.start();
  world.createPlayer(phone);
  world.addMarker(phone);
  // Reads the time of the newest waiting action. The cast gives null for an action without a time,
  // so the last one queued has to be time-based, as a marker is.
  const auto timeOfLast = [&] {
    return std::dynamic_pointer_cast<game::TimeBasedTransaction>(phone.processor().Batcher.GetLastTransaction())
        ->Timestamp;
  };
  const base::OffsetDate before = timeOfLast();
  // The clock now shows a day less than the waiting action does. A push that adjusted times before
  // it looked for a player would move that action back as well.
  world.moveClock(base::TimeSpan::exactSeconds(-24 * 3600));
  EXPECT_EQ(phone.processor().PushAsync().value().ResultType, game::PushResultType::TransactionWantsToRetryLater);
  EXPECT_EQ(timeOfLast(), before);
}

// The first device's work never arrived, and the same player has started on a second device since: the first one's
// houses must not be built over the city that exists by now.
TEST(FirstLogin, ChecksAgainWhetherTheServerHasACity) {
  kit::World world({.seedCitizens = false});
  world.createPlayer(world.phone);
  world.addMarker(world.phone);
  // From here on the phone believes that the server has no city, and the push below fails before
  // it can learn otherwise.
  EXPECT_EQ(world.phone.processor().PullAsync().value().ResultType, game::PullResultType::NoRemoteBlob);
  world.link.nextFault = [] { return kit::Link::Fault::Offline; };
  EXPECT_EQ(world.phone.processor().PushAsync().value().ResultType, game::PushResultType::Exception);
  world.link.nextFault = [] { return kit::Link::Fault::None; };
  // The tablet's city is created an hour later, so it can't be taken for the phone's.
  world.clock->advance(3600);
  world.createPlayer(world.tablet);
  for (int i = 0; i < 3; ++i) world.addMarker(world.tablet);
  world.tablet.processor().SynchronizeAsync().value();
  bool wasTold = false;
  const base::Subscription subscription = world.phone.processor().CityReturned.on([&] { wasTold = true; });
  world.phone.processor().SynchronizeAsync().value();
  EXPECT_TRUE(wasTold);
  // The three are the tablet's. The phone's own marker gives way together with its city; if both
  // were merged there would be four.
  EXPECT_EQ(world.markersOf(world.phone), 3);
  EXPECT_EQ(world.phone.blob().ComputeChecksum(), world.storedChecksum());
}

// The server has the new city, but the device doesn't know. Created again with the clock turned back, it looks like
// another city; everything done since must still be kept.
TEST(FirstLogin, RecognisesItsOwnCity) {
  kit::World world({.seedCitizens = false});
  kit::Device& phone = world.phone;
  world.createPlayer(phone);
  phone.processor().PullAsync().value();
  // The push arrives and is stored, but its answer is lost, so the phone still counts the creation
  // of the city as unsent.
  world.link.nextFault = [] { return kit::Link::Fault::ResponseLost; };
  phone.processor().PushAsync().value();
  world.link.nextFault = [] { return kit::Link::Fault::None; };
  world.clock->changeDeviceClock({-24 * base::TimeSpan::kHour});
  base::syncUtc();
  phone.kill(), phone.start();
  for (int i = 0; i < 3; ++i) world.addMarker(phone);
  // Repeats the waiting actions on the last synced state, which creates the city again, this time
  // under a clock that is a day behind.
  EXPECT_TRUE(phone.processor().LoadLastSyncedBlobAndRebaseAsync().value());
  phone.processor().SynchronizeAsync().value();
  phone.processor().SynchronizeAsync().value();
  // If the server's city were taken for a stranger's, these three would be dropped with the
  // phone's own.
  EXPECT_EQ(world.markersOf(phone), 3);
  EXPECT_EQ(phone.blob().ComputeChecksum(), world.storedChecksum());
}

// The new version has other prices, and the old one did not store yet what its actions had found.
TEST(Updates, KeepThePagesThatWereBoughtBefore) {
  kit::World world({.seedCitizens = false});
  kit::Device& phone = world.phone;
  world.createPlayer(phone);
  phone.processor().SynchronizeAsync().value();
  for (const char* page : {"ProjectWindowBoxes", "ProjectTownSquare"}) {
    // Pays for one page at a time: 70 points come in, and the page bought next uses them.
    phone.run<game::CollectCityCurrency>("0", game::CollectCityCurrency::CollectReason::NORMAL,
                                         std::vector<game::CurrencyPair>{{"Coin", 700}, {"EPGreen", 70}}, world.now());
    EXPECT_TRUE(phone.run<game::CompleteProject>("ScheduleGreen", page, world.now())->IsSuccess());
  }
  // Makes the waiting actions look like those of a version that did not store its findings.
  for (const auto& waiting : phone.processor().Batcher.AllTransactions()) waiting->Found.reset();
  // One point more than the 70 collected for the page. An action that was judged again by the new
  // price would fail, and the progress below would stay under 2.
  kit::editable<game::ProtoProjectSchedule>(*world.definitions.get({}, {}), "ScheduleGreen")->ProjectChoices[0].Points =
      71;
  EXPECT_TRUE(phone.processor().LoadLastSyncedBlobAndRebaseAsync().value());
  for (int i = 0; i < 2; ++i) phone.processor().SynchronizeAsync().value();
  EXPECT_EQ(phone.blob().ProjectScheduleProgress["ScheduleGreen"], 2);
  EXPECT_EQ(phone.blob().ComputeChecksum(), world.storedChecksum());
}

// The actions of the old version do not tell that they are late.
TEST(Updates, TurnNoPageThatAnotherDeviceHasTurned) {
  kit::World world({.seedCitizens = false});
  kit::Device& phone = world.phone;
  world.createPlayer(phone);
  phone.run<game::CollectCityCurrency>("0", game::CollectCityCurrency::CollectReason::NORMAL,
                                       std::vector<game::CurrencyPair>{{"Coin", 2000}, {"EPGreen", 70}}, world.now());
  // The phone goes first, so that its city is at the server before the tablet asks.
  for (kit::Device* device : {&phone, &world.tablet}) device->processor().SynchronizeAsync().value();
  world.tablet.processor().PullAsync().value();
  // Both devices turn the same page from the same state, and each succeeds because neither knows
  // of the other.
  for (kit::Device* device : {&phone, &world.tablet})
    EXPECT_TRUE(device->run<game::CompleteProject>("ScheduleGreen", "ProjectWindowBoxes", world.now())->IsSuccess());
  // The tablet's turn reaches the server first, which makes the phone's the late one.
  world.tablet.processor().SynchronizeAsync().value();
  for (const auto& waiting : phone.processor().Batcher.AllTransactions()) waiting->Found.reset();
  phone.processor().PullAsync().value();
  phone.processor().SynchronizeAsync().value();
  // A 2 would mean that the late action had turned the following page.
  EXPECT_EQ(phone.blob().ProjectScheduleProgress["ScheduleGreen"], 1);
}

TEST(Backups, HoldNothingThatTheServerHasNotAnswered) {
  kit::World world({.seedCitizens = false});
  kit::Device& phone = world.phone;
  world.createPlayer(phone);
  phone.processor().SynchronizeAsync().value();
  for (int i = 0; i < 3; ++i) world.addMarker(phone);
  // The answer carries at most one result, so the phone may learn less than the server has done.
  world.link.maxResults = 1;
  phone.processor().PushAsync().value();
  // The saved state is loaded and the unanswered actions are repeated on it. Had that state
  // contained one of them already, the count would be above three.
  EXPECT_TRUE(phone.processor().LoadLastSyncedBlobAndRebaseAsync().value());
  EXPECT_EQ(world.markersOf(phone), 3);
  // With full answers again, the remaining actions are settled, and they must not be counted a
  // second time.
  world.link.maxResults.reset();
  for (int i = 0; i < 2; ++i) phone.processor().SynchronizeAsync().value();
  EXPECT_EQ(world.markersOf(phone), 3);
  EXPECT_EQ(phone.blob().ComputeChecksum(), world.storedChecksum());
}

// Phones are restored from backups that are weeks old.
TEST(Backups, RepeatNothingThatWasSentSince) {
  kit::World world({.seedCitizens = false});
  kit::Device& phone = world.phone;
  world.createPlayer(phone);
  phone.processor().SynchronizeAsync().value();
  world.addMarker(phone);
  // Taken while the first marker is still unsent, so the restored phone will want to send it
  // again.
  std::map<std::string, std::string> backup;
  for (const std::string& name : base::listFiles(phone.folder.path()))
    backup[name] = base::readFile(phone.folder.file(name));
  // The first push sends the marker, and each later one sends the flag of the round before. The
  // marker is thus followed by 150 more pushes, and the server must still recognise it.
  for (int i = 0; i < 150; ++i) {
    phone.processor().PushAsync().value();
    phone.run<game::SetBlobFlag>("visits", i);
  }
  phone.processor().PushAsync().value();
  // Stopped before the files are replaced, so that the running game can't write over the backup.
  phone.kill();
  for (const auto& [name, bytes] : backup) base::writeFile(phone.folder.file(name), bytes);
  phone.start();
  world.addMarker(phone);
  phone.processor().SynchronizeAsync().value();
  // The marker from the backup counts once, and the new one is the second.
  EXPECT_EQ(world.markersOf(phone), 2);
  // The flag was last set with i at 149. The backup knows nothing of it, so it has to come from
  // the server.
  EXPECT_EQ(phone.blob().Flags["visits"], 149);
  EXPECT_EQ(phone.blob().ComputeChecksum(), world.storedChecksum());
}

// The player turns the device's clock, or its battery was empty; the server runs on the same device. The player plays
// on each time, and nothing is refused when the clock is right again.
TEST(ChangedClock, CostsThePlayerNothing) {
  // Counted in hours, like the shifts below: 8,760.
  constexpr int64_t kYear = 365 * 24;
  for (const int64_t hours : {1, 24, -1, -24, -12 * static_cast<int>(kYear)}) {
    for (const bool syncs : {false, true}) {
      SCOPED_TRACE(std::to_string(hours) + (syncs ? " hours, online" : " hours, offline"));
      kit::World world({.seedCitizens = false});
      kit::Device& phone = world.phone;
      const auto turn = [&](int64_t shift) {
        world.clock->changeDeviceClock({shift * base::TimeSpan::kHour});
        base::syncUtc();
        phone.kill(), phone.start();
      };
      // Only the shift of twelve years is beyond a year. It stands for a clock that was wrong from
      // the start, so the city itself is created under it; the others strike after the creation.
      if (hours < -kYear) turn(hours);  // before the very first start
      world.createPlayer(phone);
      if (hours >= -kYear) turn(hours);
      world.addMarker(phone);
      // Online, the server gets the marker while the clock is wrong; offline, it is sent only once
      // the clock is right.
      if (syncs) phone.processor().SynchronizeAsync().value();
      turn(-hours);
      world.addMarker(phone);
      phone.processor().SynchronizeAsync().value();
      world.addMarker(phone);
      phone.processor().SynchronizeAsync().value();
      // One marker under the wrong clock and two under the right one.
      EXPECT_EQ(world.markersOf(phone), 3);
      EXPECT_EQ(phone.blob().ComputeChecksum(), world.storedChecksum());
    }
  }
}

// The first actions of a start carry the device's time, and later ones may not be older.
TEST(ChangedClock, HoldsNothingBackOnceTheRightTimeIsKnown) {
  for (const bool isNew : {false, true}) {
    SCOPED_TRACE(isNew);
    kit::World world({.seedCitizens = false});
    kit::Device& phone = world.phone;
    if (!isNew) world.createPlayer(phone), phone.processor().SynchronizeAsync().value();
    // Taken before the clock is changed, so the server keeps the right time while the phone runs
    // an hour ahead.
    world.link.serverTime = base::utcNow();
    world.clock->changeDeviceClock({base::TimeSpan::kHour});
    base::syncUtc();
    phone.kill(), phone.start();
    if (isNew) world.createPlayer(phone);
    // The first action after the start is queued before the phone has heard from the server, so it
    // gets the hour that is too much.
    phone.run<game::IncrementSessionCount>(world.now().withOffset(120));
    phone.processor().SynchronizeAsync().value();
    world.clock->advance(1.0);
    phone.run<game::IncrementSessionCount>(world.now().withOffset(120));
    phone.processor().SynchronizeAsync().value();
    const base::OffsetDate last = phone.blob().MostRecentTransactionMap[1001];
    // If the hour had stayed in the save, this last action would have been dated after it and
    // would lie in the future.
    EXPECT_LE(last, world.now());
    // Correcting the time must leave the offset of the action as it was.
    EXPECT_EQ(last.offset, 120);
    EXPECT_EQ(phone.blob().ComputeChecksum(), world.storedChecksum());
  }
}

// The phone has no line while its clock is behind, and gives its unsent actions the wrong time.
TEST(ChangedClock, LosesNothingThatWasNotSentBefore) {
  kit::World world({.seedCitizens = false});
  kit::Device& phone = world.phone;
  world.createPlayer(phone);
  const auto syncs = [&] { phone.processor().SynchronizeAsync().value(); };
  const auto turn = [&](int64_t days) {
    world.clock->changeDeviceClock({days * base::TimeSpan::kDay});
    base::syncUtc();
    phone.kill(), phone.start();
  };
  world.addMarker(phone), syncs();
  world.clock->advance(60.0);
  // A minute later than the marker that the server has, and still unsent.
  world.addMarker(phone);
  // The phone's time is now almost three days before the last action that the server knows. The
  // failed sync below is where the waiting marker can get that time.
  turn(-3);
  world.link.nextFault = [] { return kit::Link::Fault::Offline; };
  syncs();
  turn(3);
  world.link.nextFault = [] { return kit::Link::Fault::None; };
  // The marker must get a usable time again, or it would be older than one that is already counted
  // and be refused.
  syncs();
  EXPECT_EQ(world.markersOf(phone), 2);
  EXPECT_EQ(phone.blob().ComputeChecksum(), world.storedChecksum());
  EXPECT_TRUE(phone.processor().Batcher.BatchList.Batches.empty());
}

// The server has a clock of its own. The phone's was ahead, and it has not met the server since it was started.
TEST(ChangedClock, LosesNothingThatIsSentBeforeTheRightTimeIsKnown) {
  kit::World world({.seedCitizens = false});
  kit::Device& phone = world.phone;
  world.createPlayer(phone);
  phone.processor().SynchronizeAsync().value();
  const auto turn = [&](int64_t hours) {
    world.clock->changeDeviceClock({hours * base::TimeSpan::kHour});
    base::syncUtc();
  };
  // The marker is dated five hours ahead, and the restart makes sure that the phone has no better
  // time from an earlier answer.
  turn(5);
  phone.kill(), phone.start();
  world.addMarker(phone);
  // The clock is put right when the link takes the first request: the phone has packed its action
  // by then, but the server has yet to judge it. The exchange lets this happen once, as each
  // further call would take off another five hours.
  world.link.nextFault = [&, isFirst = true]() mutable {
    if (std::exchange(isFirst, false)) turn(-5);
    return kit::Link::Fault::None;
  };
  phone.processor().SynchronizeAsync().value();
  EXPECT_EQ(world.markersOf(phone), 1);
  EXPECT_EQ(phone.blob().ComputeChecksum(), world.storedChecksum());
}

// The bank would calculate back to the day that the clock had shown, at 12,000 coins an hour.
TEST(ChangedClock, LeavesNoDebtBehind) {
  kit::World world({.seedCitizens = false});
  kit::Device& phone = world.phone;
  world.createPlayer(phone);
  const auto collects = [&] { EXPECT_TRUE(phone.run<game::CollectBank>("0", world.now())->IsSuccess()); };
  const auto syncs = [&] { phone.processor().SynchronizeAsync().value(); };
  const auto turn = [&](int64_t years) {
    world.clock->changeDeviceClock({years * 365 * base::TimeSpan::kDay});
    base::syncUtc();
  };
  phone.run<game::SetCityCurrencyPerHour>("0", std::vector<game::CurrencyPair>{{"Coin", 12000}}, world.now());
  collects(), syncs();
  // No restart here: the running game goes straight into the next year and collects, which saves
  // that date as the bank's last time.
  turn(1);
  collects(), syncs();
  const int32_t coins = phone.blob().GetInventoryAmount("Coin");
  // More than 300 coins show that the bank has paid, so there is something to lose.
  EXPECT_GT(coins, 300);
  world.clock->advance(8 * 3600.0);
  collects();  // the game is closed before this is sent
  phone.kill();
  // Reckoned back over the year, 8,760 hours at 12,000 coins would make 105,120,000 coins of debt.
  turn(-1);
  phone.start();
  world.clock->advance(60.0);
  syncs();
  // The unsent collection was made under a date that no longer holds, so it may neither add coins
  // nor take any.
  EXPECT_EQ(phone.blob().GetInventoryAmount("Coin"), coins);
  EXPECT_EQ(phone.blob().ComputeChecksum(), world.storedChecksum());
}

// All dates in a save that was written while the clock was a year ahead.
TEST(ChangedClock, LeavesNoDateInTheFuture) {
  kit::World world({.seedCitizens = false});
  game::PlayerBlob& blob = world.phone.blob();
  // Fills the save with two kinds of dates: of things that have happened, and of things that are
  // still to end. A second call replaces the values of the first, for which the list of citizen
  // actions has to be cleared.
  const auto fill = [&](const base::OffsetDate& happened, const base::OffsetDate& ends) {
    const auto cityData = std::make_shared<game::CityData>();
    cityData->LastBankTime.SetValue(happened);
    const auto site = std::make_shared<game::TileData>("BuildingHomeBasic_0", 1);
    site->ConstructionTime = ends;
    cityData->TileDict.Set(1, site);
    blob.Cities.Set("0", cityData);
    const auto task = std::make_shared<game::CitizenActionData>();
    task->EndTime = ends;
    blob.CitizenActions.Clear();
    blob.CitizenActions.Add(task);
    blob.DailyTaskStartTime.SetValue(ends);
    blob.NewProjects.set("books", happened);
    blob.LastMinigameTimes.set("drop", happened);
    blob.LastVisitTimes.set(7, happened);
    blob.MostRecentTransactionMap.Set(1001, happened);
    blob.AppRatingHistory.Set("phone", game::AppRatingData("1", happened));
    blob.SessionInfo.SessionTimestamp.SetValue(happened);
  };
  const base::OffsetDate now = world.now(), ahead = now.plus({365 * base::TimeSpan::kDay});
  // An end that is 20 hours away is ordinary, so nothing may be changed and the result is false.
  fill(now, now.plusSeconds(20 * 3600));
  EXPECT_FALSE(game::RemoveFutureTimes(blob));
  // Now each date has the same ticks, so one search of the serialized save finds whichever was
  // left.
  fill(ahead, ahead);
  EXPECT_TRUE(game::RemoveFutureTimes(blob));
  EXPECT_THAT(blob.Serialize(), testing::Not(testing::HasSubstr(std::to_string(ahead.ticks))));
  // The date must be replaced and not removed, because a building without one would no longer be
  // under construction.
  EXPECT_FALSE(blob.Cities["0"]->TileDict[1]->ConstructionTime.isNone()) << "the building is still wrapped";
}

}  // namespace
}  // namespace backend
