// A player's city with everything that belongs to quests at hand. `city.startAt("Quest009")` continues the story there.
#pragma once

#include "base/tasks/clock.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/quest_helper.h"
#include "game/play/hud/hud_tween.h"
#include "game/play/quests/quest_card.h"
#include "game/play/quests/quest_story.h"
#include "game/shell/local_player_info.h"
#include "game/ui/screens/to_do_list.h"
#include "tests/kit/changed_save.h"
#include "tests/kit/editable.h"
#include "tests/kit/screens/played_city.h"

namespace game {

struct Quests : testing::Test {
  using State = QuestViewModel::State;

  kit::PlayedCity city;
  PlayerBlob& blob = city.root->LocalPlayerInfo->Blob;
  const IProtoDatabase& db = *city.root->ProtoDB;
  QuestViewModel& card = *QuestViewModel::Instance();
  QuestStory& story = *QuestStory::Instance();
  const Observable<int32_t>& coins = city.root->GameboardModel->GetInventoryObservable("Coin");

  // As an action does it.
  void reachGoal() {
    const ProtoQuest* quest = nullptr;
    QuestHelper::ForceComplete(blob, db, quest);
  }
  // The save was changed by hand: the next action starts from it.
  void acceptSave() { kit::acceptSave(*city.root->TransactionProcessor); }
  void beginDay(std::initializer_list<const char*> goals) {
    for (const char* goal : goals) {
      blob.DailyTasks.push_back(std::make_shared<DailyTaskData>());
      blob.DailyTasks.back()->GoalId = goal, blob.DailyTasks.back()->Requirement = 3;
    }
    blob.CompletedFTUEs.Add("ftue_daily_tip");  // skips their explanation
    blob.Flags.Set("dailytasks", 1);
    blob.DailyTaskStartTime.SetValue(base::offsetNow());
  }
  // Whether a note about a task is shown after that time.
  bool showsTaskNoteWithin(double seconds) {
    city.stage.frames(static_cast<int>(seconds * 60));
    return HUDTween::Showing("DynamicQuestToast");
  }
  void unlockBooks(std::initializer_list<const char*> points) {
    for (const char* found : points) {
      blob.DiscoveredIds.Add(found);
      until([&] { return top() == "ProjectCompleteDialog"; });
      ToDoList::Instance().Controller()->OnBackButton();
      city.stage.frames(30);
    }
  }
  std::string top() const { return city.top(); }
  void until(const std::function<bool()>& isDone, kit::Place place = kit::Place::current()) {
    city.until(isDone, place);
  }
};

}  // namespace game
