// Connects touches on the city to the inspect screens.
#include "game/play/inspect/inspect_screens.h"

#include "engine/scene/safely.h"
#include "game/city/agents/car.h"
#include "game/city/agents/citizen.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/hud/screen_requests.h"

namespace game {

// Building, car and citizen taps come from the input system, while the happiness screen is asked
// for through the requests. The caller gets all four subscriptions as one value.
base::Subscriptions ConnectInspectScreens(GameboardInputSystem& input, ScreenRequests& requests) {
  base::Subscriptions subscriptions;
  subscriptions += input.InspectRequested.on(engine::safely(ShowBuildingInspect));
  subscriptions += requests.HappinessRequested.on(engine::safely(ShowHappinessInspect));
  // The event carries a general agent pointer, and static_pointer_cast makes no check at run time,
  // so it must be raised with a Car. The cast pointer shares ownership with the original.
  subscriptions += input.CarInspectRequested.on(
      engine::safely([](const auto& agent) { ShowCarInspect(std::static_pointer_cast<Car>(agent)); }));
  subscriptions += input.CitizenInspectRequested.on(
      engine::safely([](const auto& agent) { ShowCitizenInspect(std::static_pointer_cast<Citizen>(agent)); }));
  return subscriptions;
}

}  // namespace game
