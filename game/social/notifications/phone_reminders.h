// The phone's own service for reminders. What it refuses is logged: a reminder is never worth a lost city.
#pragma once

#include "base/data/ordered.h"
#include "base/data/value.h"

namespace game {

struct PhoneReminder {
  std::string firedateunixts, alertBody, alertTitle, alertLaunchImage, soundName, ticker, id, richImageKey;
  bool hasAction = false;
  base::OrderedMap<std::string, std::string> userInfo;
  base::Value ToDictionary() const;  // without what is empty
};

struct PhoneReminders {
  static constexpr const char* ClassName = "com.qorvane.LocalNotification.QorvaneLocalNotification";
  static void QueueNotification(const PhoneReminder& reminder);
  static void ClearNotifications();  // those that it shows now
  static void CancelAllLocalNotifications();
  static void CancelLocalNotifications(const std::string& ids);  // with commas between them
};

}  // namespace game
