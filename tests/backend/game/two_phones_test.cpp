// A player plays for weeks with two phones, in turn and at the same time, on a bad line. A ledger holds what the phones
// have accepted. In the end every house still stands or was merged, sold or built over by its owner, and everything
// else was counted exactly once.
#include <gtest/gtest.h>

#include <set>

#include "base/data/random.h"
#include "game/data/records/project.h"
#include "game/data/save/paid_tasks.h"
#include "game/transactions/actions/acknowledge_contest.h"
#include "game/transactions/actions/acknowledge_minigame_result.h"
#include "game/transactions/actions/advance_population.h"
#include "game/transactions/actions/collect_bank.h"
#include "game/transactions/actions/collect_city_currency.h"
#include "game/transactions/actions/collect_critter.h"
#include "game/transactions/actions/complete_daily_task.h"
#include "game/transactions/actions/complete_project.h"
#include "game/transactions/actions/merge_tiles.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/actions/refresh_daily_tasks.h"
#include "game/transactions/actions/set_city_currency_per_hour.h"
#include "game/transactions/actions/set_minigame_result.h"
#include "game/transactions/actions/upgrade_building.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/game_server/world.h"
#include "tests/kit/seeds.h"

namespace backend {
namespace {

using namespace game;
using Fault = kit::Link::Fault;

// Plays sessions on two phones and writes down beside the game what they accepted: named houses,
// markers, animals, prizes, pages, tasks and seconds of income. Each helper runs an action and
// then updates the matching record, so an action outside these helpers would make the records
// wrong. Saves from the server come in through `pullAndCheck`, which decides whether a vanished
// house has a good reason. After the last session the caller must sync without faults, and `check`
// then compares the records with the save.
class Ledger : public kit::World {
 public:
  explicit Ledger(uint64_t seed) : random_(seed) {
    sdk::Config::SetCurrent(std::make_shared<sdk::Config>());  // refusals are expected
    createPlayer(phone);
    // The city earns one `kSecond` a second.
    phone.run<SetCityCurrencyPerHour>("0", std::vector<CurrencyPair>{{kSecond, 3600}}, now());
    syncWithoutFaults();
    // The first 40 empty plots are for houses and the next 5 for parks. The lists share no plot,
    // so building houses can't cover a park.
    for (const auto& [index, tile] : phone.blob().Cities["0"]->TileDict) {
      if (!tile->IsEmptyPlot()) continue;
      if (plots_.size() < 40)
        plots_.push_back(index);
      else if (parkPlots_.size() < 5)
        parkPlots_.push_back(index);
    }
    // The parks are put straight into the server's save, so the phone has to sync before it can
    // place them.
    server.edit(player, [](PlayerBlob& blob) { blob.Storage.Set(kPark, 2); });
    syncWithoutFaults();
    for (int32_t park = 0; park < 2; ++park) {
      const TileCoordinates coordinates(parkPlots_[park]);
      // Parks count down from -1 while houses count up from 1, so a park and a house don't get the
      // same number.
      phone.run<ModifyCity>("0", std::vector{ModifyCityAction{coordinates.x, coordinates.y,
                                                              std::make_shared<TileData>(kPark, --lastParkSeed_)}});
    }
    syncWithoutFaults();
    // The limit and the faults begin after the setup, which must succeed on both devices.
    link.maxActions = static_cast<size_t>(random_.between(2, 100));
    link.nextFault = [this] {
      return random_.between(0, 5) ? Fault::None : Fault(random_.between(0, kit::Link::kFaults));
    };
  }

