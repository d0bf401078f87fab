// A bubble over the first car that is worth a tap.
#include "engine/scene/safely.h"
#include "game/city/agents/car_tap_reminder.h"
#include "game/play/city/city_life.h"
#include "game/play/city/city_news.h"
#include "game/play/markers/guitar_pick.h"
#include "game/play/markers/tap_target.h"

namespace game {

using engine::Ref;
using engine::SceneObject;

namespace {

// Holds at most one bubble at a time. markedCar_ keeps the view that carries it, so remove() must
// run before another is spawned, or the old bubble could no longer be found.
class CarHint {
 public:
  CarHint(const CarTapReminder& reminder, CityLife& life) : reminder_(reminder), life_(life) {}
  ~CarHint() { remove(); }

  // Takes the hint by value, so that a waiting routine keeps it alive. The wait ends without a
  // bubble as soon as the reminder names another car or none.
  static engine::Routine show(std::shared_ptr<CarHint> self) {
    self->remove();
    const Car* car = self->reminder_.TaggedCar();
    while (car && car == self->reminder_.TaggedCar()) {
      SceneObject* carView = self->life_.ViewOf(*car);
      if (!carView) {  // the car has only just appeared
        co_yield engine::NextFrame{};
        continue;
      }
      GuitarPick& pick = GuitarPick::Spawn("CarTapGuitarPick");
      pick.Owner = pick.Follow = self->markedCar_ = Ref<SceneObject>(carView);
      pick.isVisible = [carrier = self->markedCar_] { return carrier && carrier->active(); };
      // Weak, as the view keeps this callback and would otherwise keep the hint with it. The tap
      // asks for the tagged car anew, because the one seen at spawning may be gone.
      carView->getOrAdd<TapTarget>().Tapped = [hint = std::weak_ptr(self)] {
        const auto alive = hint.lock();
        if (const Car* rich = alive ? alive->reminder_.TaggedCar() : nullptr) alive->life_.Tap(*rich);
      };
      co_return;
    }
  }

 private:
  void remove() {
    if (markedCar_) GuitarPick::Kill(*markedCar_);
    markedCar_ = {};
  }
  const CarTapReminder& reminder_;
  CityLife& life_;
  Ref<SceneObject> markedCar_;
};

}  // namespace

base::Subscriptions ShowCarHint(CarTapReminder& reminder, CityLife& life) {
  const auto hint = std::make_shared<CarHint>(reminder, life);
  base::Subscriptions subscriptions;
  subscriptions += reminder.Changed.on(engine::safely([hint, &life] { life.start(CarHint::show(hint)); }));
  return subscriptions;
}

}  // namespace game
