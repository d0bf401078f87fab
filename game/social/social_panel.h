// The neighbours' panel with three pages: the chat, the neighbours with a game, and the contest. Each page works only
// while it is open.
#pragma once

#include "engine/ui/widgets/scroll_view.h"
#include "engine/ui/widgets/text_field.h"
#include "game/neighbours/chat/chat_model.h"
#include "game/social/social_button.h"
#include "game/ui/screens/screen.h"

namespace game {

class ChatMessageViewModel;
class Contest;
class MinigameSystem;
struct ModelRoot;

// A page is a list of neighbours.
class NeighbourList : public ViewModelBase {
 public:
  engine::Ref<engine::SceneObject> ChatContent, Row;  // the parent of the rows, and the template of one
  void HandleMinigameRollOver();                      // the games of the day have changed

 protected:
  ChatMessageViewModel* addRow(ChatMessagePtr message, const Contest* contest = nullptr);
  void addRow(int64_t player, const Contest* contest = nullptr);  // for a player without a message
  void removeRow(size_t index);
  void clearRows();
  std::vector<engine::Ref<ChatMessageViewModel>> rows_;
};

class ChatPanelViewModel final : public NeighbourList {
 public:
  engine::Ref<engine::ScrollView> ScrollView;

  using ViewModelBase::Initialize;
  void Initialize(ViewModelBase& panel, ChatModel* chat, MinigameSystem* games);
  void OpenNameChangeDialog();  // unless it is open
  void ShowNewest();
  void onEnabled() override;
  void onLateUpdate() override;

 private:
  void updateRows(const ObservableList<ChatMessagePtr>::ModifiedEventArgs& change);
  void showAll();
  void markRead();
  engine::Routine scrollToBottom();

  ChatModel* chat_ = nullptr;
  bool needsRefresh_ = false, isFirstTime_ = true;
  base::Subscriptions subscriptions_;
};

std::vector<int64_t> NeighboursWithGame(const ModelRoot& root);  // whose game can be played today

class GamePanelViewModel final : public NeighbourList {
 public:
  bool IsEmpty() const { return rows_.empty(); }
  void onEnabled() override;
  void onDisabled() override;
  void onLateUpdate() override;

 private:
  void watchPlayers();
  bool needsRefresh_ = false;
  base::Subscriptions pageSubscriptions_, minigameSubscriptions_;
};

class ContestPanelViewModel final : public NeighbourList {
 public:
  engine::Ref<engine::ScrollView> ScrollView;  // starts at the player's own row
  int32_t GetSecondsRemaining() const;
  int32_t GetNumPreviousWinners() const { return std::min<int32_t>(3, static_cast<int32_t>(winners_.size())); }
  std::vector<std::string> GetPreviousWinners() const;
  std::vector<std::string> GetWinnerLabels() const;  // their names; "You" for the player
  std::vector<std::string> GetWinnerFigures() const;
  std::vector<int32_t> GetWinnerRanks() const;  // of the three steps
  void SpawnContents();
  void SetLastSeenRank();  // commits the action of this name if the rank has changed

  void onEnabled() override;
  void onDisabled() override;
  void onLateUpdate() override;

 private:
  const Contest& previousContest() const;
  void findWinners();
  engine::Routine showRow(engine::Ref<ChatMessageViewModel> row);
  engine::Routine countDown();

  const ModelRoot* root_ = nullptr;
  const Contest* contest_ = nullptr;
  std::vector<int64_t> winners_;
  bool needsRefresh_ = false;
  base::Subscriptions pageSubscriptions_, nameSubscriptions_;
};

class SocialPanelViewModel final : public ScreenModel {
 public:
  using PanelType = SocialPage;
  engine::Ref<engine::TextField> Input;
  engine::Ref<ChatPanelViewModel> Chat;

  bool HasChatBadge() const { return GetChatBadge() > 0; }
  int32_t GetChatBadge() const { return button_ ? button_->UnreadMessageCount.Value() : 0; }
  bool HasGameBadge() const { return button_ && button_->NewMinigame.Value(); }
  bool HasContestBadge() const { return button_ && button_->NewRank.Value(); }
  bool HasMinigameToPlay() const { return button_ && button_->HasMinigameToPlay.Value(); }
  SocialPage SelectedPanel() const { return selected_; }
  bool IsInputValid() const { return Input && !Input->text().empty(); }
  bool IsInputFull() const {  // no more letters fit
    return Input && std::cmp_greater_equal(base::utf16Length(Input->text()), Input->limit);
  }
  bool HasUnsentText() const { return hasUnsentText_; }  // the text in the field could not be sent

  void SelectChat() { select(SocialPage::CHAT); }
  void SelectGames() { select(SocialPage::GAMES); }
  void SelectContest() { select(SocialPage::CONTEST); }
  void CloseDialog() { Close(); }
  void OnInputChanged() {
    if (Input && button_) button_->UnsentMessage = Input->text();
    SetProperty(hasUnsentText_, false, "HasUnsentText");
    NotifyPropertiesChanged({"IsInputValid", "IsInputFull"});
  }
  void OnChatSubmit();

  void Open(std::optional<SocialPage> page);

 private:
  void select(SocialPage page);
  engine::Ref<SocialButtonViewModel> button_;
  ChatModel* chat_ = nullptr;
  SocialPage selected_ = SocialPage::CHAT;
  bool hasUnsentText_ = false;
  std::string unsentText_, unsentGuid_;  // of the message that was put back into the field
};

}  // namespace game

BINDABLE(NeighbourList, ViewModelBase, ChatContent, Row);
BINDABLE(ChatPanelViewModel, NeighbourList, ScrollView);
BINDABLE(GamePanelViewModel, NeighbourList, IsEmpty);
BINDABLE(ContestPanelViewModel, NeighbourList, ScrollView, GetSecondsRemaining, GetNumPreviousWinners,
         GetPreviousWinners, GetWinnerLabels, GetWinnerFigures, GetWinnerRanks);
BINDABLE(SocialPanelViewModel, ScreenModel, Input, Chat, HasChatBadge, GetChatBadge, HasGameBadge, HasContestBadge,
         HasMinigameToPlay, SelectedPanel, IsInputValid, IsInputFull, HasUnsentText, SelectChat, SelectGames,
         SelectContest, CloseDialog, OnInputChanged, OnChatSubmit);
