// Sends the player to the store if the app is too old for its content or for the player's save. The definitions set the
// oldest accepted version.
#pragma once

#include "sdk/core/device_info.h"

namespace game {

class IProtoDatabase;

struct ApplicationInfo {
  static int64_t Version();  // the build number: 2047 for "1.4.2047"; throws if there is none
};

struct ForceUpgrade {
  static constexpr const char *IOS_Force_Upgrade_Setting = "force_upgrade_ios_version",
                              *Android_Force_Upgrade_Setting = "force_upgrade_android_version",
                              *Amazon_Force_Upgrade_Setting = "force_upgrade_amazon_version";
  static bool IsForceUpgradeRequired(const IProtoDatabase& db);
  static int32_t GetMinAbexVersionForPlatform(sdk::Platform platform, const IProtoDatabase& db);  // 0: any version
  static void Show();  // the player cannot close it
};

}  // namespace game
