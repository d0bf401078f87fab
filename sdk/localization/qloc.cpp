/*
 * Gives static access to the translator of one shared package, which is not owned and has to
 * outlive its use here. T2 turns alternating names and values into a map and calls T, which
 * returns the key itself while no package is set.
 */
#include "sdk/localization/qloc.h"

namespace sdk::localization {
namespace {

LocalizationPackage* current = nullptr;

}  // namespace

void QLoc::Use(LocalizationPackage* package) { current = package; }

std::string QLoc::T(const std::string& bundle, const std::string& key, const NamedReplacements& replacements) {
  if (bundle.empty() || key.empty()) return " ";
  return current ? current->Translator().TNamed(bundle, key, replacements) : key;
}

std::string QLoc::T2(const std::string& bundle, const std::string& key, const std::vector<base::Any>& replacements) {
  if (replacements.size() % 2)
    throw base::BadArgument("'replacements' parameter should contain an even number of elements.");
  NamedReplacements namedReplacements;
  // The size is even here, so i + 1 stays in range.
  for (size_t i = 0; i < replacements.size(); i += 2) {
    const auto* name = replacements[i].as<std::string>();
    if (!name) throw base::BadArgument("'replacements' parameter contains an invalid key type.");
    namedReplacements.set(*name, replacements[i + 1]);
  }
  return T(bundle, key, namedReplacements);
}

}  // namespace sdk::localization
