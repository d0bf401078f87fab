/*
 * Makes the HUD's component types known to the engine in one call. Types without a header here
 * register themselves through the four functions declared below, whose signatures must match their
 * definitions.
 */
#include "game/ui/hud/types.h"

#include "game/ui/hud/coin_wallet.h"
#include "game/ui/hud/collect_score.h"
#include "game/ui/hud/hud_panels.h"
#include "game/ui/hud/hud_tween.h"

namespace game {

void registerHudRoot();
void registerPopulationInfo();
void registerCollectDialog();
void registerBuildShake();

void registerHudTypes() {
  engine::registerComponent<HUDTween>();
  engine::registerComponent<HUDPanels>();
  engine::registerComponent<HUDPanel>();
  engine::registerComponent<CoinWalletViewModel>();
  engine::registerComponent<CollectScore>();
  registerHudRoot();
  registerPopulationInfo();
  registerCollectDialog();
  registerBuildShake();
}

}  // namespace game
