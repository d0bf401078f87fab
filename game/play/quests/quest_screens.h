// Functions that open the scenes and celebrations of the story.
#pragma once

#include <functional>
#include <string>

#include "base/data/event.h"

namespace engine {
class SceneObject;
}

namespace game {

struct ProtoProject;
struct ProtoQuest;

// An advisor explains the quest ("intro") or says thanks ("outro").
void ShowAdvisorScene(const ProtoQuest& quest, std::string suffix);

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
base::Event<>& MilestoneCelebrated();  // raised after the celebration of a new city size, if nothing else follows
// Only the celebration: `ShowProjectComplete` (play/projects/project_screens.h) also shows what the project brings.
void CelebrateProject(const ProtoProject& project, std::function<void()> whenShown, std::function<void()> whenClosed);

// A building the player was given flies to the button where it can be found.
void FlyBuilding(const std::string& buildingId, engine::SceneObject* from, std::function<void()> landed);

}  // namespace game
