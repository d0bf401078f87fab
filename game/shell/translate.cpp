/*
 * Keeps a pointer to one localization package and answers requests for texts through it.
 * `UseLocalization` sets this pointer and the one of `QLoc` together, and its hold clears both.
 * The package isn't owned, so it must outlive the hold. While there is none, the culture is the
 * invariant one, no key exists and tokens are null.
 */
#include "game/shell/translate.h"

#include "sdk/localization/qloc.h"

namespace game {

using sdk::localization::QLoc;

static LocalizationPackage* currentPackage = nullptr;

LocalizationPackage* Localization() { return currentPackage; }

base::Hold UseLocalization(LocalizationPackage& package) {
  QLoc::Use(currentPackage = &package);
  return base::Hold([used = &package] {
    // Another package may have been installed in the meantime. If A is replaced by B and then A's
    // hold ends, B stays in use.
    if (currentPackage == used) QLoc::Use(currentPackage = nullptr);
  });
}

const base::Culture& PlayersCulture() {
  return currentPackage && currentPackage->LocaleSelector().CurrentLocale()
             ? currentPackage->LocaleSelector().CurrentLocale()->Culture
             : base::Culture::invariant();
}

std::string T(const std::string& package, const std::string& key,
              const sdk::localization::NamedReplacements& replacements) {
  return QLoc::T(package, key, replacements);
}

bool LocKeyExists(const std::string& package, const std::string& key) {
  return currentPackage && currentPackage->Translator().Exists(package, key);
}

sdk::localization::TokenPtr TK(const std::string& package, const std::string& key, std::optional<double> count) {
  if (!currentPackage) return nullptr;
  return currentPackage->Translator().TK(package, key, count ? std::optional(base::Decimal(*count)) : std::nullopt);
}

std::string Capitalized(const std::string& text) {
  // Takes one whole UTF-8 character, as bytes of the form 10xxxxxx continue the one before. "é"
  // has the bytes C3 A9, so `first` becomes 2. An empty text stays empty.
  size_t first = text.empty() ? 0 : 1;
  while (first < text.size() && (text[first] & 0xC0) == 0x80) ++first;
  return PlayersCulture().upper(text.substr(0, first)) + text.substr(first);
}

std::string SecondsAsFormattedString(int32_t seconds, int32_t partLimit, bool allowDays) {
  const int32_t total = std::max(seconds, 0);
  // 93784 seconds are 1 day, 2 hours, 3 minutes and 4 seconds.
  const int32_t days = total / 86400, minutes = total / 60 % 60, rest = total % 60;
  int32_t hours = total / 3600 % 24;
  std::string parts = "DHMS";
  if (partLimit != INT32_MAX) {
    parts.clear();
    // Parts that are zero are left out and don't use up the limit: 7205 seconds with a limit of 2
    // give "HS".
    const auto addPart = [&](char part, bool counts) {
      if (!counts || partLimit < 1) return;
      parts += part;
      --partLimit;
    };
    if (days >= 1 && allowDays) {
      parts += 'D';
      --partLimit;
    } else {
      // 93784 seconds with a limit of 2 and no days become 26 hours and 3 minutes, "HM".
      hours += 24 * days;
    }
    addPart('H', hours >= 1);
    addPart('M', minutes >= 1);
    addPart('S', rest >= 1);
    // With nothing left, no part above was added. This one keeps the key complete: "TimeSpan_S",
    // with 0 seconds.
    if (seconds < 1) parts += 'S';
  }
  sdk::localization::NamedReplacements replacements{{"days", base::Any(days)},
                                                    {"hours", base::Any(hours)},
                                                    {"minutes", base::Any(minutes)},
                                                    {"seconds", base::Any(rest)}};
  if (currentPackage)
    replacements["dayToken"] = currentPackage->Translator().TK("MainScreen", "TimeSpan_Days", base::Decimal(days));
  return T("MainScreen", "TimeSpan_" + parts, replacements);
}

}  // namespace game
