// Two independent locks: one keeps the player from moving the camera, the other from starting new touches. Each is on
// while at least one hold on it lives:
//
//   base::Hold locked = CameraLockSystem::GetHandle();
#pragma once

#include "base/data/hold.h"
#include "game/data/observable/observable.h"

namespace game {

class CameraLockSystem {
 public:
  enum class LockState : int32_t { FREE, LOCKED };

  static CameraLockSystem& Instance();  // the current run's
  static base::Hold GetHandle() { return Instance().holds_.take(); }

  Observable<LockState> State{LockState::FREE};

 private:
  base::HoldCounter holds_{[this](bool isHeld) { State.SetValue(isHeld ? LockState::LOCKED : LockState::FREE); }};
};

class InputDisablerSystem {
 public:
  static InputDisablerSystem& Instance();  // the current run's
  static base::Hold GetHandle() { return Instance().holds_.take(); }
  static bool IsDisabled() { return Instance().holds_.held(); }

  Observable<bool> InputDisabled{false};
  bool OnBackButton() const { return InputDisabled.Value(); }  // true: the press is swallowed

 private:
  base::HoldCounter holds_{[this](bool isHeld) { InputDisabled.SetValue(isHeld); }};
};

}  // namespace game

template <>
struct base::Names<game::CameraLockSystem::LockState> {
  static constexpr EnumName list[] = {{"FREE", game::CameraLockSystem::LockState::FREE},
                                      {"LOCKED", game::CameraLockSystem::LockState::LOCKED}};
};
