#pragma once

#include "sdk/core/device_info.h"

namespace game {

// For programs that are no device but must appear to the services as one kind of client.
class DeviceInfoPassThroughClient final : public sdk::DeviceInfoDefault {
 public:
  sdk::ClientId clientOverride = sdk::ClientId::iPhone;
  sdk::ClientId ClientId() override { return clientOverride; }
};

}  // namespace game
