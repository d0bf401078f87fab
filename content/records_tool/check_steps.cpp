// What the steps of quests and lessons name: places, gifts, texts and objects of the interface.
#include <algorithm>

#include "content/records_tool/check_records.h"
#include "content/records_tool/template_objects.h"
#include "game/data/records/buff.h"
#include "game/data/records/city.h"
#include "game/data/records/loot.h"
#include "game/data/records/presentation.h"
#include "game/data/records/quest.h"
#include "game/data/records/tutorial.h"

namespace content {

using namespace game;

namespace {

template <class Record>
bool exists(const IProtoDatabase& db, const std::string& id) {
  return db.GetDataByTypeAndId<Record>(id) != nullptr;
}

void checkQuest(const IProtoDatabase& db, const ProtoQuest& quest, Faults& faults) {
  // Stays false unless the intro has a step that shows the quest; such a step in the outro does
  // not count.
  bool isShown = false;
  // The loop goes over pointers, so that comparing an address tells which of the two lists is
  // being checked.
  for (const auto* sequence : {&quest.Intro, &quest.Outro}) {
    const char* field = sequence == &quest.Intro ? "Intro" : "Outro";
    for (const ProtoQuestSequence& step : *sequence) {
      switch (step.type) {
        using enum ProtoQuestSequenceType;
        case FOLLOW_CAR:  // empty: the camera is free again
          if (step.param.empty()) break;
          // With a parameter, the step names a place just as the three kinds below do, so it
          // shares their lookup.
          [[fallthrough]];
        case FOCUS_TILE:
        case TRIGGER_OUTING:
        case ENSURE_HOME_CUPCAKE:
          if (!exists<ProtoNamedCoordinate>(db, step.param))
            faults.add(quest.id, field, "there is no ProtoNamedCoordinate \"" + step.param + "\"");
          break;
        case ANNOUNCE:
          // The parameter is looked up as a ProtoBuff in the outro only; in the intro the same
          // step passes with whatever parameter it has.
          if (sequence == &quest.Outro && !exists<ProtoBuff>(db, step.param))
            faults.add(quest.id, field, "there is no ProtoBuff \"" + step.param + "\"");
          break;
        case QUEST_ONSCREEN:
        case QUEST_SILENT:
          isShown |= sequence == &quest.Intro;
          break;
        default:
          break;
      }
    }
  }
  if (!isShown)
    faults.add(quest.id, "Intro", "needs a step QUEST_ONSCREEN or QUEST_SILENT, or no building can be tapped");
}

void checkLesson(const IProtoDatabase& db, const ProtoData& lesson, const std::vector<ProtoAction>& actions,
                 Faults& faults) {
  for (const ProtoAction& action : actions) {
    const std::string& kind = action.actionType;
    // A step is either one of the built-in kinds in `kTutorialSteps` or the id of a
    // ProtoActionSequenceMacro. The macro's own steps are not followed from here, because
    // `eachLesson` visits each macro as a lesson of its own.
    const bool isKnown =
        std::find(std::begin(kTutorialSteps), std::end(kTutorialSteps), kind) != std::end(kTutorialSteps);
    if (!isKnown && !exists<ProtoActionSequenceMacro>(db, kind))
      faults.add(lesson.id, "actions", "there is no step \"" + kind + "\"");
    // Only these three kinds have their `protoId` looked up. An empty id is looked up too, unlike
    // an empty locator, which `checkObjectPaths` lets pass.
    if ((kind == "ShowArrow" || kind == "ShowDialog" || kind == "ShowTooltip") &&
        !exists<ProtoPrefab>(db, action.protoId))
      faults.add(lesson.id, "actions", "there is no ProtoPrefab \"" + action.protoId + "\"");
  }
}

// Calls `visit` with the record, for its id, and with its list of actions, first for the lessons
// and then for the macros. A new kind of record that holds actions has to be added here to get
// both the step check and the path check.
template <class Act>
void eachLesson(const IProtoDatabase& db, const Act& visit) {
  for (const ProtoFTUE& lesson : db.GetDataByType<ProtoFTUE>()) visit(lesson, lesson.actions);
  for (const ProtoActionSequenceMacro& part : db.GetDataByType<ProtoActionSequenceMacro>()) visit(part, part.actions);
}

}  // namespace

void checkSteps(const ProtoDatabase& db, Faults& faults) {
  for (const ProtoQuest& quest : db.GetDataByType<ProtoQuest>()) checkQuest(db, quest, faults);
  eachLesson(db, [&](const ProtoData& lesson, const auto& actions) { checkLesson(db, lesson, actions, faults); });
}

// A flag that nothing reads is misspelt, and one that nothing sets keeps a part of the game closed for good.
void checkFlags(const ProtoDatabase& db, const std::set<std::string>& readByGame, Faults& faults) {
  // `awaited` has to be complete before the loop over quests, because each reward is compared with
  // it at once. `set` is complete only after that loop, so the opposite comparison waits until
  // then.
  std::set<std::string> awaited = readByGame, set;
  for (const ProtoCityItem& item : db.GetDataByType<ProtoCityItem>()) awaited.insert(item.UnlockFlag);
  for (const ProtoFTUE& lesson : db.GetDataByType<ProtoFTUE>()) awaited.insert(lesson.flag);
  for (const ProtoQuest& quest : db.GetDataByType<ProtoQuest>()) {
    for (const ProtoQuestReward& reward : quest.Rewards) {
      // Empty flags get into both sets, which does no harm, since both comparisons skip them.
      set.insert(reward.flag);
      // This gives one fault for each reward, so two quests that set the same unread flag are both
      // named.
      if (!reward.flag.empty() && !awaited.contains(reward.flag))
        faults.add(quest.id, "Rewards", "nothing waits for the flag \"" + reward.flag + "\"");
    }
  }
  // Here each flag gives one fault at most, however many items and lessons wait for it. The fault
  // names no record, because the flag may come from `readByGame`, which has none.
  for (const std::string& flag : awaited) {
    if (!flag.empty() && !set.contains(flag)) faults.add("no quest sets the flag \"" + flag + "\"");
  }
}

void checkObjectPaths(const ProtoDatabase& db, const std::set<std::string>& objectPaths, Faults& faults) {
  // An empty path means that the hint or action points at nothing, and is no fault.
  const auto check = [&](const std::string& id, const char* field, const std::string& path) {
    if (!path.empty() && !hasObject(objectPaths, path))
      faults.add(id, field, "no object of the interface is called \"" + path + "\"");
  };
  for (const ProtoQuest& quest : db.GetDataByType<ProtoQuest>())
    for (const ProtoQuestHint& hint : quest.Hints) check(quest.id, "Hints", hint.GameObjectName);
  eachLesson(db, [&](const ProtoData& lesson, const auto& actions) {
    for (const ProtoAction& action : actions) check(lesson.id, "actions", action.locator);
  });
}

}  // namespace content
