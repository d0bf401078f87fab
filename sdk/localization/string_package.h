// A package of translated texts: named bundles of string records that all point into one block of UTF-8 text.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/data/ordered.h"
#include "sdk/localization/attributes.h"

namespace sdk::localization {

// Another wording for replacements with other attributes; one entry for each replacement.
struct LocVariationEntry {
  std::vector<LocStringAttributes> Attributes;
  int32_t StringValue = 0;  // offset of its text
};

struct LocString {
  int32_t Value = 0;  // offset of the text
  LocStringAttributes Attributes;
  std::vector<LocStringAttributes> ReplacementAttributes;  // what the text asks of each replacement
  std::vector<LocVariationEntry> Variations;
  base::OrderedMap<std::string, int32_t> NamedParameters;  // name of a placeholder -> its number
};

struct LocTranslatorAttributes {
  std::string Comments, MaxLen;
  bool DoNotTranslate = false;
};

struct LocBundle {
  base::OrderedMap<std::string, LocString> Strings;
  base::OrderedMap<std::string, LocTranslatorAttributes> Comments;  // for translators; never written to a file
};

class LocPackage {
 public:
  base::OrderedMap<std::string, LocBundle> Bundles;
  std::string StringData;  // every text ends with a zero byte

  const LocString* Find(std::string_view bundle, std::string_view key) const;
  std::string_view GetString(int32_t offset) const;
  int32_t AddStringData(std::string_view text);

  // Sets the texts of a bundle's records; an empty variation uses the main text. Throws NotFound for a missing bundle
  // or key.
  void AddStringData(const std::string& bundle, const base::OrderedMap<std::string, std::string>& strings,
                     const base::OrderedMap<std::string, std::vector<std::optional<std::string>>>& variations);

  // Takes over everything from the other package; its texts replace those with the same key.
  void Merge(LocPackage other);
};

}  // namespace sdk::localization
