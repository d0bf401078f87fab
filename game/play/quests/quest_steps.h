// The steps that make up the intros and outros of quests. A step acts at once; what it has to wait for is returned to
// the story.
#pragma once

#include <functional>

#include "game/data/records/quest.h"
#include "game/data/records/tile_coordinates.h"

namespace game {

struct CityRoot;
class QuestStory;

// A quest is told in two parts: one when it begins, the other once its goal is reached.
enum class QuestPart : uint8_t { Intro, Outro };
const std::vector<ProtoQuestSequence>& StepsOf(const ProtoQuest& quest, QuestPart part);
constexpr const char* NameOf(QuestPart part) { return part == QuestPart::Intro ? "intro" : "outro"; }

struct StepContext {
  QuestStory& story;
  const CityRoot& root;
  const ProtoQuest& quest;
  const std::string& param;  // depends on the step: a place, a number, a buff, or the prefix of a text key
  QuestPart part;
  bool IsIntro() const { return part == QuestPart::Intro; }
};

struct QuestPause {
  bool skipsFrame = false;  // at least one frame passes: a requested screen is open only then
  std::function<bool()> until = {};
  std::function<void()> then = {};
  bool isForPlayer = false;  // waits for the player's action; other dialogs may open meanwhile
};

QuestPause PlayStep(ProtoQuestSequenceType type, const StepContext& context);  // a step that fails is skipped
const ProtoQuestSequence* FindIntroStep(const ProtoQuest& quest, ProtoQuestSequenceType type);  // or null
bool MayQuestMoveCamera();                                             // false while the player inspects something
bool IsLastingLock(ProtoQuestSequenceType type);                       // locks or unlocks something for several quests
void LookAtPlace(const CityRoot& root, const std::string& placeName);  // if empty, the camera only stops following

}  // namespace game
