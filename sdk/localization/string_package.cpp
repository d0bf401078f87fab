/*
 * Keeps many texts in one block and lets the records refer to them by byte offset. Adding a text
 * appends to the block, so offsets already stored stay valid; Merge has to shift those of the
 * incoming package. Find gives null for a missing bundle as well as for a missing key.
 */
#include "sdk/localization/string_package.h"

#include "base/error/error.h"
#include "base/text/text.h"

namespace sdk::localization {

const LocString* LocPackage::Find(std::string_view bundle, std::string_view key) const {
  const LocBundle* found = Bundles.find(bundle);
  return found ? found->Strings.find(key) : nullptr;
}

std::string_view LocPackage::GetString(int32_t offset) const {
  // An offset outside the block gives an empty text instead of an exception from `substr`.
  if (offset < 0 || static_cast<size_t>(offset) >= StringData.size()) return {};
  const std::string_view rest = std::string_view(StringData).substr(offset);
  return rest.substr(0, rest.find('\0'));
}

int32_t LocPackage::AddStringData(std::string_view text) {
  // Taken before appending: in a block of 6 bytes, "Okay" starts at 6 and the block grows to 11.
  const auto offset = static_cast<int32_t>(StringData.size());
  StringData.append(base::toValidUtf8(text)).push_back('\0');
  return offset;
}

void LocPackage::AddStringData(
    const std::string& bundle, const base::OrderedMap<std::string, std::string>& strings,
    const base::OrderedMap<std::string, std::vector<std::optional<std::string>>>& variations) {
  auto& records = Bundles.at(bundle).Strings;
  // Main texts come first, because a variation without a text copies the record's offset below.
  for (const auto& [key, text] : strings) records.at(key).Value = AddStringData(text);
  for (const auto& [key, texts] : variations) {
    LocString& record = records.at(key);
    if (texts.size() > record.Variations.size()) throw base::OutOfRange("More texts than variations for " + key);
    for (size_t i = 0; i < texts.size(); ++i) {
      record.Variations[i].StringValue = texts[i] ? AddStringData(*texts[i]) : record.Value;
    }
  }
}

void LocPackage::Merge(LocPackage other) {
  if (StringData.empty()) {
    *this = std::move(other);
    return;
  }
  const auto shift = static_cast<int32_t>(StringData.size());
  StringData += other.StringData;
  for (auto& [name, bundle] : other.Bundles) {
    for (auto& [key, record] : bundle.Strings) {
      // The incoming texts now stand behind the old block: if that had 10 bytes, offset 3 becomes
      // 13.
      record.Value += shift;
      for (LocVariationEntry& variation : record.Variations) variation.StringValue += shift;
    }
    LocBundle* existing = Bundles.find(name);
    if (!existing) {
      Bundles.set(name, std::move(bundle));
      continue;
    }
    // The text of a replaced record stays in the block.
    for (auto& [key, record] : bundle.Strings) existing->Strings.set(key, std::move(record));
    for (auto& [key, comment] : bundle.Comments) existing->Comments.set(key, std::move(comment));
  }
}

}  // namespace sdk::localization
