// Two switches that anybody may hold, in any order: one keeps the player from moving the camera, the other from
// starting new touches. They are on while at least one hold lives:
//
//   base::Hold locked = CameraLockSystem::GetHandle();
#pragma once

#include "base/data/hold.h"
#include "game/data/observable/observable.h"

namespace game {

class CameraLockSystem {
 public:
  enum class LockState : int32_t { FREE, LOCKED };

  static CameraLockSystem& Instance();  // of this run
  static base::Hold GetHandle() { return Instance().holds_.take(); }

  Observable<LockState> State{LockState::FREE};

 private:
  base::HoldCounter holds_{[this](bool held) { State.SetValue(held ? LockState::LOCKED : LockState::FREE); }};
};

class InputDisablerSystem {
 public:
  static InputDisablerSystem& Instance();  // of this run
  static base::Hold GetHandle() { return Instance().holds_.take(); }
  static bool IsDisabled() { return Instance().holds_.held(); }

  Observable<bool> InputDisabled{false};
  bool OnBackButton() const { return InputDisabled.Value(); }  // true: nobody else gets to know of the press

 private:
  base::HoldCounter holds_{[this](bool held) { InputDisabled.SetValue(held); }};
};

}  // namespace game

template <>
struct base::Names<game::CameraLockSystem::LockState> {
  static constexpr EnumName list[] = {{"FREE", game::CameraLockSystem::LockState::FREE},
                                      {"LOCKED", game::CameraLockSystem::LockState::LOCKED}};
};
