/*
 * Turns the text of a setting into a bool, number, text or list of integers, and logs what can't
 * be read. The scalar readers share one template that deals with missing and empty settings, and
 * each passes it only its own parsing. The database's SettingAs methods look the setting up by id
 * and hand it to these readers.
 */
#include "base/text/number.h"
#include "game/data/records/i_proto_database.h"
#include "game/data/records/setting.h"
#include "sdk/tasks/logging/log.h"

namespace game {

using Log = sdk::Log<IProtoDatabase>;
using base::Parse;

// `read` stores the result through its second parameter and returns whether the text was readable.
template <class T, class Read>
static T convert(const ProtoSetting* setting, Read read) {
  T value{};
  // A missing setting returns 0 or false before any logging, so callers may pass a null pointer.
  if (!setting) return value;
  if (setting->stringValue.empty()) {
    Log::Error("No value for setting " + setting->id + " !");
  } else if (!read(setting->stringValue, value)) {
    Log::Error("Failed to parse setting " + setting->id + " !");
  }
  return value;
}

bool AsBool(const ProtoSetting* setting) {
  return convert<bool>(setting, [](const std::string& text, bool& value) {
    if (base::parse(text, value) == Parse::Ok) return true;
    // Reached only when the usual parse fails. "1" gives true and "0" gives false, both as
    // readable; "yes" gives false and is reported as unreadable.
    value = text == "1";
    return value || text == "0";
  });
}
int32_t AsInt32(const ProtoSetting* setting) {
  return convert<int32_t>(setting,
                          [](const std::string& text, int32_t& v) { return base::parse(text, v) == Parse::Ok; });
}
int64_t AsInt64(const ProtoSetting* setting) {
  return convert<int64_t>(setting,
                          [](const std::string& text, int64_t& v) { return base::parse(text, v) == Parse::Ok; });
}
float AsFloat(const ProtoSetting* setting) {
  return convert<float>(
      setting, [](const std::string& text, float& v) { return base::parse(text, v, base::kAny) == Parse::Ok; });
}

base::OptText AsText(const ProtoSetting* setting) {
  // Unlike the numeric readers, this one treats a missing setting like an empty one: both are
  // logged and give no text.
  if (setting && !setting->stringValue.empty()) return setting->stringValue;
  Log::Error("No value for setting " + (setting ? setting->id : "") + " !");
  return {};
}

std::vector<int32_t> ProtoSetting::ParseIntArray() const {
  return ParseStringToIntArray(AsText(this).value_or(""), id);
}

std::vector<int32_t> ProtoSetting::ParseStringToIntArray(std::string_view csv, std::string_view id) {
  if (csv.empty()) Log::Error("No value for setting - " + std::string(id));
  std::vector<int32_t> numbers;
  while (!csv.empty()) {
    const std::string_view piece = csv.substr(0, csv.find(','));
    // Removes the piece and its comma; the minimum covers the last piece, which has none. "3,
    // 4,,5" shrinks to " 4,,5", ",5", "5" and then nothing.
    csv.remove_prefix(std::min(csv.size(), piece.size() + 1));
    // Has to come after the removal, or an empty piece would repeat forever.
    if (piece.empty()) continue;
    // The entry is added before parsing, so an unreadable piece still takes its place: "1,x,3"
    // gives three entries.
    int32_t& number = numbers.emplace_back(0);
    if (base::parse(piece, number) != Parse::Ok) {
      Log::Error("Failed to parse value " + std::string(piece) + " for setting " + std::string(id));
    }
  }
  return numbers;
}

int32_t IProtoDatabase::SettingAsInt(std::string_view id) const { return AsInt32(GetSetting(id)); }
bool IProtoDatabase::SettingAsBool(std::string_view id) const { return AsBool(GetSetting(id)); }
float IProtoDatabase::SettingAsFloat(std::string_view id) const { return AsFloat(GetSetting(id)); }
base::OptText IProtoDatabase::SettingAsText(std::string_view id) const {
  const ProtoSetting* setting = GetSetting(id);
  // Carries only the id that was asked for; its empty value makes AsText take the logging path.
  const ProtoSetting missing(id, "");  // so that the log names it
  return AsText(setting ? setting : &missing);
}

}  // namespace game
