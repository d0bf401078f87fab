// Neighbours whose city has a game to play today.
#include "engine/scene/safely.h"
#include "game/neighbours/players/player_name_cache.h"
#include "game/play/minigame/minigame_system.h"
#include "game/shell/model_root.h"
#include "game/social/social_panel.h"

namespace game {

// Keeps the order of DiscoveredPlayers and leaves out the player's own id. A neighbour counts only
// if the minigame value for the current city is set.
std::vector<int64_t> NeighboursWithGame(const ModelRoot& root) {
  std::vector<int64_t> hosts;
  PlayerNameCache& players = *root.PlayerNameCache;
  for (const int64_t player : players.DiscoveredPlayers) {
    const bool isOwn = player == root.LocalPlayerInfo->Pid.Value().Value();
    if (!isOwn && players.GetPlayerMinigame(player, root.GameboardModel->CityId.Value()).Value())
      hosts.push_back(player);
  }
  return hosts;
}

void GamePanelViewModel::onEnabled() {
  NeighbourList::onEnabled();
  const ModelRoot* root = ModelRoot::Current();
  if (!root || !root->PlayerNameCache) return;
  if (root->MinigameSystem)
    pageSubscriptions_ +=
        root->MinigameSystem->OnMinigameRollOver.on(engine::safely([this] { HandleMinigameRollOver(); }));
  // A newly discovered player has no minigame subscription yet, so the whole set is built again.
  pageSubscriptions_ += root->PlayerNameCache->DiscoveredPlayers.CollectionModified.on(
      engine::safely([this](const auto&) { watchPlayers(); }));
  watchPlayers();
}

void GamePanelViewModel::onDisabled() {
  pageSubscriptions_.end();
  minigameSubscriptions_.end();
  NeighbourList::onDisabled();
}

// The old subscriptions end first; otherwise each call would add another one for players already
// watched.
void GamePanelViewModel::watchPlayers() {
  const ModelRoot& root = ModelRoot::Instance();
  minigameSubscriptions_.end();
  for (const int64_t player : root.PlayerNameCache->DiscoveredPlayers) {
    minigameSubscriptions_ += root.PlayerNameCache->GetPlayerMinigame(player, root.GameboardModel->CityId.Value())
                                  .Changed.on(engine::safely([this] {
                                    // Only marks the list and asks for a late update. Five changes
                                    // before that update still cause a single rebuild in
                                    // onLateUpdate.
                                    needsRefresh_ = true;
                                    setUpdates(Updates::Both);
                                  }));
  }
  needsRefresh_ = true;
  setUpdates(Updates::Both);
}

void GamePanelViewModel::onLateUpdate() {
  // Goes back to plain updates, as late ones are needed only while a rebuild is pending. The
  // exchange clears the mark before the rows are rebuilt.
  setUpdates(Updates::Update);
  if (!std::exchange(needsRefresh_, false)) return;
  clearRows();
  for (const int64_t host : NeighboursWithGame(ModelRoot::Instance())) addRow(host);
  NotifyPropertyChanged("IsEmpty");
}

}  // namespace game
