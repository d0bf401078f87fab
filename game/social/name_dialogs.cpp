// Asks for names that neighbours see. The player's own is announced in the chat, and the city is named after it.
#include "engine/ui/widgets/text_field.h"
#include "game/neighbours/players/player_name_cache.h"
#include "game/shell/model_root.h"
#include "game/shell/player_prefs.h"
#include "game/shell/translate.h"
#include "game/social/player_name.h"
#include "game/social/social_screens.h"
#include "game/transactions/actions/change_player_name.h"
#include "game/transactions/processor/detached.h"
#include "game/ui/screens/screen.h"
#include "sdk/tasks/task.h"

namespace game {

// NameDialog compares its own name with this one to tell a required first name from a later
// change.
static constexpr const char* kFirstNameDialog = "NameSetDialog";
// The player who was asked for a first name and has not answered yet, maybe because the game ended.
static constexpr PrefKey<std::string> kNamelessPlayer{"namelessPlayer"};

// Asks for a name of any kind until it is allowed.
class NameChangeViewModel final : public ScreenModel {
 public:
  ChangeNameHelper::NameCategory category = ChangeNameHelper::NameCategory::PlayerName;
  // Fills the field at the start, but only if the field is still empty. It stays empty for a first
  // name.
  std::string currentName;
  // Must be set before a name can be submitted, as acceptOrRefuse calls it without a test.
  std::function<void(const std::string& name)> accepted;
  engine::Ref<engine::TextField> Input;

  // Tests only for empty text. A name of blanks passes here and is caught in OnSubmit, which
  // clears the field.
  bool IsInputValid() const { return Input && !Input->text().empty(); }
  bool IsRefused() const { return isRefused_; }  // the name is not allowed

  void onStarted() override {
    if (!Input) return;
    if (Input->text().empty()) Input->setText(currentName);
    listen(Input->edited, [this] { OnInputChanged(); });
    OnInputChanged();
  }
  // Any edit takes back an earlier refusal, since that verdict was about the old text.
  void OnInputChanged() {
    SetProperty(isRefused_, false, "IsRefused");
    NotifyPropertyChanged("IsInputValid");
  }
  // Judges the name as it was when submitted; edits during the check do not change what is
  // accepted. Until the answer arrives, isChecking_ blocks a second submission.
  void OnSubmit() {
    if (!Input || isChecking_) return;
    const std::string name = Input->text();
    if (base::trim(name).empty()) {
      Input->setText("");
      return OnInputChanged();
    }
    isChecking_ = true;
    const auto judging = ChangeNameHelper::ValidateName(ModelRoot::Instance().TransactionContext, category, name,
                                                        PlayersCulture().language(), life_);
    // The dialog may be gone when the check ends, so the model is reached through a reference that
    // is tested first. Only a verdict that arrived can refuse: if the check itself fails,
    // isRefused is false and the name is accepted.
    judging.onEnd([self = engine::Ref<NameChangeViewModel>(this), judging, name] {
      if (self) self->acceptOrRefuse(name, judging.succeeded() && !judging.value()->IsSuccess());
    });
  }
  void CloseDialog() { Close(); }

 private:
  void acceptOrRefuse(const std::string& name, bool isRefused) {
    isChecking_ = false;
    if (isRefused) return SetProperty(isRefused_, true, "IsRefused");
    // Has to run before the screen closes: for the player's own name it stores PreferredName,
    // which NameDialog::Exit reads to announce it.
    accepted(name);
    if (const auto screen = Controller.lock()) screen->Close();
  }
  bool isChecking_ = false, isRefused_ = false;
  base::Life life_;
};

namespace {

// Puts the stored name into the local cache, then into the notices chat if there is one. The name
// also goes into the metadata, where isAnnounced looks for it.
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
  // Counts down from the last message: with three messages it visits 2, 1, 0, and with none the
  // loop is skipped. The first own notice with a name decides, even if an older one would match.
  for (int32_t i = notices.Messages.Count(); i-- > 0;) {
    const ChatMessage& message = *notices.Messages[i];
    const auto* announcedName = message.Metadata.find<base::Kind::Text>(ChatMessage::kMetadataKeyName);
    if (announcedName && message.Sender == player) return announcedName->asText() == name;
  }
  return false;
}

// Clearing kNamelessPlayer records that the question was answered, so IsNameMissing no longer
// holds.
void changeOwnName(const ModelRoot& root, const std::string& name) {
  PlayerPrefsManager::PreferredName.Set(name);
  kNamelessPlayer.Set("");
  CommitDetached(root.TransactionProcessor, std::make_shared<ChangePlayerName>(name, PlayersCulture().language()));
}

// Serves both the first name and later changes. It keeps a reference to the root, as does the
// accepted callback, so the root must outlive the dialog.
class NameDialog final : public Screen<NameChangeViewModel> {
 public:
  NameDialog(const ModelRoot& root, const char* id, std::function<void()> closed)
      : Screen({id, HIGH, std::move(closed)},
               [this](NameChangeViewModel& model) {
                 if (Name() != kFirstNameDialog) model.currentName = PlayerPrefsManager::PreferredName.Value();
                 model.accepted = [&root = root_](const std::string& name) { changeOwnName(root, name); };
               }),
        root_(root) {}
  // A first name is required.
  bool OnBackButton() override { return Name() != kFirstNameDialog && Screen::OnBackButton(); }
  void Exit() override {
    announceName(*root_.ChatManager, *root_.PlayerNameCache, root_.LocalPlayerInfo->Pid.Value());
    Screen::Exit();
  }

 private:
  const ModelRoot& root_;
};

}  // namespace

void ShowNameChange(std::function<void()> closed) {
  ToDoList::Instance().Add(std::make_shared<NameDialog>(ModelRoot::Instance(), "NameChangeDialog", std::move(closed)));
}
// Waits for a successful fetch, because without the history a name already announced would look
// missing and be sent again.
void AnnounceMissedName(ChatManager& chats, PlayerNameCache& players, sdk::Pid player) {
  const ChatModel* notices = chats.GetChat(ChatManager::kTempNameChangeConversationId);
  if (notices && notices->LastFetchSucceeded.Value() &&
      !isAnnounced(*notices, player, PlayerPrefsManager::PreferredName.Value()))
    announceName(chats, players, player);
}
void ShowNameSet() {
  const ModelRoot& root = ModelRoot::Instance();
  // Stored before the dialog is queued, so that the question is still known to be open if the game
  // ends before an answer.
  kNamelessPlayer.Set(root.LocalPlayerInfo->Pid.Value().ToString());
  root.InnerToDoList->Add(std::make_shared<NameDialog>(root, kFirstNameDialog, nullptr));
}
// Compares ids, so another account on the same device is not taken for the nameless one. The first
// test keeps a cleared entry from matching an empty id.
bool IsNameMissing(const LocalPlayerInfo& player) {
  return !kNamelessPlayer.Value().empty() && kNamelessPlayer.Value() == player.Pid.Value().ToString();
}
// True for a later name change as well, since both dialogs are of this class.
bool IsAskingForName() { return dynamic_cast<NameDialog*>(ToDoList::Instance().Controller()) != nullptr; }

}  // namespace game

BINDABLE(NameChangeViewModel, ScreenModel, Input, IsInputValid, IsRefused, OnInputChanged, OnSubmit, CloseDialog);

namespace game {

void RegisterNameDialogs() { engine::registerComponent<NameChangeViewModel>(); }

}  // namespace game
