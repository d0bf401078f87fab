// Facts fixed when the game is built: how it identifies itself to the services, and where its content comes from. The
// build writes them into "entry/build_info".
#pragma once

#include "engine/scene/asset.h"

namespace game {

struct QorvaneConstants {
  static constexpr const char* MobileReleasedVersion = "0.0.1";
  static constexpr const char* ComplianceUrl = "compliance/v1/apps";
  static constexpr const char* SupportGameTag = "tavrin_match";
  static constexpr int64_t AppVersionRequiredByDLC = 0, AppVersionRequiredByCloudSync = 1;
  static constexpr const char* AppId = "1";
  static constexpr const char* FacebookAppId = "410778632915530";
  static constexpr const char* FacebookNamespace = "tavrinmatch";
  static constexpr const char* PackageId = "com.qorvane.tallmast";
  static constexpr const char* PushProductId = "1-1";  // app id and sender number
  // Identifies the game to the crash reporter.
  static constexpr const char* CrashReporterKey = "8d1f0c6be27a4953b4e09a6c35f7d218";
  static constexpr const char *Platform = "android", *Amazon = "Amazon", *GameSkuId = "1235", *DLCBuildNumber = "";
  enum class Environment { Production };
  static constexpr Environment AbexEnvironment = Environment::Production;
  static constexpr int32_t PushNotifPlatform = 4;
  static int32_t ClientId();
  static std::string DeviceName();
};

class BuildInfo final : public engine::Asset {
 public:
  std::string GitCommitSha, BranchName, BuildNumber, BuildConfiguration, BuildTimestamp;
  std::string DlcS3BaseURL;   // content host; the loopback services have their own
  std::string DlcAppVersion;  // version of the releases that this program can play
  std::string DlcBuildTarget;
  std::vector<int64_t> AttributionSecret;  // an id and four parts that sign what is reported of new players
  bool IsDevelopment() const { return BuildConfiguration == "development"; }
};

}  // namespace game

template <>
struct base::Fields<game::BuildInfo> {
  using B = game::BuildInfo;
  static constexpr Entry list[] = {field<&B::GitCommitSha>("GitCommitSha"),
                                   field<&B::BranchName>("BranchName"),
                                   field<&B::BuildNumber>("BuildNumber"),
                                   field<&B::BuildConfiguration>("BuildConfiguration"),
                                   field<&B::BuildTimestamp>("BuildTimestamp"),
                                   field<&B::DlcS3BaseURL>("DlcS3BaseURL"),
                                   field<&B::DlcAppVersion>("DlcAppVersion"),
                                   field<&B::DlcBuildTarget>("DlcBuildTarget"),
                                   field<&B::AttributionSecret>("AttributionSecret")};
};
