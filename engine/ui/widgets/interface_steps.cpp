/*
 * Registers the widget types, then subscribes the interface's work to the phases of the app's
 * frame. The subscriptions are kept in the object, which therefore has to outlive the frames it
 * serves.
 */
#include "engine/ui/widgets/interface_steps.h"

#include "engine/ui/layout.h"
#include "engine/ui/pointer/event_system.h"
#include "engine/ui/text/glyph_atlas.h"
#include "engine/ui/widgets/widget_types.h"

namespace engine {

InterfaceSteps::InterfaceSteps(App& app) {
  registerWidgetTypes();
  phaseSubscriptions_ += app.at(Phase::Touches).on([] { EventSystem::current().process(); });
  phaseSubscriptions_ += app.at(Phase::Layout).on(runLayout);
  phaseSubscriptions_ += app.at(Phase::Layout).on([] { GlyphAtlas::shared().makeRoom(); });
}

}  // namespace engine
