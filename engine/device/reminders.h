// Reminders that the platform shows while the game is closed. Where there is no such service, this list stands in for
// it: it takes the same calls by name, keeps what is planned, and tells what would show by now.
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
    std::string text(std::string_view key) const;  // empty without it
  };
  std::vector<Planned> planned() const;
  std::vector<Planned> takeDue(int64_t now);  // in order of time

  // _QueueLocalNotification(activity, JSON), _ClearNotifications, _CancelAllLocalNotifications,
  // _CancelLocalNotifications(activity, ids)
  base::Any call(std::string_view method, const NativeArguments& arguments) override;

 private:
  mutable std::mutex lock_;
  std::vector<Planned> planned_;
};

// Puts the list in the place of a native class.
std::shared_ptr<Reminders> standInForReminders(std::string className);

// Shows on the desktop what is due by now. The game has to run for that, at least in the background.
void showDueReminders();

// The player leaves, perhaps for good: whoever can shows them from now on, until they are cancelled.
void leaveReminders();
class ReminderTimers;
void leaveRemindersTo(std::shared_ptr<const ReminderTimers> timers);  // none: nobody can

}  // namespace engine