  void play(int sessions) {
    for (int i = 0; i < sessions; ++i) {
      kit::Device& first = random_.between(0, 2) ? phone : tablet;
      kit::Device& second = otherDevice(first);
      const bool together = random_.between(0, 4) == 0, online = random_.between(0, 3) > 0;
      // One session in eight may have a wrong clock, up to 48 * 19 = 912 hours off in either
      // direction. It has to wait until the server has met the right clock again, so that two
      // wrong clocks don't follow each other unseen.
      const int32_t wrong =
          random_.between(0, 8) || !knowsTime_ ? 0 : random_.between(-48, 49) * random_.between(1, 20);
      moveClockByHours(wrong);
      if (online) sync(first);
      // The length of the session is measured by the steady clock, since the clock on display may
      // be wrong.
      const base::TimeSpan start = base::steadyNow();
      // If an earlier wrong clock ran ahead, the phone has already paid up to that time. This
      // session's seconds then lie in a stretch that was paid before.
      const bool paidBefore = shownSeconds() < latestShownSeconds_;
      collectBank(first);
      if (together) collectBank(second);
      for (int step = random_.between(1, 25); step-- > 0;) {
        clock->advance(random_.between(100, 20000) / 1000.0);
        kit::Device& device = together && random_.between(0, 2) ? second : first;
        playRandomStep(device);
        if (testing::Test::HasFatalFailure()) return;
        if (online && random_.between(0, 6) == 0) sync(device);
      }
      // The seconds since the last payment are collected before a guest can play or the phone is
      // killed. The time after that belongs to the bank.
      collectEarnings(first);
      if (together) collectEarnings(second);
      if (random_.between(0, 8) == 0) letGuestPlay(first);
      if (random_.between(0, 4) == 0) playLesson(first);
      if (online) sync(first);  // as at every pause
      // This must be noted while the wrong clock is still set, as the bank has paid up to that
      // time.
      latestShownSeconds_ = std::max(latestShownSeconds_, shownSeconds());
      // Up to two extra payments are allowed. If both phones play offline for 300 seconds,
      // `extraPaidSeconds_` grows by 600; one phone online with the right clock adds nothing.
      const int timesCounted = together + (!online || wrong != 0 || paidBefore);
      extraPaidSeconds_ += timesCounted * (base::steadyNow() - start).totalSeconds();
      moveClockByHours(-wrong);
      // A sync during this session may have set `knowsTime_`, but with a wrong clock. It has to be
      // cleared again until a later session syncs by the right one.
      knowsTime_ = knowsTime_ && wrong == 0;
      if (random_.between(0, 3) == 0) first.kill(), first.start();
      // The absence lasts from one minute to almost 30 hours, and the next `collectBank` pays for
      // it.
      clock->advance(random_.between(60, 30 * 3600) * 1.0);
    }
    // `check` measures up to `LastBankTime`, so the last payment must be made after the clock has
    // been set right.
    collectBank(phone);  // by the right clock
  }

  double shownSeconds() const { return (now() - beganAt_).totalSeconds(); }

  // The player sets the clock of both phones.
  void moveClockByHours(int32_t hours) {
    if (hours == 0) return;
    // Late messages arrive before the clock is moved, so that they are not received under a clock
    // they were not sent by.
    link.deliverLate();
    moveClock({hours * base::TimeSpan::kHour});
  }

  void syncWithoutFaults() {
    // The faults are taken out for the time of these syncs and put back afterwards, so this can be
    // called in the middle of a test.
    const auto next = std::exchange(link.nextFault, [] { return Fault::None; });
    // One round is not enough: the phone syncs before the tablet and would miss what the tablet
    // sends after it.
    for (int i = 0; i < 3; ++i) {
      for (kit::Device* device : {&phone, &tablet}) sync(*device);
    }
    link.nextFault = next;
  }

