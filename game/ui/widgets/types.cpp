/*
 * Makes the widget classes known to the engine as components, with one call for each class. The
 * calls share no state here, and none uses the result of another. The includes supply the class
 * definitions that the template calls need, so a class added to the list needs its header there as
 * well.
 */
#include "game/ui/widgets/types.h"

#include "game/ui/widgets/adaptive.h"
#include "game/ui/widgets/basic_button.h"
#include "game/ui/widgets/basic_slider.h"
#include "game/ui/widgets/city_picture.h"
#include "game/ui/widgets/fitted.h"
#include "game/ui/widgets/groups.h"
#include "game/ui/widgets/model_view.h"
#include "game/ui/widgets/pages.h"
#include "game/ui/widgets/safe_area.h"
#include "game/ui/widgets/sheet_picture.h"
#include "game/ui/widgets/small.h"
#include "game/ui/widgets/taps.h"
#include "game/ui/widgets/tooltip.h"

namespace game {

void registerGameWidgets() {
  engine::registerComponent<BasicButton>();
  engine::registerComponent<BasicDraggableButton>();
  engine::registerComponent<BasicSlider>();
  engine::registerComponent<ButtonDisabler>();
  engine::registerComponent<ButtonDisablerAlways>();
  engine::registerComponent<TabControl>();
  engine::registerComponent<ButtonGroupViewModel>();
  engine::registerComponent<ClickableLinkHandler>();
  engine::registerComponent<PointsAhead>();
  engine::registerComponent<SelfDisableOnComplete>();
  engine::registerComponent<DisableChildrenWhenDisabled>();
  engine::registerComponent<RectTransformFollower>();
  engine::registerComponent<UIGrid>();
  engine::registerComponent<LetterCells>();
  engine::registerComponent<RectTo3DTransformScaler>();
  engine::registerComponent<RectToFullScreenImage>();
  engine::registerComponent<RectToCameraViewport>();
  engine::registerComponent<ModelView>();
  engine::registerComponent<UIModelBinder>();
  engine::registerComponent<UISafeArea>();
  engine::registerComponent<ResolutionToHUD>();
  engine::registerComponent<ResolutionToRect>();
  engine::registerComponent<IPhoneXOverlayController>();
  engine::registerComponent<SafeAreaToHudBackgroundRect>();
  // The parts of a tooltip are separate components: `Tooltip` closes it, `TooltipViewModel` holds
  // its texts and `TooltipPositioner` turns it. `Show` looks for the view model on the spawned
  // object, and removes an object without one.
  engine::registerComponent<Tooltip>();
  engine::registerComponent<TooltipViewModel>();
  engine::registerComponent<TooltipPositioner>();
  engine::registerComponent<TooltipButton>();
  engine::registerComponent<CustomScrollRect>();
  engine::registerComponent<UIAspectRatioAdjust>();
  engine::registerComponent<AdaptiveDirectionLayoutGroup>();
  engine::registerComponent<AdaptiveDirectionReorderer>();
  engine::registerComponent<AdaptiveSliderDirection>();
  // `InputBlocker` swallows touches, while the two after it allow dragging, so that a list can
  // still be moved there.
  engine::registerComponent<InputBlocker>();
  engine::registerComponent<TapReceiver>();
  engine::registerComponent<TapForwarder>();
  engine::registerComponent<CameraLockScrim>();
  engine::registerComponent<ImageMaterialTextureArray>();
  // Nothing to look at but a binder: it passes a bound number on to `SetIndex` of the class above.
  engine::registerComponent<UISheetBinder>();
  engine::registerComponent<CityMap>();
}

}  // namespace game
