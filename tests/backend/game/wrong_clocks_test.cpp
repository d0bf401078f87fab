// The clock of a phone jumps forth and back, and the city pays for each absence. The game server runs on the phone and
// shares its clock, has a clock of its own, or is out of reach.
#include <gtest/gtest.h>

#include <cmath>

#include "base/data/random.h"
#include "game/transactions/actions/collect_bank.h"
#include "game/transactions/actions/collect_city_currency.h"
#include "game/transactions/actions/set_city_currency_per_hour.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/game_server/world.h"
#include "tests/kit/seeds.h"

namespace backend {
namespace {

constexpr int64_t kHour = 3600, kDay = 24 * kHour;

enum class ServerReach { SameClock, OwnClock, None };

class ClockedCity : public kit::World {
 public:
  explicit ClockedCity(ServerReach reach, int64_t secondsAhead = 0) : World({.seedCitizens = false}) {
    sdk::Config::SetCurrent(std::make_shared<sdk::Config>());  // differences between phone and server are expected
    clock->changeDeviceClock({secondsAhead * base::TimeSpan::kSecond});
    base::syncUtc();
    for (kit::Device* device : {&phone, &tablet}) {
      device->kill();
      device->files = std::make_shared<kit::FilesInMemory>();
      device->start();
    }
    createPlayer(phone);
    phone.run<game::SetCityCurrencyPerHour>(
        "0", std::vector<game::CurrencyPair>{{"EPWhite", kHour}, {"Coin", kCoinsPerHour}}, now());
    spendCoins(), spentCoins_ = 0;
    secondsAhead_ = earliestShown_ = latestShown_ = secondsAhead;
    link.nextFault = [this, reach] {
      if (reach == ServerReach::OwnClock && secondsAhead_ != 0) {  // the phone learns the time from the answer
        clock->changeDeviceClock({-std::exchange(secondsAhead_, 0) * base::TimeSpan::kSecond});
        base::syncUtc();
        earliestShown_ = std::min(earliestShown_, shownSeconds());
      }
      return reach == ServerReach::None ? kit::Link::Fault::Offline : kit::Link::Fault::None;
    };
    sync();
  }

  // All in seconds since the city was founded, by the right clock or by the phone's. Payments: the time that they
  // cover.
  int64_t passedSeconds() const { return static_cast<int64_t>((base::steadyNow() - beganAt_).totalSeconds()); }
  int64_t shownSeconds() const { return passedSeconds() + secondsAhead_; }
  int64_t shownSpanSeconds() const { return latestShown_ - earliestShown_; }  // from the earliest to the latest time
  int64_t paidSeconds() { return usedDevice->blob().GetInventoryAmount("EPWhite"); }
  int64_t paidCoinSeconds() { return (phone.blob().GetInventoryAmount("Coin") + spentCoins_) * kHour / kCoinsPerHour; }

  void setClockAhead(int64_t secondsAhead) {
    moveClock({(secondsAhead - std::exchange(secondsAhead_, secondsAhead)) * base::TimeSpan::kSecond});
    earliestShown_ = std::min(earliestShown_, shownSeconds());
  }
  void sync() {  // fails without an error if the server is out of reach
    usedDevice->processor().PullAsync().value();
    usedDevice->processor().SynchronizeAsync().value();
  }
  int64_t stayAway(int64_t seconds) {
    clock->advance(static_cast<double>(seconds));
    latestShown_ = std::max(latestShown_, shownSeconds());
    const int64_t before = paidSeconds();
    usedDevice->run<game::CollectBank>("0", now());
    return paidSeconds() - before;
  }
  void spendCoins() {  // all coins
    const int32_t coins = phone.blob().GetInventoryAmount("Coin");
    phone.run<game::CollectCityCurrency>("0", game::CollectCityCurrency::CollectReason::CAR_TAP,
                                         std::vector<game::CurrencyPair>{{"Coin", -coins}}, now());
    spentCoins_ += coins;
  }

  kit::Device* usedDevice = &phone;