  void check() {
    for (kit::Device* device : {&phone, &tablet}) {
      EXPECT_EQ(device->blob().ComputeChecksum(), storedChecksum());
      EXPECT_TRUE(device->processor().Batcher.BatchList.Batches.empty());
    }
    const PlayerBlob& blob = phone.blob();
    std::map<std::string, int> houseCounts;
    for (const auto& [index, tile] : blob.Cities["0"]->TileDict) {
      // The name in `PaletteId` stays with a house when it is moved, so it can be found on any
      // plot.
      if (tile->PaletteId && tile->PaletteId->starts_with("house ")) ++houseCounts[*tile->PaletteId];
    }
    for (const std::string& house : acceptedHouses_) {
      EXPECT_LE(houseCounts[house], 1) << house << " stands twice:" << houseStories_[house];
      // A house in `removedHouses_` may be gone or may still stand once, since the other phone can
      // have decided otherwise. It still may not stand twice.
      const bool isLost = houseCounts[house] == 0 && !removedHouses_.contains(house);
      EXPECT_FALSE(isLost) << house << " is lost:" << houseStories_[house];
    }
    int32_t animals = 0;
    for (const int32_t plot : parkPlots_)
      animals += tile(phone, plot).Xp + (tile(phone, plot).Id == kGrownPark ? kAnimalsToGrow : 0);
    EXPECT_EQ(animals, animalCount_);
    EXPECT_EQ(markersOf(phone), markerCount_);
    for (const auto& [guest, markers] : markersByGuest_) {
      // The guests are not logged in now, so their saves are read on the server.
      server.edit(guest, [markers = markers](const PlayerBlob& blob) {
        EXPECT_EQ(blob.GetInventoryAmount("Marker"), markers);
      });
    }
    for (const auto& [schedule, pages] : completedPages_) {
      // Pages are kept in a set: if both phones completed page 2, it must have moved the progress
      // by one.
      EXPECT_EQ(blob.ProjectScheduleProgress[schedule], static_cast<int32_t>(pages.size())) << schedule;
    }
    // The comparison gives 0 or 1: the town square must be there exactly once when two pages or
    // more of this schedule are done.
    EXPECT_EQ(blob.GetStorageAmount("BuildingTownSquare"), completedPages_["ScheduleGreen"].size() > 1);
    EXPECT_EQ(blob.GetStorageAmount(AcknowledgeContest::Trophy), static_cast<int32_t>(acknowledgedContests_.size()));
    EXPECT_EQ(blob.PopulationMilestoneIndex.Value(), lastMilestone_);
    int32_t won = blob.GetInventoryAmount(kPrize);
    // Prizes that still wait at a fair are won too; without them the sum would depend on the last
    // acknowledgement.
    for (const auto& [fair, prizes] : blob.Minigames) won += prizes->at(kPrize).Value();
    EXPECT_EQ(won, wonPrizes_);
    const int32_t today = PaidTasks::DayOf(blob);
    for (const auto& [day, task] : paidTasks_) {
      // Days more than ten days back are not checked.
      if (day < PaidTasks::DayOf(now()) - 10) continue;
      // The blob's current day has its tasks at hand; a past day has one flag with a bit for each
      // task. A flag of 5 is binary 101, so tasks 0 and 2 were paid and task 1 was not.
      const bool paid = day == today ? blob.DailyTasks[task]->Collected.Value()
                                     : blob.GetFlag("PaidTasks_" + std::to_string(day)) >> task & 1;
      EXPECT_TRUE(paid) << "task " << task << " of day " << day;
    }
    // When both phones play at the same time, both earn.
    const base::OffsetDate banked = blob.Cities["0"]->LastBankTime.Value();
    const double passed = (banked - beganAt_).totalSeconds(), paid = blob.Inventory[kSecond];
    // One second for each bank payment is allowed for rounding, and 60 more. After 100000 seconds
    // and 200 payments, at least 99740 must have been paid.
    EXPECT_GE(paid, passed - bankPayments_ - 60);
    // Seconds paid in advance by a clock that ran ahead are no error, so the later of the two
    // times counts.
    EXPECT_LE(paid, std::max(passed, latestShownSeconds_) + extraPaidSeconds_ + bankPayments_ + 1000);
  }

 private:
  static constexpr const char *kHome = "BuildingHomeBasic_0", *kSecond = "EPWhite", *kPark = "BuildingPark_0",
                              *kGrownPark = "BuildingPark_1", *kPrize = "Rep";
  static constexpr int32_t kAnimalsToGrow = 8;  // animals

