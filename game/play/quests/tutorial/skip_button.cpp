/*
 * Clicking asks the current lesson system, if there is one, to skip, and then destroys the
 * button's own object, whether or not a system was found.
 */
#include "game/play/quests/tutorial/skip_button.h"

#include "engine/scene/world.h"
#include "game/play/quests/tutorial/ftue_system.h"

namespace game {

FtueSkipButton* FtueSkipButton::Instance() { return engine::singleton<FtueSkipButton>.get(); }
void FtueSkipButton::onCreated() { engine::singleton<FtueSkipButton> = this; }

void FtueSkipButton::OnClicked() {
  if (FTUESystem* system = FTUESystem::Instance()) system->SkipActiveFTUE();
  engine::destroy(engine::Ref<engine::SceneObject>(object()));
}

}  // namespace game
