/*
 * Turns a key press into a click on a button. `PressPrimaryButton` collects the bright buttons
 * under the last child of the dialog root. It goes on only if there is exactly one, the input
 * limits allow it, and a hit test at its position finds it in front. The click handlers on that
 * object then receive the event.
 */
#include "game/ui/screens/primary_button.h"

#include "engine/draw/camera.h"
#include "engine/ui/canvas.h"
#include "engine/ui/card.h"
#include "engine/ui/widgets/button.h"
#include "game/input/input_system.h"
#include "game/ui/context/ui_context.h"

namespace game {

using engine::SceneObject;

static bool isPrimary(const SceneObject& object) {
  const auto* card = object.get<engine::Card>();
  return card && *card->style == "primary";
}

static void findPrimaryButtons(SceneObject& object, std::vector<SceneObject*>& found) {
  // Leaves out the whole subtree, so a hidden button doesn't count as a second one.
  if (!object.active()) return;
  // The style may sit on the button's own card or on that of its first child.
  const bool isBright = isPrimary(object) || (!object.children().empty() && isPrimary(*object.children()[0]));
  if (isBright && object.get<engine::Button>()) found.push_back(&object);
  for (SceneObject* child : object.children()) findPrimaryButtons(*child, found);
}

void PressPrimaryButton() {
  SceneObject* dialogs = UIContext::Instance().DialogRoot.get();
  std::vector<SceneObject*> found;
  if (dialogs && !dialogs->children().empty()) findPrimaryButtons(*dialogs->children().back(), found);
  if (found.size() != 1 || !InputSystem::Instance().CheckEnabledUI(found[0])) return;
  engine::PointerEvent event;
  if (const engine::Camera* camera = engine::cameraOf(*found[0]))
    event.position = event.pressPosition = camera->worldToScreen(found[0]->transform().position());
  std::vector<engine::Hit> hits;
  engine::EventSystem::current().findHits(event.position, hits);
  if (hits.empty() || hits[0].object != found[0]) return;  // it is still moving, or covered
  engine::eachWithRole<engine::IClickHandler>(*found[0],
                                              [&](engine::IClickHandler& role) { role.OnPointerClicked(event); });
}

}  // namespace game
