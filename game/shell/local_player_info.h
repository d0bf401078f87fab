// The player on this device: his save, and who he is to the services.
#pragma once

#include "game/data/observable/observable.h"
#include "game/data/save/player_blob.h"

namespace game {

class LocalPlayerInfo {
 public:
  LocalPlayerInfo(const IProtoDatabase& protoDB, std::shared_ptr<const IPatcher> patcher,
                  const Observable<sdk::Pid>& pid, const Observable<int64_t>& deviceId);

  PlayerBlob Blob;  // unloaded until the save has been read
  const Observable<sdk::Pid>& Pid;
  const Observable<int64_t>& DeviceId;
  bool IsLocalPlayer(const std::optional<sdk::Pid>& player) const { return player && *player == Pid.Value(); }

 private:
  base::Subscription deviceChanged_;
};

}  // namespace game
