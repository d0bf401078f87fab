// Pieces of the interface that step aside while a screen needs their room:
//
//   HUDTween::Hide(pieces::kBuildButton);   // every piece with this id slides away, also one that comes later
//
// The last call of `Hide` and `Show` counts. A screen that needs room for a while calls `HoldRoom` (hud_room.h).
#pragma once

#include "base/data/hold.h"
#include "game/data/observable/observable_hash_set.h"
#include "game/play/hud/pieces.h"
#include "game/shell/bindable.h"
#include "game/view/tween/tween.h"

namespace game {

class HUDTween final : public engine::Component {
 public:
  static void Show(const std::string& id);
  static void Hide(const std::string& id);
  static bool Showing(const std::string& id);
  // While the hold lasts, the piece is hidden, or shown despite an earlier `Hide`. If both are held, it is hidden.
  // `Show` ends the first kind of hold, `Hide` the second.
  static base::Hold HoldHidden(const std::string& id);
  static base::Hold HoldShown(const std::string& id);

  std::string id;
  std::string givesWayTo;                 // also hidden while the piece with this id is shown
  glm::vec3 OffScreenDelta{0, -1000, 0};  // offset of its hidden place
  bool StartOffscreen = false;
  bool IsVisibleWhileOffscreen = false;  // stays active while hidden
  Ease EaseInType = Ease::EaseOutQuad, EaseOutType = Ease::EaseInQuad;
  float InSeconds = 0.5f, OutSeconds = 0.5f;  // for the whole way

  void onCreated() override;
  void onLateUpdate() override;  // runs once, after the layout

 private:
  void place();
  static engine::Routine placeLater(engine::Ref<HUDTween> self);
  void setShown(bool isShown);
  bool shouldBeShown() const { return Showing(id) && (givesWayTo.empty() || !Showing(givesWayTo)); }
  glm::vec3 hiddenPlace() const;
  void slide(const glm::vec3& to, float seconds, Ease ease, std::function<void()> end);
  Sequence slide_;
  glm::vec3 onScreen_{0};
  bool isPlaced_ = false, isShown_ = true;
  base::Subscription visibilitySubscription_;
};

}  // namespace game

AUTHORED(HUDTween, id, givesWayTo, OffScreenDelta, StartOffscreen, IsVisibleWhileOffscreen, EaseInType, EaseOutType,
         InSeconds, OutSeconds);
