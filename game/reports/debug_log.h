// For what whoever looks after the game must learn of, whatever the rules of the log say. Each entry tells of the
// device too. The remote log listens; without one the entries are dropped.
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
  // The payload brings further fields: "a=1&b=2".
  static void SplunkLog(const std::string& message, const std::string& errorType, const std::string& extraPayload,
                        LogLevel level, const Fields& extra = {});
  static void SplunkLog(const std::string& message, ErrorType errorType, LogLevel level = LogLevel::DEBUG,
                        const Fields& extra = {});
  static void SplunkLog(const std::string& message, ErrorType errorType, const std::exception_ptr& error,
                        LogLevel level = LogLevel::DEBUG);  // with all that is known of it

  // Whether this device is one of the few that tell: one of so many, if the definitions want it told at all.
  static bool GetSplunkQRTSample(const IProtoDatabase& db, std::string_view qrtParam, int32_t sampleRate);
};

}  // namespace game
