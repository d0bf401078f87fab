#include "tests/kit/screens/played_city.h"

#include "game/play/quests/quest_story.h"
#include "game/play/quests/tutorial/ftue_system.h"
#include "game/ui/screens/to_do_list.h"

namespace kit {

PlayedCity::PlayedCity(bool story) : root(&play()) {
  stage.frames(130);  // until the loading screen is gone and the camera stands still
  if (!story) HearOut();
}

void PlayedCity::HearOut() {
  const game::QuestStory* story = game::QuestStory::Instance();
  for (int frame = 0; frame < 2000 && (game::ToDoList::Busy() || game::ToDoList::OuterInstance().Controller() ||
                                       (story && story->IsTelling()));
       ++frame) {
    if (game::FTUESystem* lessons = game::FTUESystem::Instance()) lessons->SkipActiveFTUE();
    game::GameController* top = game::ToDoList::Instance().Controller();
    if (top && top->Name() == "AdvisorScene") top->OnBackButton();
    stage.frame();
  }
}

bool PlayedCity::until(const std::function<bool()>& there) {
  int framesLeft = 12000;
  run([&] { return there() || --framesLeft < 0; });
  return there();
}

engine::SceneObject* PlayedCity::find(std::string_view path) {
  return stage.app->world().find("Interface")->find(path);
}

}  // namespace kit
