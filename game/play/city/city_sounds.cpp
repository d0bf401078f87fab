#include "game/play/city/city_sounds.h"

#include "engine/scene/safely.h"
#include "game/city/agents/city_sim.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/city_systems.h"
#include "game/city/planning/build_mode_model.h"
#include "game/shell/sound.h"

namespace game {

base::Subscriptions PlayCitySounds(const CitySystems& city) {
  const auto play = [](const char* id) { return engine::safely([id](const auto&...) { RaiseAudio(id); }); };
  base::Subscriptions subscriptions;
  subscriptions += city.GameboardModel->OnGameboardInitialized.on(play("MainTheme"));
  subscriptions += city.GameboardModel->MilestoneReached.on(play("PopulationMilestoneReady"));
  subscriptions += city.BuildModeModel->Upgraded.on(play("ParkLevelUp"));
  subscriptions += city.CitySim->Walkers.LeftTruck.on(play("PopulationBurst"));
  return subscriptions;
}

}  // namespace game
