// What the phone is asked to show while the player is away.
#include <gtest/gtest.h>

#include "base/tasks/clock.h"
#include "base/tasks/server_time.h"
#include "engine/device/reminders.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/buff_helper.h"
#include "game/shell/local_player_info.h"
#include "game/social/notifications/notification_manager.h"
#include "game/social/notifications/phone_reminders.h"
#include "tests/kit/start/start.h"

namespace game {
namespace {

// Checks which reminders the phone holds while the game is paused, and for which moments. The
// fixture puts a manual clock and an emulated phone under a real manager: pausing makes the
// manager call the planning callback, which hands in one reminder per delay, and returning moves
// the clock before unpausing. The phone's list is then read back as seconds from now. The later
// tests run the game's own planner on a started game instead, and compare its times with what the
// save and the board hold.
struct RemindersWhileAway : testing::Test {
  static constexpr int64_t kMorning = 1'780'300'800;  // eight o'clock UTC

  ~RemindersWhileAway() override { engine::NativeBridge::current().remove(PhoneReminders::ClassName); }
  // Plans a reminder for each of these delays, in seconds.
  void pauseGame(std::vector<int64_t> delays) {
    // The planning callback reads this list during the pause, so it has to be filled first.
    due = std::move(delays);
    manager.OnApplicationPause(true);
  }
  void returnAfter(double seconds) {
    clock->advance(seconds);
    manager.OnApplicationPause(false);
  }
  std::vector<int64_t> planned() const {
    std::vector<int64_t> moments;
    for (const auto& reminder : phone->planned()) moments.push_back(reminder.due - now());
    return moments;
  }
  static int64_t now() { return static_cast<int64_t>(base::deviceUtc().unixSeconds()); }

