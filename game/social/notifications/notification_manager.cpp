/*
 * Keeps the reminders by unique name and hands them to the phone when the game is paused.
 * OnApplicationPause leads the way: on leaving, the phone is cleared, due reminders expire, plan_
 * activates the current ones, and scheduleReminders sorts, spaces and queues them. On return,
 * expirePastReminders counts those shown today, expires the past ones and makes the others
 * available again. Items are not erased; their state decides what may happen to them, and an
 * expired one can be activated anew. Days are cut from unix seconds in steps of 86400.
 */
#include "game/social/notifications/notification_manager.h"

#include <algorithm>

#include "base/tasks/server_time.h"
#include "base/text/format.h"
#include "game/shell/crash_reporting.h"
#include "game/shell/statistics.h"
#include "game/shell/translate.h"
#include "game/social/notifications/phone_reminders.h"
#include "sdk/core/qorvane_util.h"
#include "sdk/tasks/logging/log.h"

namespace game {

using Log = sdk::Log<NotificationManager>;
using State = NotificationItem::State;

static constexpr int64_t kDaySeconds = 86400;
static int64_t secondsNow() {
  return static_cast<int64_t>(base::deviceUtc().unixSeconds()) + sdk::QorvaneUtil::CurrentTimeOffset();
}

// The item's own state survives the new plan, except that an expired item becomes available again.
// It has to be put into `plan` first, because the assignment replaces every field.
void NotificationItem::ResetTo(NotificationItem plan) {
  plan.state = state == State::Expired ? State::Available : state;
  *this = std::move(plan);
}

std::string NotificationItem::ToString() const {
  return base::format(
      "TriggerTimeSeconds {0}, originalTriggerTimeSeconds {1}, itemStringKey {2}, message {3}, uniqueId {4}, type {5}, "
      "state {6}",
      triggerTimeSeconds, originalTriggerTimeSeconds, itemStringKey, message, uniqueId, base::nameOf(type),
      base::nameOf(state));
}

NotificationManager::NotificationManager(std::function<void(NotificationManager&)> plan,
                                         std::function<int64_t()> player)
    : plan_(std::move(plan)), playerId_(std::move(player)) {
  Log::Info("Notification Manager Startup");
}

const NotificationItem* NotificationManager::Find(const std::string& uniqueId) const {
  const auto* item = items_.find(uniqueId);
  return item ? item->get() : nullptr;
}

void NotificationManager::trackStatus(const NotificationItem& item, const char* status) const {
  TrackMessage({.players = {playerId_()},
                .channel = "local_notif",
                .status = status,
                .category = item.statCategory,
                .subcategory = item.statSubcategory});
}

void NotificationManager::ActivateLocalNotification(NotificationItem item, bool forceShow) {
  if (!forceShow && !IsNotifExperimentGated(item.uniqueId)) {
    return Log::Info("*****LocalNotification: NotificationItem failed experiment gate. type: {0}, id: {1}", item.type,
                     item.uniqueId);
  }
  // scheduleReminders may shift the time; this copy lets ResetNotification restore the planned
  // one.
  item.originalTriggerTimeSeconds = item.triggerTimeSeconds;
  const auto* existing = items_.find(item.uniqueId);
  if (existing && (*existing)->state == State::Queued) return;
  if (existing) {
    Log::Debug("*****LocalNotification: activating and resetting local notification = {0} ", item);
    (*existing)->ResetTo(std::move(item));
  } else {
    Log::Debug("*****LocalNotification: activating local notification = {0} ", item);
    // Copied first, as the move in the next line may empty item.uniqueId before it is read.
    const std::string id = item.uniqueId;
    items_.set(id, std::make_shared<NotificationItem>(std::move(item)));
  }
}

// Only the record changes here; the phone's copy stays until ClearPhone. An item that has expired
// is passed over, so "cancelled" is not sent twice for one plan.
void NotificationManager::RemoveLocalNotification(const std::string& uniqueId, bool sendStats) {
  const auto* existing = items_.find(uniqueId);
  if (!existing || (*existing)->state == State::Expired) return;
  if (sendStats) trackStatus(**existing, "cancelled");
  (*existing)->state = State::Expired;
}

void NotificationManager::ProcessExpiredLocalNotifications() {
  const auto now = static_cast<int64_t>(base::deviceUtc().unixSeconds());  // by which the phone has shown them
  Log::Debug("****LocalNotification: RemovePassedNotifications nowSeconds = {0} CurrentUTCTime = {1}", now,
             sdk::QorvaneUtil::CurrentUTCTime());
  for (const auto& [id, item] : items_) {
    if (item->state == State::Expired) continue;
    if (item->triggerTimeSeconds <= now) item->state = State::Expired;
    Log::Debug("****LocalNotification: Existing Notifications = {0}, state={1}", id, item->state);
  }
}

void NotificationManager::ClearPhone() {
  PhoneReminders::ClearNotifications();
  PhoneReminders::CancelAllLocalNotifications();
}

void NotificationManager::OnApplicationPause(bool paused) {
  // Needed both ways: on leaving, it must come before the scheduling or it would cancel the new
  // reminders; on return, it takes away those still waiting in the phone.
  ClearPhone();
  if (paused) {
    scheduleReminders(secondsNow());
  } else {
    expirePastReminders(secondsNow());
  }
}

void NotificationManager::scheduleReminders(int64_t now) {
  Log::Info("*****LocalNotification: Manager PAUSED! Time = {0}", sdk::QorvaneUtil::CurrentUTCTime());
  // The start of the current day: at 200000 seconds, 200000 % 86400 is 27200, so the day starts at
  // 172800.
  int64_t day = dayOfPause_ = now - now % kDaySeconds;
  // Due reminders expire before the new plan is made, so replacing them does not report them as
  // cancelled.
  ProcessExpiredLocalNotifications();
  plan_(*this);
  int32_t count = shownToday_;
  const auto nextDay = [&] {
    day += kDaySeconds;
    count = 0;
  };
  if (count >= DailyMax) nextDay();
  Log::Info("*****LocalNotification: Num Queued = {0}", items_.size());

  std::vector<std::shared_ptr<NotificationItem>> waiting;
  for (const auto& [id, item] : items_) {
    if (item->state == State::Available && !item->message.empty()) waiting.push_back(item);
  }
  const auto sooner = [](const auto& a, const auto& b) { return a->triggerTimeSeconds < b->triggerTimeSeconds; };
  // The loop below relies on rising times. Its shifting of the later ones keeps this order, so it
  // need not sort again.
  std::stable_sort(waiting.begin(), waiting.end(), sooner);
  for (size_t i = 0; i < waiting.size(); ++i) {
    NotificationItem& item = *waiting[i];
    const auto dueText = [&] { return base::toText(base::Date::fromUnixSeconds(double(item.triggerTimeSeconds))); };
    if (item.triggerTimeSeconds < day) {  // that day is full
      Log::Debug("*****LocalNotification : Skipping = {0}::{1}::{2}<{3}:{4}", dueText, item.message,
                 item.triggerTimeSeconds, day, item.uniqueId);
      item.state = State::Skipped;
      continue;
    }
    // The first reminder of a later day moves the window there with a fresh count: with `day` at
    // 172800, one due at 300000 sets it to 259200.
    if (item.triggerTimeSeconds >= day + kDaySeconds) {
      day = item.triggerTimeSeconds - item.triggerTimeSeconds % kDaySeconds;
      count = 0;
      Log::Debug("*****LocalNotification: New day!");
    }
    Log::Debug("*****LocalNotification: Adding to active Notifications = {0}::{1}::{2}<{3}", dueText, item.message,
               item.triggerTimeSeconds, day);
    trackStatus(item, Queue(item) ? "scheduled" : "failure");
    if (++count >= DailyMax) {
      nextDay();
      Log::Debug("*****LocalNotification: New day! [due to max]");
    }
    // Keeps five seconds between reminders: three due at 1000 end up at 1000, 1005 and 1010. The
    // checks above see the shifted time, so a reminder pushed past midnight counts for the next
    // day.
    for (size_t later = i + 1; later < waiting.size(); ++later)
      waiting[later]->triggerTimeSeconds =
          std::max(waiting[later]->triggerTimeSeconds, item.triggerTimeSeconds + CooldownSeconds);
  }
}

// True means that the reminder was handed over, not that the phone accepted it: PhoneReminders
// only logs its failures. The state turns to Queued first, so listeners of the event already see
// it, and a second call is refused.
bool NotificationManager::Queue(NotificationItem& item) {
  if (!item.creativeId) {
    Log::Warn("*****LocalNotification: Queued Notif FAILED (null creativeId): {0}", item);
    JXCrashReportingManager::LeaveBreadcrumb("NotifManager creativeId == null");
    return false;
  }
  if (item.state != State::Available) {
    Log::Warn("*****LocalNotification: Queued Notif FAILED (invalid state): {0}", item);
    return false;
  }
  Log::Debug("*****LocalNotification: Queued Notif: {0}", item);
  item.state = State::Queued;
  OnLocalNotificationScheduled.raise(item);
  const std::string title = item.title.empty() ? T("Game", "NotificationTitle") : item.title;
  // The phone's id is the number of the type, so all attraction reminders carry 3; `trackerClass`
  // holds the unique name that tells them apart.
  PhoneReminders::QueueNotification({.firedateunixts = std::to_string(item.triggerTimeSeconds),
                                     .alertBody = item.message,
                                     .alertTitle = title,
                                     .alertLaunchImage = "notification_icon",
                                     .ticker = title,
                                     .id = std::to_string(static_cast<int32_t>(item.type)),
                                     .richImageKey = item.richImageKey,
                                     .userInfo = {{"trackerClass", item.uniqueId},
                                                  {"creativeId", *item.creativeId},
                                                  {"trackData", item.trackData},
                                                  {"channel", "local_notif"},
                                                  {"category", item.statCategory},
                                                  {"subcategory", item.statSubcategory},
                                                  {"sendkey", item.trackData}}});
  return true;
}

void NotificationManager::expirePastReminders(int64_t now) {
  const int64_t today = now - now % kDaySeconds;
  if (dayOfPause_ != today) shownToday_ = 0;
  int left = 0;
  for (const auto& [id, item] : items_) {
    if (item->state == State::Expired) continue;
    if (item->triggerTimeSeconds >= now) {
      ++left;
      Log::Debug("*****LocalNotification-ProcessUnpauseNotifications inserting {0} ", item->message);
      item->ResetNotification();
      continue;
    }
    // Only reminders given to the phone count, and only those of today: at 200000, with `today` at
    // 172800, one due at 180000 counts and one due at 100000 does not. The state must be read
    // before it becomes Expired below.
    if (item->state == State::Queued && item->triggerTimeSeconds >= today) ++shownToday_;
    Log::Debug("*****LocalNotification-ProcessUnpauseNotifications Removing old message {0}", item->message);
    item->state = State::Expired;
  }
  Log::Info("*****LocalNotification: After processing NotificationItems Final Count is = {0}", left);
}

}  // namespace game
