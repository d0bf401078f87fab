/*
 * Builds log entries from facts about the device, a message and further fields, and raises them as
 * an event for whoever subscribes. The overloads that take an ErrorType end in the one that takes
 * text, so each entry is put together in one place. Sampling is separate: callers ask for it
 * themselves, as no overload does.
 */
#include "game/reports/debug_log.h"

#include <unicode/locid.h>
#include <unicode/unistr.h>

#include "base/data/random.h"
#include "engine/device/facts.h"
#include "game/data/records/i_proto_database.h"
#include "sdk/core/device_info.h"
#include "sdk/tasks/logging/print_util.h"

namespace game {

// Gives the language's English name, whatever the device's own language is: "de_DE" becomes
// "German".
static std::string languageOf(const std::string& locale) {
  icu::UnicodeString displayName;
  std::string name;
  return icu::Locale(locale.c_str()).getDisplayLanguage(icu::Locale::getUS(), displayName).toUTF8String(name);
}

base::Event<const std::string&, const JXDebugLog::Fields&>& JXDebugLog::Logged() {
  static base::Event<const std::string&, const Fields&> event;
  return event;
}

void JXDebugLog::SplunkLog(const std::string& message, const std::string& errorType, const std::string& extraPayload,
                           LogLevel level, const Fields& extra) {
  const engine::DeviceFacts& device = engine::deviceFacts();
  Fields entry{{"systemLanguage", languageOf(device.locale)},
               {"deviceModel", sdk::DeviceInfo::DeviceModel()},
               {"deviceName", device.name},
               {"deviceType", device.kind},
               {"errorType", errorType.empty() ? "debugLog" : errorType}};
  if (!message.empty()) entry.set("msg", message);
  // With "&" turned into "=", names and values alternate: "a=1&b=2" gives a, 1, b, 2. Names and
  // values must therefore contain neither sign. A last name without a value is dropped.
  const std::vector<std::string> tokens = base::split(base::replaceAll(extraPayload, "&", "="), "=");
  for (size_t i = 0; i + 1 < tokens.size(); i += 2) entry.set(tokens[i], tokens[i + 1]);
  for (const auto& [key, value] : extra) entry.set(key, value);
  Logged().raise(level == LogLevel::ERROR ? "ERROR" : "DEBUG", entry);
}

void JXDebugLog::SplunkLog(const std::string& message, ErrorType errorType, LogLevel level, const Fields& extra) {
  SplunkLog(message, errorType == ErrorType::DLCSystem ? "DLCSystem" : "GameEngine", "", level, extra);
}

bool JXDebugLog::GetSplunkQRTSample(const IProtoDatabase& db, std::string_view qrtParam, int32_t sampleRate) {
  if (db.SettingAsText("SplunkLog") != "1") return false;
  // A setting named `qrtParam` replaces the caller's rate; zero or less turns sampling off. Each
  // call draws anew.
  if (db.GetSetting(qrtParam)) sampleRate = db.SettingAsInt(qrtParam);
  return sampleRate > 0 && base::random().between(0, sampleRate) + 1 == sampleRate;
}

void JXDebugLog::SplunkLog(const std::string& message, ErrorType errorType, const std::exception_ptr& error,
                           LogLevel level) {
  SplunkLog(message, errorType, level, {{"stackTrace", sdk::DescribeError(error)}});
}

}  // namespace game
