/*
 * Opens the help page for the player and builds the description of the player that goes with the
 * request. A tap runs through ShowSupport() to openPage(), which waits for the login, posts the
 * configuration and opens the address that comes back. SupportConfiguration() first fills in
 * placeholders, and addPurchases() then replaces those that it can work out from the save.
 */
#include "game/social/support.h"

#include "game/account/client_packages.h"
#include "game/data/definitions/proto_database.h"
#include "game/shell/build_info.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/web_pages.h"
#include "game/ui/binding/view_model.h"
#include "game/ui/screens/simple_dialog.h"
#include "sdk/core/collections_util.h"
#include "sdk/core/json.h"
#include "sdk/core/qorvane_util.h"
#include "sdk/net/service_client.h"
#include "sdk/tasks/logging/log.h"
#include "sdk/tasks/task.h"

namespace game {

using base::Value;

namespace {

// Serves only as the type argument of the log.
struct Support {
  static constexpr std::string_view FullName = "Tallmast.Social.Support";
};

void showFailure() {
  ShowDialog({.TextBundle = "Dialogs",
              .TitleKey = "Support_Error_Title",
              .BodyKey = "Support_Error_Text",
              .Buttons = {{"Dialogs", "Okay"}},
              .BackButton = 0});
}

// The services open a page for this player alone; its address is the key to it.
base::Task<> openPage() {
  static bool isOpening = false;  // a second tap must not open a second page
  // The first tap gets false and goes on. A later one gets true and leaves before the hold below
  // exists, so it cannot clear the flag of the first.
  if (std::exchange(isOpening, true)) co_return;
  const base::Hold cleanup([] { isOpening = false; });
  ClientPackages& packages = *ModelRoot::Instance().ClientPackages;
  const auto loggingIn = packages.EnsureLoggedIn();
  // A login that yields false ends the attempt without a dialog; showFailure() only covers the
  // request that follows.
  if (!co_await base::within(packages.Life(), loggingIn)) co_return;
  const auto client = packages.Client();
  // Stays empty after an unsuccessful answer, an answer without text or a caught error, so one
  // check after the try block covers them all.
  std::string page;
  try {
    const auto request = client->RequestJson(std::string("support/v1/apps/") + ClientPackages::AppId + "/conversations",
                                             sdk::WebMethod::Post, SupportConfiguration(packages.Pid.Value().Value()));
    const sdk::JsonResult answer = co_await base::within(packages.Life(), request);
    if (answer.IsSuccessful() && answer.Response && answer.Response->Text)
      page = sdk::CollectionsUtil::GetString(sdk::Json::Deserialize(*answer.Response->Text)["data"], "page");
  } catch (const base::Error& error) {
    sdk::Log<Support>::Warn("The help page cannot be opened: {0}", error.message());
  }
  if (page.empty()) {
    showFailure();
  } else {
    WebPages::Open(page);
  }
}

// The purchases in the save: a line for each, with its date in brackets and then the goods.
void addPurchases(Value& about) {
  // Without the save or the definitions, the caller's "unknown" entries stay as they are.
  const ModelRoot* root = ModelRoot::Current();
  if (!root || !root->LocalPlayerInfo || !root->ProtoDB) return;
  const PlayerBlob& blob = root->LocalPlayerInfo->Blob;
  const std::string gold = PlayerBlob::GetHardCostCurrencyName(*root->ProtoDB).value_or("");
  int64_t bought = 0;
  std::string last = "none";
  for (const base::OptText& line : blob.PurchaseHistory.Items()) {
    if (!line) continue;
    const size_t from = line->find('('), to = line->find(')', from);
    // In "(day 5) gold-500" the brackets are at 0 and 6, which gives "day 5". A line without
    // brackets keeps the date found before it, and the last dated line wins.
    if (to != std::string::npos) last = line->substr(from + 1, to - from - 1);
    const size_t amount = line->find(" " + gold + "-");
    // With "gold" as the name, the match in "(day 5) gold-500" is at 7. Adding 4 for the name and
    // 2 for the space and the hyphen leads to 13, where 500 begins.
    if (amount != std::string::npos) bought += std::strtoll(line->c_str() + amount + gold.size() + 2, nullptr, 10);
  }
  about.asMap().set("Date of Last Purchase", last);
  about.asMap().set("Premium Purchase Amount", std::to_string(bought));
  about.asMap().set("Premium Currency Total", std::to_string(blob.Inventory.Items().valueOr(gold, 0)));
}

}  // namespace

Value SupportConfiguration(int64_t player, const std::vector<std::string>& tags, const std::string& tagOperator,
                           bool isFeedback) {
  const auto list = [](const std::vector<std::string>& texts) {
    Value values = Value::list();
    for (const std::string& text : texts) values.asList().push_back(text);
    return values;
  };
  Value about = Value::map({{"tags", list({QorvaneConstants::SupportGameTag, "android"})},
                            {"qid", std::to_string(player)},
                            {"Date of Last Purchase", "unknown"},
                            {"Lifetime Purchase Amount", "unknown"},
                            {"Premium Purchase Amount", "unknown"},
                            {"Install Date", "unknown"},
                            {"Premium Currency Total", "unknown"},
                            {"Last Played Date", sdk::QorvaneUtil::CurrentUnix()},
                            {"Origin", isFeedback ? "feedback" : "ticket"}});
  addPurchases(about);
  Value configuration = Value::map({{"metadata", about}});
  // Without tags the key is left out altogether, instead of sending an empty filter.
  if (!tags.empty())
    configuration.asMap().set("tagFilter", Value::map({{"operator", tagOperator}, {"tags", list(tags)}}));
  return configuration;
}

// Does not wait for the page. What openPage() does not catch itself, such as an error during the
// login, is left to LogExceptions.
void ShowSupport() { sdk::LogExceptions(openPage()); }

// A button in the settings.
class SupportViewModel final : public ViewModelBase {
 public:
  void OnTap_Support() { ShowSupport(); }
};

}  // namespace game

BINDABLE(SupportViewModel, ViewModelBase, OnTap_Support);

namespace game {

void RegisterSupport() { engine::registerComponent<SupportViewModel>(); }

}  // namespace game
