#include "game/reports/debug_log.h"

#include "engine/device/facts.h"
#include "sdk/core/device_info.h"
#include "sdk/tasks/logging/print_util.h"

namespace game {

base::Event<const std::string&, const JXDebugLog::Fields&>& JXDebugLog::Logged() {
  static base::Event<const std::string&, const Fields&> event;
  return event;
}

void JXDebugLog::SplunkLog(const std::string& message, ErrorType errorType, LogLevel level, const Fields& extra) {
  const engine::DeviceFacts& device = engine::deviceFacts();
  Fields entry{{"systemLanguage", device.locale},
               {"deviceModel", sdk::DeviceInfo::DeviceModel()},
               {"deviceName", device.name},
               {"deviceType", device.kind},
               {"errorType", errorType == ErrorType::DLCSystem ? "DLCSystem" : "GameEngine"}};
  if (!message.empty()) entry.set("msg", message);
  for (const auto& [key, value] : extra) entry.set(key, value);
  Logged().raise(level == LogLevel::ERROR ? "ERROR" : "DEBUG", entry);
}

void JXDebugLog::SplunkLog(const std::string& message, ErrorType errorType, const std::exception_ptr& error,
                           LogLevel level) {
  SplunkLog(message, errorType, level, {{"stackTrace", sdk::fullText(error)}});
}

}  // namespace game
