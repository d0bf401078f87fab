#include "engine/ui/widgets/widget_types.h"

#include "engine/ui/pointer/pick.h"
#include "engine/ui/ui_types.h"
#include "engine/ui/widgets/button.h"
#include "engine/ui/widgets/scroll_view.h"
#include "engine/ui/widgets/slider.h"
#include "engine/ui/widgets/text_field.h"

namespace engine {

void registerWidgetTypes() {
  registerInterfaceTypes();
  registerListeners();
  registerComponents<PickBox, Button, DraggableButton, Springy, Toggle, Slider, ScrollView, TextField>();
}

}  // namespace engine
