/*
 * Registers the HUD's component types with the engine, those from the included headers directly
 * and the others through one function for each group.
 */
#include "game/play/hud/hud_types.h"

#include "game/play/hud/coin_wallet.h"
#include "game/play/hud/collect_score.h"
#include "game/play/hud/hud_panels.h"
#include "game/play/hud/hud_tween.h"

namespace game {

// Defined beside the types they register, which can therefore stay private to their .cpp files.
void RegisterHudRoot();
void RegisterNameDialog();
void RegisterPopulationInfo();
void RegisterCollectDialog();
void RegisterScoreTooltip();
void RegisterToolShake();

void RegisterHudTypes() {
  engine::registerComponents<HUDTween, HUDPanels, HUDPanel, CoinWalletViewModel, CollectScore>();
  RegisterHudRoot();
  RegisterNameDialog();
  RegisterPopulationInfo();
  RegisterCollectDialog();
  RegisterScoreTooltip();
  RegisterToolShake();
}

}  // namespace game
