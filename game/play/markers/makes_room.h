// Bubbles that would cover each other make room: the weightier one stays, of two alike the nearer one. Those of its own
// kind that have gone are counted on its corner, and its tap is theirs, too. At most six are in sight, and
// none where something weightier hangs, see `PlaceOverCity`.
#pragma once

#include "engine/ui/rect.h"
#include "game/play/markers/guitar_pick.h"
#include "game/ui/context/place_over_city.h"

namespace game {

class MakesRoom final : public engine::Component {
 public:
  static constexpr int kLateOrder = GuitarPick::kLateOrder + 1;  // all of them have found their places

  int32_t Weight = 0;
  engine::Ref<engine::SceneObject> Count;  // shows how many it speaks for; without it, it speaks for itself
  engine::Ref<engine::SceneObject> More;   // what it says besides, while that is open

  std::vector<engine::Ref<GuitarPick>> SpeaksFor() const;

  void onCreated() override;
  void onLateUpdate() override;
  void onDestroyed() override;

 private:
  static void settle();
  GuitarPick& pick() const { return *object().get<GuitarPick>(); }
  bool isOpen() const { return More && More->activeSelf(); }
  engine::Box place() const;  // among the other bubbles
  float freeShare() const;
  engine::Box onScreen() const;
  void lookAround();
  bool speaksFor(const MakesRoom& other) const;

  const MakesRoom* stays_ = nullptr;  // the one for which this has gone
  bool tooMany_ = false;              // others have taken the last places
  int32_t others_ = 0;                // for which it speaks
  float room_ = 1;                    // that the others leave it
  float waits_ = 0;                   // seconds until it is its turn to come
  bool shown_ = false;                // it has been seen
  float keepsAway_ = 0;               // seconds: something else has just been there
  PlaceOverCity over_;
};

// On the hand that shows how something is done: wherever it goes, one sees the thing itself and no bubble.
class ShowsTheWay final : public engine::Component {
 public:
  static constexpr int kLateOrder = MakesRoom::kLateOrder;
  void onLateUpdate() override;

 private:
  PlaceOverCity over_;
};

}  // namespace game

AUTHORED(MakesRoom, Weight, Count, More);
AUTHORED(ShowsTheWay);
