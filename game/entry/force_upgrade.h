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
  static bool IsForceUpgradeRequired(const IProtoDatabase& db);
  static int32_t GetMinAbexVersionForPlatform(sdk::Platform platform, const IProtoDatabase& db);  // 0: any
  static void Show();  // and nothing takes it away
};

}  // namespace game
