/*
 * Finds the setting that belongs to a platform's store and returns its text from the database. A
 * platform outside the table is logged as a warning and gives an empty text; one in the table
 * whose setting is missing gives an empty text without a warning.
 */
#include "game/shell/market.h"

#include "game/data/records/i_proto_database.h"
#include "sdk/tasks/logging/log.h"

namespace game {

namespace {
struct Markets {
  static constexpr std::string_view FullName = "Tallmast.MarketURLHelper";
};
constexpr std::pair<sdk::Platform, const char*> kStorePageSettings[] = {
    {sdk::Platform::iOS, MarketURLHelper::IOS_Market_URL_Setting},
    {sdk::Platform::Android, MarketURLHelper::Android_Market_URL_Setting},
    {sdk::Platform::Amazon, MarketURLHelper::Amazon_Market_URL_Setting}};
}  // namespace

std::string MarketURLHelper::GetPlatformMarketURL(sdk::Platform platform, const IProtoDatabase& db) {
  for (const auto& [store, page] : kStorePageSettings) {
    if (store == platform) return db.SettingAsText(page).value_or("");
  }
  sdk::Log<Markets>::Warn("There is no market url for platform - {0}", base::nameOf(platform));
  return "";
}

}  // namespace game
