/*
 * Decides whether this version of the app is too old to go on, and shows a dialog that sends the
 * player to the store. The check compares the last number of the app's version with a minimum that
 * the database holds for each store platform. Views and clicks of the dialog are counted.
 */
#include "game/entry/force_upgrade.h"

#include <algorithm>

#include "base/text/number.h"
#include "engine/device/browser.h"
#include "engine/device/facts.h"
#include "game/data/records/i_proto_database.h"
#include "game/entry/game_component.h"
#include "game/shell/market.h"
#include "game/shell/statistics.h"
#include "game/ui/screens/simple_dialog.h"
#include "sdk/tasks/logging/log.h"

namespace game {

using UpgradeLog = sdk::Log<ForceUpgrade>;

namespace {

constexpr std::pair<sdk::Platform, const char*> kMinVersionSettings[] = {
    {sdk::Platform::iOS, ForceUpgrade::IOS_Force_Upgrade_Setting},
    {sdk::Platform::Android, ForceUpgrade::Android_Force_Upgrade_Setting},
    {sdk::Platform::Amazon, ForceUpgrade::Amazon_Force_Upgrade_Setting}};

void track(const char* event) {
  const GameComponent* game = GameComponent::Instance();
  TrackCount({"dialog", "force_upgrade_dialog", event, "", engine::deviceFacts().appVersion,
              game ? game->GetDLCManifestHash() : ""});
}

}  // namespace

// Only the part after the last dot counts: "1.4.207" gives 207. With no dot, rfind gives npos,
// npos + 1 wraps to 0, and the whole text is parsed.
int64_t ApplicationInfo::Version() {
  const std::string& version = engine::deviceFacts().appVersion;
  const std::string last = version.substr(version.rfind('.') + 1);
  int64_t number = 0;
  if (base::parse(last, number) != base::Parse::Ok)
    throw base::BadArgument("Unable to parse build version string into an integer! " + last);
  return number;
}

// A platform without an entry, or a setting that is absent or not a number, gives 0, and no
// version from 0 up is below that.
int32_t ForceUpgrade::GetMinAbexVersionForPlatform(sdk::Platform platform, const IProtoDatabase& db) {
  const auto* store = std::ranges::find(kMinVersionSettings, platform, &std::pair<sdk::Platform, const char*>::first);
  if (store == std::end(kMinVersionSettings)) {
    UpgradeLog::Warn("There is no abex version for platform - {0}", base::nameOf(platform));
    return 0;
  }
  const std::string text = db.SettingAsText(store->second).value_or("");
  int32_t number = 0;
  if (base::parse(text, number) == base::Parse::Ok) return number;
  UpgradeLog::Error("Unable to parse abex version string into an integer! {0}", text);
  return 0;
}

bool ForceUpgrade::IsForceUpgradeRequired(const IProtoDatabase& db) {
  // The minimum itself is still allowed: if it is 207, version 206 must upgrade and 207 need not.
  return ApplicationInfo::Version() < GetMinAbexVersionForPlatform(sdk::DeviceInfo::Platform(), db);
}

void ForceUpgrade::Show() {
  const auto upgrade = [] {
    const GameComponent* game = GameComponent::Instance();
    const std::string page =
        game ? MarketURLHelper::GetPlatformMarketURL(sdk::DeviceInfo::Platform(), game->ProtoDB) : "";
    // Without a game the address is empty, so nothing is opened and only the click is counted.
    if (!page.empty() && !engine::openAddress(page)) UpgradeLog::Error("The store page cannot be opened: {0}", page);
    track("force_upgrade_click");
  };
  ShowDialog({.TextBundle = "Startup",
              .TitleKey = "Force_Upgrade_Title",
              .BodyKey = "Force_Upgrade_Message",
              .Buttons = {{"Startup", "Force_Upgrade_Upgrade_Button", upgrade}},
              .StaysOpen = true,
              .OnShown = [] { track("force_upgrade_view"); }});
}

}  // namespace game
