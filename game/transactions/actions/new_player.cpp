/*
 * Empties the save, marks it as initialised and then fills in the first chests, the gold and an
 * entry for each project schedule. A save in use is overwritten too, unless FreshBlobsOnly is set.
 */
#include "game/transactions/actions/new_player.h"

#include "game/data/records/project.h"
#include "game/transactions/actions/turn.h"

namespace game {

Outcome NewPlayer::Process(Turn& turn) {
  PlayerBlob& blob = turn.Blob;
  if (blob.Initialized && FreshBlobsOnly) return TransactionResultType::BlobAlreadyInitialized;
  turn.Checkpoint();
  // This has to come before the values below, which it would otherwise clear.
  blob.Deserialize("{}");
  blob.Initialized = true;
  blob.PlayerName.SetValue("");
  for (const char* setting : {Setting_PN_Soft_Prompt_Incentive_Chest_ID, Setting_FBConnect_Chest}) {
    if (turn.ProtoDB.GetSetting(setting))
      blob.AddGrantedChestIfNotPresent(turn.ProtoDB.SettingAsText(setting).value_or(""));
  }
  blob.Inventory.Set("gold", turn.ProtoDB.SettingAsInt(Setting_Initial_Grant_Master));
  for (const ProtoProjectSchedule& schedule : turn.ProtoDB.GetDataByType<ProtoProjectSchedule>()) {
    blob.NewProjects.set(schedule.id, base::OffsetDate());
  }
  return turn.Done();
}

}  // namespace game

CITY_TABLE(NewPlayer, field<&T::FreshBlobsOnly>("FreshBlobsOnly").wire(1));