  // The reference points into the device's save. Read the tile again after an action or a sync, or
  // clone it before.
  const TileData& tile(kit::Device& device, int32_t index) { return *device.blob().Cities["0"]->TileDict[index]; }
  // Empty plots and other tiles without a name give an empty text, which the records must not take
  // for a house.
  std::string houseOn(kit::Device& device, int32_t index) { return tile(device, index).PaletteId.value_or(""); }
  kit::Device& otherDevice(const kit::Device& device) { return &device == &phone ? tablet : phone; }
  int32_t randomPlot() { return plots_[random_.between(0, static_cast<int32_t>(plots_.size()))]; }

  void recordHouseEvent(kit::Device& device, const std::string& house, const char* event, int32_t plot) {
    houseStories_[house] += "\n" + base::toText(now()) + (&device == &phone ? " phone " : " tablet ") + event + " " +
                            TileCoordinates(plot).ToString();
  }

  void sync(kit::Device& device) {
    pullAndCheck(device, [&] {
      // Its own changes are sent first, so that the save which comes back can contain them.
      device.processor().SynchronizeAsync().value();
      return device.processor().PullAsync().value().ResultType != PullResultType::Exception;
    });
  }

  // The server's save may remove only new houses from the phone, on plots where the other phone was faster. `pull`
  // answers whether that save has come.
  void pullAndCheck(kit::Device& device, const std::function<bool()>& pull) {
    std::map<std::string, int32_t> before;
    if (device.blob().Cities.ContainsKey("0")) {
      for (const int32_t plot : plots_) before[houseOn(device, plot)] = plot;
    }
    // A save says something about new houses just when it has come and nothing waits to be sent.
    // After a lost answer the houses stay in `unsentHouses_`.
    const bool isSent = pull() && !device.processor().Batcher.GetFirstTransaction();
    knowsTime_ = knowsTime_ || isSent;
    // All plots are searched, as a house that has only moved is not missing. What remains in
    // `before` has vanished with this pull.
    for (const int32_t plot : plots_) {
      before.erase(houseOn(device, plot));
      if (isSent) unsentHouses_.erase(houseOn(device, plot));
    }
    for (const auto& [house, plot] : unsentHouses_) {
      // Something else stands where the new house was first put, so the other phone was faster.
      // This is remembered, because the house may vanish in a later pull.
      if (!tile(device, plot).IsEmptyPlot() && houseOn(device, plot) != house) displacedHouses_.insert(house);
    }
    for (const auto& [house, plot] : before) {
      recordHouseEvent(device, house,
                       ("sees " + *tile(device, plot).Id + " " + houseOn(device, plot) + " instead at").c_str(), plot);
      // A missing house is excused if the server may not have had it yet and its plot was taken,
      // even if that plot is empty again by now. Any other missing house stays out of
      // `removedHouses_`, and `check` reports it as lost.
      if (unsentHouses_.contains(house) &&
          (displacedHouses_.contains(house) || plotsBuiltElsewhere_[&device].contains(unsentHouses_[house])))
        removedHouses_.insert(house);
    }
    // Once this phone has sent everything and seen the save, and the other has nothing waiting,
    // neither can be surprised by older buildings. This comes after the loop above, which still
    // needs the plots.
    if (isSent && !otherDevice(device).processor().Batcher.GetFirstTransaction()) plotsBuiltElsewhere_[&device].clear();
  }

  // Changes all plots of the plan in one action and then updates the records. A swap has to be one
  // action, or a house would be missing between its halves.
  void placeTiles(kit::Device& device, const std::map<int32_t, std::shared_ptr<TileData>>& plan) {
    std::vector<ModifyCityAction> changes;
    std::set<std::string> before, after;
    for (const auto& [index, data] : plan) {
      const TileCoordinates coordinates(index);
      changes.push_back({coordinates.x, coordinates.y, data});
      // The old names are read before the action runs, as it replaces the tiles.
      before.insert(houseOn(device, index));
      after.insert(data->PaletteId.value_or(""));
    }
    ASSERT_TRUE(device.run<ModifyCity>("0", std::move(changes))->IsSuccess());
    for (const auto& [index, data] : plan) {
      const std::string house = data->PaletteId.value_or("");
      recordHouseEvent(device, house, "puts it to", index);
      // An accepted house keeps the plot where it was first built, even if it moves before it is
      // sent. That first plot is the one on which the other phone can be faster.
      if (!acceptedHouses_.contains(house)) unsentHouses_[house] = index;
      if (!data->IsEmptyPlot()) plotsBuiltElsewhere_[&otherDevice(device)].insert(index);
    }
    for (const std::string& house : before) {
      // A house is gone if it stood on one of these plots and is on none of them now. A swap of A
      // and B has both names on both sides and removes nothing; a sale has just an empty name
      // afterwards.
      if (!after.contains(house)) removedHouses_.insert(house);
    }
    // The empty name must not become an accepted house, or `check` would look for it. In the other
    // records it does no harm, as `check` asks them about accepted houses.
    after.erase("");
    acceptedHouses_.insert(after.begin(), after.end());
  }

