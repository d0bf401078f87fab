// Lets a button shake as the view model says, on top of whatever else moves it.
#include "game/play/hud/hud_root.h"
#include "game/ui/binding/binder.h"

namespace game {

class BuildToolShakeBinder final : public UIBinderBase {
 public:
  BoundProperty bindProperty;

 protected:
  void OnBind() override {
    const auto now = value<BuildToolShake>(bindProperty);
    if (!now) return;
    engine::Transform& place = transform();
    place.setLocalPosition(place.localPosition() + now->offset - last_.offset);
    place.setLocalEuler(place.localEuler() + glm::vec3(0, 0, now->zRot - last_.zRot));
    place.setLocalScale(place.localScale() + now->scale - last_.scale);
    last_ = *now;
  }

 private:
  BuildToolShake last_;
};

}  // namespace game

BINDABLE(BuildToolShakeBinder, UIBinderBase, bindProperty);

namespace game {

void registerBuildShake() { engine::registerComponent<BuildToolShakeBinder>(); }

}  // namespace game
