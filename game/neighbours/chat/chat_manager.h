// The conversations of the player's team: chat messages, players' preferred names, and score changes.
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
  static bool FilterChat;  // replaces words that the service has marked by stars

  // `service` may be null; then there are no conversations.
  ChatManager(const Observable<sdk::Pid>& localPlayer, ChatModel::Service service,
              std::shared_ptr<sdk::ConversationNotifierBase> notifier);

  ChatModel* GetChat(std::string_view conversationId) const;
  const std::shared_ptr<sdk::ConversationNotifierBase>& Notifier() const { return notifier_; }
  void SetNotifier(std::shared_ptr<sdk::ConversationNotifierBase> notifier);
  void CatchUp();           // call when the connection is back
  bool AreFetched() const;  // all of them, at least once
  void Dispose() { SetNotifier(nullptr); }

  // Removes the service's marks around bad words. Words in `whitelist` stay readable, even as part of another word.
  static std::string ParseConversationProfanity(std::string message, const std::vector<std::string>* whitelist);

 private:
  base::OrderedMap<std::string, std::unique_ptr<ChatModel>> chats_;
  std::shared_ptr<sdk::ConversationNotifierBase> notifier_;
  base::Subscriptions notifierSubscriptions_;
  base::Subscription playerSubscription_;
};

}  // namespace game
