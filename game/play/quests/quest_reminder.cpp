#include "game/play/quests/quest_reminder.h"

#include "game/city/board/gameboard_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/building.h"
#include "game/play/quests/quest_hints.h"
#include "game/play/quests/quest_steps.h"
#include "game/play/quests/quest_story.h"
#include "game/shell/model_root.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/screens/to_do_list.h"

namespace game {

static constexpr const char* kToolsQuest = "Quest005";  // lets the player find the tool alone

void QuestReminder::Restart() {
  const ProtoQuest* quest = root_.QuestStory->Current();
  const bool teachesMerging = quest && FindIntroStep(*quest, ProtoQuestSequenceType::WAIT_UNTIL_MERGE_CONTROLLER);
  if (!teachesMerging && (!quest || quest->id != kToolsQuest)) return;
  reminding_.stop();
  reminding_ = host_.start(teachesMerging ? explainMerging(*quest) : pointAtTool(*quest));
}

// If the player put the building down without merging it, the words return until they lift one again.
engine::Routine QuestReminder::explainMerging(const ProtoQuest& quest) {
  constexpr double kMergeSeconds = 1;
  co_yield engine::Seconds{kMergeSeconds};
  QuestStory& story = *root_.QuestStory;
  const ProtoQuestSequence* words = FindIntroStep(quest, ProtoQuestSequenceType::ADVISOR_POP_OPEN);
  const ProtoQuestSequence* silence = FindIntroStep(quest, ProtoQuestSequenceType::ADVISOR_POP_CLOSE);
  const bool isSpeaking = story.IsPlaying() || story.IsIntroducing();
  if (!words || !silence || isSpeaking || &quest != story.Current() || story.IsPlayerAhead() || ToDoList::Busy())
    co_return;
  PlayStep(words->type, {story, root_, quest, words->param, true});
  const engine::Wait lifted([&story] { return MergeIsOpen() || story.IsPlayerAhead(); });
  co_yield lifted;
  PlayStep(silence->type, {story, root_, quest, silence->param, true});
}

engine::Routine QuestReminder::pointAtTool(const ProtoQuest& quest) {
  constexpr double kUnaidedSeconds = 6;
  co_yield engine::Seconds{kUnaidedSeconds};
  QuestHints* hints = QuestHints::Instance();
  if (&quest != root_.QuestStory->Current() || ToDoList::Busy() || !hints || hints->IsUnderWay(quest)) co_return;
  const auto* building = root_.ProtoDB->GetDataByTypeAndId<ProtoBuilding>(quest.goalTileId);
  const auto mayBuild = [this](ZoneType zone) {
    return root_.GameboardModel->GetZoneLimit(zone) > root_.GameboardModel->GetZoneCount(zone);
  };
  for (const ZoneType zone :
       {building && building->ZoneData ? building->ZoneData->Type : ZoneType::HOME, ZoneType::HOME, ZoneType::SHOP}) {
    if (mayBuild(zone)) co_return hints->HintTool(zone, 0);
  }
}

}  // namespace game
