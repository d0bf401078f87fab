// Keeps bubbles from covering each other: the one with more weight stays; if equal, a visible or nearer one. It shows
// the number of hidden bubbles of its own kind, and a tap on it counts for them, too. At most six are visible, and none
// in front of something more important, see `OverlayPlace`.
#pragma once

#include "engine/ui/rect.h"
#include "game/play/markers/guitar_pick.h"
#include "game/ui/context/overlay_place.h"

namespace game {

class MakesRoom final : public engine::Component {
 public:
  static constexpr int kLateOrder = GuitarPick::kLateOrder + 1;  // after all bubbles have moved

  int32_t Weight = 0;
  bool TargetMoves = false;  // then it is drawn behind the others, and hides none of them
  // Shows how many bubbles it stands for. Without this, it stands only for itself.
  engine::Ref<engine::SceneObject> CountBadge;
  engine::Ref<engine::SceneObject> Details;  // active while the player has opened the bubble

  std::vector<engine::Ref<GuitarPick>> RepresentedPicks() const;

  void onCreated() override;
  void onLateUpdate() override;
  void onDestroyed() override;

 private:
  static void arrange();
  static void arrangeOncePerFrame();
  GuitarPick& pick() const { return *object().get<GuitarPick>(); }
  bool isOpen() const { return Details && Details->activeSelf(); }
  bool isShown() const { return wasWanted_ && shownShare_ > 0.5f; }
  engine::Box boxAmongBubbles() const;  // in the space of their common parent
  engine::Box screenBox() const;
  float freeShare() const;
  void checkSurroundings();
  bool represents(const MakesRoom& other) const;

  const MakesRoom* givesWayTo_ = nullptr;
  bool isOverLimit_ = false;   // of visible bubbles
  int32_t hiddenBubbles_ = 0;  // those it stands for
  float shownShare_ = 1;       // its scale, from 0 to 1
  float waitSeconds_ = 0;      // until it may appear
  bool wasWanted_ = false;     // was wanted in the last frame
  float keepAwaySeconds_ = 0;  // to stay away from something more important
  OverlayPlace overlayPlace_;
};

// For the hand of a lesson: hides the bubbles in its way, so that the player sees what it points at.
class ShowsTheWay final : public engine::Component {
 public:
  static constexpr int kLateOrder = MakesRoom::kLateOrder;
  void onLateUpdate() override;

 private:
  OverlayPlace overlayPlace_;
};

}  // namespace game

// Templates know most of them by older names.
template <>
struct base::Fields<game::MakesRoom> {
  using T = game::MakesRoom;
  static constexpr Entry list[] = {field<&T::Weight>("Weight"), field<&T::TargetMoves>("Passes"),
                                   field<&T::CountBadge>("Count"), field<&T::Details>("More")};
};
AUTHORED(ShowsTheWay);