  // Pays for the absence. From then on, `collectEarnings` pays for the time that the game is open.
  void collectBank(kit::Device& device) {
    device.run<CollectBank>("0", now());
    paidUntil_[&device] = base::steadyNow();
    ++bankPayments_;
  }
  void collectEarnings(kit::Device& device) {
    // Needs an earlier `collectBank` on this device in the same session, or the whole absence
    // would be paid here as well.
    const auto seconds = static_cast<int32_t>((base::steadyNow() - paidUntil_[&device]).totalSeconds());
    device.run<CollectCityCurrency>("0", CollectCityCurrency::CollectReason::NORMAL,
                                    std::vector<CurrencyPair>{{kSecond, seconds}}, now());
    // Moves on by the whole seconds that were paid and not to the present. Of 12.7 seconds 12 are
    // paid, and 0.7 are left for the next call; otherwise each call could lose almost a second.
    paidUntil_[&device] = paidUntil_[&device] + base::TimeSpan{seconds * base::TimeSpan::kSecond};
  }

  // What is done in a lesson counts once it has ended; a player who is interrupted begins it again.
  void playLesson(kit::Device& device) {
    // The sync comes while the processor is suspended, so the marker of an unfinished lesson must
    // not get through with it.
    device.processor().SuspendAsync().value();
    addMarker(device);
    device.processor().SynchronizeAsync().value();
    // The phone dies before the lesson has ended. The marker is not counted, so `check` fails if
    // it survives.
    if (random_.between(0, 3) == 0) return device.kill(), static_cast<void>(device.start());
    device.processor().ResumeAsync(ResumeType::SaveChanges).value();
    ++markerCount_;
  }

  // Somebody else plays on this phone, as a new guest or as the last one. Each login may fail halfway.
  void letGuestPlay(kit::Device& device) {
    // Guests get rising numbers, so the last entry of the map is the latest guest. With two guests
    // known, a new one gets 30000000003. A guest whose login failed has no entry, and the number
    // is tried again.
    const sdk::Pid guest{random_.between(0, 3) || markersByGuest_.empty()
                             ? 30000000001 + static_cast<int64_t>(markersByGuest_.size())
                             : markersByGuest_.rbegin()->first.Value()};
    // The guest's whole visit counts as one pull: afterwards the phone has the owner's save from
    // the server, and no house may have been lost by the change of players.
    pullAndCheck(device, [&] {
      if (!logIn(device, guest)) return false;
      for (int i = random_.between(1, 4); i-- > 0;) {
        addMarker(device);
        // Counted at once, as even a kill right after it may not lose the guest's marker.
        ++markersByGuest_[guest];
        if (random_.between(0, 3) == 0) device.processor().SynchronizeAsync().value();
        if (random_.between(0, 3) == 0) device.kill(), device.start();
        clock->advance(10.0);
      }
      while (!logIn(device, player)) clock->advance(10.0);
      return true;
    });
    // The visit took time in which the owner was away, so the bank pays for it and `paidUntil_`
    // starts anew.
    collectBank(device);
  }

