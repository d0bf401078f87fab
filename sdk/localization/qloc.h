// The game's short way to its words: QLoc::T("Dialogs", "Okay").
#pragma once

#include "sdk/localization/localization_package.h"

namespace sdk::localization {

class QLoc {
 public:
  // Whose texts are meant, from now on; null at the end of a run.
  static void Use(LocalizationPackage* package);

  // A blank when bundle or key is empty, so that a label keeps its height.
  static std::string T(const std::string& bundle, const std::string& key, const NamedReplacements& replacements = {});
  // The same with names and values in turns. Throws BadArgument for an odd number or a name that is no text.
  static std::string T2(const std::string& bundle, const std::string& key, const std::vector<base::Any>& replacements);
};

}  // namespace sdk::localization
