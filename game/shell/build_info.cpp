#include "game/shell/build_info.h"

#include "sdk/core/device_info.h"

namespace game {

int32_t QorvaneConstants::ClientId() {
  const bool tablet = sdk::DeviceInfo::FormFactor() == sdk::FormFactor::Tablet;
  return static_cast<int32_t>(tablet ? sdk::ClientId::AndroidTablet : sdk::ClientId::AndroidPhone);
}

std::string QorvaneConstants::DeviceName() {
  static const std::string model = sdk::DeviceInfo::DeviceModel();
  return model;
}

}  // namespace game
