/*
 * Compares the pictures and sound files that records name with the sets of those that exist. Both
 * functions go through the records kind by kind and add a fault under the record's id, so one run
 * gathers them all instead of stopping at the first. The database and the sets are only read.
 */
#include "content/records_tool/check_records.h"
#include "game/data/records/city.h"
#include "game/data/records/daily_task.h"
#include "game/data/records/loot.h"
#include "game/data/records/presentation.h"
#include "game/data/records/project.h"
#include "game/data/records/quest.h"
#include "game/data/records/sound.h"

namespace content {

using namespace game;

void checkPictures(const ProtoDatabase& db, const std::set<std::string>& stickers, Faults& faults) {
  const auto checkPicture = [&](const ProtoData& record, const char* field, const std::string& picture) {
    // An empty name passes: the record then has no picture to look for.
    if (!picture.empty() && !stickers.contains(picture))
      faults.add(record.id, field, "there is no sticker \"" + picture + "\"");
  };
  for (const ProtoQuest& quest : db.GetDataByType<ProtoQuest>()) {
    checkPicture(quest, "Icon", quest.Icon);
    checkPicture(quest, "Icon2", quest.Icon2);
  }
  for (const ProtoProject& project : db.GetDataByType<ProtoProject>()) {
    checkPicture(project, "Icon", project.Icon);
    // An entry may be null, and then has no icon to check.
    for (const auto& line : project.DescriptionIcons)
      if (line) checkPicture(project, "DescriptionIcons", line->Icon);
  }
  for (const ProtoAdvisor& advisor : db.GetDataByType<ProtoAdvisor>())
    checkPicture(advisor, "UIVisual", advisor.UIVisual);
  for (const ProtoCityItem& item : db.GetDataByType<ProtoCityItem>()) {
    checkPicture(item, "Icon", item.Icon);
    checkPicture(item, "Icon2", item.Icon2);
  }
  for (const ProtoDailyTaskGoal& goal : db.GetDataByType<ProtoDailyTaskGoal>()) checkPicture(goal, "icon", goal.icon);
  for (const ProtoMinigame& game : db.GetDataByType<ProtoMinigame>()) checkPicture(game, "Icon", game.Icon);
  // A milestone's fault is filed under the id of its list, so only the sticker's name tells which
  // one is meant.
  for (const ProtoPopulationMilestones& list : db.GetDataByType<ProtoPopulationMilestones>())
    for (const ProtoPopulationMilestoneData& milestone : list.Milestones)
      checkPicture(list, "Milestones", milestone.Icon);
}

void checkSounds(const ProtoDatabase& db, const std::set<std::string>& sounds, Faults& faults) {
  // Unlike a picture, an empty file name is not excused here.
  for (const ProtoSound& sound : db.GetDataByType<ProtoSound>())
    for (const std::string& file : sound.soundFiles)
      if (!sounds.contains(file))
        faults.add(sound.id, "soundFiles", "no file in looks/sounds describes \"" + file + "\"");
}

}  // namespace content
