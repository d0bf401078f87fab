// A building in the player's hand: what is possible where it is, and what its buttons do. HeldBuilding has the rules,
// HeldDrag follows the finger, HeldModel and HeldGround show the building and the ground below it. When released, it
// does what is possible there; if the player has to choose, it rests with its buttons beside it.
//
// A call, a dialog or a second finger returns it to its old place. A new one stays if it can be built where it is.
#pragma once

#include "engine/ui/pointer/pointer_handlers.h"
#include "game/play/tools/held_drag.h"
#include "game/play/tools/held_ground.h"
#include "game/play/tools/held_model.h"
#include "game/ui/binding/view_model.h"

namespace game {

class GuitarPick;
class MergeController;
class MergePanelViewModel;
struct CityRoot;

class MergeHandleViewModel final : public ViewModelBase,
                                   public engine::IDragStartHandler,
                                   public engine::IDragMoveHandler,
                                   public engine::IDragStopHandler,
                                   public engine::IClickHandler,
                                   public engine::ITiltPeekHandler {
 public:
  static MergeHandleViewModel* Active();  // null if there is none
  // `place`: its first position on the board.
  static MergeHandleViewModel& Make(MergeController& screen, CityRoot& root, std::unique_ptr<HeldBuilding> held,
                                    std::optional<glm::vec2> place = {});

  void SetVfxPrefab(const std::string& effect);  // an effect that plays while it is held; empty for none

  const HeldBuilding& Held() const { return *held_; }
  bool IsMerging() const { return phase_ == Phase::Merges; }
  // Whether a merge here would cost most of the player's coins, for a building they have never made. A merge cannot be
  // undone, so this one waits for a second tap.
  bool IsCostly() const;
  // The same for a merge whose price has not been on the screen yet: by a tap, or by a drag that ended too soon.
  bool NeedsConfirmation() const;
  bool ShouldCarryTwin() const { return shouldCarryTwin_; }      // the tag advises against this merge
  const glm::vec2& FocusBefore() const { return focusBefore_; }  // of the camera, when the building was picked up
  glm::vec3 Top() const { return transform().position() + glm::vec3(0, model_->RoofHeight(), 0); }

  // ---- what is possible at its current place, for the bubbles that follow it ----
  Observable<bool> isResting{false}, isHoveringAndCanMerge{false};
  bool IsResting() const { return isResting.Value(); }
  Observable<bool> canCancel{true}, canStore{true}, canConfirm{true}, canSwap{true}, canRotate{true}, canAfford{true};
  Observable<int32_t> numMergeTargets{0};

  void ConfirmButton();  // asks first if a new building would replace another
  void MergeButton();    // does nothing without a matching group
  void SwapButton();
  void CancelButton();
  void StoreButton();  // asks first if the building would lose something
  void RotateButton();
  void Interrupt();  // the touch ends without a drop
  void GiveWay();    // another building is picked up

  void OnDragStarted(engine::PointerEvent& event) override;
  void OnDragMoved(engine::PointerEvent& event) override;
  void OnDragStopped(engine::PointerEvent& event) override;
  void OnPointerClicked(engine::PointerEvent& event) override;
  void OnBeginTiltPeek(engine::PointerEvent&) override { Interrupt(); }
  void OnTiltPeek(engine::PointerEvent&) override {}
  void OnEndTiltPeek(engine::PointerEvent&) override {}
  void onUpdate() override;
  void onPaused(bool paused) override;
  void onDestroyed() override;

 private:
  enum class Phase : uint8_t { InHand, Merges, Ended };  // the last: put down, stored or given up

  bool isInHand() const { return phase_ == Phase::InHand; }
  void begin(std::optional<glm::vec2> place);
  void showBubbles();
  void refresh();  // call when it has moved or turned, or the ground below has changed
  void arrive();
  void placeFootprint(glm::vec2 middle);
  void replace();
  void putDown(MergeController& screen);
  void store();
  void track(const char* action, const base::OptText& family = {}, int64_t value = 1) const;
  void moveToTap(TileCoordinates tile);
  bool costsAtLeast(int32_t coins) const;

  std::weak_ptr<MergeController> screen_;
  CityRoot* root_ = nullptr;
  std::unique_ptr<HeldBuilding> held_;
  std::unique_ptr<HeldModel> model_;
  std::unique_ptr<HeldGround> heldGround_;
  std::unique_ptr<HeldDrag> drag_;
  engine::Ref<engine::SceneObject> buttonAnchor_;  // on the ground below it, where its buttons are
  engine::Ref<MergePanelViewModel> panel_;

  glm::vec2 focusBefore_{0};
  Phase phase_ = Phase::InHand;
  bool hasArrived_ = false;     // it has arrived above its place
  bool isPriceUnseen_ = false;  // nothing has been drawn since it was sent to its place
  bool shouldCarryTwin_ = false;
  bool hasCityChanged_ = false;
  std::optional<TileCoordinates> refusedTile_;  // already told why not there
};

}  // namespace game

BINDABLE(MergeHandleViewModel, ViewModelBase, ConfirmButton, MergeButton, SwapButton, CancelButton, StoreButton,
         RotateButton);
