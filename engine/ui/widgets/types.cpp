/*
 * Makes the widgets' component types known to the engine, one call for each type. The interface
 * types and the listeners come first, as the widgets are built from them and hold them as fields.
 */
#include "engine/ui/widgets/types.h"

#include "engine/ui/pointer/pick.h"
#include "engine/ui/types.h"
#include "engine/ui/widgets/button.h"
#include "engine/ui/widgets/scroll_view.h"
#include "engine/ui/widgets/slider.h"
#include "engine/ui/widgets/text_field.h"

namespace engine {

void registerWidgetTypes() {
  registerInterfaceTypes();
  registerListeners();
  registerComponent<PickBox>();
  registerComponent<PickSphere>();
  registerComponent<Button>();
  registerComponent<DraggableButton>();
  registerComponent<Springy>();
  registerComponent<Toggle>();
  registerComponent<Slider>();
  registerComponent<ScrollView>();
  registerComponent<TextField>();
}

}  // namespace engine
