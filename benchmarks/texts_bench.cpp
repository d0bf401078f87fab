// Texts are looked up whenever a label changes.
#include <unicode/msgfmt.h>

#include "benchmarks/bench.h"
#include "content/texts_tool/text_compiler.h"
#include "sdk/localization/localization_package.h"

namespace {

using namespace sdk::localization;

// Looks up one translated text with two replacements and compares that with ICU. The package is
// compiled from a small JSON, loaded at the first call and kept until the program ends, so later
// calls measure the look-up alone.
LocalizationPackage& package() {
  static auto* package = [] {
    static const std::string bytes =
        WritePackage(content::compileTexts(R"({"Dialogs": {"Progress": "{current} of {total} houses are finished"}})",
                                           "en_US.json", [](auto) { return true; }));
    // The lambda needs no capture, as bytes is static, and it stays valid for the package, which
    // is never deleted.
    auto* created = new LocalizationPackage(
        {}, [](const std::string&) { return StreamResult::Success(bytes); },
        [](const std::string&) { return std::vector<std::string>{"texts"}; });
    created->Translator().ReloadStrings(nullptr);
    return created;
  }();
  return *package;
}

const bench::Comparison translate(
    "text: look-up with two replacements", "ICU MessageFormat", 1.0,
    [] {
      // Gives "12 of 340 houses are finished".
      bench::keep(package().Translator().T("Dialogs", "Progress", {base::Any(12), base::Any(340)}));
    },
    [] {
      UErrorCode status = U_ZERO_ERROR;
      // Static, so the pattern is parsed once and both sides measure the replacing.
      static const icu::MessageFormat format("{0} of {1} houses are finished", icu::Locale::getUS(), status);
      const icu::Formattable values[] = {12, 340};
      icu::UnicodeString text;
      icu::FieldPosition fieldPosition;
      format.format(values, 2, text, fieldPosition, status);
      std::string out;
      bench::keep(text.toUTF8String(out));
    });

}  // namespace
