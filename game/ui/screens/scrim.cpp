/*
 * Fades the dark overlay that dialogs share and passes its state to the view. A change in either
 * hold counter runs `updateTarget`, which picks a target opacity and starts `fade` if it isn't
 * running. The routine moves `ScrimRatio` frame by frame. `DialogScrim` listens to the
 * observables, notifies its bindings and hands the ratio on to `DesaturateCity`.
 */
#include "game/ui/screens/scrim.h"

#include <array>

#include "base/data/per_run.h"
#include "engine/draw/light.h"
#include "engine/scene/frame_time.h"
#include "engine/ui/opacity_group.h"
#include "game/shell/model_root.h"

namespace game {

DialogScrimSystem& DialogScrimSystem::Instance() { return *ModelRoot::Instance().DialogScrimSystem; }

void DialogScrimSystem::updateTarget() {
  constexpr float kLightOpacity = 0.1f;  // above 0, as an invisible overlay would let touches through
  const bool isHeld = holds_.held();
  targetOpacity_ = !isHeld ? 0.0f : lightHolds_.held() ? kLightOpacity : 1.0f;
  if (!isHeld) releasedAt_ = engine::frameTime().now;
  TakesTouches.SetValue(isHeld);
  if (isHeld) ScrimState.SetValue(State::Dialogs);
  // A running fade reads the new target by itself; a second routine would move the ratio twice in
  // each frame.
  if (isFading_ || host_.gone()) return;
  isFading_ = true;
  fading_ = host_.start(fade());
}

engine::Routine DialogScrimSystem::fade() {
  constexpr double kNextOpensSeconds = 0.12;  // the dark stays between two dialogs that follow each other
  while (std::abs(ScrimRatio.Value() - targetOpacity_) > 0.0001f) {
    // A dialog that opens during this wait raises the target again, so the overlay never starts to
    // clear.
    if (targetOpacity_ == 0 && engine::frameTime().now < releasedAt_ + kNextOpensSeconds) {
      co_yield engine::NextFrame{};
      continue;
    }
    const auto secondsPassed = engine::frameSeconds();
    const float seconds = db_.SettingAsFloat("DialogScrimDuration");
    const float step = seconds > 0 ? std::clamp(secondsPassed / seconds, 0.0f, 1.0f) : 1;
    // With a duration of 0.5 s and a frame of 0.1 s, `step` is 0.2; from 0.9 towards 1 only 0.1 is
    // added, so it can't overshoot.
    ScrimRatio.SetValue(ScrimRatio.Value() + std::clamp(targetOpacity_ - ScrimRatio.Value(), -step, step));
    co_yield engine::NextFrame{};
  }
  ScrimRatio.SetValue(targetOpacity_);
  isFading_ = false;
  ScrimState.SetValue(targetOpacity_ > 0 ? State::Dialogs : State::NoDialogs);
}

void DesaturateCity(DesaturationReason reason, float share) {
  static base::PerRun<std::array<float, 3>> shares;
  (*shares)[static_cast<size_t>(reason)] = share;
  // The largest share counts, so one reason that ends doesn't bring back colour that another still
  // takes away.
  engine::globalValues().set(engine::propertyId("_BehindScreen"), std::ranges::max(*shares));
}

static const DialogScrimSystem* system() {
  const ModelRoot* root = ModelRoot::Current();
  return root ? root->DialogScrimSystem : nullptr;
}
DialogScrimSystem::State DialogScrim::GetState() const {
  return system() ? system()->ScrimState.Value() : DialogScrimSystem::State::NoDialogs;
}
float DialogScrim::GetRatio() const { return system() ? system()->ScrimRatio.Value() : 0; }

void DialogScrim::onStarted() {
  Initialize();
  if (const DialogScrimSystem* scrim = system()) {
    listen(scrim->ScrimState.Changed, [this] { NotifyPropertyChanged("GetState"); });
    listen(scrim->ScrimRatio.Changed, [this] {
      NotifyPropertyChanged("GetRatio");
      DesaturateCity(DesaturationReason::Dialog, GetRatio());
    });
    auto& group = object().getOrAdd<engine::OpacityGroup>();
    const auto updateTouches = [scrim, &group] { group.takesTouches = scrim->TakesTouches.Value(); };
    listen(scrim->TakesTouches.Changed, updateTouches);
    updateTouches();
  }
  NotifyAllPropertiesChanged();
}

}  // namespace game
