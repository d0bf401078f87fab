// The player's own name is announced in the chat, and the city is named after it.
#include "game/social/player_name.h"

#include "game/neighbours/players/player_name_cache.h"
#include "game/play/hud/name_dialog.h"
#include "game/shell/model_root.h"
#include "game/shell/player_prefs.h"
#include "game/shell/translate.h"
#include "game/social/social_screens.h"
#include "game/transactions/actions/change_player_name.h"
#include "game/transactions/processor/detached.h"
#include "game/ui/screens/to_do_list.h"
#include "sdk/tasks/task.h"

namespace game {

static constexpr const char *kNameDialog = "NameChangeDialog", *kRequiredNameDialog = "NameSetDialog";
// The player who was asked for a first name and has not answered yet, maybe because the game ended.
static constexpr PrefKey<std::string> kNamelessPlayer{"namelessPlayer"};

namespace {

void announceName(ChatManager& chats, PlayerNameCache& players, sdk::Pid player) {
  const std::string name = PlayerPrefsManager::PreferredName.Value();
  if (name.empty()) return;
  players.SetPlayerName(player.Value(), name);
  ChatModel* notices = chats.GetChat(ChatManager::kTempNameChangeConversationId);
  if (!notices) return;
  base::Value about = ChatMessage::Meta(ChatMessage::MessageType::Notification);
  about.asMap().set(ChatMessage::kMetadataKeyName, name);
  sdk::LogExceptions(notices->SendMessage("NameChange", about, PlayersCulture().language()));
}

// Whether the newest of the player's own notices has this name.
bool isAnnounced(const ChatModel& notices, sdk::Pid player, const std::string& name) {
  for (int32_t i = notices.Messages.Count(); i-- > 0;) {
    const ChatMessage& message = *notices.Messages[i];
    const auto* announcedName = message.Metadata.find<base::Kind::Text>(ChatMessage::kMetadataKeyName);
    if (announcedName && message.Sender == player) return announcedName->asText() == name;
  }
  return false;
}

void changeOwnName(const ModelRoot& root, const std::string& name) {
  PlayerPrefsManager::PreferredName.Set(name);
  kNamelessPlayer.Set("");
  CommitDetached(root.TransactionProcessor, std::make_shared<ChangePlayerName>(name, PlayersCulture().language()));
}

void askForOwnName(const char* screen, std::string currentName, std::function<void()> closed, bool isRequired) {
  const ModelRoot& root = ModelRoot::Instance();
  AskForName({.screen = screen,
              .currentName = std::move(currentName),
              .accepted = [&root](const std::string& name) { changeOwnName(root, name); },
              .closed =
                  [&root, closed = std::move(closed)] {
                    announceName(*root.ChatManager, *root.PlayerNameCache, root.LocalPlayerInfo->Pid.Value());
                    if (closed) closed();
                  },
              .isRequired = isRequired});
}

}  // namespace

void ShowNameChange(std::function<void()> closed) {
  askForOwnName(kNameDialog, PlayerPrefsManager::PreferredName.Value(), std::move(closed), false);
}
void AnnounceMissedName(ChatManager& chats, PlayerNameCache& players, sdk::Pid player) {
  const ChatModel* notices = chats.GetChat(ChatManager::kTempNameChangeConversationId);
  if (notices && notices->LastFetchSucceeded.Value() &&
      !isAnnounced(*notices, player, PlayerPrefsManager::PreferredName.Value()))
    announceName(chats, players, player);
}
void RequirePlayerName() {
  kNamelessPlayer.Set(ModelRoot::Instance().LocalPlayerInfo->Pid.Value().ToString());
  askForOwnName(kRequiredNameDialog, "", {}, true);
}
bool IsNameMissing(const LocalPlayerInfo& player) {
  return !kNamelessPlayer.Value().empty() && kNamelessPlayer.Value() == player.Pid.Value().ToString();
}
bool IsAskingForName() {
  return ToDoList::Instance().IsOnTop(kNameDialog) || ToDoList::Instance().IsOnTop(kRequiredNameDialog);
}

}  // namespace game
