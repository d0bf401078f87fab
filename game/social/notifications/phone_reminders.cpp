/*
 * Hands reminders and cancellations to the phone's service through the native bridge. Each public
 * method picks a service method by name and goes through `call`, which makes a new service object
 * every time. A reminder travels as one JSON text made from ToDictionary.
 */
#include "game/social/notifications/phone_reminders.h"

#include "engine/device/reminders.h"
#include "sdk/core/json.h"
#include "sdk/tasks/logging/log.h"

namespace game {

namespace {
struct Phone {
  static constexpr std::string_view FullName = "QorvaneLocalNotifications";
};

// Exceptions end here as a log entry, so the caller is not told of a failure and the game goes on.
void call(const char* method, std::optional<std::string> text = {}) {
  try {
    engine::NativeBridge& bridge = engine::NativeBridge::current();
    engine::NativeObject service = bridge.make(PhoneReminders::ClassName);
    // If the bridge has no such service, an emulation is set up under the same class name and the
    // object is requested again.
    if (!service) {
      engine::emulateReminders(PhoneReminders::ClassName);
      service = bridge.make(PhoneReminders::ClassName);
    }
    engine::NativeArguments arguments{base::Any(engine::NativeObject())};  // a placeholder for the calling screen
    if (text) arguments.emplace_back(std::move(*text));
    service.call(method, arguments);
  } catch (...) {
    sdk::Log<Phone>::Error(std::current_exception(), "{0} has failed.", method);
  }
}
}  // namespace

base::Value PhoneReminder::ToDictionary() const {
  base::Value content = base::Value::map({{"hasAction", hasAction ? "True" : "False"}});
  const std::pair<const char*, const std::string*> texts[] = {{"firedateunixts", &firedateunixts},
                                                              {"alertBody", &alertBody},
                                                              {"alertLaunchImage", &alertLaunchImage},
                                                              {"soundName", &soundName},
                                                              {"alertTitle", &alertTitle},
                                                              {"ticker", &ticker},
                                                              {"id", &id},
                                                              {"richImageKey", &richImageKey}};
  // Empty texts are left out, so the service gets only the keys that were set.
  for (const auto& [key, text] : texts) {
    if (!text->empty()) content.asMap().set(key, *text);
  }
  // The entries of userInfo go into a map of their own, and unlike the texts above they are kept
  // even when empty.
  if (userInfo.empty()) return content;
  base::Value about = base::Value::map({});
  for (const auto& [key, text] : userInfo) about.asMap().set(key, text);
  content.asMap().set("userInfo", about);
  return content;
}

void PhoneReminders::QueueNotification(const PhoneReminder& reminder) {
  call("_QueueLocalNotification", sdk::Json::Serialize(reminder.ToDictionary()));
}
void PhoneReminders::ClearNotifications() { call("_ClearNotifications"); }
void PhoneReminders::CancelLocalNotifications(const std::string& ids) { call("_CancelLocalNotifications", ids); }
void PhoneReminders::CancelAllLocalNotifications() { call("_CancelAllLocalNotifications"); }

}  // namespace game
