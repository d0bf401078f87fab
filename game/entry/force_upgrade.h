// An app that is too old for its content, or for the player's save, sends him to the store. The definitions say how old
// it may be.
#pragma once

#include <string>

#include "sdk/core/device_info.h"

namespace game {

class IProtoDatabase;

struct ApplicationInfo {
  static int64_t Version();  // the number of this build: 2047 for "1.4.2047"; throws when it has none
};

struct ForceUpgrade {
  static constexpr const char *IOS_Force_Upgrade_Setting = "force_upgrade_ios_version",
                              *Android_Force_Upgrade_Setting = "force_upgrade_android_version",
                              *Amazon_Force_Upgrade_Setting = "force_upgrade_amazon_version";
  static bool IsForceUpgradeRequired(const IProtoDatabase& db);
  static int32_t GetMinAbexVersionForPlatform(sdk::Platform platform, const IProtoDatabase& db);  // 0: any
  static void Show();  // and nothing takes it away
};

}  // namespace game
