/*
 * Looks up the texts that records refer to and reports those that are absent. `checkTexts` makes
 * one callback that holds the texts and the faults, and passes it to a function for each group of
 * records; these only work out keys and name the bundle. A key built from an id and an ending is
 * never empty, so its text is required, while a key taken from a field may be empty and is then
 * optional. The last check differs: it compares the number in a quest's directive with the goal,
 * and so gets the texts and faults directly.
 */
#include <functional>

#include "content/records_tool/check_records.h"
#include "game/data/records/agents.h"
#include "game/data/records/building.h"
#include "game/data/records/city.h"
#include "game/data/records/daily_task.h"
#include "game/data/records/loot.h"
#include "game/data/records/presentation.h"
#include "game/data/records/project.h"
#include "game/data/records/quest.h"
#include "game/data/records/tutorial.h"

namespace content {

using namespace game;

namespace {

// "4000" in "Earn 4,000 coins an hour".
std::string firstNumber(std::string_view text) {
  // In "Earn 4,000 coins an hour" the letters before the 4 are passed over, the comma is skipped,
  // and the space after the last 0 ends the loop. A text without digits gives an empty string, and
  // "3.5" gives "3".
  std::string digits;
  for (const char c : text) {
    if (c >= '0' && c <= '9')
      digits += c;
    else if (c != ',' && !digits.empty())
      break;
  }
  return digits;
}

// The beginning of the names of a quest's texts.
std::string textKey(const ProtoQuest& quest) { return quest.locKey.empty() ? quest.id : quest.locKey; }

// Adds a fault if the text that a record names does not exist; an empty key names none.
using CheckText = std::function<void(const ProtoData& record, const char* bundle, const std::string& key)>;

void checkNameTexts(const ProtoDatabase& db, const CheckText& checkText) {
  const auto checkNames = [&](const auto& records) {
    for (const auto& record : records) checkText(record, "Dialogs", record.id + "_name");
  };
  checkNames(db.GetDataByType<ProtoCar>());
  checkNames(db.GetDataByType<ProtoCitizen>());
  checkNames(db.GetDataByType<ProtoCitizenAction>());
  checkNames(db.GetDataByType<ProtoCritter>());
  checkNames(db.GetDataByType<ProtoInventoryItem>());
  checkNames(db.GetDataByType<ProtoColorPalette>());
  // Here the field itself is the key, with no ending added, so an advisor with an empty `Name`
  // passes.
  for (const ProtoAdvisor& advisor : db.GetDataByType<ProtoAdvisor>()) checkText(advisor, "Dialogs", advisor.Name);
  for (const ProtoCityItem& item : db.GetDataByType<ProtoCityItem>()) {
    // An item with a loot table needs no name of its own.
    if (item.LootTable.empty()) checkText(item, "Dialogs", item.id + "_name");
  }
}

void checkCityTexts(const ProtoDatabase& db, const CheckText& checkText) {
  for (const ProtoBuilding& building : db.GetDataByType<ProtoBuilding>()) {
    // `completeBuildings` has run before this check and has filled in the path of each building
    // that needs a look, so an empty path is left only for the zones that need none.
    if (building.ConstructionData.BuildingAssetPath.empty()) continue;  // bare land
    for (const char* ending : {"_name", "_desc"}) checkText(building, "Dialogs", building.id + ending);
    checkText(building, "Dialogs", building.OutingData.LocKeyOut);
    checkText(building, "Dialogs", building.OutingData.LocKeyBack);
    // The routing data may be absent, so it is tested before it is used. The `continue` skips the
    // rest of the body, so checks that concern every building belong above it.
    if (!building.RoutingData) continue;
    checkText(building, "Dialogs", building.RoutingData->LocKeyOut);
    checkText(building, "Dialogs", building.RoutingData->LocKeyBack);
  }
  for (const ProtoCity& city : db.GetDataByType<ProtoCity>()) {
    // The key comes from the subdivision, but the fault is reported under the city, whose record
    // holds it.
    for (const ProtoSubdivision& land : city.Subdivisions)
      for (const char* ending : {"_name", "_desc"}) checkText(city, "Dialogs", land.SubdivisionId + ending);
  }
  for (const ProtoPopulationMilestones& list : db.GetDataByType<ProtoPopulationMilestones>())
    for (const ProtoPopulationMilestoneData& milestone : list.Milestones)
      checkText(list, "Dialogs", milestone.CityTitleLocKey());
}

void checkTaskTexts(const ProtoDatabase& db, const CheckText& checkText) {
  for (const ProtoQuest& quest : db.GetDataByType<ProtoQuest>()) {
    // All six texts share this beginning: a quest with the id "bake" and no `locKey` needs
    // "bake_directive", "bake_intro" and so on. Quests with the same `locKey` share their texts.
    const std::string key = textKey(quest);
    for (const char* ending : {"_directive", "_explanation", "_intro", "_outro", "_intro_cta", "_outro_cta"})
      checkText(quest, "Dialogs", key + ending);
  }
  for (const ProtoDailyTaskGoal& goal : db.GetDataByType<ProtoDailyTaskGoal>()) {
    // The endings are added in a fixed order, so a goal with both an item and a critter asks for
    // "DailyTask_", the name of its type, and then "_item_critter_desc". Goals of the same type
    // and shape share their texts.
    std::string key = "DailyTask_" + base::nameOf(goal.goalType);
    if (!goal.item.empty()) key += "_item";
    if (!goal.building.empty()) key += "_building";
    if (!goal.critter.empty()) key += "_critter";
    for (const char* ending : {"_desc", "_details", "_tipcta", "_completed"}) checkText(goal, "Dialogs", key + ending);
  }
}

void checkLessonTexts(const ProtoDatabase& db, const CheckText& checkText) {
  const auto checkLesson = [&](const ProtoData& lesson, const std::vector<ProtoAction>& actions) {
    for (const ProtoAction& action : actions) {
      checkText(lesson, "Dialogs", action.header);
      checkText(lesson, "Dialogs", action.body);
    }
  };
  for (const ProtoFTUE& lesson : db.GetDataByType<ProtoFTUE>()) checkLesson(lesson, lesson.actions);
  for (const ProtoActionSequenceMacro& part : db.GetDataByType<ProtoActionSequenceMacro>())
    checkLesson(part, part.actions);
}

void checkProjectTexts(const ProtoDatabase& db, const CheckText& checkText) {
  for (const ProtoProject& project : db.GetDataByType<ProtoProject>()) {
    // Texts of projects and their schedules are looked up in the bundle "Enhancements", not in
    // "Dialogs".
    for (const std::string& key : {project.Title(), project.Description(), project.SpeechBubble(),
                                   project.SpeechBubbleComplete(), project.Completion()}) {
      checkText(project, "Enhancements", key);
    }
  }
  for (const ProtoProjectSchedule& schedule : db.GetDataByType<ProtoProjectSchedule>()) {
    for (const char* ending : {"_single_choice", "_dual_choice", "_all_complete", "_points_tooltip"})
      checkText(schedule, "Enhancements", schedule.id + ending);
    for (const ProtoProjectChoice& choice : schedule.ProjectChoices) {
      // One named project is enough for the choice to need both speech bubbles.
      if (choice.Project1.empty() && choice.Project2.empty()) continue;  // the project speaks for itself
      checkText(schedule, "Enhancements", choice.SpeechBubble());
      checkText(schedule, "Enhancements", choice.SpeechBubbleComplete());
    }
  }
}

// The number that a quest's text names must be that of its goal.
void checkGoalNumbers(const ProtoDatabase& db, const base::Value& texts, Faults& faults) {
  for (const ProtoQuest& quest : db.GetDataByType<ProtoQuest>()) {
    const std::string key = textKey(quest) + "_directive";
    const base::Value* words = texts["Dialogs"].find(key);
    // A missing directive gives an empty number and no second fault here, since `checkTaskTexts`
    // reports it already.
    const std::string number = words ? firstNumber(words->asText()) : "";
    // The comparison is between texts: "4,000" becomes "4000" and matches a goal of 4000. Only the
    // first number counts, so a directive has to name the goal before any other number.
    if (!number.empty() && number != std::to_string(quest.goalAmount))
      faults.add(quest.id, "goalAmount", "is not the " + number + " that the text \"" + key + "\" names");
  }
}

}  // namespace

void checkTexts(const ProtoDatabase& db, const base::Value& texts, Faults& faults) {
  // The empty field in the fault makes it point to the line of the record as a whole.
  const auto checkText = [&](const ProtoData& record, const char* bundle, const std::string& key) {
    if (!key.empty() && !texts[bundle].find(key))
      faults.add(record.id, "", "there is no text \"" + key + "\" in " + bundle);
  };
  checkNameTexts(db, checkText);
  checkCityTexts(db, checkText);
  checkTaskTexts(db, checkText);
  checkLessonTexts(db, checkText);
  checkProjectTexts(db, checkText);
  checkGoalNumbers(db, texts, faults);
}

}  // namespace content