  // The parameter hides the owner's `player` of the world, so inside this method it means the one
  // who logs in.
  bool logIn(kit::Device& device, sdk::Pid player) {
    const sdk::Pid before = link.player;
    const auto change = [&](sdk::Pid to) { device.player.SetValue(link.player = to); };
    // The ids change inside the hard sync, at the moment when it calls back, so what belongs to
    // the player before is still handled under the old id.
    const auto hardSync = device.processor().HardSynchronizeAsync([&] { return change(player), base::finished(); });
    const HardSyncResultType result = hardSync.value().ResultType;
    // A new guest has no save on the server. The device starts from nothing and creates one; this
    // counts as a successful login.
    if (result == HardSyncResultType::NoRemoteBlob) {
      device.processor().StartOver();
      device.processor().InitializeLastProcessedChecksum();
      createPlayer(device);
    } else if (result != HardSyncResultType::Success) {
      // The callback may already have changed the ids when the sync failed, so both are set back,
      // and the device goes on as the player before.
      change(before);
      return false;
    }
    return true;
  }

  void playRandomStep(kit::Device& device) {
    if (random_.between(0, 3) == 0) collectEarnings(device);
    const PlayerBlob& blob = device.blob();
    const int32_t choice = random_.between(0, 100);
    if (choice < 30) {
      std::map<int32_t, std::shared_ptr<TileData>> plan;
      for (int32_t i = random_.between(1, 4); i-- > 0;) {
        // The same plot can be drawn twice. The later house then replaces the earlier one in the
        // plan, which was never accepted and needs no record.
        const int32_t plot = randomPlot();
        if (!tile(device, plot).IsEmptyPlot() && random_.between(0, 10)) continue;  // seldom over another house
        plan[plot] = std::make_shared<TileData>(kHome, ++lastHouseNumber_);
        plan[plot]->PaletteId = "house " + std::to_string(lastHouseNumber_);
        // Half of the houses begin as building sites, which can't be merged before a later step
        // finishes them.
        if (random_.between(0, 2)) plan[plot]->ConstructionTime = now().plusSeconds(20);
      }
      if (!plan.empty()) placeTiles(device, plan);
    } else if (choice < 45) {  // finishes the building sites
      for (const int32_t plot : plots_) {
        const TileData& site = tile(device, plot);
        if (site.ConstructionTime.isNone() || site.ConstructionTime > now()) continue;
        // The copy keeps the name, so `placeTiles` finds the same house before and after and does
        // not count it as removed.
        const auto house = site.Clone();
        house->ConstructionTime = {};
        placeTiles(device, {{plot, house}});
      }
    } else if (choice < 60) {  // swaps two tiles, or moves a house to an empty one
      const int32_t from = randomPlot(), to = randomPlot();
      if (from == to) return;
      // Both tiles are cloned before the action runs. If one is an empty plot, the house moves
      // there and leaves an empty plot behind.
      placeTiles(device, {{from, tile(device, to).Clone()}, {to, tile(device, from).Clone()}});
    } else if (choice < 63) {
      const int32_t plot = randomPlot();
      placeTiles(device, {{plot, std::make_shared<TileData>(TileData::kEmptyPlotId, plot)}});
    } else if (choice < 75) {
      mergeRandomHouses(device);
    } else if (choice < 80) {
      addMarker(device);
      ++markerCount_;
    } else if (choice < 85) {
      // The open seconds are collected first, because `collectBank` sets `paidUntil_` to the
      // present and would drop them.
      collectEarnings(device);
      collectBank(device);
    } else if (choice < 90) {
      completePage(device);
    } else if (choice < 92) {
      // The number is taken before the action changes `ContestAck`. Both phones may acknowledge
      // the same contest, and the set then holds it once, like the trophy.
      const int32_t contest = blob.ContestAck + 1;
      if (device.run<AcknowledgeContest>(contest, 1, now())->IsSuccess()) acknowledgedContests_.insert(contest);
    } else if (choice < 94) {
      device.run<RefreshDailyTasks>(now());
    } else if (choice < 96) {
      tendPark(device);
    } else if (choice < 98) {
      playAtFair(device);
      if (device.run<AdvancePopulation>("0")->IsSuccess())
        lastMilestone_ = std::max(lastMilestone_, blob.PopulationMilestoneIndex.Value());
    } else {
      for (int i = 0; i < 15; ++i) {
        device.run<CollectCityCurrency>("0", CollectCityCurrency::CollectReason::CAR_TAP, std::vector<CurrencyPair>(),
                                        now());
      }
      for (int32_t task = 0; task < static_cast<int32_t>(blob.DailyTasks.size()); ++task) {
        if (blob.DailyTasks[task]->Collected.Value()) continue;
        // The day comes from the save and not from the clock, since the tasks in it may still be
        // those of an earlier day. A task that is refused is not recorded.
        const int32_t day = PaidTasks::DayOf(blob);
        if (device.run<CompleteDailyTask>(task, now())->IsSuccess()) paidTasks_.insert({day, task});
      }
    }
  }

