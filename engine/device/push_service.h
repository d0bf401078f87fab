// Push messages, which the platform shows while the game is closed. After registering, the game gets this device's
// address from the platform. Where there is no such service, this class replaces it: it accepts the same calls by name
// and answers in the next frame.
#pragma once

#include "engine/device/native_bridge.h"

namespace engine {

class PushService final : public NativeTarget {
 public:
  explicit PushService(std::string listener) : listener_(std::move(listener)) {}

  bool allowed = true;  // whether the player allows messages

  // _RegisterForFCM(activity, key), _RegisterForADM(activity, key)
  base::Any call(std::string_view method, const NativeArguments& arguments) override;

 private:
  const std::string listener_;
};

// Registers it in place of a native class. The scene object `listener` gets the answers, through `HandleCallbacks`.
std::shared_ptr<PushService> emulatePushService(std::string className, std::string_view listener);

}  // namespace engine
