/*
 * Registers the interface with the scene system in one call: the component types, then the theme
 * as an asset type, then the picture files. A new component of the interface is added to the list
 * here.
 */
#include "engine/ui/ui_types.h"

#include "engine/scene/component_type.h"
#include "engine/ui/canvas.h"
#include "engine/ui/card.h"
#include "engine/ui/gradient_effect.h"
#include "engine/ui/label.h"
#include "engine/ui/layout_groups.h"
#include "engine/ui/opacity_group.h"
#include "engine/ui/picture.h"
#include "engine/ui/sprite_asset.h"
#include "engine/ui/theme.h"

namespace engine {

void registerInterfaceTypes() {
  registerComponents<Rect, Canvas, OpacityGroup, Mask, GradientMeshEffect, NonDrawingGraphic, Picture, Card, Bar, Tail,
                     Surround, Label, LineLayout, GridLayout, LayoutWish, FitSize>();
  registerAsset<Theme>();
  registerPictureFiles();
}

}  // namespace engine
