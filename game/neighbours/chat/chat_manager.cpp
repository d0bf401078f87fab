#include "game/neighbours/chat/chat_manager.h"

namespace game {

bool ChatManager::FilterChat = false;

ChatManager::ChatManager(const Observable<sdk::Pid>& localPlayer, ChatModel::Service service,
                         std::shared_ptr<sdk::ConversationNotifierBase> notifier) {
  SetNotifier(std::move(notifier));
  if (!service) return;
  loggedIn_ = localPlayer.Changed.on([this] { CatchUp(); });
  for (const char* id : {kTempTallmastConversationId, kTempNameChangeConversationId, kTempNotificationConversationId})
    chats_.set(id, std::make_unique<ChatModel>(id, service, localPlayer));
}

ChatModel* ChatManager::GetChat(std::string_view conversationId) const {
  const auto* found = chats_.find(conversationId);
  return found ? found->get() : nullptr;
}

void ChatManager::SetNotifier(std::shared_ptr<sdk::ConversationNotifierBase> notifier) {
  events_.end();
  notifier_ = std::move(notifier);
  if (!notifier_) return;
  using Told = const sdk::ConversationMessageEventArgs&;
  events_ += notifier_->ChatMessageReceived.on([this](Told told) {
    if (ChatModel* chat = GetChat(told.ConversationId)) chat->Received(told.Message);
  });
  events_ += notifier_->MessageDeleted.on([this](Told told) {
    if (ChatModel* chat = GetChat(told.ConversationId)) chat->Deleted(told.Message.MessageId);
  });
  events_ += notifier_->MessageEdited.on([this](Told told) {
    if (ChatModel* chat = GetChat(told.ConversationId)) chat->Edited(told.Message);
  });
  for (auto* event : {&notifier_->ConversationDeleted, &notifier_->ConversationCreated}) {
    events_ += event->on([this](const sdk::ConversationEventArgs& told) {
      if (ChatModel* chat = GetChat(told.ConversationId)) chat->CatchUp();  // joins the new conversation
    });
  }
}

void ChatManager::CatchUp() {
  for (const auto& [id, chat] : chats_) chat->CatchUp();
}

}  // namespace game
