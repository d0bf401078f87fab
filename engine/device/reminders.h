// Reminders that the platform shows while the game is closed. Where there is no such service, this list replaces it: it
// accepts the same calls by name, stores what is planned, and returns what is due.
#pragma once

#include "base/data/value.h"
#include "engine/device/native_bridge.h"

namespace engine {

class Reminders final : public NativeTarget {
 public:
  // Two with the same id are never shown within an hour: the one that was planned last stays.
  struct Planned {
    int64_t due = 0;  // unix seconds
    base::Value content;
    std::string text(std::string_view key) const;  // empty if missing
  };
  std::vector<Planned> planned() const;
  std::vector<Planned> takeDue(int64_t now);  // ordered by time

  // _QueueLocalNotification(activity, JSON), _ClearNotifications, _CancelAllLocalNotifications,
  // _CancelLocalNotifications(activity, ids)
  base::Any call(std::string_view method, const NativeArguments& arguments) override;

 private:
  mutable std::mutex lock_;
  std::vector<Planned> planned_;
};

// Puts the list in the place of a native class.
std::shared_ptr<Reminders> emulateReminders(std::string className);

// Shows due reminders on the desktop. Works only while the game runs, at least in the background.
void showDueReminders();

// Call when the player leaves, perhaps for good: hands the reminders to the desktop's timers, until they are cancelled.
void handOverReminders();
class ReminderTimers;
void setReminderTimers(std::shared_ptr<const ReminderTimers> timers);  // null: no timers available

}  // namespace engine
