/*
 * Keeps one flag per day in the save, whose bits tell which prizes of that day were paid. `Record`
 * gathers them from the current tasks, `RestorePaid` puts them back on a day's new tasks, and
 * `MarkPaid` adds a single late one. All go through `flagOf` and `bitOf`, so a bit means the same
 * prize everywhere.
 */
#include "game/data/save/paid_tasks.h"

#include <set>

#include "base/text/number.h"
#include "game/data/save/player_blob.h"

namespace game {

namespace {
constexpr std::string_view kPaidTasksFlag = "PaidTasks_";  // then the day; the value has a bit for each task
constexpr const char* kDayFlag = "DayOfTasks";             // if their start was forgotten
constexpr int32_t kBonusBit = 16;
constexpr size_t kMaxFlags = 366;

std::string flagOf(int32_t day) { return std::string(kPaidTasksFlag) + std::to_string(day); }
// Index 2 gives 4 and a negative index gives 65536. Indexes from 15 on share bit 15, so none of
// them reaches the bonus bit.
int32_t bitOf(int32_t index) { return 1 << (index < 0 ? kBonusBit : std::min(index, kBonusBit - 1)); }

std::set<int32_t> daysOf(const PlayerBlob& blob) {
  std::set<int32_t> days;
  for (const auto& [flag, value] : blob.Flags) {
    int32_t day = 0;
    if (flag.starts_with(kPaidTasksFlag) &&
        base::parse(std::string_view(flag).substr(kPaidTasksFlag.size()), day) == base::Parse::Ok)
      days.insert(day);
  }
  return days;
}
}  // namespace

int32_t PaidTasks::DayOf(const base::OffsetDate& start) {
  return static_cast<int32_t>(start.ticks / base::TimeSpan::kDay);
}

int32_t PaidTasks::DayOf(const PlayerBlob& blob) {
  const base::OffsetDate start = blob.DailyTaskStartTime.Value();
  return start.isNone() ? blob.GetFlag(kDayFlag) : DayOf(start);
}

void PaidTasks::ForgetStart(PlayerBlob& blob) {
  // Must come before the start is cleared, because `DayOf` reads it. A second call finds no start
  // and stores the same day again.
  blob.Flags.Set(kDayFlag, DayOf(blob));
  blob.DailyTaskStartTime.SetValue({});
}

void PaidTasks::Record(PlayerBlob& blob) {
  const int32_t day = DayOf(blob);
  // Begins with the stored bits, so that prizes marked by `MarkPaid` are kept.
  int32_t paid = blob.GetFlag(flagOf(day));
  if (blob.DailyTasksRewardCollected.Value()) paid |= bitOf(-1);
  for (size_t i = 0; i < blob.DailyTasks.size(); ++i) {
    if (blob.DailyTasks[i] && blob.DailyTasks[i]->Collected.Value()) paid |= bitOf(static_cast<int32_t>(i));
  }
  if (paid != 0) blob.Flags.Set(flagOf(day), paid);
  // Limits the number of days, not their age: with a wrong clock, this day may be years off.
  std::set<int32_t> days = daysOf(blob);
  // The set is sorted, so the earliest days go first.
  for (; days.size() > kMaxFlags; days.erase(days.begin())) blob.Flags.Remove(flagOf(*days.begin()));
}

void PaidTasks::RestorePaid(PlayerBlob& blob, const base::OffsetDate& start) {
  const int32_t paid = blob.GetFlag(flagOf(DayOf(start)));
  for (size_t i = 0; i < blob.DailyTasks.size(); ++i) {
    if ((paid & bitOf(static_cast<int32_t>(i))) == 0) continue;
    blob.DailyTasks[i]->Progress.SetValue(blob.DailyTasks[i]->Requirement);
    blob.DailyTasks[i]->Collected.SetValue(true);
  }
  blob.DailyTasksRewardCollected.SetValue((paid & bitOf(-1)) != 0);
}

bool PaidTasks::MarkPaid(PlayerBlob& blob, int32_t day, int32_t index) {
  const int32_t paid = blob.GetFlag(flagOf(day));
  const std::set<int32_t> days = daysOf(blob);
  // With 366 days stored, `Record` may have dropped an earlier one, so a missing flag no longer
  // proves that the prize is unpaid.
  const bool isTooOld = days.size() >= kMaxFlags && day < *days.begin();
  if (isTooOld || (paid & bitOf(index)) != 0) return false;
  blob.Flags.Set(flagOf(day), paid | bitOf(index));
  return true;
}

}  // namespace game
