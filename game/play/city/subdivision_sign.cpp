/*
 * Finds the land under a sign, derives the sign's state from the city's score, and fits its size
 * to the free room on the screen. The score and the unlocking of land drive the state through
 * listeners, and each change of state also renews the shine. Separately, onLateUpdate projects the
 * plate to the screen in each frame and grows or shrinks the sign. Without land_ the sign still
 * resizes, but it has no text and its state does not change by itself.
 */
#include "game/play/city/subdivision_sign.h"

#include <algorithm>

#include "base/text/number.h"
#include "engine/draw/camera.h"
#include "engine/scene/frame_time.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/data/records/city.h"
#include "game/shell/model_root.h"
#include "game/shell/translate.h"
#include "game/ui/context/free_room.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/board/shown_board.h"
#include "game/view/buildings/combined_scale.h"

namespace game {

void SubdivisionSign::onStarted() {
  Initialize();
  CombinedScale::Set(object(), CombinedScale::Cause::Touch);  // so touches know its full size even while it is shrunk
  // Both start equal, or the first onLateUpdate would take the difference for scaling by something
  // else.
  fullScale_ = shownScale_ = transform().localScale().x;
  const ModelRoot* root = ModelRoot::Current();
  if (!root || !root->ShownBoard || !root->LandSubdivisionSystem) return;
  const TileCoordinates tile = TileAt(root->ShownBoard->root.transform(), transform().position());
  land_ = root->LandSubdivisionSystem->GetSubdivision(tile.index);
  if (!land_) return;
  listen(root->GameboardModel->CityScore.Changed, [this, root] { updateState(*root->GameboardModel, Cause::Score); });
  listen(root->LandSubdivisionSystem->SubdivisionUnlock, [this](const std::string& id) {
    if (id == land_->SubdivisionId) Show(SignState::Purchase);
  });
  if (root->InnerToDoList)
    listen(root->InnerToDoList->OnControllerChanged, [this] { updateShine(); });  // the tools may close
  updateState(*root->GameboardModel, Cause::Appearance);
  // The text was empty until land_ was found, so templates have to read it again.
  NotifyPropertyChanged("SignText");
}

// A sign that appears again does not present its land as newly opened.
void SubdivisionSign::onEnabled() {
  ViewModelBase::onEnabled();
  if (const ModelRoot* root = land_ ? ModelRoot::Current() : nullptr)
    updateState(*root->GameboardModel, Cause::Appearance);
}

void SubdivisionSign::onLateUpdate() {
  const ModelRoot* root = ModelRoot::Current();
  if (!root || !root->UIContext) return;
  const UIContext& context = *root->UIContext;
  if (!context.CityCamera || !context.UICamera) return;
  if (const float now = transform().localScale().x; now != shownScale_)
    fullScale_ = now;                                                              // something else has scaled it
  constexpr float kSeconds = 0.15f;                                                // to shrink or to come back
  constexpr float kHalfPlateWidth = 0.59f, kPlateBottom = 0.6f, kPlateTop = 1.1f;  // the plate faces the camera
  // Half of the plate's width along the camera's right; at a full scale of 2 its length is 1.18.
  const glm::vec3 halfWidth = context.CityCamera->transform().right() * kHalfPlateWidth * fullScale_;
  const auto cornerOnScreen = [&](float height, float side) {
    const glm::vec3 corner = transform().position() + halfWidth * side + glm::vec3(0, height * fullScale_, 0);
    const glm::vec3 screen = context.CityCamera->worldToScreen(corner);
    return glm::vec2(context.UICamera->screenToWorld({screen.x, screen.y, 0}));
  };
  const engine::Box plate{cornerOnScreen(kPlateBottom, -1), cornerOnScreen(kPlateTop, 1)};
  constexpr float kMinFreeShare = 0.5f;  // of the plate in free room: it is shown whole or not at all
  const bool hasRoom = FreeRoom::VisibleShare(plate) > kMinFreeShare && overlayPlace_.IsFree(OverlayKind::Sign, plate);
  constexpr float kWaitForRoomSeconds = 0.3f;  // or it would blink while the camera passes
  const auto frameSeconds = engine::frameSeconds();
  freeSeconds_ = hasRoom ? freeSeconds_ + frameSeconds : 0;
  // A sign that is at least partly shown shrinks as soon as room is lost and grows back as soon as
  // it returns; one that has vanished waits for 0.3 seconds of unbroken room.
  const bool isShown = shownShare_ > 0 ? hasRoom : freeSeconds_ >= kWaitForRoomSeconds;
  // A frame of 0.03 seconds moves the share by 0.2, so five such frames bring a sign from nothing
  // to its full size.
  shownShare_ = std::clamp(shownShare_ + (isShown ? frameSeconds : -frameSeconds) / kSeconds, 0.0f, 1.0f);
  if (shownShare_ > 0) overlayPlace_.Take(OverlayKind::Sign, plate);
  constexpr float kMinShare = 0.002f;  // dialogs shrink signs to another size, or it would go unnoticed here
  shownScale_ = fullScale_ * std::max(shownShare_, kMinShare);
  transform().setLocalScale(glm::vec3(shownScale_));
}

std::string SubdivisionSign::GetSignText() const {
  if (!land_) return "";
  if (land_->LandType == SubdivisionType::Premium) return "PREMIUM";
  return T("Dialogs", "Num", {{"num", base::Any(base::toText(int64_t{land_->UnlockAmount}, "N0", PlayersCulture()))}});
}

// The caller must have found land_. With an UnlockAmount of 100, a rise from 99 to 100 gives
// Newly_Unlocked, a further rise to 105 changes nothing, and a fall to 90 locks the sign again; a
// sign that appears at 105 becomes Unlocked.
void SubdivisionSign::updateState(const GameboardModel& board, Cause cause) {
  const bool isAppearing = cause == Cause::Appearance;
  const bool isReady = board.CityScore.Value() >= land_->UnlockAmount, wasLocked = state_ == SignState::Locked;
  if (!isReady) return Show(SignState::Locked);
  if (isAppearing || wasLocked) Show(isAppearing ? SignState::Unlocked : SignState::Newly_Unlocked);
}

void SubdivisionSign::Show(SignState state) {
  state_ = state;
  NotifyPropertyChanged("State");
  updateShine();
}

// While tools or a merge screen are on top, the effect is left as it is; the listener on the inner
// list calls this again when its controller changes.
void SubdivisionSign::updateShine() {
  if (!ReadyVFX || AreToolsOnTop() || IsMergeScreenOnTop()) return;  // no effects while building
  if (state_ == SignState::Unlocked || state_ == SignState::Newly_Unlocked)
    ReadyVFX->play();
  else
    ReadyVFX->stop();
}

}  // namespace game
