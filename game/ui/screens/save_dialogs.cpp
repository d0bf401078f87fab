// News about the player's save that they should know before they play on.
#include "game/ui/screens/save_dialogs.h"

#include "game/data/records/i_proto_database.h"
#include "game/shell/statistics.h"
#include "game/ui/screens/simple_dialog.h"

namespace game {

// `words` fills placeholders in the body only, not in the title or on the button.
static void showNews(const std::string& title, const std::string& body, const std::string& button,
                     sdk::localization::NamedReplacements words = {}) {
  ShowDialog({.TextBundle = "Dialogs",
              .TitleKey = title,
              .BodyKey = body,
              .BodyTextReplacements = std::move(words),
              .Buttons = {{"Dialogs", button}},
              .WaitsForLessons = true});
}
// Builds the keys from one stem: "SaveLost" asks for "SaveLost_Title" and "SaveLost_Text". News
// whose keys don't follow this pattern needs the longer form above.
static void showNews(const std::string& news) { showNews(news + "_Title", news + "_Text", "Okay"); }

void ShowLocalSaveFailure(bool isDiskFull) {
  // A full disk has a button text of its own, so its three keys are spelt out below.
  if (!isDiskFull) return showNews("SaveUnwritable");
  showNews("LocalSaveFailure_Dialog_Title", "LocalSaveFailure_Dialog_Message", "LocalSaveFailure_Dialog_Button");
}

void ShowSaveMended() { showNews("SaveMended"); }
void ShowSaveLost() { showNews("SaveLost"); }
void ShowCityReturned(const std::string& owner) {
  // The body text receives the value under the name "owner", so the two must agree.
  showNews("CityReturned_Title", "CityReturned_Text", "Okay", {{"owner", base::Any(owner)}});
}

// Only the second button carries `accept`. The first has no action, so putting the choice off
// makes no new account.
void ShowAccountLost(std::function<void()> accept) {
  ShowDialog({.TextBundle = "Dialogs",
              .TitleKey = "AccountLost_Title",
              .BodyKey = "AccountLost_Text",
              .Buttons = {{"Dialogs", "AccountLost_Later"}, {"Dialogs", "AccountLost_NewAccount", std::move(accept)}},
              .BackButton = 0,
              .WaitsForLessons = true});
}

bool IsServerRollbackMessageEnabled(const IProtoDatabase& db) {
  // Compares the exact text, so another value, even "on", leaves the message off.
  return db.SettingAsText("server_rollback_dialog_ON_OFF") == "ON";
}

void ShowServerRollback(const IProtoDatabase& db) {
  // This also skips the tracking below, so `progress_lost` counts only the players who are told.
  if (!IsServerRollbackMessageEnabled(db)) return;
  TrackPerformance("progress_lost", "", 1);
  ShowDialog({.TextBundle = "Dialogs",
              .TitleKey = "Server_Rollback_Dialog_Title",
              .BodyKey = "Server_Rollback_Dialog_Message",
              .Buttons = {{"Dialogs", "Server_Rollback_Dialog_Button"}},
              .WaitsForLessons = true});
}

}  // namespace game
