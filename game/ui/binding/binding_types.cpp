/*
 * Tells the template reader how to create binders: first how bound names and the models of a
 * ViewModelBinder are written, then the component types that have such fields.
 */
#include "game/ui/binding/binding_types.h"

#include "engine/scene/authored.h"
#include "game/ui/binding/function_binders.h"
#include "game/ui/binding/palette_binder.h"
#include "game/ui/binding/spawn_binders.h"
#include "game/ui/binding/state_binders.h"
#include "game/ui/binding/text_binders.h"
#include "game/ui/binding/tween_binders.h"
#include "game/ui/binding/value_binders.h"

namespace game {

// A number is used as it is, a name stands for the host's property.
static void registerModels() {
  engine::registerValue<ViewModelBinder::Model>([](engine::AuthoredReader& reader, const base::Value& from) {
    ViewModelBinder::Model model;
    // The text "GetItem" fills only the property. The number 3 fills only the index and leaves the
    // property's name empty, which is how ViewModelBinder::models() knows to pass 3 itself.
    if (from.isText()) {
      reader.read(model.property, from);
    } else {
      reader.read(model.index, from);
    }
    return model;
  });
}

void RegisterBindingTypes() {
  RegisterBoundNames();
  registerModels();
  // A new kind of binder must be added to this list before templates can use it.
  engine::registerComponents<
      ViewModelBinder, UIFunctionBinder, UITrackingBinder, UITouchTrackingBinder, UIPrefabSpawnBinder,
      SimplePrefabSpawnBinder, UIDialogSpawnBinder, UILayoutViewModelBinder, UITimedBindQueueBinder, UILabelBinder,
      UILocLabelBinder, UIColorBinder, UIColorPaletteBinder, UIFillBinder, UIWidthBinder, UIHeightBinder,
      UIPositionBinder, UIToggleBinder, UIMaterialBinder, UIAnimationBinder, UITransformBinder, UISpriteBinder,
      UIParticleBinder, UIParticleSizer, UIAlphaBinder, UIRotationBinder, UISliderBinder, UIAnimatorBinder,
      UIStateSwitchBinder, UIAnimatorStateSwitchBinder, UILocKeySwitchBinder>();
}

}  // namespace game
