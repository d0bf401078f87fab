#include "game/data/save/paid_hours.h"

#include "base/text/number.h"
#include "game/data/save/player_blob.h"

namespace game {

namespace {
constexpr std::string_view kHoursFlag = "PaidHours_";  // and the absence's start in unix seconds; value: its length
constexpr size_t kMostAbsences = 40;

std::string hoursFlagOf(int32_t from) { return std::string(kHoursFlag) + std::to_string(from); }

int32_t secondsOf(const base::OffsetDate& time) {
  return base::saturated<int32_t>(static_cast<double>(time.unixSeconds()));
}

// The absences by their first second.
std::map<int32_t, int32_t> absencesOf(const PlayerBlob& blob) {
  std::map<int32_t, int32_t> all;
  for (const auto& [flag, seconds] : blob.Flags) {
    int32_t from = 0;
    if (flag.starts_with(kHoursFlag) &&
        base::parse(std::string_view(flag).substr(kHoursFlag.size()), from) == base::Parse::Ok)
      all[from] = seconds;
  }
  return all;
}
}  // namespace

void PaidHours::Keep(PlayerBlob& blob, const base::OffsetDate& from, const base::OffsetDate& to) {
  if (from.isNone() || to <= from) return;
  const int32_t first = secondsOf(from);
  blob.Flags.Set(hoursFlagOf(first), secondsOf(to) - first);
  const auto all = absencesOf(blob);
  if (all.size() > kMostAbsences) blob.Flags.Remove(hoursFlagOf(all.begin()->first));
}

bool PaidHours::Contain(const PlayerBlob& blob, const base::OffsetDate& time) {
  const int32_t second = secondsOf(time);
  return std::ranges::any_of(absencesOf(blob), [&](const auto& absence) {
    return absence.first < second && second - absence.first < absence.second;
  });
}

bool PaidHours::Shorten(PlayerBlob& blob, const base::OffsetDate& now, const base::OffsetDate& latest) {
  bool any = false;
  for (const auto& [from, seconds] : absencesOf(blob)) {
    if (int64_t{from} + seconds <= secondsOf(latest)) continue;
    any = true;
    if (from < secondsOf(now))
      blob.Flags.Set(hoursFlagOf(from), secondsOf(now) - from);
    else
      blob.Flags.Remove(hoursFlagOf(from));
  }
  return any;
}

}  // namespace game
