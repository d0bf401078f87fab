/*
 * Decides whether the settings allow an unencrypted line, and checks them for values the channel
 * cannot work with. Check has no early return, so one pass goes through all rules.
 */
#include "sdk/services/realtime/settings.h"

namespace sdk {

// Compares text and resolves no names: another name for this machine counts as a different
// machine.
bool TesselSettings::MayUsePlainLine() const {
  return AllowPlainLine || Host.starts_with("127.") || Host == "::1" || Host == "localhost";
}

void TesselSettings::Check(MultiPreconditions& checks) const {
  const auto positive = [&](bool holds, const char* name) {
    checks.True(holds, "\"" + std::string(name) + "\" is not greater than 0.");
  };
  checks.NotNullOrEmpty(Host, "\"Host\" is empty or null.");
  checks.True(Port > 0, "\"Port\" is 0 or negative number.");
  checks.NotNullStruct(WebSocketUri, "\"WebSocketUri\" is null.");
  checks.True(UseWebSocket || MayUsePlainLine() || WebSocketUri != TesselSettings().WebSocketUri,
              "\"Host\" is another machine, which needs \"WebSocketUri\" or \"AllowPlainLine\".");
  checks.True(ServiceTimeout.ticks >= 0, "\"ServiceTimeout\" is negative.");
  positive(PingTimeout.ticks > 0, "PingTimeout");
  positive(PingInterval.ticks > 0, "PingInterval");
  positive(ReconnectionInterval.ticks > 0, "ReconnectionInterval");
  positive(!ReconnectionIntervalMax || ReconnectionIntervalMax->ticks > 0, "ReconnectionIntervalMax");
  // Zero is refused; -1 stands for no limit.
  checks.True(MaxReconnectionAttempts >= 1 || MaxReconnectionAttempts == UnlimitedRetryAttempts,
              "\"MaxReconnectionAttempts\"  must be >= 1 or == kUnlimitedRetryAttempts.");
  checks.True(MaxReestablishSessionAttempts >= 1, "\"MaxReestablishSessionAttempts\" is less than 1.");
  checks.True(TransportBufferSize >= 1024, "\"TransportBufferSize\" is less than 1024 bytes.");
  checks.True(ReconnectionStrategy != sdk::ReconnectionStrategy::CustomFunction || ReconnectionDelayFunction,
              "ReconnectionDelayFunction must not be null when ReconnectionStrategy is CustomFunction.");
}

}  // namespace sdk
