/*
 * Ties events of the board, the build mode and the walkers to sounds for as long as the returned
 * subscriptions live.
 */
#include "game/play/city/city_sounds.h"

#include "engine/scene/safely.h"
#include "game/city/agents/city_sim.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/city_systems.h"
#include "game/city/planning/build_mode_model.h"
#include "game/shell/sound.h"

namespace game {

base::Subscriptions PlayCitySounds(const CitySystems& systems) {
  // Takes and ignores any arguments, so it fits every event here. Only the pointer is kept, so
  // pass string literals.
  const auto play = [](const char* id) { return engine::safely([id](const auto&...) { RaiseAudio(id); }); };
  base::Subscriptions subscriptions;
  subscriptions += systems.GameboardModel->OnGameboardInitialized.on(play("MainTheme"));
  subscriptions += systems.GameboardModel->MilestoneReached.on(play("PopulationMilestoneReady"));
  subscriptions += systems.BuildModeModel->Upgraded.on(play("ParkLevelUp"));
  subscriptions += systems.CitySim->Walkers.LeftTruck.on(play("PopulationBurst"));
  return subscriptions;
}

}  // namespace game
