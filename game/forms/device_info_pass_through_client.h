#pragma once

#include "sdk/forms/device_info_wrapper.h"

namespace game {

// For programs that are no device but must appear to the services as one kind of client.
class DeviceInfoPassThroughClient final : public sdk::DeviceInfoWrapper {
 public:
  DeviceInfoPassThroughClient() : DeviceInfoWrapper(std::make_shared<sdk::DeviceInfoDefault>()) {}
  sdk::ClientId clientOverride = sdk::ClientId::iPhone;
  sdk::ClientId ClientId() override { return clientOverride; }
};

}  // namespace game
