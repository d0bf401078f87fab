// The server of the realtime channel, its timeouts, and how it reconnects.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "base/data/uniform_int.h"
#include "sdk/services/package.h"

namespace sdk {

enum class ReconnectionStrategy : int32_t { Constant, Arithmetic, Exponential, CustomFunction };
enum class JitterStrategy : int32_t { Full, Equal, Decorrelated };

struct TesselSettings;
using ReconnectionDelayFunction = std::function<base::TimeSpan(const TesselSettings& settings, int32_t attempts)>;

struct TesselSettings : Buildable<TesselSettings> {
  static constexpr int32_t UnlimitedRetryAttempts = -1;
  static constexpr base::TimeSpan Seconds(double count) { return {static_cast<int64_t>(count * 1e7)}; }

  std::string Host = "127.0.0.1";
  int32_t Port = 8890;
  base::OptText WebSocketUri = "wss://127.0.0.1/tessel";
  base::TimeSpan ServiceTimeout = Seconds(30);  // silence after which the connection counts as dead
  base::TimeSpan PingTimeout = Seconds(10);     // silence before the first ping
  base::TimeSpan PingInterval = Seconds(10);
  sdk::ReconnectionStrategy ReconnectionStrategy = sdk::ReconnectionStrategy::Arithmetic;
  sdk::ReconnectionDelayFunction ReconnectionDelayFunction;  // for CustomFunction
  base::TimeSpan ReconnectionInterval = Seconds(5);
  std::optional<base::TimeSpan> ReconnectionIntervalMax = Seconds(60);
  std::optional<sdk::JitterStrategy> JitterStrategy = sdk::JitterStrategy::Full;
  base::RandomSource JitterRandom;  // null: the system's
  int32_t MaxReconnectionAttempts = UnlimitedRetryAttempts;
  int32_t MaxReestablishSessionAttempts = 10;
  int32_t TransportBufferSize = 65536;
  bool UseWebSocket = false;  // even if a plain connection is possible
  // Allows an unencrypted connection to other machines. It would expose the token and all chat messages.
  bool AllowPlainLine = false;

  bool MayUsePlainLine() const;  // inside this machine, or if allowed
  void Check(MultiPreconditions& checks) const;
};
using TesselSettingsPtr = std::shared_ptr<const TesselSettings>;

}  // namespace sdk

template <>
struct base::Names<sdk::ReconnectionStrategy> {
  using enum sdk::ReconnectionStrategy;
  static constexpr EnumName list[] = {{"Constant", Constant},
                                      {"Arithmetic", Arithmetic},
                                      {"Exponential", Exponential},
                                      {"CustomFunction", CustomFunction}};
};
template <>
struct base::Names<sdk::JitterStrategy> {
  using enum sdk::JitterStrategy;
  static constexpr EnumName list[] = {{"Full", Full}, {"Equal", Equal}, {"Decorrelated", Decorrelated}};
};
