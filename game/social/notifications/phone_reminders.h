// The phone's own service for reminders. Its errors are only logged: a reminder must never cost a city.
#pragma once

#include "base/data/ordered.h"
#include "base/data/value.h"

namespace game {

struct PhoneReminder {
  std::string firedateunixts, alertBody, alertTitle, alertLaunchImage, soundName, ticker, id, richImageKey;
  bool hasAction = false;
  base::OrderedMap<std::string, std::string> userInfo;
  base::Value ToDictionary() const;  // without empty fields
};

struct PhoneReminders {
  static constexpr const char* ClassName = "com.qorvane.LocalNotification.QorvaneLocalNotification";
  static void QueueNotification(const PhoneReminder& reminder);
  static void ClearNotifications();  // those shown now
  static void CancelAllLocalNotifications();
  static void CancelLocalNotifications(const std::string& ids);  // separated by commas
};

}  // namespace game
