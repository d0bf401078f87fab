/*
 * Takes a screen from its template to its removal. `Enter` copies the template under the root that
 * the subclass chooses, binds a `DialogBase` to it and shows it. `Close` hides it, and the
 * callback of `Hide` leads through `WhenDialogIsHidden` and `FinishDialog` to `Exit`; `isClosing_`
 * and `isFinished_` keep these steps from running twice. `DialogController` adds the backdrop,
 * kept as holds: while they last, the city counts as covered and is either darkened or cleared of
 * its overlays.
 */
#include "game/ui/screens/modal_controller.h"

#include <array>

#include "base/data/per_run.h"
#include "engine/scene/assets.h"
#include "engine/scene/faults.h"
#include "engine/scene/world.h"
#include "engine/ui/opacity_group.h"
#include "game/data/records/presentation.h"
#include "game/input/input_system.h"
#include "game/shell/city_covered.h"
#include "game/ui/context/dialog_data.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/motion/motions.h"
#include "game/ui/screens/scrim.h"
#include "game/ui/widgets/tooltip.h"
#include "game/view/board/inspected_land.h"

namespace game {

std::string ModalController::TemplatePath() const {
  const ProtoPrefab* data = GetDialogData(id_);
  return data ? data->prefabPath : std::string();
}

void ModalController::Enter() {
  const std::string path = TemplatePath();
  if (path.empty()) return Exit();
  const auto original = engine::load<engine::SceneObject>(path);
  if (!original) throw base::NotFound("The screen " + id_ + " has no template " + path + ".");
  engine::SceneObject& object = engine::copy(*original, Root(), engine::Attach::Fresh);
  object.rename(original->name());
  enabledUI_ = {&object};
  dialog_ = object.get<DialogBase>();
  // A template without a `DialogBase` of its own gets the plain one, so the code below can rely on
  // `dialog_`.
  if (!dialog_) dialog_ = object.add<DialogSimple>();
  dialog_->HideImmediate();
  dialog_->Bind(std::static_pointer_cast<ModalController>(shared_from_this()));
  Initialize(object);
  // `Initialize` may already have finished the screen, which must then not appear.
  if (!isFinished_) dialog_->Show({});
}

// However it ended, nothing of it stays on the screen.
void ModalController::Cleanup() {
  // Set first, so that a `Hide` callback arriving later cannot call `Exit` again.
  isFinished_ = true;
  if (dialog_) engine::destroy(engine::Ref<engine::SceneObject>(dialog_->object()));
}

// A handler on the template's root may use up the key press; otherwise the screen closes. The
// result is false only while there is no dialog.
bool ModalController::OnBackButton() {
  if (!dialog_) return false;
  auto* handler = dialog_->object().get<IBackButtonHandler>();
  if (!handler || !handler->OnBackButton()) Close();
  return true;
}

void ModalController::Close(std::function<void()> hidden) {
  if (std::exchange(isClosing_, true)) return;
  WhenDialogLeaves();
  if (!dialog_) return WhenDialogIsHidden(hidden);
  dialog_->object().getOrAdd<engine::OpacityGroup>().takesTouches = false;  // while it leaves
  // Read now, since the tap may be over when `Hide` calls back. The callback then takes a hold for
  // the tap again, so that `hidden` still runs as part of its answer.
  const bool answersTap = InputSystem::Instance().IsAnsweringTap();
  dialog_->Hide(
      [self = std::static_pointer_cast<ModalController>(shared_from_this()), hidden = std::move(hidden), answersTap] {
        const base::Hold answer = answersTap ? InputSystem::Instance().AnswerTap() : base::Hold();
        self->WhenDialogIsHidden(hidden);
      });
}

void ModalController::WhenDialogIsHidden(const std::function<void()>& hidden) {
  if (hidden) engine::guarded(id_, hidden);  // an invisible dialog would take all touches
  FinishDialog();
}

void ModalController::FinishDialog() {
  if (!std::exchange(isFinished_, true)) Exit();
}

engine::SceneObject* DialogController::Root() const { return UIContext::Instance().DialogRoot.get(); }
engine::SceneObject* PanelController::Root() const { return UIContext::Instance().PanelRoot.get(); }

// Counters and everything else over the city: they leave, and come back when the last hold ends. The pieces of the HUD
// slide, so it is opaque until they have left, and again before they come.
struct CityOverlays {
  std::array<engine::Ref<engine::SceneObject>, 3> roots;
  std::array<Sequence, 3> fading;
  base::HoldCounter hidden{[this](bool isHidden) { fade(isHidden); }};

  void fade(bool isHidden) {
    constexpr float kLeaveSeconds = 0.15f, kAppearSeconds = 0.25f;
    if (isHidden) {
      const UIContext& context = UIContext::Instance();
      // Kept until the overlays appear again, so that the objects that come back are the ones that
      // left.
      roots = {context.HUDRoot, context.GuitarPickRoot, context.FlyoffRoot};
    }
    for (size_t i = 0; i < roots.size(); ++i) {
      if (!roots[i]) continue;
      auto& group = roots[i]->getOrAdd<engine::OpacityGroup>();
      // Stops a fade still under way; the new one starts from the alpha reached so far.
      fading[i].Reset();
      const bool isHud = i == 0;
      // The HUD switches instead of fading: hiding waits 0.15 seconds and then sets its alpha to
      // 0, appearing sets it to 1 without a wait. The other roots fade out in 0.15 seconds and in
      // again in 0.25.
      const float seconds = isHud ? 0 : isHidden ? kLeaveSeconds : kAppearSeconds;
      fading[i].Number(
          roots[i], group.alpha, isHidden ? 0.0f : 1.0f, seconds, Ease::Linear,
          [&group](float now) { group.alpha = now; }, isHidden && isHud ? kLeaveSeconds : 0);
    }
    ShowLandSigns(!isHidden);
  }
};
static base::Hold hideCityOverlays() {
  static base::PerRun<CityOverlays> overlays;
  return overlays->hidden.take();
}

void DialogController::cover() {
  auto holds = std::make_shared<std::array<base::Hold, 2>>();
  *holds = {Darkens() ? DialogScrimSystem::GetHandle() : hideCityOverlays(), CityCoverHolds().take()};
  // One hold stands for both, so releasing `backdropHold_` gives back the backdrop and the city
  // cover together.
  backdropHold_ = base::Hold([holds] { *holds = {}; });
}

void DialogController::Initialize(engine::SceneObject&) {
  Tooltip::Hide();  // the back key doesn't close it, and it would cover the words
  cover();
}

void DialogController::Suspend() {
  if (!dialog()) return;
  // `Uncover` may have been called before the interruption, and then `Resume` must not cover the
  // city again.
  wasCovering_ = static_cast<bool>(backdropHold_);
  Uncover();  // the player may have just tapped a house, whose panel needs light
  constexpr float kSeconds = 0.1f;
  engine::SceneObject& object = dialog()->object();
  PlayExits(object, kSeconds);
  hideSequence_.Reset();
  hideSequence_.WaitFor(object, kSeconds, [&object] { object.setActive(false); });  // a hidden dialog must not be found
}

void DialogController::Resume() {
  if (!dialog()) return;
  // After an interruption shorter than 0.1 seconds, the pending `setActive(false)` would otherwise
  // hide the dialog that has just come back.
  hideSequence_.Reset();
  dialog()->object().setActive(false);  // ends its leaving
  dialog()->object().setActive(true);
  if (std::exchange(wasCovering_, false)) cover();
}

void DialogController::Exit() {
  backdropHold_.release();
  ModalController::Exit();
}

}  // namespace game
