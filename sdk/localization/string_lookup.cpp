/*
 * Answers questions about strings by finding the record in the package anew for each call, so a
 * merge takes effect at once. GetBestVariation starts with the main text and takes a variation
 * only if it matches all given attributes at a smaller distance.
 */
#include "sdk/localization/string_lookup.h"

#include <limits>

namespace sdk::localization {

LocStringAttributes InMemoryStringLookup::GetStringAttributes(std::string_view bundle, std::string_view key) const {
  const LocString* record = package_.Find(bundle, key);
  return record ? record->Attributes : LocStringAttributes();
}

std::optional<LocStringAttributes> InMemoryStringLookup::GetReplacementAttributes(std::string_view bundle,
                                                                                  std::string_view key,
                                                                                  size_t index) const {
  const LocString* record = package_.Find(bundle, key);
  if (!record || index >= record->ReplacementAttributes.size()) return std::nullopt;
  return record->ReplacementAttributes[index];
}

bool InMemoryStringLookup::Exists(std::string_view bundle, std::string_view key) const {
  return package_.Find(bundle, key);
}

std::optional<std::string_view> InMemoryStringLookup::GetString(std::string_view bundle, std::string_view key) const {
  const LocString* record = package_.Find(bundle, key);
  if (!record) return std::nullopt;
  return package_.GetString(record->Value);
}

const NamedParameters* InMemoryStringLookup::GetNamedReplacements(std::string_view bundle, std::string_view key) const {
  const LocString* record = package_.Find(bundle, key);
  // Null also stands for a record without named placeholders, so callers need only one test.
  return record && !record->NamedParameters.empty() ? &record->NamedParameters : nullptr;
}

std::optional<std::string_view> InMemoryStringLookup::GetBestVariation(
    std::string_view bundle, std::string_view key, bool ignoreCase,
    std::vector<LocStringAttributes>& attributes) const {
  const LocString* record = package_.Find(bundle, key);
  if (!record) return std::nullopt;
  int32_t chosen = record->Value;
  // The highest value lets a matching variation win over the main text, unless the block below
  // gives the main text a distance of its own.
  int best = std::numeric_limits<int>::max();

  // For an object with a single replacement, the main text counts as indefinite singular and
  // competes with the variations. At equal distance it wins, since a variation has to be strictly
  // closer.
  if (record->Attributes.IsObject() && attributes.size() == 1 && !record->Variations.empty()) {
    LocStringAttributes mainAttributes;  // the attributes of an object's main text
    mainAttributes.SetArticle(Article::Indefinite);
    mainAttributes.SetPlural(Plural::Singular);
    int distance = 0;
    if (attributes[0].Matches(mainAttributes, ignoreCase, distance)) {
      best = distance;
      if (ignoreCase) attributes[0].SetCase(std::nullopt);
    }
  }

  for (const LocVariationEntry& variation : record->Variations) {
    if (variation.Attributes.size() != attributes.size()) continue;
    int distance = 0;
    bool matches = true;
    for (size_t i = 0; matches && i < attributes.size(); ++i) {
      matches = attributes[i].Matches(variation.Attributes[i], ignoreCase, distance);
    }
    // Ties go to the earlier variation: with distances 3, 1 and 1, the second is chosen.
    if (!matches || distance >= best) continue;
    best = distance;
    chosen = variation.StringValue;
    if (!ignoreCase) continue;
    // Overwritten whenever a closer variation turns up, so the caller ends with the cases of the
    // chosen one.
    for (size_t i = 0; i < attributes.size(); ++i) attributes[i].SetCase(variation.Attributes[i].Case());
  }
  return package_.GetString(chosen);
}

}  // namespace sdk::localization
