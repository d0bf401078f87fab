// Records which prizes of recent daily tasks were paid. A device may report days later that the player finished a task:
// the prize is then still paid, but only once.
#pragma once

#include <cstdint>

namespace base {
struct OffsetDate;
}

namespace game {

class PlayerBlob;

struct PaidTasks {
  static int32_t DayOf(const base::OffsetDate& start);  // start: of the day's tasks
  static int32_t DayOf(const PlayerBlob& blob);         // of the current tasks, also after `ForgetStart`
  static void Record(PlayerBlob& blob);                 // call before the day's tasks are replaced
  // For tasks of a day that is still to come, drawn by a wrong clock: the present day can then begin. Their prizes
  // still belong to their own day.
  static void ForgetStart(PlayerBlob& blob);
  // Marks the new tasks of a day whose prizes were paid before: with a wrong clock, the same day can begin twice.
  static void RestorePaid(PlayerBlob& blob, const base::OffsetDate& start);
  // Marks a prize of another day as paid. False if it was paid before, or if the day is too old to know. A negative
  // index means the bonus.
  static bool MarkPaid(PlayerBlob& blob, int32_t day, int32_t index);
};

}  // namespace game
