#include "game/data/save/paid_hours.h"

#include "base/data/sum.h"
#include "base/text/number.h"
#include "game/data/save/player_blob.h"

namespace game {

namespace {
constexpr std::string_view kHoursFlag = "PaidHours_";  // and their start in unix seconds; value: their length
constexpr size_t kMostRecords = 40;
constexpr int32_t kDay = 24 * 3600, kFillsPurse = 36 * 3600;  // seconds

std::string hoursFlag(int32_t start) { return std::string(kHoursFlag) + std::to_string(start); }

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
  const auto keep = [&](int32_t start, int32_t end) { blob.Flags.Set(hoursFlag(start), end - start); };
  keep(secondsOf(from), secondsOf(to));
  for (auto all = paidHoursOf(blob); all.size() > kMostRecords; all = paidHoursOf(blob)) {
    // Joins the two neighbours with the least time between them.
    const auto gapBefore = [](auto record) { return std::abs(record->first - std::prev(record)->second); };
    auto second = std::next(all.begin());
    for (auto record = second; record != all.end(); ++record) {
      if (gapBefore(record) < gapBefore(second)) second = record;
    }
    const auto first = std::prev(second);
    keep(first->first, std::max(first->second, second->second));
    blob.Flags.Remove(hoursFlag(second->first));
  }
}

std::optional<int32_t> PaidHours::EndOf(const PlayerBlob& blob, const base::OffsetDate& time) {
  const int32_t second = secondsOf(time);
  std::optional<int32_t> first;
  for (const auto& [from, end] : paidHoursOf(blob)) {
    if (from < second && second < end) first = std::min(end, first.value_or(end));
  }
  return first;
}

double PaidHours::UnpaidBetween(const PlayerBlob& blob, const base::OffsetDate& from, const base::OffsetDate& to,
                                const base::OffsetDate& latest) {
  const int32_t first = secondsOf(from), last = secondsOf(to);
  int32_t paidUntil = first;
  double most = (to - from).totalSeconds();
  for (const auto& [start, end] : paidHoursOf(blob)) {
    if (end <= first || start > last) continue;
    const bool inAdvance = start <= first && end > secondsOf(latest);
    if (inAdvance) most = std::min<double>(most, kDay);
    paidUntil = std::max(paidUntil, inAdvance ? std::min(end, base::sum(start, kFillsPurse)) : end);
  }
  return (paidUntil == first ? most : std::clamp<double>(last - paidUntil, 0, most)) / 3600;
}

}  // namespace game
