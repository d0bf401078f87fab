/*
 * Registers the widget components in a single template call. The list of type arguments is all
 * there is to maintain: a class named in it must be declared by one of the includes, and a class
 * left out isn't registered here. The function keeps no state and takes no input.
 */
#include "game/ui/widgets/widget_types.h"

#include "game/input/lets_clicks_pass.h"
#include "game/ui/widgets/adaptive.h"
#include "game/ui/widgets/basic_button.h"
#include "game/ui/widgets/basic_slider.h"
#include "game/ui/widgets/button_groups.h"
#include "game/ui/widgets/cells.h"
#include "game/ui/widgets/city_picture.h"
#include "game/ui/widgets/hiding.h"
#include "game/ui/widgets/model_view.h"
#include "game/ui/widgets/pages.h"
#include "game/ui/widgets/rect_followers.h"
#include "game/ui/widgets/safe_area.h"
#include "game/ui/widgets/sheet_picture.h"
#include "game/ui/widgets/taps.h"
#include "game/ui/widgets/tooltip.h"

namespace game {

void RegisterWidgetTypes() {
  // `UISheetBinder` and `TooltipViewModel` stand here beside the visible widgets: binders and view
  // models are components too and need the same registration.
  engine::registerComponents<
      BasicButton, BasicDraggableButton, BasicSlider, LetsClicksPass, ButtonDisabler, ButtonDisablerAlways, TabControl,
      ButtonGroupViewModel, ClickableLinkHandler, PointsAhead, SelfDisableOnComplete, DisableChildrenWhenDisabled,
      RectTransformFollower, UIGrid, LetterCells, RectTo3DTransformScaler, RectToFullScreenImage, RectToCameraViewport,
      SameLetters, ModelView, UIModelBinder, UISafeArea, ResolutionToHUD, ResolutionToRect, IPhoneXOverlayController,
      SafeAreaToHudBackgroundRect, Tooltip, TooltipViewModel, TooltipPositioner, TooltipButton, CustomScrollRect,
      UIAspectRatioAdjust, AdaptiveDirectionLayoutGroup, AdaptiveDirectionReorderer, AdaptiveSliderDirection,
      InputBlocker, TapReceiver, TapForwarder, CameraLockScrim, ImageMaterialTextureArray, UISheetBinder, CityMap>();
}

}  // namespace game
