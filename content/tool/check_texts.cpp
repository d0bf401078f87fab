/*
 * Looks up the text keys that definition records lead to and adds a fault for each one that its
 * bundle lacks. A key either stands in a field of the record or is built from an id or type name
 * and a fixed ending; both kinds go through the lambda `checkText`. Each loop takes one type of
 * record and decides which keys it needs. The loops do not depend on each other, so their order
 * only sets the order of the faults. For quests, the amount named in the directive is also
 * compared with the goal.
 */
#include "content/tool/check_records.h"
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
  // Commas are skipped, so "4,000" gives "4000". Any other character after a digit ends the
  // number: "Earn 20 coins in 3 days" gives "20". Without digits the result is empty.
  std::string digits;
  for (const char c : text) {
    if (c >= '0' && c <= '9')
      digits += c;
    else if (c != ',' && !digits.empty())
      break;
  }
  return digits;
}

}  // namespace

void checkTexts(const ProtoDatabase& db, const base::Value& texts, Faults& faults) {
  // An empty key counts as "no text wanted", so optional fields can be passed without a test. The
  // record only lends its id to the fault.
  const auto checkText = [&](const ProtoData& record, const char* bundle, const std::string& key) {
    if (!key.empty() && !texts[bundle].find(key))
      faults.add(record.id, "", "there is no text \"" + key + "\" in " + bundle);
  };
  const auto checkNames = [&](const auto& records) {
    for (const auto& record : records) checkText(record, "Dialogs", record.id + "_name");
  };
  checkNames(db.GetDataByType<ProtoCar>());
  checkNames(db.GetDataByType<ProtoCitizen>());
  checkNames(db.GetDataByType<ProtoCitizenAction>());
  checkNames(db.GetDataByType<ProtoCritter>());
  checkNames(db.GetDataByType<ProtoInventoryItem>());
  checkNames(db.GetDataByType<ProtoColorPalette>());

  for (const ProtoCityItem& item : db.GetDataByType<ProtoCityItem>()) {
    // Only items without a loot table need a name.
    if (item.LootTable.empty()) checkText(item, "Dialogs", item.id + "_name");
  }
  for (const ProtoBuilding& building : db.GetDataByType<ProtoBuilding>()) {
    // This skips the outing and routing texts as well, not just name and description.
    if (building.ConstructionData.BuildingAssetPath.empty()) continue;  // bare land
    for (const char* ending : {"_name", "_desc"}) checkText(building, "Dialogs", building.id + ending);
    checkText(building, "Dialogs", building.OutingData.LocKeyOut);
    checkText(building, "Dialogs", building.OutingData.LocKeyBack);
    // Routing is optional and must be tested before its keys are read. A check added below this
    // line would be skipped for buildings without it.
    if (!building.RoutingData) continue;
    checkText(building, "Dialogs", building.RoutingData->LocKeyOut);
    checkText(building, "Dialogs", building.RoutingData->LocKeyBack);
  }
  for (const ProtoCity& city : db.GetDataByType<ProtoCity>()) {
    // The fault stands under the city's id; the subdivision shows only in the key.
    for (const ProtoSubdivision& land : city.Subdivisions)
      for (const char* ending : {"_name", "_desc"}) checkText(city, "Dialogs", land.SubdivisionId + ending);
  }
  for (const ProtoPopulationMilestones& list : db.GetDataByType<ProtoPopulationMilestones>())
    for (const ProtoPopulationMilestoneData& milestone : list.Milestones)
      checkText(list, "Dialogs", milestone.CityTitleLocKey());

  for (const ProtoQuest& quest : db.GetDataByType<ProtoQuest>()) {
    // Quests with the same `locKey` share their texts, yet each is still held to its own goal
    // below.
    const std::string key = quest.locKey.empty() ? quest.id : quest.locKey;
    for (const char* ending : {"_directive", "_explanation", "_intro", "_outro", "_intro_cta", "_outro_cta"})
      checkText(quest, "Dialogs", key + ending);
    // Null if the directive is missing. `checkText` has reported that already, so only the
    // comparison is left out.
    const base::Value* words = texts["Dialogs"].find(key + "_directive");
    const std::string number = words ? firstNumber(words->asText()) : "";
    // Compared as text: "Earn 4,000 coins an hour" gives "4000" and fits only a `goalAmount` of
    // 4000. A directive without digits demands nothing, but a different number standing before the
    // amount would be reported.
    if (!number.empty() && number != std::to_string(quest.goalAmount))
      faults.add(quest.id, "goalAmount", "is not the " + number + " that the text \"" + key + "_directive\" names");
  }
  for (const ProtoDailyTaskGoal& goal : db.GetDataByType<ProtoDailyTaskGoal>()) {
    // The endings are added in a fixed order, so a goal with an item and a critter asks for a key
    // ending in "_item_critter_desc". Goals of the same type with the same fields filled share
    // their texts, whatever ids they name.
    std::string key = "DailyTask_" + base::nameOf(goal.goalType);
    if (!goal.item.empty()) key += "_item";
    if (!goal.building.empty()) key += "_building";
    if (!goal.critter.empty()) key += "_critter";
    for (const char* ending : {"_desc", "_details", "_tipcta", "_completed"}) checkText(goal, "Dialogs", key + ending);
  }

  const auto checkLesson = [&](const ProtoData& lesson, const std::vector<ProtoAction>& actions) {
    for (const ProtoAction& action : actions) {
      checkText(lesson, "Dialogs", action.header);
      checkText(lesson, "Dialogs", action.body);
    }
  };
  for (const ProtoFTUE& lesson : db.GetDataByType<ProtoFTUE>()) checkLesson(lesson, lesson.actions);
  for (const ProtoActionSequenceMacro& part : db.GetDataByType<ProtoActionSequenceMacro>())
    checkLesson(part, part.actions);

  for (const ProtoAdvisor& advisor : db.GetDataByType<ProtoAdvisor>()) checkText(advisor, "Dialogs", advisor.Name);
  for (const ProtoProject& project : db.GetDataByType<ProtoProject>()) {
    for (const std::string& key : {project.Title(), project.Description(), project.SpeechBubble(),
                                   project.SpeechBubbleComplete(), project.Completion()}) {
      checkText(project, "Enhancements", key);
    }
  }
  for (const ProtoProjectSchedule& schedule : db.GetDataByType<ProtoProjectSchedule>()) {
    for (const char* ending : {"_single_choice", "_dual_choice", "_all_complete", "_points_tooltip"})
      checkText(schedule, "Enhancements", schedule.id + ending);
    for (const ProtoProjectChoice& choice : schedule.ProjectChoices) {
      if (choice.Project1.empty() && choice.Project2.empty()) continue;  // the project speaks for itself
      checkText(schedule, "Enhancements", choice.SpeechBubble());
      checkText(schedule, "Enhancements", choice.SpeechBubbleComplete());
    }
  }
}

}  // namespace content
