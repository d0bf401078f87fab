/*
 * Gives help with two early quests if the player has not acted after a short wait. Restart picks
 * the reminder from the current quest and replaces one that is still running. Each routine sleeps
 * first and only then checks whether its quest is still current and the screen is free, as both
 * may have changed meanwhile.
 */
#include "game/play/quests/quest_reminder.h"

#include "game/city/board/gameboard_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/building.h"
#include "game/play/quests/quest_hints.h"
#include "game/play/quests/quest_steps.h"
#include "game/play/quests/quest_story.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/screens/to_do_list.h"

namespace game {

static constexpr const char* kToolsQuest = "Quest005";  // lets the player find the tool alone

void QuestReminder::Restart() {
  const ProtoQuest* quest = story_.Current();
  // Recognised by a step in its introduction rather than by its id.
  const bool teachesMerging = quest && FindIntroStep(*quest, ProtoQuestSequenceType::WAIT_UNTIL_MERGE_CONTROLLER);
  if (!teachesMerging && (!quest || quest->id != kToolsQuest)) return;
  reminderRoutine_.stop();
  reminderRoutine_ = session_.StartRoutine(teachesMerging ? explainMerging(*quest) : pointAtTool(*quest));
}

// If the player put the building down without merging it, the words return until they lift one again.
engine::Routine QuestReminder::explainMerging(const ProtoQuest& quest) {
  constexpr double kMergeSeconds = 1;
  co_yield engine::Seconds{kMergeSeconds};
  // The quest's own steps are replayed, so both the one that opens the line and the one that
  // closes it must exist; otherwise the words would stay.
  const ProtoQuestSequence* words = FindIntroStep(quest, ProtoQuestSequenceType::ADVISOR_POP_OPEN);
  const ProtoQuestSequence* silence = FindIntroStep(quest, ProtoQuestSequenceType::ADVISOR_POP_CLOSE);
  const bool isSpeaking = story_.IsPlaying() || story_.IsIntroducing();
  if (!words || !silence || isSpeaking || &quest != story_.Current() || story_.IsPlayerAhead() || ToDoList::Busy())
    co_return;
  story_.StartStep(quest, *words, QuestPart::Intro);
  // Keeps the words up until a building is lifted or the player is ahead of the story.
  const engine::Wait lifted([this] { return IsMergeScreenOnTop() || story_.IsPlayerAhead(); });
  co_yield lifted;
  story_.StartStep(quest, *silence, QuestPart::Intro);
}

engine::Routine QuestReminder::pointAtTool(const ProtoQuest& quest) {
  constexpr double kUnaidedSeconds = 6;
  co_yield engine::Seconds{kUnaidedSeconds};
  QuestHints* hints = QuestHints::Instance();
  // No hand is needed if enough for the goal is already planned or under construction.
  if (&quest != story_.Current() || ToDoList::Busy() || !hints || hints->IsUnderWay(quest)) co_return;
  const auto* building = session_.ProtoDB.GetDataByTypeAndId<ProtoBuilding>(quest.goalTileId);
  const auto mayBuild = [this](ZoneType zone) { return board_.GetZoneLimit(zone) > board_.GetZoneCount(zone); };
  // Tries the goal's own kind first, then homes, then shops, and points at the first with room
  // left. Example: with 3 of 3 shops and 4 of 5 homes, a quest for a shop points at the tool for
  // homes. A kind that is listed twice does no harm.
  for (const ZoneType zone :
       {building && building->ZoneData ? building->ZoneData->Type : ZoneType::HOME, ZoneType::HOME, ZoneType::SHOP}) {
    if (mayBuild(zone)) co_return hints->HintTool(zone, 0);
  }
}

}  // namespace game
