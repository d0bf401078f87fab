// Promised names for friends, teams and messages.
#pragma once

#include "engine/scene/routine.h"
#include "engine/ui/widgets/text_field.h"
#include "game/neighbours/players/player_name_cache.h"
#include "game/shell/model_root.h"
#include "game/shell/player_prefs.h"
#include "game/social/contest_results.h"
#include "game/social/network/social_picture_cache.h"
#include "game/social/social_screens.h"

namespace game {

// A field for the player's name; unused, as the name dialogs have their own.
class LocalPlayerNameEditor final : public engine::Component {
 public:
  engine::Ref<engine::TextField> InputField;
};

std::string ToUri(const std::string& path);                            // "file:///…"; a URL is returned unchanged
engine::Routine LoadTexture(JXSocialPictureCache::HandlePtr picture);  // until it is loaded or has failed

namespace forms {

// ---- screens, by their controllers ----
struct NameChangeDialogController {
  static constexpr const char* kNameChangePlayerPrefKey = PlayerPrefsManager::PreferredName.Name;
  static void Show(std::function<void()> closed) { ShowNameChange(std::move(closed)); }
};
struct SocialPanelController {
  static void Show() { ShowSocialPanel(); }
};
struct ContestResultsDialogController {
  static void Show() {
    if (AnyCompletedContests()) ShowContestResults();
  }
  static bool AnyCompletedContests() {  // false between two sessions
    const ModelRoot* root = ModelRoot::Current();
    return root && root->LocalPlayerInfo && game::AnyCompletedContests(root->LocalPlayerInfo->Blob);
  }
  static int32_t GetCompletedContestNum(const PlayerBlob& blob) { return CompletedContest(blob); }
  static void SendAcknowledgeContest(int32_t last) {
    AcknowledgeContests(ModelRoot::Instance().LocalPlayerInfo->Blob, last);
  }
};
struct VisitController {
  static void Show(int64_t host, const std::string& cityId, const std::string& minigame) {
    ShowVisit(host, cityId, minigame);
  }
  static void TryExit();
  static bool IsBuilding(const GameboardModel& board, TileCoordinates tile);
};

// Updates the names of a chat's players, one by one or all at once.
struct PlayerNameCache {
  static game::PlayerNameCache* Instance() {  // the running session's, or null
    const ModelRoot* root = ModelRoot::Current();
    return root ? root->PlayerNameCache : nullptr;
  }
  static void HandleChatPlayerAdd(game::PlayerNameCache& players, sdk::Pid player) {
    players.AddPlayer(player.Value());
  }
  static void HandleChatPlayerAddRange(game::PlayerNameCache& players, const std::vector<sdk::Pid>& all) {
    for (const sdk::Pid player : all) HandleChatPlayerAdd(players, player);
  }
};

}  // namespace forms
}  // namespace game
