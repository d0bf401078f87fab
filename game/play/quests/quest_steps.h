// The steps of which the beginnings and ends of quests are made. What a step shows or changes happens at once; what it
// waits for is left to the story.
#pragma once

#include <functional>

#include "game/data/records/quest.h"
#include "game/data/records/tile_coordinates.h"

namespace game {

struct ModelRoot;
class QuestStory;

struct QuestMoment {
  QuestStory& story;
  const ModelRoot& root;
  const ProtoQuest& quest;
  const std::string& param;  // of the step: a place, a number, a buff, the beginning of a text's key
  bool intro;                // else it is the end
};

struct QuestPause {
  bool frame = false;
  std::function<bool()> until = {};
  std::function<void()> then = {};
  bool forPlayer = false;  // it is his turn: others may speak to him meanwhile
};

QuestPause PlayStep(ProtoQuestSequenceType type, const QuestMoment& moment);
bool LooksFreely();                        // else he keeps somebody or something before his eyes
bool IsGate(ProtoQuestSequenceType type);  // shuts or opens what stays so over several quests
void LookAtPlace(const ModelRoot& root, const std::string& place);  // a named one; without it the eye only lets go

}  // namespace game
