/*
 * Brings the game to a city that is ready for a test, and moves it on from there. The constructor
 * plays through the start and skips what the game opens by itself; startAt edits the quest
 * progress and skips again. Waiting goes through the inherited `run`, with a limit counted in
 * frames.
 */
#include "tests/kit/screens/played_city.h"

#include "game/data/definitions/proto_database.h"
#include "game/play/quests/quest_story.h"
#include "game/play/quests/tutorial/ftue_system.h"
#include "game/shell/local_player_info.h"
#include "game/ui/screens/to_do_list.h"
#include "tests/kit/changed_save.h"

namespace kit {

PlayedCity::PlayedCity() : root(&play()) {
  stage.frames(130);  // until the loading screen is gone and the camera stands still
  skipDialogs();
}

void PlayedCity::skipDialogs() {
  const game::QuestStory* story = game::QuestStory::Instance();
  // Gives up after 2000 frames, about 33 seconds of the game, without an error.
  for (int frame = 0; frame < 2000 && (game::ToDoList::Busy() || game::ToDoList::OuterInstance().Controller() ||
                                       (story && story->IsPlaying()));
       ++frame) {
    if (game::FTUESystem* lessons = game::FTUESystem::Instance()) lessons->SkipActiveFTUE();
    game::GameController* top = game::ToDoList::Instance().Controller();
    // Only the advisor is closed by hand; other screens get frames to end by themselves.
    if (top && top->Name() == "AdvisorScene") top->OnBackButton();
    stage.frame();
  }
}

void PlayedCity::startAt(std::string_view quest) {
  const auto quests = root->ProtoDB->GetDataByType<game::ProtoQuest>();
  // The save holds the last completed quest, so the one wanted is its predecessor: if A leads to
  // B, startAt("B") stores A.
  const auto before = std::ranges::find(quests, quest, &game::ProtoQuest::nextQuestId);
  if (before == quests.end()) throw base::NotFound("No quest leads to " + std::string(quest));
  root->LocalPlayerInfo->Blob.CompletedQuest.SetValue((*before).id);
  // Without this, the next action would be refused because the save was edited.
  acceptSave(*root->TransactionProcessor);
  skipDialogs();
}

void PlayedCity::until(const std::function<bool()>& isDone, Place place) {
  // `run` steps 0.01 seconds a frame, so 12000 frames are the 2 minutes. A condition that holds is
  // seen before the count drops, so only a late end makes it negative.
  int framesLeft = 12000;
  const auto isDoneOrLate = [&] { return isDone() || --framesLeft < 0; };
  run(isDoneOrLate, place);
  if (framesLeft < 0)
    throw base::BadOperation("What the test waits for at " + place.text() + " never came. " + describeScreen());
}

std::string PlayedCity::top() const {
  const game::GameController* screen = game::ToDoList::Instance().Controller();
  return screen ? screen->Name() : "";
}

engine::SceneObject* PlayedCity::find(std::string_view path) {
  return stage.app->world().find("Interface")->find(path);
}

}  // namespace kit
