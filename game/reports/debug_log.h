// Entries that the game's operators must see, whatever the log's rules say. Each entry includes facts about the device.
// The remote log subscribes; without it the entries are dropped.
#pragma once

#include "base/data/event.h"
#include "base/data/ordered.h"
#include "base/text/text.h"

namespace game {

class IProtoDatabase;

struct JXDebugLog {
  enum class ErrorType { GameEngine = 0, DLCSystem = 4 };
  enum class LogLevel { ERROR, DEBUG };
  using Fields = base::OrderedMap<std::string, base::OptText>;

  static base::Event<const std::string& /*level*/, const Fields&>& Logged();
  // `extraPayload` adds further fields: "a=1&b=2".
  static void SplunkLog(const std::string& message, const std::string& errorType, const std::string& extraPayload,
                        LogLevel level, const Fields& extra = {});
  static void SplunkLog(const std::string& message, ErrorType errorType, LogLevel level = LogLevel::DEBUG,
                        const Fields& extra = {});
  static void SplunkLog(const std::string& message, ErrorType errorType, const std::exception_ptr& error,
                        LogLevel level = LogLevel::DEBUG);  // adds the error's details

  // Whether this device is in the reporting sample: one in `sampleRate`, if the definitions enable it at all.
  static bool GetSplunkQRTSample(const IProtoDatabase& db, std::string_view qrtParam, int32_t sampleRate);
};

}  // namespace game
