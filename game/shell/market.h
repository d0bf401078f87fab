// Where the game's page stands in the store of a platform.
#pragma once

#include <string>

#include "sdk/core/device_info.h"

namespace game {

class IProtoDatabase;

struct MarketURLHelper {
  static std::string GetPlatformMarketURL(sdk::Platform platform, const IProtoDatabase& db);  // empty: none
};

}  // namespace game
