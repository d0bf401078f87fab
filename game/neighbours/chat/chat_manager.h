// The conversations of the player's team: what people say, how they want to be called, and whose score has changed.
//
//   chats.GetChat(ChatManager::kTempTallmastConversationId)->SendMessage("Hello!", …);
#pragma once

#include "game/neighbours/chat/chat_model.h"

namespace game {

class ChatManager {
 public:
  static constexpr const char* kTempTallmastConversationId = "fake_guild_test";
  static constexpr const char* kTempNameChangeConversationId = "fake_namechange_test";
  static constexpr const char* kTempNotificationConversationId = "fake_notification_test";
  static constexpr const char* ProfanityWhitelistId = "profanity_whitelist";
  static bool FilterChat;  // stars instead of words that the service has marked

  // Without a service there are no conversations.
  ChatManager(const Observable<sdk::Pid>& localPlayer, ChatModel::Service service,
              std::shared_ptr<sdk::ConversationNotifierBase> notifier);

  ChatModel* GetChat(std::string_view conversationId) const;
  const std::shared_ptr<sdk::ConversationNotifierBase>& Notifier() const { return notifier_; }
  void SetNotifier(std::shared_ptr<sdk::ConversationNotifierBase> notifier);
  void CatchUp();  // the line is back
  void Dispose() { SetNotifier(nullptr); }

  // A text with the service's marks around bad words taken out. Words on the list may stand, also as a part of one.
  static std::string ParseConversationProfanity(std::string message, const std::vector<std::string>* whitelist);

 private:
  base::OrderedMap<std::string, std::unique_ptr<ChatModel>> chats_;
  std::shared_ptr<sdk::ConversationNotifierBase> notifier_;
  base::Subscriptions events_;
  base::Subscription loggedIn_;
};

}  // namespace game
