#include "game/play/hud/types.h"

#include "game/play/hud/coin_wallet.h"
#include "game/play/hud/collect_score.h"
#include "game/play/hud/hud_panels.h"
#include "game/play/hud/hud_tween.h"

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
