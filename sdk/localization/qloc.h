// The game's shortcut to its texts: QLoc::T("Dialogs", "Okay").
#pragma once

#include "sdk/localization/localization_package.h"

namespace sdk::localization {

class QLoc {
 public:
  // Sets the package that provides the texts; null at the end of a run.
  static void Use(LocalizationPackage* package);

  // A space if bundle or key is empty, so that a label keeps its height.
  static std::string T(const std::string& bundle, const std::string& key, const NamedReplacements& replacements = {});
  // The same with alternating names and values. Throws BadArgument for an odd number, or for a name that is not a text.
  static std::string T2(const std::string& bundle, const std::string& key, const std::vector<base::Any>& replacements);
};

}  // namespace sdk::localization
