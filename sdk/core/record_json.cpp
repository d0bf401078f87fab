/*
 * Moves records to and from JSON values by their field tables, and turns JSON into text for use or
 * for the log. Writing walks the table, while reading walks the JSON and looks up each key, so
 * members absent from the JSON keep their values. Both go through the function pair attached to
 * the field's entry, which leads back here for nested records. `LogText` serializes a masked copy
 * and leaves its input alone.
 */
#include "sdk/core/record_json.h"

#include <cmath>

#include "base/error/error.h"
#include "sdk/core/json.h"
#include "sdk/core/json_reader.h"
#include "sdk/core/time_util.h"
#include "sdk/core/unknown_keys.h"
#include "sdk/tasks/logging/secrets.h"

namespace sdk {

using base::Value;

namespace {

struct RecordJson {
  static constexpr std::string_view FullName = "Qorvane.Core.JsonUtil.RecordJson";
};

// Email addresses are personal data and must not be logged.
bool isMailAddress(const Value& json) {
  if (!json.isText()) return false;
  const size_t at = json.asText().find('@');
  return at != std::string_view::npos && json.asText().find('.', at) != std::string_view::npos;
}

Value maskSecrets(const Value& json) {
  if (json.isList()) {
    base::ValueList items;
    for (const Value& item : json.asList()) items.push_back(maskSecrets(item));
    return items;
  }
  if (!json.isMap()) return isMailAddress(json) ? Value("***") : json;
  base::ValueMap items;
  for (const auto& [key, value] : json.asMap()) {
    // Maps and lists are entered, so the copy keeps its shape and their members are judged by
    // their own names. A null stays visible as a missing value.
    const bool isPlain = !value.isMap() && !value.isList() && !value.isNull();
    items.set(key, isPlain && IsSecretName(std::string_view(key)) ? Value("***") : maskSecrets(value));
  }
  return items;
}

}  // namespace

Value ReadJson(std::string_view text) {
  if (text.empty()) return {};
  JsonReader reader(text);
  return reader.ReadObject(true);
}

std::string JsonText(const Value& json) { return Json::Serialize(json); }

std::string LogText(const Value& json) { return JsonText(maskSecrets(json)); }

Value detail::WriteRecord(const base::Record& record, const void* object) {
  base::ValueMap items;
  for (const base::Record::Member& member : record.members) {
    // Must come before `extra` is used: entries made by `SkippedField` have no function pair
    // attached.
    if (member.entry->marks & (kReadOnly | kNotLogged)) continue;
    Value value = static_cast<const JsonMember*>(member.entry->extra)->write(member.value(object));
    if (!value.isNull() || (member.entry->marks & kWriteNull)) items.set(member.entry->name, std::move(value));
  }
  return items;
}

void detail::ReadRecord(const JsonRecord& record, const Value& json, void* object) {
  for (const auto& [key, value] : json.asMap()) {
    const std::string_view name(key);
    const base::Record::Member* member = record.record.find(name);
    if (!member) {
      if (record.confidential) {
        Log<RecordJson>::Info("Unknown key '{0}' in parsing {1}", name, record.name);
      } else {
        LogUnknownKey<RecordJson>(name, record.name, value);
      }
      continue;
    }
    if (member->entry->marks & kNotLogged) continue;
    // By default a null is skipped and the member keeps its value. With `refusesNull` it throws
    // unless the member has `kMayBeNull`; with `kReadsNull` it goes on to the form in either case.
    if (value.isNull() && !(member->entry->marks & kReadsNull)) {
      if (!record.refusesNull || (member->entry->marks & kMayBeNull)) continue;
      throw base::BadFormat("\"" + std::string(name) + "\" of " + std::string(record.name) + " is null.");
    }
    try {
      static_cast<const JsonMember*>(member->entry->extra)->read(value, member->value(object));
    } catch (const base::Error& error) {
      // Adds the key and record to the message, and turns any `base::Error` of a form into
      // `BadFormat`. Members read before the failure keep their new values.
      throw base::BadFormat("\"" + std::string(name) + "\" of " + std::string(record.name) + ": " + error.message());
    }
  }
}

int64_t detail::ClampedWholeNumber(const Value& json, int64_t least, int64_t most) {
  if (json.kind() != base::Kind::Double) return std::clamp(json.asInt(), least, most);
  const double number = json.asDouble();
  // NaN fails both comparisons below and would reach the cast, which is undefined for it.
  if (std::isnan(number)) return 0;
  if (number <= static_cast<double>(least)) return least;
  // Compared before the cast because INT64_MAX becomes 2^63 as a double, which does not fit in an
  // int64_t. For an int8_t target, 300.5 gives 127 and -2.9 gives -2.
  return number >= static_cast<double>(most) ? most : static_cast<int64_t>(number);
}

bool detail::ParseWholeNumber(const Value& json, int64_t& number) {
  return base::parse(json.asText(), number) == base::Parse::Ok;
}

Value SecondsText::Write(const base::Date& date) { return std::to_string(TimeUtil::DateTimeToTimestamp(date)); }
void SecondsText::Read(const Value& json, base::Date& date) {
  int64_t seconds = 0;
  // A text that does not parse leaves the date unchanged.
  if (detail::ParseWholeNumber(json, seconds)) date = TimeUtil::TimestampToDateTime(static_cast<double>(seconds));
}
Value Seconds::Write(const base::Date& date) { return TimeUtil::DateTimeToTimestamp(date); }
void Seconds::Read(const Value& json, base::Date& date) { date = TimeUtil::TimestampToDateTime(json.asDouble()); }

}  // namespace sdk
