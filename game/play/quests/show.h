// Every screen of this room, by the function that shows it.
#pragma once

#include <functional>
#include <string>

#include "base/data/event.h"

namespace engine {
class SceneObject;
}

namespace game {

struct ProtoProject;
struct ProtoProjectSchedule;
struct ProtoQuest;

// Somebody tells what the quest is about ("intro"), or is glad that it is done ("outro").
void ShowAdvisorScene(const ProtoQuest& quest, std::string suffix);

void ShowDailyTasks();

// Something is new in the city, and is worth a moment.
enum class AnnouncementType : int32_t {
  ProjectComplete,
  CityScore,
  CritterDiscovered,
  BuildingDiscovered,
  CityPopulationMilestone,
  CityPopulationReward,
  EPDiscovered,
  TownSquare,
  CapRaise
};
// `subject`: the critter, building, item or buff.
void ShowAnnouncement(AnnouncementType type, std::string subject = {});
void ShowProjectComplete(const ProtoProject& project);
base::Event<>& AskForName();  // the mayor shall choose a name now
base::Event<>& Celebrated();  // the city has become larger than ever, and the player has seen it: nothing else follows

// The project books, open at one of them. Asked again for the same one, they close; for another, they turn to it.
void ShowProjectBooks(const ProtoProjectSchedule* schedule);
void CloseProjectBooks();

// A building that the player has been given flies to where he will find it.
void FlyBuilding(const std::string& building, engine::SceneObject* from, std::function<void()> landed);

}  // namespace game
