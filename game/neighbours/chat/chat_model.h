// One conversation as the game shows it: what was said last, who takes part, and how much of it is new.
//
// What the player says comes back like everybody else's words. Whatever happened while the line was broken is found by
// `CatchUp`.
#pragma once

#include "base/tasks/life.h"
#include "game/data/observable/observable.h"
#include "game/data/observable/observable_hash_set.h"
#include "game/data/observable/observable_list.h"
#include "sdk/services/conversation/conversation_notifier.h"

namespace game {

struct ChatMessage {
  enum class MessageType : int32_t { Notification, Chat, ConnectFailed };
  static constexpr const char* kMetadataKeyRemoveMessage = "remove";
  static constexpr const char* kMetadataKeyType = "MessageType";
  static constexpr const char* kMetadataKeyName = "_prefName";  // how the sender wants to be called

  std::optional<sdk::Pid> Sender;
  std::string Text;
  base::Value Metadata;  // shared with the service's record
  base::Date CreationTime;
  int64_t Id = 0;  // 0: made on this device
  std::string ConversationId;

  friend bool operator<(const ChatMessage& a, const ChatMessage& b) {  // said earlier
    return a.CreationTime.ticks < b.CreationTime.ticks;
  }
  static base::Value Meta(MessageType type) {
    return base::Value::map({{kMetadataKeyType, static_cast<int32_t>(type)}});
  }
};
using ChatMessagePtr = std::shared_ptr<const ChatMessage>;

class ChatModel {
 public:
  using Service = std::shared_ptr<sdk::ConversationServiceBase>;
  using MessageResult = sdk::ConversationServiceBase::MessageResult;
  static constexpr int32_t kMostMessages = 75;
  static constexpr double kRetrySeconds = 15;  // after trouble

  // Joins at once; while nobody is logged in, there is only trouble to show.
  ChatModel(std::string conversationId, Service service, const Observable<sdk::Pid>& localPlayer);

  const std::string ConversationId;
  int64_t LastChatMessageId = 0;  // 0: none is known
  Observable<bool> LastFetchSucceeded{false};
  ObservableHashSet<sdk::Pid> Players;
  ObservableList<ChatMessagePtr> Messages;  // the oldest first
  Observable<int32_t> UnreadMessages{0};
  base::Event<> ChatDataFetched, ChatFetchFailed;

  void Join();
  void Fetch();
  void RetryFetch();  // after one that failed: takes part anew
  bool IsGuildConversation(std::string_view id) const { return id == ConversationId; }
  void CatchUp();  // the line is back: takes part again, and finds what it has missed

  // Refused while the last fetch has failed.
  base::Task<MessageResult> SendMessage(std::string text, base::Value metadata, std::string language);
  void RemoveMessage(const ChatMessage& message);  // everybody stops showing it
  void MarkAllMessagesRead();
  bool IsFirstUnreadMessage(int32_t index) const;

  base::Task<sdk::Result<sdk::ConversationReadError>> BlockUser(sdk::Pid player);
  base::Task<sdk::Result<sdk::ConversationReadError>> UnblockUser(sdk::Pid player);
  base::Task<std::optional<std::vector<sdk::Pid>>> GetBlockedUsers();  // none: the service did not tell
  base::Task<MessageResult> ReportMessage(const ChatMessage& message);
  base::Task<sdk::ConversationResult> ReportUser(sdk::Pid player);

  // ---- what the channel tells ----
  void Received(const sdk::conversation::Message& message);
  void Deleted(int64_t id);
  void Edited(const sdk::conversation::Message& message);

 private:
  base::Task<> join(bool catchUp);
  base::Task<> fetch(bool catchUp);
  void show(const sdk::Conversation* conversation);
  void addMissed(const sdk::Conversation& conversation);
  void showFailure();
  ChatMessagePtr shown(const sdk::conversation::Message& message) const;
  int32_t find(int64_t id) const;  // -1: not there

  const Service service_;
  const Observable<sdk::Pid>& localPlayer_;
  std::optional<base::Date> founded_;  // a conversation that was made anew is another one
  bool waitsToRetry_ = false;
  base::Life life_;
};

}  // namespace game
