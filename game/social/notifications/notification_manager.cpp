#include "game/social/notifications/notification_manager.h"

#include <algorithm>

#include "base/tasks/learned_time.h"
#include "game/shell/statistics.h"
#include "game/shell/words.h"
#include "game/social/notifications/phone_reminders.h"
#include "sdk/core/qorvane_util.h"
#include "sdk/tasks/logging/log.h"

namespace game {

using Log = sdk::Log<NotificationManager>;
using State = NotificationItem::State;

static constexpr int64_t kDay = 86400;
static int64_t secondsNow() {
  return static_cast<int64_t>(base::deviceUtc().unixSeconds()) + sdk::QorvaneUtil::CurrentTimeOffset();
}

void NotificationItem::ResetTo(NotificationItem plan) {
  plan.state = state == State::Expired ? State::Available : state;
  *this = std::move(plan);
}

NotificationManager::NotificationManager(std::function<void(NotificationManager&)> plan,
                                         std::function<int64_t()> player)
    : plan_(std::move(plan)), player_(std::move(player)) {}

const NotificationItem* NotificationManager::Find(const std::string& uniqueId) const {
  const auto* item = items_.find(uniqueId);
  return item ? item->get() : nullptr;
}

void NotificationManager::tell(const NotificationItem& item, const char* status) const {
  TrackMessage({.players = {player_()},
                .channel = "local_notif",
                .status = status,
                .category = item.statCategory,
                .subcategory = item.statSubcategory});
}

void NotificationManager::ActivateLocalNotification(NotificationItem item, bool forceShow) {
  if (!forceShow && !IsNotifExperimentGated(item.uniqueId)) return;
  item.originalTriggerTimeSeconds = item.triggerTimeSeconds;
  const auto* known = items_.find(item.uniqueId);
  if (known && (*known)->state == State::Queued) return;
  if (known) {
    (*known)->ResetTo(std::move(item));
  } else {
    const std::string id = item.uniqueId;
    items_.set(id, std::make_shared<NotificationItem>(std::move(item)));
  }
}

void NotificationManager::RemoveLocalNotification(const std::string& uniqueId, bool sendStats) {
  const auto* known = items_.find(uniqueId);
  if (!known || (*known)->state == State::Expired) return;
  if (sendStats) tell(**known, "cancelled");
  (*known)->state = State::Expired;
}

void NotificationManager::ProcessExpiredLocalNotifications() {
  for (const auto& [id, item] : items_) {
    if (item->triggerTimeSeconds <= secondsNow()) item->state = State::Expired;
  }
}

void NotificationManager::ClearPhone() {
  PhoneReminders::ClearNotifications();
  PhoneReminders::CancelAllLocalNotifications();
}

void NotificationManager::OnApplicationPause(bool paused) {
  ClearPhone();
  paused ? leave(secondsNow()) : comeBack(secondsNow());
}

void NotificationManager::leave(int64_t now) {
  int64_t day = dayOfPause_ = now - now % kDay;
  ProcessExpiredLocalNotifications();
  plan_(*this);
  int32_t count = shownToday_;
  const auto nextDay = [&] {
    day += kDay;
    count = 0;
  };
  if (count >= DailyMax) nextDay();

  std::vector<std::shared_ptr<NotificationItem>> waiting;
  for (const auto& [id, item] : items_) {
    if (item->state == State::Available && !item->message.empty()) waiting.push_back(item);
  }
  const auto sooner = [](const auto& a, const auto& b) { return a->triggerTimeSeconds < b->triggerTimeSeconds; };
  std::stable_sort(waiting.begin(), waiting.end(), sooner);
  for (size_t i = 0; i < waiting.size(); ++i) {
    NotificationItem& item = *waiting[i];
    if (item.triggerTimeSeconds < day) {  // that day is full
      item.state = State::Skipped;
      continue;
    }
    if (item.triggerTimeSeconds >= day + kDay) {
      day = item.triggerTimeSeconds - item.triggerTimeSeconds % kDay;
      count = 0;
    }
    tell(item, queue(item) ? "scheduled" : "failure");
    if (++count >= DailyMax) nextDay();
    for (size_t later = i + 1; later < waiting.size(); ++later)
      waiting[later]->triggerTimeSeconds =
          std::max(waiting[later]->triggerTimeSeconds, item.triggerTimeSeconds + CooldownSeconds);
  }
}

bool NotificationManager::queue(NotificationItem& item) {
  if (!item.creativeId) {
    Log::Warn("*****LocalNotification: Queued Notif FAILED (null creativeId): {0}", item.uniqueId);
    return false;
  }
  item.state = State::Queued;
  OnLocalNotificationScheduled.raise(item);
  const std::string title = item.title.empty() ? T("Game", "NotificationTitle") : item.title;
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

void NotificationManager::comeBack(int64_t now) {
  const int64_t today = now - now % kDay;
  if (dayOfPause_ != today) shownToday_ = 0;
  for (const auto& [id, item] : items_) {
    if (item->state == State::Expired) continue;
    if (item->triggerTimeSeconds >= now) {
      item->ResetNotification();
      continue;
    }
    if (item->state == State::Queued && item->triggerTimeSeconds >= today) ++shownToday_;
    item->state = State::Expired;
  }
}

}  // namespace game
