#include "game/data/save/paid_hours.h"

#include "base/data/sum.h"
#include "base/text/number.h"
#include "game/data/save/player_blob.h"

namespace game {

namespace {
constexpr std::string_view kHoursFlag = "PaidHours_";  // and their start in unix seconds; value: their length
constexpr size_t kMostRecords = 40;

int32_t secondsOf(const base::OffsetDate& time) {
  return std::max(base::saturated<int32_t>(static_cast<double>(time.unixSeconds())), 0);
}

// The ends of the paid hours, by their first second.
std::map<int32_t, int32_t> paidHoursOf(const PlayerBlob& blob) {
  std::map<int32_t, int32_t> all;
  for (const auto& [flag, seconds] : blob.Flags) {
    int32_t from = 0;
    if (flag.starts_with(kHoursFlag) &&
        base::parse(std::string_view(flag).substr(kHoursFlag.size()), from) == base::Parse::Ok)
      all[from] = base::sum(from, seconds);
  }
  return all;
}
}  // namespace

void PaidHours::Keep(PlayerBlob& blob, const base::OffsetDate& from, const base::OffsetDate& to) {
  if (from.isNone() || to <= from) return;
  const int32_t first = secondsOf(from);
  const auto flagOf = [](int32_t start) { return std::string(kHoursFlag) + std::to_string(start); };
  blob.Flags.Set(flagOf(first), secondsOf(to) - first);
  const auto all = paidHoursOf(blob);
  if (all.size() <= kMostRecords) return;
  const int32_t oldest = all.begin()->first, latest = all.rbegin()->first;
  blob.Flags.Remove(flagOf(first - oldest > latest - first ? oldest : latest));
}

std::optional<int32_t> PaidHours::EndOf(const PlayerBlob& blob, const base::OffsetDate& time) {
  const int32_t second = secondsOf(time);
  std::optional<int32_t> first;
  for (const auto& [from, end] : paidHoursOf(blob)) {
    if (from < second && second < end) first = std::min(end, first.value_or(end));
  }
  return first;
}

int32_t PaidHours::SecondsBetween(const PlayerBlob& blob, const base::OffsetDate& from, const base::OffsetDate& to,
                                  const base::OffsetDate& latest) {
  int32_t sum = 0, counted = secondsOf(from);
  for (const auto& [start, end] : paidHoursOf(blob)) {
    const int32_t first = std::max(start, counted), last = std::min(end, secondsOf(to));
    if (end > secondsOf(latest) || last <= first) continue;
    sum += last - first;
    counted = last;
  }
  return sum;
}

}  // namespace game
