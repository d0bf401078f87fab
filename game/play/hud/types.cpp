/*
 * Gathers the registration of the HUD's component types in one call: five classes are registered
 * here directly, and the functions declared below add those of other HUD parts.
 */
#include "game/play/hud/types.h"

#include "game/play/hud/coin_wallet.h"
#include "game/play/hud/collect_score.h"
#include "game/play/hud/hud_panels.h"
#include "game/play/hud/hud_tween.h"

namespace game {

void registerHudRoot();
void registerPopulationInfo();
void registerCollectDialog();
void registerScoreTooltip();
void registerToolShake();

void RegisterHudTypes() {
  engine::registerComponents<HUDTween, HUDPanels, HUDPanel, CoinWalletViewModel, CollectScore>();
  registerHudRoot();
  registerPopulationInfo();
  registerCollectDialog();
  registerScoreTooltip();
  registerToolShake();
}

}  // namespace game
