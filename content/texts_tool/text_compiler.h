// Turns the readable sources under content/text/ into string packages.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "sdk/localization/string_package.h"

namespace content {

using WantedBundles = std::function<bool(std::string_view bundle)>;

// A language's source maps bundles to keys to texts; content/text/en_US.json explains the forms at its top. Only the
// bundles that `wanted` accepts are compiled. Throws BadFormat with a line for each fault, which names file, line, text
// and cause.
sdk::localization::LocPackage compileTexts(std::string_view source, const std::string& file,
                                           const WantedBundles& wanted);

// The same for a translation, completed with the English texts that it lacks. It may only have texts and placeholders
// that exist in English.
sdk::localization::LocPackage compileTranslation(std::string_view source, const std::string& file,
                                                 const WantedBundles& wanted,
                                                 const sdk::localization::LocPackage& english);

}  // namespace content
