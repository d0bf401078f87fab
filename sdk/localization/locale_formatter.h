// Numbers, prices, dates and durations of the current locale. Every pattern is a text of the bundle
// "QLocDateTimeFormats", so translators decide how they look.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "base/text/date.h"
#include "sdk/localization/translator.h"

namespace sdk::localization {

// Stores no locale of its own: it asks the selector on each call, so a locale change affects the
// next text.
class LocaleFormatter {
 public:
  static constexpr const char* PACKAGE_NAME = "QLocDateTimeFormats";

  // Bits that can be combined. Their order must match the characters in formatRelativeTime, which
  // derives each bit from a character's position.
  enum RelativeTime : int {
    RELTIME_BLANK = 0,
    RELTIME_AGO = 1,
    RELTIME_IN = 2,
    // Keeps one decimal in the last unit: 90 minutes in hours only give 1.5.
    RELTIME_DECIMAL = 4,
    RELTIME_SEC = 8,
    RELTIME_MIN = 16,
    RELTIME_HRS = 32,
    RELTIME_DAY = 64,
    RELTIME_WKS = 128,
    RELTIME_MTH = 256,
    RELTIME_YRS = 512,
    // Stops after two units and rounds the rest into the second. Set automatically when no unit is
    // chosen.
    RELTIME_DEFAULT = 1024,
    // Takes precedence over RELTIME_SHORT if both are set.
    RELTIME_MEDIUM = 2048,
    RELTIME_SHORT = 4096,
  };

  LocaleFormatter(std::shared_ptr<TranslatorBase> translator, std::shared_ptr<const LocaleSelectorBase> selector)
      : translator_(std::move(translator)), selector_(std::move(selector)) {}

  base::OptText getFormat(const std::string& type) const;
  std::string formatNumber(double raw, std::string_view type) const;  // "shortNumber" gives "2K"
  std::string formatCurrency(double raw, std::string_view currencyLocale, std::string_view type) const;
  std::string formatDate(const base::Date& date, const std::string& type) const;
  std::string formatTime(const base::Date& date, const std::string& type) const;
  // `flags`: the `RelativeTime` values as characters, in their order: "-+.smhdwMy$#%".
  std::string formatRelativeTime(int seconds, std::string_view flags) const;
  std::string formatRelativeTimeRaw(int seconds, int flags) const;
  // Gives the bare number, without pattern, grouping or unit.
  std::string formatDuration(int raw) const { return std::to_string(raw); }

  static base::OrderedMap<std::string, std::string> parseReltimeDefinition(std::string_view definition);

 private:
  // `place` is the placeholder in a translated pattern, `element` the date format code that
  // replaces it.
  struct Token {
    std::string_view place, element;
  };
  // Uses the pattern `type`, or `otherwise` if it does not exist; throws if both are missing.
  std::string format(const base::Date& date, const std::string& type, const std::string& otherwise,
                     std::span<const Token> tokens) const;
  std::string requiredFormat(const std::string& type) const;

  std::shared_ptr<TranslatorBase> translator_;
  std::shared_ptr<const LocaleSelectorBase> selector_;
};

}  // namespace sdk::localization