  // Animals come to a park; it grows, or is moved.
  void tendPark(kit::Device& device) {
    const auto anyParkPlot = [&] { return parkPlots_[random_.between(0, static_cast<int32_t>(parkPlots_.size()))]; };
    const int32_t from = anyParkPlot(), to = anyParkPlot();
    const TileData& park = tile(device, from);
    if (park.IsEmptyPlot()) return;
    const TileCoordinates current(from), next(to);
    // The count goes up after each accepted animal; the ASSERT leaves the method before it when
    // one is refused.
    for (int32_t i = random_.between(0, 5); i-- > 0; ++animalCount_)
      ASSERT_TRUE(device.run<CollectCritter>("0", current.x, current.y, "critter_duck", false)->IsSuccess());
    // The tile is read again, as the animals have changed it. A grown park has another id and is
    // not upgraded a second time.
    if (tile(device, from).Id == kPark && tile(device, from).Xp >= kAnimalsToGrow) {
      ASSERT_TRUE(device.run<UpgradeBuilding>("0", current.x, current.y)->IsSuccess());
    }
    // If both draws gave the same plot, it holds the park and is not empty, so nothing moves.
    if (random_.between(0, 2) && tile(device, to).IsEmptyPlot())
      device.run<ModifyCity>("0", std::vector<ModifyCityAction>{{current.x, current.y, tile(device, to).Clone()},
                                                                {next.x, next.y, tile(device, from).Clone()}});
  }

  // The prizes wait at the fair until the player collects them, perhaps with the other phone.
  void playAtFair(kit::Device& device) {
    const std::string fair = random_.between(0, 2) ? "Pachinko" : "PachinkoVisit";
    const auto* open = device.blob().Minigames.TryGetValue(fair);
    // The action sets the waiting prizes and does not add to them. With 12 waiting and 5 more won,
    // 17 is written while `wonPrizes_` grows by 5.
    const int32_t waiting = open ? (*open)->at(kPrize).Value() : 0, more = random_.between(1, 50);
    ASSERT_TRUE(device.run<SetMinigameResult>(0, "0", fair, std::vector<MinigameResult>{{kPrize, waiting + more}})
                    ->IsSuccess());
    wonPrizes_ += more;
    if (random_.between(0, 2)) device.run<AcknowledgeMinigameResult>("0", fair, now());
  }

  void mergeRandomHouses(kit::Device& device) {
    std::map<std::string, std::vector<int32_t>> alike;
    for (const int32_t plot : plots_) {
      // Building sites are left out; just finished houses of the same id can merge.
      if (tile(device, plot).ConstructionTime.isNone() && !tile(device, plot).IsEmptyPlot())
        alike[*tile(device, plot).Id].push_back(plot);
    }
    for (auto& [id, tiles] : alike) {
      // Takes 2 to 6 houses. The second check skips kinds with a single house, and the highest
      // kind.
      tiles.resize(std::min<size_t>(tiles.size(), random_.between(2, 7)));
      if (tiles.size() < 2 || id == "BuildingHomeBasic_9") continue;
      std::set<std::string> merged;
      for (const int32_t plot : tiles) merged.insert(houseOn(device, plot));
      ASSERT_TRUE(device.run<MergeTiles>("0", id, tiles)->IsSuccess());
      // What no longer stands on these plots was merged away. If the tiles held houses 4, 7 and 9
      // and house 4 is still there, 7 and 9 are recorded as removed.
      for (const int32_t plot : tiles) merged.erase(houseOn(device, plot));
      removedHouses_.insert(merged.begin(), merged.end());
      return;
    }
  }

