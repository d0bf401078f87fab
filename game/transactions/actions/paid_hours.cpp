/*
 * Keeps paid absences as flags in the save, with the first second in the flag's name and the
 * length as its value. Keep writes them, and WerePaidSince looks for one that contains a given
 * moment.
 */
#include "game/transactions/actions/paid_hours.h"

#include "base/text/number.h"
#include "game/transactions/actions/turn.h"

namespace game {

namespace {
constexpr std::string_view kHoursFlag = "PaidHours_";  // and the absence's start in unix seconds; value: its length
constexpr size_t kMostAbsences = 40;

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
  blob.Flags.Set(std::string(kHoursFlag) + std::to_string(first), secondsOf(to) - first);
  const auto all = absencesOf(blob);
  // The map is sorted by start, so with 41 absences the oldest is dropped and 40 remain.
  if (all.size() > kMostAbsences) blob.Flags.Remove(std::string(kHoursFlag) + std::to_string(all.begin()->first));
}

bool PaidHours::WerePaidSince(Turn& turn, const base::OffsetDate& time) {
  const int32_t second = secondsOf(time);
  const bool paid = std::ranges::any_of(absencesOf(turn.blob), [&](const auto& absence) {
    // Both ends are excluded: an absence from second 1000 with length 600 contains 1001 to 1599.
    return absence.first < second && second - absence.first < absence.second;
  });
  // `isLate` comes first so that it is also called when nothing was paid; swapping the operands
  // would skip it then.
  return turn.isLate(paid ? "paid" : "") && paid;
}

bool PaidHours::Include(const CityData& city, const std::string& currency) {
  return city.AverageCurrencyPerHour.Items().valueOr(currency, 0) > 0;
}

}  // namespace game
