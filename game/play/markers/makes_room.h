// Bubbles that would cover each other make room: the weightier one stays, of two alike the nearer one. Those of its own
// kind that have gone are counted on its corner, and its tap is theirs, too. At most six are in sight, and
// none where the name of something new is read.
#pragma once

#include "engine/ui/rect.h"
#include "game/play/markers/guitar_pick.h"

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
  bool speaksFor(const MakesRoom& other) const;

  const MakesRoom* stays_ = nullptr;  // the one for which this has gone
  bool tooMany_ = false;              // others have taken the last places
  int32_t others_ = 0;                // for which it speaks
  float room_ = 1;                    // that the others leave it
  float waits_ = 0;                   // seconds until it is its turn to come
  bool shown_ = false;                // it has been seen
  float keepsAway_ = 0;               // seconds: a hand has just shown something there
};

// On the hand that shows how something is done: wherever it goes, one sees the thing itself and no bubble.
class ShowsTheWay final : public engine::Component {
 public:
  void onEnabled() override;
  void onDisabled() override;
};

}  // namespace game

AUTHORED(MakesRoom, Weight, Count, More);
AUTHORED(ShowsTheWay);
