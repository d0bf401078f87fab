#include "game/data/save/unpaid_hours.h"

#include <algorithm>
#include <cmath>

#include "base/text/number.h"
#include "game/data/records/currencies.h"
#include "game/data/save/player_blob.h"

namespace game {

namespace {
constexpr double kHourSeconds = 3600, kDaySeconds = 24 * kHourSeconds, kRoundingSeconds = 0.001;
// While the clock shows a time before the city's founding, a longer absence counts as a jump of the clock.
constexpr double kLongestAbsenceSeconds = 30 * kDaySeconds;
// Two moments, each stored as days and seconds, as seconds since 1970 would end in 2038.
constexpr std::string_view kHoursShownFlag = "HoursShown";  // the latest time that was set back
constexpr std::string_view kHoursBeganFlag = "HoursBegan";  // absent in saves from older versions
// How many seconds before the founding a clock has shown; and how many more it shows now, unless it only jumped there.
constexpr const char *kBeganEarlierFlag = "HoursBegan_Earlier", *kUnconfirmedEarlierFlag = "HoursBegan_PerhapsEarlier";

std::string reserveFlag(const std::string& currency) { return "UnpaidSeconds_" + currency; }
double flagOf(const PlayerBlob& blob, const std::string& flag) { return blob.GetFlag(flag); }
void setFlag(PlayerBlob& blob, const std::string& flag, double value) {
  const auto storedValue = base::saturated<int32_t>(value);
  if (storedValue != flagOf(blob, flag)) blob.Flags.Set(flag, storedValue);
}

double exactSecondsOf(const base::OffsetDate& time) {
  return base::TimeSpan{time.utcTicks() - base::Date::kUnixEpoch}.totalSeconds();
}
double momentOf(const PlayerBlob& blob, std::string_view moment) {
  const std::string name(moment);
  return flagOf(blob, name + "_Days") * kDaySeconds + flagOf(blob, name + "_Seconds");
}
void setMoment(PlayerBlob& blob, std::string_view moment, double seconds) {
  const std::string name(moment);
  const double days = std::floor(seconds / kDaySeconds);
  setFlag(blob, name + "_Days", days);
  setFlag(blob, name + "_Seconds", seconds - days * kDaySeconds);
}
double earliestOf(const PlayerBlob& blob) { return momentOf(blob, kHoursBeganFlag) - flagOf(blob, kBeganEarlierFlag); }

struct Absence {
  double newSeconds, repeatedSeconds;  // that the clock has shown for the first time, and once more
  // `hasJumped`: the clock was changed while it showed a time before the founding. `wasBehind`: it jumped past the
  // founding, so it had been behind.
  bool hasJumped = false, wasBehind = false;

  double pays(double reserve) const { return std::max(newSeconds + std::min(repeatedSeconds, reserve), 0.0); }
};
Absence absenceOf(const PlayerBlob& blob, const base::OffsetDate& from, const base::OffsetDate& to) {
  const double begin = exactSecondsOf(from), end = exactSecondsOf(to), founded = earliestOf(blob);
  const double newSeconds = std::max(end - std::max(begin, momentOf(blob, kHoursShownFlag)), 0.0);
  Absence absence{newSeconds, std::max(end - begin - newSeconds, 0.0)};
  const double early = std::min(end, founded) - begin;
  if (early <= 0) return absence;
  const double seenSeconds = flagOf(blob, kUnconfirmedEarlierFlag) - (founded - begin);
  absence.hasJumped = early > kLongestAbsenceSeconds || (end >= founded && early > seenSeconds);
  absence.wasBehind = absence.hasJumped && end >= founded;
  return absence;
}
}  // namespace

void UnpaidHours::Begin(PlayerBlob& blob, const base::OffsetDate& last) {
  // A save from an older version, which did not record this, has had daily tasks by now.
  const bool isNew =
      momentOf(blob, kHoursBeganFlag) == 0 && momentOf(blob, kHoursShownFlag) == 0 && blob.DailyTasks.empty();
  if (isNew) setMoment(blob, kHoursBeganFlag, std::floor(exactSecondsOf(last)));
}

double UnpaidHours::Between(const PlayerBlob& blob, const std::string& currency, const base::OffsetDate& from,
                            const base::OffsetDate& to) {
  const Absence absence = absenceOf(blob, from, to);
  const double early =
      flagOf(blob, kBeganEarlierFlag) + (absence.hasJumped ? 0 : flagOf(blob, kUnconfirmedEarlierFlag));
  return absence.pays(flagOf(blob, reserveFlag(currency)) + early) / kHourSeconds;
}

void UnpaidHours::OnTimePassed(PlayerBlob& blob, const base::OffsetDate& from, const base::OffsetDate& to,
                               const base::OrderedMap<std::string, double>& paid) {
  Begin(blob, from);
  const Absence absence = absenceOf(blob, from, to);
  const auto settle = [&](const std::string& currency, double hours) {
    const std::string flag = reserveFlag(currency);
    setFlag(blob, flag, std::floor(flagOf(blob, flag) + absence.newSeconds - hours * kHourSeconds + kRoundingSeconds));
  };
  for (const auto& [currency, hours] : paid) settle(currency, hours);
  for (const Currency& currency : kCurrencies) {
    if (!paid.contains(currency.id)) settle(currency.id, 0);
  }
  if (absence.wasBehind) setFlag(blob, kUnconfirmedEarlierFlag, 0);
}

void UnpaidHours::OnClockSetBack(PlayerBlob& blob, const base::OffsetDate& until, const base::OffsetDate& now) {
  Begin(blob, until);
  const double untilSeconds = std::ceil(exactSecondsOf(until));
  if (untilSeconds >= earliestOf(blob)) {  // no jump has led there
    setFlag(blob, kBeganEarlierFlag, flagOf(blob, kBeganEarlierFlag) + flagOf(blob, kUnconfirmedEarlierFlag));
    setFlag(blob, kUnconfirmedEarlierFlag, 0);
  }
  const double earlier = std::floor(earliestOf(blob) - exactSecondsOf(now));
  if (earlier > flagOf(blob, kUnconfirmedEarlierFlag)) setFlag(blob, kUnconfirmedEarlierFlag, earlier);
  if (untilSeconds > momentOf(blob, kHoursShownFlag)) setMoment(blob, kHoursShownFlag, untilSeconds);
}

}  // namespace game
