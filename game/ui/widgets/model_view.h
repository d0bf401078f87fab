// Shows a model from the city on a panel: a house in the tray, a car in a row, an animal on a card. It fills its
// rectangle, whatever its size, and is seen from above as on the board.
//
//   {"name": "House", "Rect": {"size": [140, 110]}, "ModelView": {},
//    "UIModelBinder": {"bindProperty": "GetBuildingId"}}
//
// An id names a building, a car or an animal; a template can be named by its path.
#pragma once

#include <optional>

#include "engine/scene/object.h"
#include "engine/ui/rect.h"
#include "game/ui/binding/binder.h"

namespace game {

class ModelView final : public engine::Component, public engine::RectFollower {
 public:
  std::string model;            // shown until `Show` is called
  float yaw = 218, pitch = 32;  // degrees; fronts face the player
  float share = 1;              // of the rectangle
  float spin = 0;               // degrees a second
  bool card = false;            // drawn as white card: not the player's yet

  // `seed` chooses among the variations of a building, as on the board.
  void Show(const std::string& id, const std::string& paletteId = {}, std::optional<int32_t> seed = {});
  void Show(const engine::SceneObject& original);
  void SetCitizenLook(uint64_t seed);  // gives a citizen the same look as in the street
  void Clear();
  engine::SceneObject* Model() const { return model_.get(); }  // the copy that is shown; null if none

  void onStarted() override;
  void onEnabled() override { fit(); }  // a model set while hidden has not been measured
  void onResized() override { fit(); }
  void onUpdate() override;

 private:
  void fit();
  engine::Ref<engine::SceneObject> pivot_, model_;
  float spinAngle_ = 0;
};

// Follows a property with the id. A second one may name a building's palette.
class UIModelBinder final : public UIBinderBase {
 public:
  UIModelBinder() { bindEvents = BindEvents::Start; }
  engine::Ref<ModelView> _target;
  BoundProperty bindProperty, paletteProperty;
  BoundProperty luckProperty;  // the seed of a citizen's clothes, or of a building

 protected:
  void OnBind() override;

 private:
  std::string shownKey_;
};

}  // namespace game

AUTHORED(ModelView, model, yaw, pitch, share, spin, card);
BINDABLE(UIModelBinder, UIBinderBase, _target, bindProperty, paletteProperty, luckProperty);
