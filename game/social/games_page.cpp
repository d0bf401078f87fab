// Neighbours whose city has a game to play today.
#include "game/minigame/minigame_system.h"
#include "engine/scene/safely.h"
#include "game/shell/model_root.h"
#include "game/social/players/player_name_cache.h"
#include "game/social/social_panel.h"

namespace game {

void GamePanelViewModel::onEnabled() {
  NeighbourList::onEnabled();
  const ModelRoot* root = ModelRoot::Current();
  if (!root || !root->PlayerNameCache) return;
  if (root->MinigameSystem) following_ += root->MinigameSystem->OnMinigameRollOver.on(engine::safely([this] { gamesChanged(); }));
  following_ += root->PlayerNameCache->DiscoveredPlayers.CollectionModified.on(engine::safely([this](const auto&) { watchPlayers(); }));
  watchPlayers();
}

void GamePanelViewModel::onDisabled() {
  following_.end();
  flags_.end();
  NeighbourList::onDisabled();
}

void GamePanelViewModel::watchPlayers() {
  const ModelRoot& root = ModelRoot::Instance();
  flags_.end();
  for (const int64_t player : root.PlayerNameCache->DiscoveredPlayers) {
    flags_ += root.PlayerNameCache->GetPlayerMinigame(player, root.GameboardModel->CityId.Value()).Changed.on(engine::safely([this] {
      stale_ = true;
      tick(true, true);
    }));
  }
  stale_ = true;
  tick(true, true);
}

void GamePanelViewModel::onLateUpdate() {
  tick(true, false);
  if (!std::exchange(stale_, false)) return;
  const ModelRoot& root = ModelRoot::Instance();
  clearRows();
  for (const int64_t player : root.PlayerNameCache->DiscoveredPlayers) {
    if (player == root.LocalPlayerInfo->Pid.Value().Value()) continue;
    if (root.PlayerNameCache->GetPlayerMinigame(player, root.GameboardModel->CityId.Value()).Value()) addRow(player);
  }
  NotifyPropertyChanged("IsEmpty");
}

}  // namespace game