  std::shared_ptr<base::ManualClock> clock =
      std::make_shared<base::ManualClock>(base::Date::fromUnixSeconds(static_cast<double>(kMorning)));
  // Members are built in this order, so the manual clock already rules when the phone and the
  // manager are made, and it is given back only after both are gone.
  const base::Hold clockHold = base::useClock(clock);
  std::shared_ptr<engine::Reminders> phone = engine::emulateReminders(PhoneReminders::ClassName);
  std::vector<int64_t> due;
  NotificationManager manager{[this](NotificationManager& manager) {
                                // Ids are positions in the list, so a shorter list would leave
                                // reminders of an earlier pause behind. Twelve is the length of
                                // the longest list used below.
                                for (int i = 0; i < 12; ++i) manager.RemoveLocalNotification(std::to_string(i), true);
                                for (size_t i = 0; i < due.size(); ++i) {
                                  const std::string id = std::to_string(i);
                                  manager.ActivateLocalNotification({.type = static_cast<NotificationType>(i),
                                                                     .uniqueId = id,
                                                                     .triggerTimeSeconds = now() + due[i],
                                                                     .title = "Hello",
                                                                     .message = "Come back"});
                                }
                              },
                              [] { return int64_t{7}; }};
};

TEST_F(RemindersWhileAway, AppearOneAfterTheOther) {
  pauseGame({1000, 1001, 1002, 3000});
  // Reminders less than five seconds apart are pushed back, each counted from the one before as
  // already moved: 1001 becomes 1005, and 1002 becomes 1010. 3000 has room enough and stays.
  EXPECT_EQ(planned(), (std::vector<int64_t>{1000, 1005, 1010, 3000}));
  // At 1007 those of 1000 and 1005 are past, but 1010 and 3000 are still to come. Coming back must
  // clear these as well.
  returnAfter(1007);
  EXPECT_TRUE(phone->planned().empty());
}

TEST_F(RemindersWhileAway, AreTenADayAtMostIncludingThoseAlreadyShown) {
  std::vector<int64_t> many;
  // Eleven for today, a minute apart, and one for tomorrow. The eleventh is over the limit of ten,
  // so ten and tomorrow's one make the 11 expected.
  for (int i = 1; i <= 11; ++i) many.push_back(i * 60);
  many.push_back(86400);
  pauseGame(many);
  EXPECT_EQ(planned().size(), 11u);
  EXPECT_EQ(planned().back(), 86400);
  returnAfter(8 * 60 + 1);  // eight have been shown
  pauseGame({60, 120, 180, 86400});
  // Eight shown leave two for today: 60 and 120 fit, 180 is dropped, and tomorrow's is not touched
  // by today's limit.
  EXPECT_EQ(planned(), (std::vector<int64_t>{60, 120, 86400}));
  returnAfter(86400);
  many.resize(10);
  pauseGame(many);
  EXPECT_EQ(planned().size(), 10u) << "yesterday's must not count today";
  returnAfter(30);
  many.assign({60});
  // One for today and eleven for tomorrow, of which ten may stay: 1 + 10 = 11.
  for (int i = 0; i < 11; ++i) many.push_back(86400 + i * 60);
  pauseGame(many);
  EXPECT_EQ(planned().size(), 11u) << "what is planned for today must not count tomorrow";
}

// The game may know from its server that the phone's clock is wrong; the phone does not.
TEST(Reminders, FollowTheClockOfThePhone) {
  kit::Start device;
  const ModelRoot& root = device.play();
  const auto clock = std::make_shared<base::ManualClock>();
  const base::Hold clockHold = base::useClock(clock);
  // Thirty hours is more than the day the reminder waits, so a time taken from the corrected clock
  // could not pass for the right one.
  clock->changeDeviceClock(base::TimeSpan::exactSeconds(30 * 3600));
  NotificationManager manager(
      [&](NotificationManager& manager) {
        PlanReminders(manager, *root.GameboardModel, root.LocalPlayerInfo->Blob, *root.MinigameSystem);
      },
      [] { return int64_t{7}; });
  manager.OnApplicationPause(true);
  const NotificationItem* tomorrow = manager.Find("local_notif_retention_0");
  ASSERT_TRUE(tomorrow);
  EXPECT_EQ(tomorrow->originalTriggerTimeSeconds, static_cast<int64_t>(clock->system().unixSeconds()) + 86400);
}

// From what is missing, what an hour brings, and when the purse is full.
TEST(Reminders, CountTheTimeUntilThereIsSomethingToDo) {
  kit::Start device;
  const ModelRoot& root = device.play();
  GameboardModel& board = *root.GameboardModel;
  PlayerBlob& blob = root.LocalPlayerInfo->Blob;
  std::vector<NotificationItem> reminders;
  NotificationManager manager([](NotificationManager&) {}, [] { return int64_t{7}; });
  // Plans everything anew and gives the seconds until the reminder with this id, or 0 if none was
  // planned. Rounding to tens hides the moments that pass meanwhile: 3598 counts as 3600.
  const auto secondsTo = [&](const std::string& id, std::optional<double> testDelaySeconds = {}) {
    reminders.clear();
    const auto now = static_cast<int64_t>(base::deviceUtc().unixSeconds());
    PlanReminders(manager, board, blob, *root.MinigameSystem,
                  {.testDelaySeconds = testDelaySeconds, .planned = &reminders});
    const auto found = std::ranges::find(reminders, id, &NotificationItem::uniqueId);
    return found == reminders.end() ? 0 : std::lround(static_cast<double>(found->triggerTimeSeconds - now) / 10.0) * 10;
  };
  const std::string coins = "local_notif_coin_wallet_full";
  EXPECT_EQ(secondsTo(coins), 0) << "coins are not collected automatically yet";
  blob.CompletedQuest.SetValue("Quest020");  // from then on coins are collected automatically
  const int32_t maxGold = BuffHelper::GetMaxGold(*root.ProtoDB, blob);
  board.GetAverageCurrencyPerHourObservable("Coin").SetValue(1000);
  board.GetInventoryObservable("Coin").SetValue(maxGold - 1000);
  EXPECT_EQ(secondsTo(coins), 3600);
  board.GetInventoryObservable("Coin").SetValue(maxGold - 10);
  // Ten coins at 1000 an hour take 36 seconds, yet the reminder waits for 300: it does not come
  // sooner than that.
  EXPECT_EQ(secondsTo(coins), 300);
  EXPECT_EQ(secondsTo("local_notif_retention_2", 20), 60);
  board.GetInventoryObservable("Coin").SetValue(maxGold);
  EXPECT_EQ(secondsTo(coins), 0);
  EXPECT_EQ(manager.Find(coins)->state, NotificationItem::State::Expired) << "the phone must not show the earlier one";

  for (const char* game : {"Pachinko", "PachinkoVisit"}) blob.LastMinigameTimes.set(game, base::offsetNow());
  EXPECT_EQ(secondsTo("local_notif_attraction_ready_Pachinko", 20), 20);
  EXPECT_EQ(secondsTo("local_notif_attraction_ready_PachinkoVisit", 20), 0) << "it was played at a neighbour's";

  blob.ProjectScheduleProgress.Set("ScheduleYellow", 5);  // also for these points
  board.GetAverageCurrencyPerHourObservable("EPYellow").SetValue(1000);
  EXPECT_EQ(secondsTo("local_notif_project_ready"), 0) << "the player does not know these points yet";
  blob.DiscoveredIds.Add("EPYellow");
  const auto yellow = secondsTo("local_notif_project_ready");
  EXPECT_GT(yellow, 0);
  blob.ProjectScheduleProgress.Set("ScheduleGreen", 5);
  blob.DiscoveredIds.Add("EPGreen");
  // Green now earns a thousand times as much as yellow, so its project is ready first. At 1 an
  // hour it falls behind again, and yellow's time returns.
  board.GetAverageCurrencyPerHourObservable("EPGreen").SetValue(1'000'000);
  EXPECT_LT(secondsTo("local_notif_project_ready"), yellow);
  board.GetAverageCurrencyPerHourObservable("EPGreen").SetValue(1);
  EXPECT_EQ(secondsTo("local_notif_project_ready"), yellow) << "the first project that will be ready counts";
  for (const char* book : {"ScheduleYellow", "ScheduleGreen"}) blob.ProjectScheduleProgress.Remove(book);

  // During a visit it is still the player's own purse that fills.
  blob.Inventory.Set("Coin", maxGold - 500);
  blob.Cities["0"]->AverageCurrencyPerHour.Set("Coin", 1000);
  const auto neighbour = std::make_shared<PlayerBlob>();
  neighbour->Inventory.Set("Coin", maxGold - 10);
  board.Visit(sdk::Pid(int64_t{42}), neighbour, "0", std::make_shared<CityData>());
  // The player lacks 500 at 1000 an hour, which is 1800 seconds. The neighbour's purse lacks only
  // 10 and would have given a much shorter time.
  EXPECT_EQ(secondsTo(coins), 1800);
}

}  // namespace
}  // namespace game
