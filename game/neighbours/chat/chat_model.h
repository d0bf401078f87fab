// One conversation as the game shows it: the last messages, the members, and the number of unread messages.
//
// The player's own messages arrive through the service like all others. `CatchUp` fetches what was missed while the
// connection was down.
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
  static constexpr const char* kMetadataKeyName = "_prefName";  // the sender's preferred name
  static constexpr const char* kMetadataKeyGuid = "guid";       // the same if the message is sent again

  std::optional<sdk::Pid> Sender;
  std::string Text;
  base::Value Metadata;  // shared with the service's record
  base::Date CreationTime;
  int64_t Id = 0;  // 0: made on this device
  std::string ConversationId;

  friend bool operator<(const ChatMessage& a, const ChatMessage& b) {  // by time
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
  static constexpr int32_t kMaxMessages = 75;
  static constexpr double kRetrySeconds = 15;  // after a failure

  // Joins at once. If no player is logged in, it only shows an error message.
  ChatModel(std::string conversationId, Service service, const Observable<sdk::Pid>& localPlayer);

  const std::string ConversationId;
  int64_t LastChatMessageId = 0;  // 0: unknown
  Observable<bool> LastFetchSucceeded{false};
  ObservableHashSet<sdk::Pid> Players;
  ObservableList<ChatMessagePtr> Messages;  // the oldest first
  Observable<int32_t> UnreadMessages{0};
  base::Event<> ChatDataFetched, ChatFetchFailed;

  void Join();
  void Fetch();
  void RetryFetch();  // joins again after a failed fetch
  bool IsGuildConversation(std::string_view id) const { return id == ConversationId; }
  void CatchUp();  // after a reconnection: joins again and fetches missed messages

  // Fails if the last fetch has failed.
  base::Task<MessageResult> SendMessage(std::string text, base::Value metadata, std::string language);
  void RemoveMessage(const ChatMessage& message);  // removes it for everyone
  void MarkAllMessagesRead();
  bool IsFirstUnreadMessage(int32_t index) const;

  base::Task<sdk::Result<sdk::ConversationReadError>> BlockUser(sdk::Pid player);
  base::Task<sdk::Result<sdk::ConversationReadError>> UnblockUser(sdk::Pid player);
  base::Task<std::optional<std::vector<sdk::Pid>>> GetBlockedUsers();  // null if the service failed
  base::Task<MessageResult> ReportMessage(const ChatMessage& message);
  base::Task<sdk::ConversationResult> ReportUser(sdk::Pid player);

  // ---- events of the channel ----
  void Received(const sdk::conversation::Message& message);
  void Deleted(int64_t id);
  void Edited(const sdk::conversation::Message& message);

 private:
  enum class Fetched : uint8_t { All, Missed };
  base::Task<> joinAndFetch(Fetched fetched);
  base::Task<> fetchConversation(Fetched fetched);
  void show(const sdk::Conversation* conversation);
  void addMissed(const sdk::Conversation& conversation);
  void showFailure();
  ChatMessagePtr toChatMessage(const sdk::conversation::Message& message) const;
  int32_t find(int64_t id) const;  // -1 if not found
  void setMetadata(int64_t id, base::Value metadata);
  bool isOwn(const std::optional<sdk::Pid>& sender) const { return sender == localPlayer_.Value(); }
  int32_t firstUnread() const;

  const Service service_;
  const Observable<sdk::Pid>& localPlayer_;
  std::optional<base::Date> conversationCreatedAt_;  // changes if the services create the conversation again
  bool waitsToRetry_ = false;
  base::Life life_;
};

}  // namespace game