 private:
  static constexpr int32_t kCoinsPerHour = 500;  // fills the purse in five hours
  const base::TimeSpan beganAt_ = base::steadyNow();
  int64_t secondsAhead_ = 0, earliestShown_ = 0, latestShown_ = 0, spentCoins_ = 0;
};

// Days by which the clock is ahead during an absence of eight hours, and the hours that are paid for it.
TEST(WrongClock, PaysNoHourTwice) {
  const struct {
    const char* what;
    std::vector<std::pair<int, int>> absences;
  } cases[] = {
      {"ahead, then right", {{2, 2 * 24 + 8}, {0, 0}, {0, 0}, {0, 0}, {0, 0}, {0, 0}, {0, 0}, {0, 8}, {0, 8}}},
      {"ahead, behind, then right", {{365, 365 * 24 + 8}, {-5, 8}, {0, 0}, {0, 0}, {0, 0}}},
      {"behind, then right", {{0, 8}, {-30, 8}, {0, 8}, {0, 8}}},
      {"ahead twice", {{10, 10 * 24 + 8}, {0, 0}, {10, 16}, {0, 0}}},
      {"ahead by less each time", {{10, 10 * 24 + 8}, {0, 0}, {8, 0}, {0, 0}, {6, 0}, {0, 0}}},
      {"founded ahead, then right",
       {{2, 8}, {0, 8}, {0, 8}, {0, 8}, {0, 8}, {0, 8}, {0, 0}, {0, 8}, {-900, 8}, {0, 8}}},
      {"founded ahead, right, behind, then right", {{2, 8}, {0, 8}, {-900, 8}, {0, 0}, {0, 8}}},
      {"far in the future", {{60 * 365, 60 * 365 * 24 + 8}, {0, 0}, {60 * 365, 16}, {0, 0}}},
  };
  for (const auto& [name, absences] : cases) {
    SCOPED_TRACE(name);
    ClockedCity city(ServerReach::SameClock, std::string_view(name).starts_with("founded ahead") ? 2 * kDay : 0);
    for (const auto& [days, hours] : absences) {
      city.setClockAhead(days * kDay), city.sync();
      EXPECT_NEAR(city.stayAway(8 * kHour), hours * kHour, 5) << days << " days ahead";
      city.sync();
    }
  }
}

// Only five hours of that year fit into the purse, so the city still earns coins in each absence of four hours.
TEST(WrongClock, StopsNoCoins) {
  ClockedCity city(ServerReach::SameClock);
  for (const auto& [days, hours] : {std::pair(365, 5), {0, 4}, {0, 4}, {0, 4}, {-3, 4}, {-3, 4}, {0, 5}, {0, 4}}) {
    city.setClockAhead(days * kDay), city.sync();
    const int64_t before = city.paidCoinSeconds();
    city.stayAway(4 * kHour);
    EXPECT_NEAR(city.paidCoinSeconds() - before, hours * kHour, 30) << days << " days ahead";
    city.spendCoins(), city.sync();
  }
}

// The clock jumps ahead by a year while the game runs, or before the city earns green points.
TEST(WrongClock, TakesNoHoursThatWereNeverPaid) {
  for (const char* currency : {"EPWhite", "EPGreen"}) {
    ClockedCity city(ServerReach::SameClock);
    city.setClockAhead(365 * kDay), city.sync();
    std::string_view(currency) == "EPWhite" ? city.spendCoins() : void(city.stayAway(kHour));
    city.sync(), city.setClockAhead(0), city.sync();
    city.phone.run<game::SetCityCurrencyPerHour>("0", std::vector<game::CurrencyPair>{{currency, kHour}}, city.now());
    const int32_t before = city.phone.blob().GetInventoryAmount(currency);
    city.stayAway(8 * kHour);
    EXPECT_NEAR(city.phone.blob().GetInventoryAmount(currency) - before, 8 * kHour, 5) << currency;
  }
}

// The clock was ahead for a day. Then the phone is offline until all that was paid in advance has passed.
TEST(WrongClock, TakesNothingBackThatWasPaidOffline) {
  ClockedCity city(ServerReach::SameClock);
  city.setClockAhead(10 * kDay), city.sync(), city.stayAway(8 * kHour), city.sync();
  city.setClockAhead(0), city.sync();
  city.link.nextFault = [] { return kit::Link::Fault::Offline; };
  int64_t offline = 0;
  for (int i = 0; i < 36; ++i) offline += city.stayAway(8 * kHour);
  EXPECT_NEAR(offline, 2 * kDay, 5);
  const int64_t paidSeconds = city.paidSeconds();
  city.link.nextFault = [] { return kit::Link::Fault::None; };
  city.sync(), city.sync();
  EXPECT_NEAR(city.paidSeconds(), paidSeconds, 5);
}

// Its hours before the update count as paid.
TEST(WrongClock, PaysNoHourTwiceInASaveFromBeforeTheseRecords) {
  for (const int64_t days : {5, 50}) {
    ClockedCity city(ServerReach::SameClock);
    for (int i = 0; i < 60; ++i) city.stayAway(kDay);
    city.sync();
    city.server.edit(city.player, [](game::PlayerBlob& blob) {
      blob.DailyTasks.push_back(std::make_shared<game::DailyTaskData>());
      for (const std::string& flag : blob.Flags.Keys()) {
        if (flag.find("Hours") != std::string::npos || flag.starts_with("Unpaid")) blob.Flags.Remove(flag);
      }
    });
    city.sync(), city.stayAway(8 * kHour), city.sync();
    city.setClockAhead(-days * kDay), city.sync();
    for (int i = 0; i < days; ++i) city.stayAway(kDay);
    city.setClockAhead(0), city.sync();
    city.stayAway(8 * kHour);
    EXPECT_LE(city.paidSeconds(), city.passedSeconds() + 60) << days;
  }
}

// By minutes to years, at random.
TEST(WrongClock, CostsNothingAndPaysNothingAgain) {
  kit::forSeeds(5, [](uint64_t seed) {
    for (const ServerReach reach : {ServerReach::SameClock, ServerReach::OwnClock, ServerReach::None}) {
      SCOPED_TRACE(static_cast<int>(reach));
      base::Random random(seed);
      const auto seconds = [&](int from, int to) {  // powers of ten
        return static_cast<int64_t>(std::pow(10, random.between(from * 10, to * 10) / 10.0));
      };
      const int64_t founded = random.between(0, 2) ? seconds(2, 8) : 0;  // ahead
      ClockedCity city(reach, founded);
      for (int i = 0; i < 150; ++i) {
        const int choice = random.between(0, 10);
        if (choice < 3) city.setClockAhead(random.between(0, 2) ? seconds(2, 8) : -seconds(2, 8));
        if (choice == 3 || choice == 4) city.setClockAhead(0);
        const bool meets = choice > 7;
        if (meets) city.sync();
        const int64_t away = seconds(2, 5);
        city.stayAway(away);
        if (random.between(0, 2)) city.spendCoins();
        const int64_t limit = city.shownSpanSeconds() + 2 * kHour;  // clocks may differ by as much
        ASSERT_LE(city.paidSeconds(), limit);
        ASSERT_LE(city.paidCoinSeconds(), limit);
        if (founded != 0 || city.shownSeconds() != city.passedSeconds()) continue;
        ASSERT_GE(city.paidSeconds(), city.passedSeconds() - 60) << "the clock is right";
        if (meets && reach == ServerReach::OwnClock) {
          ASSERT_LE(city.paidSeconds(), city.passedSeconds() + 2 * kHour) << "the clock is known to be right";
        }
      }
    }
  });
}

// Both devices have the same clock, and each meets the server only now and then.
TEST(WrongClock, CostsNothingAndPaysNothingAgainOnTwoDevices) {
  kit::forSeeds(5, [](uint64_t seed) {
    for (const ServerReach reach : {ServerReach::SameClock, ServerReach::OwnClock}) {
      SCOPED_TRACE(static_cast<int>(reach));
      base::Random random(seed);
      const int64_t founded = random.between(0, 2) * random.between(1, 60) * kDay;  // ahead
      ClockedCity city(reach, founded);
      city.usedDevice = &city.tablet, city.sync();
      for (int i = 0; i < 100; ++i) {
        city.usedDevice = random.between(0, 2) ? &city.phone : &city.tablet;
        const int choice = random.between(0, 10);
        if (choice < 3) city.setClockAhead(random.between(-60, 60) * kDay / random.between(1, 25));
        if (choice == 3 || choice == 4) city.setClockAhead(0);
        if (choice > 6) city.sync();
        city.stayAway(random.between(60, 30 * kHour));
        const bool isRight = founded == 0 && city.shownSeconds() == city.passedSeconds();
        if (random.between(0, 3) == 0) city.sync();
        ASSERT_LE(city.paidSeconds(), city.shownSpanSeconds() + 2 * kHour);
        ASSERT_GE(city.paidSeconds(), isRight ? city.passedSeconds() - 60 : 0);
      }
    }
  });
}

}  // namespace
}  // namespace backend
