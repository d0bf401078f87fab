#pragma once

#include "sdk/forms/device_info_wrapper.h"

namespace game {

// For programs that do not run on a device but must identify themselves to the services as a certain client.
class DeviceInfoPassThroughClient final : public sdk::DeviceInfoWrapper {
 public:
  DeviceInfoPassThroughClient() : DeviceInfoWrapper(std::make_shared<sdk::DeviceInfoDefault>()) {}
  sdk::ClientId clientOverride = sdk::ClientId::iPhone;
  sdk::ClientId ClientId() override { return clientOverride; }
};

}  // namespace game
