/*
 * Keeps the list of planned reminders, which the game edits through calls by name, and gets them
 * shown in one of two ways. While the game runs, due ones are taken off the list and passed to
 * notify-send. When the player leaves, the whole list goes to the systemd timers instead. The list
 * has its own lock; the timers and the thread that clears them are shared by the functions here,
 * and that thread must have ended before timers are replaced or written.
 */
#include "engine/device/reminders.h"

#include <sys/wait.h>

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <thread>

#include "base/data/json.h"
#include "base/error/error.h"
#include "base/tasks/server_time.h"
#include "engine/device/console.h"
#include "engine/device/program.h"
#include "engine/device/reminder_timers.h"

namespace engine {

using base::Value;

static constexpr int64_t kHourSeconds = 3600;

std::vector<Reminders::Planned> Reminders::planned() const {
  const std::lock_guard guard(lock_);
  return planned_;
}

std::vector<Reminders::Planned> Reminders::takeDue(int64_t now) {
  const std::lock_guard guard(lock_);
  // Moves the due ones to the end, in their old order: at 100, the times 50, 200, 90 become 200,
  // 50, 90, and the last two are taken.
  const auto later = std::stable_partition(planned_.begin(), planned_.end(),
                                           [&](const Planned& reminder) { return reminder.due > now; });
  std::vector<Planned> due(std::make_move_iterator(later), std::make_move_iterator(planned_.end()));
  planned_.erase(later, planned_.end());
  std::stable_sort(due.begin(), due.end(), [](const Planned& a, const Planned& b) { return a.due < b.due; });
  return due;
}

std::string Reminders::Planned::text(std::string_view key) const {
  const Value* found = content.find<base::Kind::Text>(key);
  return found ? std::string(found->asText()) : std::string();
}

static std::shared_ptr<const ReminderTimers>& timers() {
  static std::shared_ptr<const ReminderTimers> current;
  return current;
}

// Removes the timers of the last visit. systemd may take seconds to answer, and the game must not freeze meanwhile.
static std::jthread& clearingThread() {
  static std::jthread thread;  // assigning another thread, or an empty one, first waits for this one to end
  return thread;
}

base::Any Reminders::call(std::string_view method, const NativeArguments& arguments) {
  const std::string* text = arguments.empty() ? nullptr : arguments.back().as<std::string>();
  const std::lock_guard guard(lock_);
  if (method == "_QueueLocalNotification" && text) {
    Planned reminder{0, base::parseJson(*text)};
    // A missing or unreadable time gives 0, which is long past, so the reminder is due at once.
    reminder.due = std::strtoll(reminder.text("firedateunixts").c_str(), nullptr, 10);
    const std::string id = reminder.text("id");
    // With the same id, one 3599 seconds away is replaced, while one 3600 seconds away stays.
    // Reminders without an id never replace each other.
    std::erase_if(planned_, [&](const Planned& other) {
      return !id.empty() && other.text("id") == id && std::abs(other.due - reminder.due) < kHourSeconds;
    });
    planned_.push_back(std::move(reminder));
  } else if (method == "_CancelAllLocalNotifications") {
    planned_.clear();
    // The thread holds its own pointer, so the timers object lives until the clearing is done.
    if (timers()) clearingThread() = std::jthread([all = timers()] { all->clear(); });
  } else if (method == "_CancelLocalNotifications" && text) {
    // Commas around both texts make only whole ids match: ",1," is not in ",12,3,".
    const std::string ids = "," + *text + ",";
    std::erase_if(planned_, [&](const Planned& reminder) {
      const std::string id = reminder.text("id");
      return !id.empty() && ids.find("," + id + ",") != std::string::npos;
    });
  }
  return {};
}

// Weak, so that this does not keep the list alive; without a list, nothing is shown or handed
// over.
static std::weak_ptr<Reminders>& emulatedReminders() {
  static std::weak_ptr<Reminders> list;
  return list;
}

std::shared_ptr<Reminders> emulateReminders(std::string className) {
  auto list = std::make_shared<Reminders>();
  emulatedReminders() = list;
  NativeBridge::current().add(std::move(className), list, [list](const NativeArguments&) { return list; });
  return list;
}

void showDueReminders() {
  // Running notify-send processes; not waited for, as the desktop may not answer.
  static std::vector<pid_t> notifyProcesses;
  // The call gives 0 while the process still runs. Any other result means that it has ended and
  // been collected, or can't be waited for, so its id is dropped.
  std::erase_if(notifyProcesses, [](pid_t process) { return waitpid(process, nullptr, WNOHANG) != 0; });
  const auto list = emulatedReminders().lock();
  if (!list) return;
  for (const Reminders::Planned& reminder : list->takeDue(static_cast<int64_t>(base::deviceUtc().unixSeconds()))) {
    const std::string title = reminder.text("alertTitle"), words = reminder.text("alertBody");
    writeConsole(ConsoleKind::Log, title + ": " + words, "Reminder");
    if (const auto child = startProgram({"notify-send", "--", title, words})) notifyProcesses.push_back(*child);
  }
}

void setReminderTimers(std::shared_ptr<const ReminderTimers> others) {
  // Waits for a clearing that still runs, so the pointer is not swapped while it works.
  clearingThread() = {};
  timers() = std::move(others);
}

void handOverReminders() {
  // An unfinished clearing could otherwise delete the files that are about to be written.
  clearingThread() = {};
  const auto list = emulatedReminders().lock();
  const auto reminders = list ? list->planned() : std::vector<Reminders::Planned>();
  // Taking everything up to the largest time empties the list, so nothing handed over is shown a
  // second time here. If the timers fail, the list keeps its reminders.
  if (timers() && !reminders.empty() && timers()->set(reminders)) list->takeDue(std::numeric_limits<int64_t>::max());
}

}  // namespace engine
