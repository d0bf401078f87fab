// How a language and region write numbers, dates, upper and lower case.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace base {

// A small handle to shared, immutable data; equal when the culture is the same.
class Culture {
 public:
  Culture();  // the invariant one: "." for decimals, "," for groups, English names
  static const Culture& invariant();

  // By name, "en-US", "en_US" or "de"; throws NotFound for an unknown one.
  static Culture named(std::string_view name);

  // The default culture for texts shown to the player. Changing it affects all threads.
  static Culture current();
  static void setCurrent(const Culture& culture);

  const std::string& name() const;  // "en-US"; empty for the invariant one
  std::string language() const;     // "en"; "iv" for the invariant one
  std::string nativeName() const;   // "Deutsch (Deutschland)"

  struct Numbers {
    std::string decimal, group, negative, positive, percent, nan, infinity, negativeInfinity, currency;
    std::string percentForm, currencyForm;  // "#%" with the signs in place and # for the number
    std::vector<int> groupSizes;            // from the decimal sign to the left; the last one repeats
  };
  const Numbers& numbers() const;

  struct Dates {
    std::vector<std::string> months, monthsGenitive, shortMonths, days, shortDays;  // Sunday first
    std::string am, pm, dateSeparator, timeSeparator;
    std::string shortDate, longDate, shortTime, longTime;  // patterns of d, M, y, h, H, m, s, t
  };
  const Dates& dates() const;

  // A day in this culture's calendar: Thailand adds 543 years, Saudi Arabia uses a lunar calendar.
  struct Day {
    int year, month, day;
  };
  Day day(int64_t ticks) const;

  std::string lower(std::string_view text) const;
  std::string upper(std::string_view text) const;

  friend bool operator==(const Culture& a, const Culture& b) { return a.name() == b.name(); }

 private:
  struct Data;
  explicit Culture(std::shared_ptr<const Data> data) : data_(std::move(data)) {}
  std::shared_ptr<const Data> data_;
};

}  // namespace base
