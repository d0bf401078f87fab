/*
 * Makes the binder components known to the engine so that authored templates can use them.
 * registerBindingTypes is the entry point: it registers the bound names, then a reader for the
 * model reference of a ViewModelBinder, then the component classes one after another. No state is
 * kept here; the calls only hand types to the engine.
 */
#include "game/ui/binding/types.h"

#include "engine/scene/authored.h"
#include "game/ui/binding/function_binders.h"
#include "game/ui/binding/palette_binder.h"
#include "game/ui/binding/spawn_binders.h"
#include "game/ui/binding/state_binders.h"
#include "game/ui/binding/text_binders.h"
#include "game/ui/binding/tween_binders.h"
#include "game/ui/binding/value_binders.h"

namespace game {

// A number stands for itself, a name for the host's property.
static void registerModels() {
  // The kind of the authored value picks the field: the text "Parent" goes to property, the number
  // 2 to index. The other field keeps the default it has in a fresh Model.
  engine::registerValue<ViewModelBinder::Model>([](engine::AuthoredReader& reader, const base::Value& from) {
    ViewModelBinder::Model model;
    if (from.isText()) {
      reader.read(model.property, from);
    } else {
      reader.read(model.index, from);
    }
    return model;
  });
}

void registerBindingTypes() {
  registerBoundNames();
  registerModels();
  // The call is a template over the class, so a further binder needs its header included above and
  // a line of its own here.
  engine::registerComponent<ViewModelBinder>();
  engine::registerComponent<UIFunctionBinder>();
  engine::registerComponent<UITrackingBinder>();
  engine::registerComponent<UITouchTrackingBinder>();
  engine::registerComponent<UIPrefabSpawnBinder>();
  engine::registerComponent<SimplePrefabSpawnBinder>();
  engine::registerComponent<UIDialogSpawnBinder>();
  engine::registerComponent<UILayoutViewModelBinder>();
  engine::registerComponent<UITimedBindQueueBinder>();
  engine::registerComponent<UILabelBinder>();
  engine::registerComponent<UILocLabelBinder>();
  engine::registerComponent<UIColorBinder>();
  engine::registerComponent<UIColorPaletteBinder>();
  engine::registerComponent<UIFillBinder>();
  engine::registerComponent<UIWidthBinder>();
  engine::registerComponent<UIHeightBinder>();
  engine::registerComponent<UIPositionBinder>();
  engine::registerComponent<UIToggleBinder>();
  engine::registerComponent<UIMaterialBinder>();
  engine::registerComponent<UIAnimationBinder>();
  engine::registerComponent<UITransformBinder>();
  engine::registerComponent<UISpriteBinder>();
  engine::registerComponent<UIParticleBinder>();
  engine::registerComponent<UIParticleSizer>();
  engine::registerComponent<UIAlphaBinder>();
  engine::registerComponent<UIRotationBinder>();
  engine::registerComponent<UISliderBinder>();
  engine::registerComponent<UIAnimatorBinder>();
  engine::registerComponent<UIStateSwitchBinder>();
  engine::registerComponent<UIAnimatorStateSwitchBinder>();
  engine::registerComponent<UILocKeySwitchBinder>();
}

}  // namespace game
