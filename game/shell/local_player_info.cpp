/*
 * Ties the save to the login: after a login, the first signalled load state other than NotLoaded
 * sets IsLoaded, and nothing here sets it back. It also reports a device id that is replaced by
 * another, and chooses the name to show for a save.
 */
#include "game/shell/local_player_info.h"

#include "game/shell/translate.h"
#include "sdk/tasks/logging/log.h"

namespace game {

LocalPlayerInfo::LocalPlayerInfo(const IProtoDatabase& db, std::shared_ptr<const IPatcher> patcher,
                                 const Observable<sdk::Pid>& pid, const Observable<int64_t>& deviceId,
                                 const Observable<bool>& loggedIn)
    : Blob(sdk::Pid(), &db, std::move(patcher)), Pid(pid), DeviceId(deviceId) {
  deviceSubscription_ = DeviceId.ChangedValue.on([](const Observable<int64_t>::ModifiedEventArgs& change) {
    // A change from or to 0 is silent; one from 5 to 7 is logged.
    if (change.OldValue != 0 && change.NewValue != 0)
      sdk::Log<LocalPlayerInfo>::Error("DeviceId Changed unexpectedly from {0} to {1}!", change.OldValue,
                                       change.NewValue);
  });
  // The login state is held by reference, as are both ids, so all three must outlive this object.
  const auto watchLoading = [this, &loggedIn] {
    if (!loggedIn.Value()) return;
    loadSubscription_ = Blob.LoadState.Changed.on([this] {
      if (Blob.LoadState.Value() != BlobLoadState::NotLoaded) IsLoaded.SetValue(true);
    });
  };
  loginSubscription_ = loggedIn.Changed.on(watchLoading);
  watchLoading();
}

std::string GetValidPlayerName(const PlayerBlob* blob) {
  return blob && blob->PlayerName.Value() ? *blob->PlayerName.Value() : T("MainScreen", "Default_Wizard_Name");
}

}  // namespace game
