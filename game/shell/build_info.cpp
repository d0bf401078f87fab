/*
 * Gives the client id for this device, where anything but a tablet counts as a phone, and the
 * device model, asked for once.
 */
#include "game/shell/build_info.h"

#include "sdk/core/device_info.h"

namespace game {

int32_t QorvaneConstants::ClientId() {
  const bool isTablet = sdk::DeviceInfo::FormFactor() == sdk::FormFactor::Tablet;
  return static_cast<int32_t>(isTablet ? sdk::ClientId::AndroidTablet : sdk::ClientId::AndroidPhone);
}

std::string QorvaneConstants::DeviceName() {
  static const std::string model = sdk::DeviceInfo::DeviceModel();
  return model;
}

}  // namespace game
