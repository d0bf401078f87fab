/*
 * Registers in one call what an interface is built from. Listeners, picture files and themes come
 * first, then the components that place, draw and lay out, and last the widgets that react to the
 * player. A component missing from these lists is not registered here.
 */
#include "engine/ui/widgets/widget_types.h"

#include "engine/scene/component_type.h"
#include "engine/ui/canvas.h"
#include "engine/ui/card.h"
#include "engine/ui/gradient_effect.h"
#include "engine/ui/label.h"
#include "engine/ui/layout_groups.h"
#include "engine/ui/opacity_group.h"
#include "engine/ui/picture.h"
#include "engine/ui/pointer/pick.h"
#include "engine/ui/sprite_asset.h"
#include "engine/ui/theme.h"
#include "engine/ui/widgets/button.h"
#include "engine/ui/widgets/scroll_view.h"
#include "engine/ui/widgets/slider.h"
#include "engine/ui/widgets/text_field.h"

namespace engine {

void registerWidgetTypes() {
  registerListeners();
  registerPictureFiles();
  registerAsset<Theme>();
  registerComponents<Rect, Canvas, OpacityGroup, Mask, GradientMeshEffect, NonDrawingGraphic, Picture, Card, Bar, Tail,
                     Surround, Label, LineLayout, GridLayout, LayoutWish, FitSize>();
  registerComponents<PickBox, Button, DraggableButton, Springy, Toggle, Slider, ScrollView, TextField>();
}

}  // namespace engine
