#include "game/data/save/unpaid_hours.h"

#include <algorithm>
#include <cmath>

#include "base/text/number.h"
#include "game/data/save/player_blob.h"

namespace game {

namespace {
constexpr double kHour = 3600, kDay = 24 * kHour, kRounding = 0.001;  // seconds
// The latest time that was set back. Seconds since 1970 would end in 2038.
constexpr const char *kShownDays = "HoursShown_Days", *kShownSeconds = "HoursShown_Seconds";

std::string reserveFlag(const std::string& currency) { return "UnpaidSeconds_" + currency; }
double flagOf(const PlayerBlob& blob, const std::string& flag) { return blob.Flags.Items().valueOr(flag, 0); }

double exactSecondsOf(const base::OffsetDate& time) {
  return base::TimeSpan{time.utcTicks() - base::Date::kUnixEpoch}.totalSeconds();
}
double shownUntil(const PlayerBlob& blob) { return flagOf(blob, kShownDays) * kDay + flagOf(blob, kShownSeconds); }

struct Shown {
  double first, again;  // seconds
};
Shown shownBetween(const PlayerBlob& blob, const base::OffsetDate& from, const base::OffsetDate& to) {
  const double begin = exactSecondsOf(from), end = exactSecondsOf(to);
  const double first = std::max(end - std::max(begin, shownUntil(blob)), 0.0);
  return {first, std::max(end - begin - first, 0.0)};
}
}  // namespace

double UnpaidHours::Between(const PlayerBlob& blob, const std::string& currency, const base::OffsetDate& from,
                            const base::OffsetDate& to) {
  const auto [first, again] = shownBetween(blob, from, to);
  return (first + std::min(again, flagOf(blob, reserveFlag(currency)))) / kHour;
}

void UnpaidHours::Settle(PlayerBlob& blob, const std::string& currency, const base::OffsetDate& from,
                         const base::OffsetDate& to, double paid) {
  const std::string flag = reserveFlag(currency);
  const double before = flagOf(blob, flag), left = before + shownBetween(blob, from, to).first - paid * kHour;
  const auto reserve = base::saturated<int32_t>(std::max(std::floor(left + kRounding), 0.0));
  if (reserve != before) blob.Flags.Set(flag, reserve);
}

void UnpaidHours::ComeAgain(PlayerBlob& blob, const base::OffsetDate& until) {
  const double shown = std::ceil(exactSecondsOf(until));
  if (shown <= shownUntil(blob)) return;
  const double days = std::floor(shown / kDay);
  blob.Flags.Set(kShownDays, static_cast<int32_t>(days));
  blob.Flags.Set(kShownSeconds, static_cast<int32_t>(shown - days * kDay));
}

}  // namespace game
