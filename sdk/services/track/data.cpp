/*
 * Appends keys and values to one growing text, the inside of a JSON object. Each member starts
 * with name, which adds the comma if needed, so its value has to follow at once.
 */
#include "sdk/services/track/data.h"

#include <charconv>

namespace sdk::track {

void Data::name(std::string_view key) {
  if (!text_.empty()) text_ += ',';
  (text_ += '"') += key;
  text_ += "\":";
}

void Data::number(int64_t value) {
  char digits[24];
  text_.append(digits, std::to_chars(digits, std::end(digits), value).ptr);
}

void Data::quoted(std::string_view text) {
  const auto isPlain = [](char c) { return c >= ' ' && c <= '~' && c != '"' && c != '\\'; };
  // Quotes, backslashes, control characters and bytes beyond ASCII are left to the serializer;
  // plain text needs no escaping.
  if (!std::all_of(text.begin(), text.end(), isPlain)) return void(text_ += Json::Serialize(text));
  (text_ += '"') += text;
  text_ += '"';
}

Data& Data::PutTime() { return Put("clientDeviceTs", at_ ? *at_ : TimeUtil::CurrentDateTime()); }

Data& Data::putLevels(const Taxonomy& taxonomy, const std::array<std::string_view, 5>& names) {
  const base::OptText* levels[] = {&taxonomy.Kingdom, &taxonomy.Phylum, &taxonomy.Class, &taxonomy.Family,
                                   &taxonomy.Genus};
  for (size_t i = 0; i < names.size(); ++i) IfSet(names[i], *levels[i]);
  return *this;
}

base::OptText DayOf(const std::optional<base::Date>& date) {
  // Zero ticks count as no date.
  if (!date || date->ticks == 0) return std::nullopt;
  return base::toText(*date, "yyyy-MM-dd");
}

}  // namespace sdk::track
