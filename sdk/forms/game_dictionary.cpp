/*
 * Reads whole numbers out of dictionaries, with rules for what a missing key, a text or a value
 * out of range leads to, and splits the version out of a system's name.
 */
#include "sdk/forms/game_dictionary.h"

#include "base/text/number.h"
#include "base/text/text.h"

namespace sdk::forms {

std::optional<uint32_t> QorvaneUtil::GetNullableUInt32(Dict dict, Key key) {
  const base::Value* value = dict.find(key);
  if (!value) return std::nullopt;
  const auto number = Convert<int64_t>(*value, base::Culture::current());
  // Whole numbers skip the range check and are cut instead: -1 gives 4294967295 and 4294967297
  // gives 1.
  if (value->kind() != base::Kind::Int && (number < 0 || number > UINT32_MAX))
    throw base::Overflow(std::to_string(number) + " does not fit.");
  return static_cast<uint32_t>(number);
}

int64_t QorvaneUtil::GetOrParseLongOrThrow(Dict obj, Key key) {
  const base::Value* value = obj.find(key);
  const std::string start = "Expected argument " + std::string(key);
  if (!value) throw base::NotFound(start + " of type int or string.");
  if (!value->isText()) return value->asInt();
  int64_t number = 0;
  if (base::parse(value->asText(), number, base::kInteger, base::Culture::current()) != base::Parse::Ok)
    throw base::BadFormat(start +
                          " to have type int or a parsable string, but was neither. It was type: text with value: " +
                          std::string(value->asText()));
  return number;
}

std::vector<std::string> QorvaneUtil::GetVersionNumbers(const std::string& operatingSystem) {
  const size_t blank = operatingSystem.rfind(' ');
  // Without a blank the whole text is split; the parts stay text and are not checked to be
  // numbers.
  return base::split(blank == std::string::npos ? operatingSystem : operatingSystem.substr(blank + 1), ".");
}

}  // namespace sdk::forms
