// Functions that open the screens of quests and projects.
#pragma once

#include <functional>
#include <string>

#include "base/data/event.h"

namespace engine {
class SceneObject;
}

namespace game {

struct CityRoot;
struct ProtoProject;
struct ProtoProjectSchedule;
struct ProtoQuest;

// An advisor explains the quest ("intro") or says thanks ("outro").
void ShowAdvisorScene(const ProtoQuest& quest, std::string suffix);

void ShowDailyTasks();

// Celebrates something new in the city.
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
base::Event<>& NameRequested();        // raised when the player should choose the mayor's name
base::Event<>& MilestoneCelebrated();  // raised after the celebration of a new city size, if nothing else follows

// Opens the project books at one of them. Called again for the same book, it closes them; for another one, it turns to
// that.
void ShowProjectBooks(const ProtoProjectSchedule* schedule);
void CloseProjectBooks();

// The player holds the new building, and can place it at once.
void OfferWonBuilding(const CityRoot& root, const std::string& buildingId);

// A building the player was given flies to the button where it can be found.
void FlyBuilding(const std::string& buildingId, engine::SceneObject* from, std::function<void()> landed);

}  // namespace game
