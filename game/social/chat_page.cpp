// What the neighbours say, the newest message at the bottom.
#include "engine/scene/safely.h"
#include "game/play/minigame/minigame_system.h"
#include "game/social/chat_row.h"
#include "game/social/social_panel.h"
#include "game/social/social_screens.h"

namespace game {

void ChatPanelViewModel::Initialize(ViewModelBase& panel, ChatModel* chat, MinigameSystem* games) {
  chat_ = chat;
  Initialize(&panel);
  subscriptions_.end();
  if (games) subscriptions_ += games->OnMinigameRollOver.on(engine::safely([this] { HandleMinigameRollOver(); }));
  if (!chat_) return;
  subscriptions_ +=
      chat_->Messages.CollectionModified.on(engine::safely([this](const auto& change) { updateRows(change); }));
  if (!chat_->LastFetchSucceeded.Value()) chat_->RetryFetch();  // the services may be back
  showAll();
}

void ChatPanelViewModel::OpenNameChangeDialog() {
  if (IsAskingForName()) return;
  const auto* panel = object().above<SocialPanelViewModel>();
  ShowNameChange([input = panel ? panel->Input : engine::Ref<engine::TextField>()] {
    if (input && input->object().active()) input->selectForKeyboard();  // so the player can type on
  });
}

void ChatPanelViewModel::onEnabled() {
  NeighbourList::onEnabled();
  ShowNewest();
  if (chat_) markRead();
}

void ChatPanelViewModel::showAll() {
  needsRefresh_ = false;
  clearRows();
  for (int32_t i = 0; i < chat_->Messages.Count(); ++i) {
    ChatMessageViewModel* row = addRow(chat_->Messages[i]);
    if (row && i > 0 && chat_->IsFirstUnreadMessage(i)) row->MarkFirstUnread();
  }
  ShowNewest();
  markRead();
}

void ChatPanelViewModel::markRead() {
  if (!object().active()) return;  // the player is on another page
  if (chat_->UnreadMessages.Value() > 0 || std::exchange(isFirstTime_, false)) chat_->MarkAllMessagesRead();
}

// Single messages are added and removed one by one. After a lost connection many may arrive, also between the others.
void ChatPanelViewModel::updateRows(const ObservableList<ChatMessagePtr>::ModifiedEventArgs& change) {
  if (needsRefresh_) return;
  if (change.Modification == ListModification::Remove) return removeRow(static_cast<size_t>(change.Index));
  if (change.Modification != ListModification::Add || !change.SingleItem->Sender) {
    needsRefresh_ = true;
    return setUpdates(Updates::Both);
  }
  const bool isAtEnd = !ScrollView || ScrollView->position().y < 0.02f;
  const ChatMessageViewModel* row = addRow(change.SingleItem);
  if (row && (isAtEnd || row->IsSelf())) ShowNewest();
  if (object().active()) chat_->MarkAllMessagesRead();
}

void ChatPanelViewModel::onLateUpdate() {
  setUpdates(Updates::Update);
  if (needsRefresh_) showAll();
}

void ChatPanelViewModel::ShowNewest() {
  if (object().active()) start(scrollToBottom());
}

engine::Routine ChatPanelViewModel::scrollToBottom() {
  co_yield engine::AfterDraw{};  // the new row is in place by then
  if (ScrollView) ScrollView->setPosition(1, 0);
}

}  // namespace game
