/*
 * Keeps one `ChatModel` for each conversation id and hands every event of the notifier to the
 * model with that id; events for other ids are dropped. The models do the joining and fetching
 * themselves, while this class tells them when to catch up.
 */
#include "game/neighbours/chat/chat_manager.h"

namespace game {

bool ChatManager::FilterChat = false;

ChatManager::ChatManager(const Observable<sdk::Pid>& localPlayer, ChatModel::Service service,
                         std::shared_ptr<sdk::ConversationNotifierBase> notifier) {
  SetNotifier(std::move(notifier));
  // Without a service the map stays empty, so `GetChat` returns null for every id.
  if (!service) return;
  // Models created before login hold only an error entry; the change of player makes them join
  // again.
  playerSubscription_ = localPlayer.Changed.on([this] { CatchUp(); });
  for (const char* id : {kTempTallmastConversationId, kTempNameChangeConversationId, kTempNotificationConversationId})
    chats_.set(id, std::make_unique<ChatModel>(id, service, localPlayer));
}

ChatModel* ChatManager::GetChat(std::string_view conversationId) const {
  const auto* found = chats_.find(conversationId);
  return found ? found->get() : nullptr;
}

void ChatManager::SetNotifier(std::shared_ptr<sdk::ConversationNotifierBase> notifier) {
  // The old notifier's handlers must go first, or its events would still reach the chats.
  notifierSubscriptions_.end();
  notifier_ = std::move(notifier);
  if (!notifier_) return;
  using Args = const sdk::ConversationMessageEventArgs&;
  notifierSubscriptions_ += notifier_->ChatMessageReceived.on([this](Args event) {
    if (ChatModel* chat = GetChat(event.ConversationId)) chat->Received(event.Message);
  });
  notifierSubscriptions_ += notifier_->MessageDeleted.on([this](Args event) {
    if (ChatModel* chat = GetChat(event.ConversationId)) chat->Deleted(event.Message.MessageId);
  });
  notifierSubscriptions_ += notifier_->MessageEdited.on([this](Args event) {
    if (ChatModel* chat = GetChat(event.ConversationId)) chat->Edited(event.Message);
  });
  for (auto* change : {&notifier_->ConversationDeleted, &notifier_->ConversationCreated}) {
    notifierSubscriptions_ += change->on([this](const sdk::ConversationEventArgs& event) {
      if (ChatModel* chat = GetChat(event.ConversationId)) chat->CatchUp();  // joins the new conversation
    });
  }
}

void ChatManager::CatchUp() {
  for (const auto& [id, chat] : chats_) chat->CatchUp();
}

// An empty map counts as fetched.
bool ChatManager::AreFetched() const {
  return std::ranges::all_of(chats_, [](const auto& chat) { return chat.second->LastFetchSucceeded.Value(); });
}

}  // namespace game
