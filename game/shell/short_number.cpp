/*
 * Shortens numbers for display and for estimates. CounterNumber and BriefNumber scale by
 * thousands, millions or billions, format the result in the player's culture and put it into a
 * translated text for the unit. RoundNumber stays with integers and returns a number.
 */
#include "game/shell/short_number.h"

#include <algorithm>
#include <cstdlib>

#include "base/text/number.h"
#include "game/shell/translate.h"

namespace game {

std::string CounterNumber(int64_t number) {
  struct Format {
    int64_t from;
    double unit;
    const char *format, *key;
  };
  // Rows must run from large to small, as the first that fits is taken. The last one fits every
  // number, so the search cannot fail; negative numbers end there and keep all digits. 1,234,567
  // uses N2, 12,345,678 N1 and 123,456,789 N0.
  constexpr Format kFormats[] = {{100'000'000'000, 1e9, "N0", "NumBillions"},
                                 {10'000'000'000, 1e9, "N1", "NumBillions"},
                                 {1'000'000'000, 1e9, "N2", "NumBillions"},
                                 {100'000'000, 1e6, "N0", "NumMillions"},
                                 {10'000'000, 1e6, "N1", "NumMillions"},
                                 {1'000'000, 1e6, "N2", "NumMillions"},
                                 {100'000, 1e3, "N0", "NumThousands"},
                                 {10'000, 1e3, "N1", "NumThousands"},
                                 {INT64_MIN, 1, "N0", "Num"}};
  const Format& format = *std::ranges::find_if(kFormats, [&](const Format& f) { return number >= f.from; });
  const double scaled = static_cast<double>(number) / format.unit;
  return T("Dialogs", format.key, {{"num", base::Any(base::toText(scaled, format.format, PlayersCulture()))}});
}

// Rounds down: a player who reads "1.2M" can pay that much.
std::string BriefNumber(int64_t number, int64_t from) {
  struct Unit {
    int64_t size;
    const char* key;
  };
  constexpr Unit kUnits[] = {{1'000'000'000, "NumBillions"}, {1'000'000, "NumMillions"}, {1'000, "NumThousands"}};
  // No unit fits below 1,000, so `from` must be at least that for the search to succeed.
  if (std::abs(number) < from) return base::toText(number, "N0", PlayersCulture());
  const int64_t size = std::abs(number);
  const Unit& unit = *std::ranges::find_if(kUnits, [&](const Unit& candidate) { return size >= candidate.size; });
  // Integer division drops the rest: 12,990 / 100 gives 129 tenths, shown as 12.9 and not as 13.
  const int64_t tenths = number / (unit.size / 10);
  // From 1000 tenths on the decimal is dropped: 123,456 gives 1234 tenths and shows 123.
  const bool isRound = tenths % 10 == 0 || std::abs(tenths) >= 1000;
  const std::string text = isRound ? base::toText(tenths / 10, "N0", PlayersCulture())
                                   : base::toText(static_cast<double>(tenths) / 10, "N1", PlayersCulture());
  return T("Dialogs", unit.key, {{"num", base::Any(text)}});
}

int64_t RoundNumber(int64_t number) {
  int64_t unit = 1;
  while (std::abs(number) / unit >= 100) unit *= 10;
  // For 1,234 the unit has grown to 100, so 12 * 100 gives 1,200. Numbers below 100 stay as they
  // are.
  return number / unit * unit;
}

}  // namespace game
