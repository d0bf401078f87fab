// Turns the readable sources under content/text/ into string packages.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "base/data/value.h"
#include "sdk/localization/string_package.h"

namespace content {

// `source` maps bundles to keys to texts; content/text/en_US.json explains the forms at its top. Throws BadFormat
// naming bundle, key and cause. Only the bundles that `wanted` accepts are compiled.
sdk::localization::LocPackage compileTexts(const base::Value& source,
                                           const std::function<bool(std::string_view bundle)>& wanted);

}  // namespace content
