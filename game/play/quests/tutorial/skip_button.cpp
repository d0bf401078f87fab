#include "game/play/quests/tutorial/skip_button.h"

#include "engine/scene/world.h"
#include "game/play/quests/tutorial/ftue_system.h"

namespace game {

static engine::Ref<FtueSkipButton>& skipButton() {
  static engine::Ref<FtueSkipButton> instance;
  return instance;
}

FtueSkipButton* FtueSkipButton::Instance() { return skipButton().get(); }
void FtueSkipButton::onCreated() { skipButton() = this; }

void FtueSkipButton::OnClicked() {
  if (FTUESystem* system = FTUESystem::Instance()) system->SkipActiveFTUE();
  engine::destroy(engine::Ref<engine::SceneObject>(object()));
}

}  // namespace game
