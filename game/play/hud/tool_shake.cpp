/*
 * Shakes the emptiest build tool when the player has been idle for a while. `Begin` must come
 * first, as it sets the root and the listeners that start or stop the `remind` routine. That
 * routine waits out two cooldowns and calls `ShakeEmptiest`, whose own routine plays the curves
 * into `shake_` and raises `Changed` each frame. The binder applies the result to a button.
 */
#include "game/play/hud/tool_shake.h"

#include "engine/scene/frame_time.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/planning/tool_box.h"
#include "game/data/definitions/proto_database.h"
#include "game/input/input_system.h"
#include "game/shell/model_root.h"
#include "game/ui/binding/binder.h"
#include "game/ui/screens/to_do_list.h"

namespace game {

ToolShake* ToolShake::Instance() { return engine::singleton<ToolShake>.get(); }

void ToolShake::Begin(const CityRoot& root) {
  engine::singleton<ToolShake> = this;
  root_ = &root;
  listen(root.InnerToDoList->OnControllerChanged, [this] { updateReminder(); });
  listen(root.GameboardModel->OnGameboardInitialized, [this] { updateReminder(); });
  listen(root.InputSystem->AnyTouch, [this] { touchedAt_ = engine::frameTime().realNow; });
  updateReminder();
}

void ToolShake::updateReminder() {
  const bool isIdle = !root_->InnerToDoList->Controller();
  if (isIdle && !reminderRoutine_.running()) reminderRoutine_ = start(remind());
  if (!isIdle) reminderRoutine_.stop();
}

engine::Routine ToolShake::remind() {
  // Closing a screen thus starts the touch cooldown afresh.
  touchedAt_ = engine::frameTime().realNow;
  while (true) {
    const auto left = [&](double lastAt, const char* setting) {
      return lastAt + root_->ProtoDB->SettingAsFloat(setting) - engine::frameTime().realNow;
    };
    // The longer wait counts: with 5 and 20 seconds left, it sleeps 20. It then checks again,
    // since a touch meanwhile moves `touchedAt_`.
    const double waitSeconds = std::max(left(touchedAt_, "buildToolShakeTouchCooldownSeconds"),
                                        left(shakenAt_, "buildToolShakeCooldownSeconds"));
    if (waitSeconds > 0) {
      co_yield engine::RealSeconds{waitSeconds};
      continue;
    }
    // Without this frame, the `continue` below would loop forever while a hint is visible.
    co_yield engine::NextFrame{};
    if (root_->InputSystem->Limits.HintObjects()) continue;  // another hint is visible
    const auto& offered = root_->GameboardModel->GhostTileList;
    if (offered && !offered().empty()) {  // an offered house is a hint, too
      touchedAt_ = engine::frameTime().realNow;
      continue;
    }
    // Set even if no tool turns out to qualify, so the next attempt waits for the cooldown too.
    shakenAt_ = engine::frameTime().realNow;
    ShakeEmptiest();
  }
}

void ToolShake::ShakeEmptiest() {
  if (!root_) return;
  const ToolBox& tools = *root_->ToolBox;
  ZoneType emptiest = ZoneType::EMPTY;
  float least = 2;
  for (const ZoneType zone : {ZoneType::HOME, ZoneType::SHOP, ZoneType::OFFICE, ZoneType::FACTORY}) {
    // Skips tools that are locked or used up. On a tie the earlier zone stays: 0.5, 0.2, 0.2 picks
    // SHOP.
    if (tools.GetZoneStatus(zone) == ToolBox::Status::Locked || tools.ZoneCountRemaining(zone) <= 0 ||
        tools.GetZonePercent(zone) >= least)
      continue;
    least = tools.GetZonePercent(zone);
    emptiest = zone;
  }
  // A routine of its own, so that stopping the reminder does not cut a shake short.
  if (emptiest != ZoneType::EMPTY) start(shakeOnce(emptiest));
}

engine::Routine ToolShake::shakeOnce(ZoneType zone) {
  shakenZone_ = zone;
  for (float elapsed = 0; elapsed < Duration;) {
    // Capped so that the last step lands on a share of exactly 1: at 0.6 seconds, 0.59 plus 0.02
    // becomes 0.6.
    elapsed = std::min(elapsed + engine::frameSeconds(), Duration);
    const float share = elapsed / Duration;
    shake_ = {{PosX.at(share), PosY.at(share), 0}, RotZ.at(share), Scale.empty() ? 1 : Scale.at(share)};
    Changed.raise();
    co_yield engine::NextFrame{};
  }
  // Back to rest, so that listeners also undo the last step.
  shake_ = {};
  Changed.raise();
}

// Adds the view model's shake to a button's position, so that its other motions continue.
class BuildToolShakeBinder final : public UIBinderBase {
 public:
  BoundProperty bindProperty;

 protected:
  void OnBind() override {
    const auto now = value<BuildToolShake>(bindProperty);
    if (!now) return;
    engine::Transform& ownTransform = transform();
    // Adds only the change since the last call: offsets of 3, then 5, then 0 move the button by 3,
    // 2 and -5.
    ownTransform.setLocalPosition(ownTransform.localPosition() + now->offset - last_.offset);
    ownTransform.setLocalEuler(ownTransform.localEuler() + glm::vec3(0, 0, now->zRot - last_.zRot));
    ownTransform.setLocalScale(ownTransform.localScale() + now->scale - last_.scale);
    last_ = *now;
  }

 private:
  BuildToolShake last_;
};

}  // namespace game

BINDABLE(BuildToolShakeBinder, UIBinderBase, bindProperty);

namespace game {

void RegisterToolShake() { engine::registerComponents<ToolShake, BuildToolShakeBinder>(); }

}  // namespace game
