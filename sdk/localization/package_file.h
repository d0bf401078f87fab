// The binary format of string packages: version, text block, bundles; whole numbers take as few bytes as possible.
#pragma once

#include <string>
#include <string_view>

#include "sdk/core/result.h"
#include "sdk/localization/string_package.h"

namespace sdk::localization {

enum class DeserializationError { NoError = 1, InvalidFormat = -1, WrongVersion = -2 };
enum class LoadError { None = 1, Unknown = -1, NotFound = -2, InvalidFormat = -3 };

std::string WritePackage(const LocPackage& package);

// The bytes may come from a damaged download, so every length and text offset is checked.
Result<LocPackage, DeserializationError> ReadPackage(std::string_view bytes);

}  // namespace sdk::localization
