// The server has refused much of what the player had done, and his city went back to what it has.
#include "game/data/records/i_proto_database.h"
#include "game/shell/statistics.h"
#include "game/ui/screens/show.h"
#include "game/ui/screens/simple_dialog.h"

namespace game {

void ShowServerRollback(const IProtoDatabase& db) {
  if (db.SettingAsText("server_rollback_dialog_ON_OFF") != "ON") return;
  TrackPerformance("progress_lost", "", 1);
  ShowDialog({.TextBundle = "Dialogs",
              .TitleKey = "Server_Rollback_Dialog_Title",
              .BodyKey = "Server_Rollback_Dialog_Message",
              .Buttons = {{"Dialogs", "Server_Rollback_Dialog_Button"}},
              .AfterLessons = true});
}

}  // namespace game
