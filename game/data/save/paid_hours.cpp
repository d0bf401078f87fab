#include "game/data/save/paid_hours.h"

#include "base/data/saturating_add.h"
#include "base/text/number.h"
#include "game/data/save/player_blob.h"

namespace game {

namespace {
// The flag's name ends with the start in unix seconds; its value is the length in seconds.
constexpr std::string_view kHoursFlag = "PaidHours_";
// Beyond `kManyRecords`, absences are dropped that no device can report about. Beyond `kMaxRecords`, those
// with the shortest session between them are joined.
constexpr size_t kManyRecords = 40, kMaxRecords = 400;

std::string hoursFlag(int32_t start) { return std::string(kHoursFlag) + std::to_string(start); }

int32_t secondsOf(const base::OffsetDate& time) {
  return std::max(base::saturated<int32_t>(static_cast<double>(time.unixSeconds())), 0);
}

// The ends of the paid hours, by their first second.
std::map<int32_t, int32_t> paidHoursOf(const PlayerBlob& blob) {
  std::map<int32_t, int32_t> records;
  for (const auto& [flag, seconds] : blob.Flags) {
    int32_t from = 0;
    if (flag.starts_with(kHoursFlag) &&
        base::parse(std::string_view(flag).substr(kHoursFlag.size()), from) == base::Parse::Ok)
      records[from] = base::saturatingAdd(from, seconds);
  }
  return records;
}

// A device reports in order, so nothing that is older than its last report can follow.
int32_t earliestReport(const PlayerBlob& blob) {
  int32_t earliest = std::numeric_limits<int32_t>::max();
  for (const auto& [device, last] : blob.MostRecentTransactionMap) earliest = std::min(earliest, secondsOf(last));
  return earliest;
}
}  // namespace

void PaidHours::Record(PlayerBlob& blob, const base::OffsetDate& from, const base::OffsetDate& to) {
  if (from.isNone() || to <= from) return;
  const auto keep = [&](int32_t start, int32_t end) { blob.Flags.Set(hoursFlag(start), end - start); };
  keep(secondsOf(from), secondsOf(to));
  auto records = paidHoursOf(blob);
  const int32_t earliest = earliestReport(blob);
  for (auto record = records.begin(); records.size() > kManyRecords && record != records.end();) {
    if (record->second > earliest) {
      ++record;
      continue;
    }
    blob.Flags.Remove(hoursFlag(record->first));
    record = records.erase(record);
  }
  for (; records.size() > kMaxRecords; records = paidHoursOf(blob)) {
    // Joins the two neighbours with the least time between them.
    const auto gapBefore = [](auto record) { return std::abs(record->first - std::prev(record)->second); };
    auto later = std::next(records.begin());
    for (auto record = later; record != records.end(); ++record) {
      if (gapBefore(record) < gapBefore(later)) later = record;
    }
    const auto earlier = std::prev(later);
    keep(earlier->first, std::max(earlier->second, later->second));
    blob.Flags.Remove(hoursFlag(later->first));
  }
}

std::optional<int32_t> PaidHours::EndOf(const PlayerBlob& blob, const base::OffsetDate& time) {
  const int32_t moment = secondsOf(time);
  std::optional<int32_t> earliestEnd;
  for (const auto& [start, end] : paidHoursOf(blob)) {
    if (start < moment && moment < end) earliestEnd = std::min(end, earliestEnd.value_or(end));
  }
  return earliestEnd;
}

}  // namespace game