  void completePage(kit::Device& device) {
    const PlayerBlob& blob = device.blob();
    const auto schedules = definitions.get({}, {})->GetDataByType<ProtoProjectSchedule>();
    const ProtoProjectSchedule& schedule = schedules[random_.between(0, static_cast<int32_t>(schedules.size()))];
    // Copied before the action, which moves the progress on; otherwise the wrong page would be
    // recorded.
    const int32_t page = blob.ProjectScheduleProgress.Items().valueOr(schedule.id, 0);
    if (page >= static_cast<int32_t>(schedule.ProjectChoices.size()) || page > 3) return;
    const ProtoProjectChoice& choice = schedule.ProjectChoices[page];
    // Pages with no project or with a choice of two are skipped. A schedule that is paid in
    // `kSecond` is skipped too, as its points would spoil the sum of paid seconds.
    if (choice.Project1.empty() || !choice.Project2.empty() || schedule.ItemId == kSecond) return;
    // Gives the player the price of the page first, so that money is no reason for a refusal.
    device.run<CollectCityCurrency>("0", CollectCityCurrency::CollectReason::NORMAL,
                                    std::vector<CurrencyPair>{{schedule.ItemId, choice.Points}, {"Coin", 1000}}, now());
    if (device.run<CompleteProject>(schedule.id, choice.Project1, now())->IsSuccess())
      completedPages_[schedule.id].insert(page);
  }

  base::Random random_;
  const base::OffsetDate beganAt_ = now();
  bool knowsTime_ = true;  // the server has met the right clock since the last wrong one
  // Seconds that may be paid twice: on both phones at the same time, around a wrong clock, or as an absence in advance.
  double extraPaidSeconds_ = 0;
  double latestShownSeconds_ = 0;  // the phones pay until the latest time that their clock has shown
  int32_t bankPayments_ = 0;
  // By the steady clock, so setting the phone's clock doesn't change what is still to be paid.
  std::map<kit::Device*, base::TimeSpan> paidUntil_;  // the time until which this phone has been paid
  std::vector<int32_t> plots_, parkPlots_;
  int32_t lastHouseNumber_ = 0, markerCount_ = 0, animalCount_ = 0, lastParkSeed_ = 0;
  int32_t wonPrizes_ = 0, lastMilestone_ = 0;    // prizes of the fair; the last gift for the city's growth
  std::set<std::string> acceptedHouses_;         // accepted by the phones
  std::map<std::string, int32_t> unsentHouses_;  // new ones that the server may not have yet, with their plots
  std::set<std::string> displacedHouses_;        // new ones whose plots the other phone took first
  // Where the other phone has built since this one last saw all of it. The plots may be empty again by now.
  std::map<const kit::Device*, std::set<int32_t>> plotsBuiltElsewhere_;
  std::map<std::string, std::string> houseStories_;  // what happened to each house, for failure messages
  std::set<std::string> removedHouses_;  // merged, sold, built over, or not built as the other phone was faster
  std::map<std::string, std::set<int32_t>> completedPages_;
  std::set<int32_t> acknowledgedContests_;
  std::set<std::pair<int32_t, int32_t>> paidTasks_;  // day and task
  std::map<sdk::Pid, int32_t> markersByGuest_;       // and their marks
};

TEST(TwoPhones, LoseNothingAndCountNothingTwice) {
  kit::forSeeds(4, [](uint64_t seed) {
    Ledger ledger(seed);
    ledger.play(60);
    // Without this, changes still waiting on one phone would look like losses in `check`.
    ledger.syncWithoutFaults();
    ledger.check();
  });
}

}  // namespace
}  // namespace backend
