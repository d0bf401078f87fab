// Messages from outside that the platform shows while the game is closed. Whoever wants them registers, and the
// platform answers with the address of this device. Where there is no such service, this stands in for it: it takes the
// same calls by name and answers in the next frame.
#pragma once

#include "engine/device/native_bridge.h"

namespace engine {

class PushService final : public NativeTarget {
 public:
  explicit PushService(std::string listener) : listener_(std::move(listener)) {}

  bool allowed = true;  // the player says yes when the platform asks him

  // _RegisterForFCM(activity, key), _RegisterForADM(activity, key)
  base::Any call(std::string_view method, const NativeArguments& arguments) override;

 private:
  const std::string listener_;
};

// Puts it in the place of a native class. The object `listener` of the scene gets the answers, by `HandleCallbacks`.
std::shared_ptr<PushService> standInForPushes(std::string className, std::string_view listener);

}  // namespace engine
