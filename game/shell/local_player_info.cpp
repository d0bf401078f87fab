#include "game/shell/local_player_info.h"

#include "sdk/tasks/logging/log.h"

namespace game {

LocalPlayerInfo::LocalPlayerInfo(const IProtoDatabase& protoDB, std::shared_ptr<const IPatcher> patcher,
                                 const Observable<sdk::Pid>& pid, const Observable<int64_t>& deviceId)
    : Blob(sdk::Pid(), &protoDB, std::move(patcher)), Pid(pid), DeviceId(deviceId) {
  deviceChanged_ = DeviceId.ChangedValue.on([](const Observable<int64_t>::ModifiedEventArgs& change) {
    if (change.OldValue != 0 && change.NewValue != 0)
      sdk::Log<LocalPlayerInfo>::Warn("DeviceId Changed unexpectedly from {0} to {1}!", change.OldValue,
                                      change.NewValue);
  });
}

}  // namespace game
