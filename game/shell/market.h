// The address of the game's page in a platform's store.
#pragma once

#include <string>

#include "sdk/core/device_info.h"

namespace game {

class IProtoDatabase;

struct MarketURLHelper {
  static constexpr const char *IOS_Market_URL_Setting = "ios_market_url",
                              *Android_Market_URL_Setting = "android_market_url",
                              *Amazon_Market_URL_Setting = "amazon_market_url";
  static std::string GetPlatformMarketURL(sdk::Platform platform, const IProtoDatabase& db);  // empty if there is none
};

}  // namespace game
