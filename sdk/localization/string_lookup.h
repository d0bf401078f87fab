// Looks up the string records of one package.
#pragma once

#include <string_view>
#include <vector>

#include "base/text/text.h"
#include "sdk/localization/string_package.h"

namespace sdk::localization {

using NamedParameters = base::OrderedMap<std::string, int32_t>;

// Texts stay good until another package is merged in.
class IStringLookup {
 public:
  virtual ~IStringLookup() = default;
  // Default attributes for an unknown string, so a token can be built for it without a check.
  virtual LocStringAttributes GetStringAttributes(std::string_view bundle, std::string_view key) const = 0;
  // `index` counts the replacements from zero. Nullopt if the string is unknown or its list is
  // shorter.
  virtual std::optional<LocStringAttributes> GetReplacementAttributes(std::string_view bundle, std::string_view key,
                                                                      size_t index) const = 0;
  virtual bool Exists(std::string_view bundle, std::string_view key) const = 0;
  // The main text, without regard to variations. Nullopt means that there is no such record; a
  // record with an empty text gives an empty view.
  virtual std::optional<std::string_view> GetString(std::string_view bundle, std::string_view key) const = 0;
  // Placeholder names with their numbers, or null if the string is unknown or names none. The map
  // belongs to the lookup.
  virtual const NamedParameters* GetNamedReplacements(std::string_view bundle, std::string_view key) const = 0;
  // The variation that fits best; `attributes` has one entry for each replacement. With `ignoreCase`, the entries take
  // the grammatical case of the chosen variation.
  virtual std::optional<std::string_view> GetBestVariation(std::string_view bundle, std::string_view key,
                                                           bool ignoreCase,
                                                           std::vector<LocStringAttributes>& attributes) const = 0;
  virtual std::vector<std::string> GetBundles() const = 0;
};

// Holds one package that grows by merging. The queries are const and hand out views and pointers
// into that package, so these must not outlive this object.
class InMemoryStringLookup final : public IStringLookup {
 public:
  LocStringAttributes GetStringAttributes(std::string_view bundle, std::string_view key) const override;
  std::optional<LocStringAttributes> GetReplacementAttributes(std::string_view bundle, std::string_view key,
                                                              size_t index) const override;
  bool Exists(std::string_view bundle, std::string_view key) const override;
  std::optional<std::string_view> GetString(std::string_view bundle, std::string_view key) const override;
  const NamedParameters* GetNamedReplacements(std::string_view bundle, std::string_view key) const override;
  std::optional<std::string_view> GetBestVariation(std::string_view bundle, std::string_view key, bool ignoreCase,
                                                   std::vector<LocStringAttributes>& attributes) const override;
  std::vector<std::string> GetBundles() const override { return package_.Bundles.keys(); }

  // This can move the text block and replace records, so map pointers from GetNamedReplacements
  // become stale as well.
  void Merge(LocPackage package) { package_.Merge(std::move(package)); }

 private:
  LocPackage package_;
};

}  // namespace sdk::localization
