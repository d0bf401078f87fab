// The server has rejected much of the player's progress, and the city went back to the server's version.
#include "game/ui/screens/server_rollback.h"

#include "game/data/records/i_proto_database.h"
#include "game/shell/statistics.h"
#include "game/ui/screens/simple_dialog.h"

namespace game {

bool IsServerRollbackMessageEnabled(const IProtoDatabase& db) {
  return db.SettingAsText("server_rollback_dialog_ON_OFF") == "ON";
}

void ShowServerRollback(const IProtoDatabase& db) {
  if (!IsServerRollbackMessageEnabled(db)) return;
  TrackPerformance("progress_lost", "", 1);
  ShowDialog({.TextBundle = "Dialogs",
              .TitleKey = "Server_Rollback_Dialog_Title",
              .BodyKey = "Server_Rollback_Dialog_Message",
              .Buttons = {{"Dialogs", "Server_Rollback_Dialog_Button"}},
              .WaitsForLessons = true});
}

}  // namespace game
