// The player on this device: their save, and their ids at the services.
#pragma once

#include "game/data/observable/observable.h"
#include "game/data/save/player_blob.h"

namespace game {

class LocalPlayerInfo {
 public:
  LocalPlayerInfo(const IProtoDatabase& db, std::shared_ptr<const IPatcher> patcher, const Observable<sdk::Pid>& pid,
                  const Observable<int64_t>& deviceId, const Observable<bool>& loggedIn);

  PlayerBlob Blob;  // unloaded until the save has been read
  const Observable<sdk::Pid>& Pid;
  const Observable<int64_t>& DeviceId;
  Observable<bool> IsLoaded{false};  // the save has been read since a login
  bool IsLocalPlayer(const std::optional<sdk::Pid>& player) const { return player && *player == Pid.Value(); }

 private:
  base::Subscription deviceSubscription_, loginSubscription_, loadSubscription_;
};

// The name to show: the player's own, or the default name.
std::string GetValidPlayerName(const PlayerBlob* blob);

}  // namespace game
