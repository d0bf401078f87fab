// Events in the player's conversations, received through the realtime channel.
#pragma once

#include "sdk/services/conversation/conversation_service.h"
#include "sdk/services/realtime/client.h"

namespace sdk {

struct ConversationMessageEventArgs {
  std::string ConversationId;
  conversation::Message Message;
};
struct ConversationEditedEventArgs {
  std::string ConversationId;
  Pid Editor;
  conversation::Metadata Meta;
  base::Date TimeChanged;
};
struct PlayersKickedEventArgs {
  std::string ConversationId;
  std::vector<Pid> KickedPlayers;
  base::Date TimeKicked;
};
struct ConversationEventArgs {
  std::string ConversationId;
  sdk::Pid Pid;  // who did it
  base::Date Timestamp;
};

// Without a realtime channel, use this class itself: it never raises an event.
class ConversationNotifierBase {
 public:
  virtual ~ConversationNotifierBase() = default;
  base::Event<const ConversationMessageEventArgs&> ChatMessageReceived, MessageDeleted, MessageEdited;
  base::Event<const ConversationEditedEventArgs&> ConversationEdited;
  base::Event<const conversation::IncomingInvitation&> InvitationReceived, InvitationCancelled;
  base::Event<const conversation::OutgoingInvitation&> InvitationAccepted, InvitationDeclined;
  base::Event<const PlayersKickedEventArgs&> PlayersKicked, CurrentPlayerKicked;
  base::Event<const ConversationEventArgs&> PlayerSubscribed, PlayerUnsubscribed, ConversationCreated,
      ConversationDeleted, ConversationLiked, ConversationUnliked, UsersBlocked, UsersUnblocked;
  virtual void Dispose() {}
};

class ConversationNotifierCommon : public ConversationNotifierBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.Conversation.ConversationNotifierCommon";

 protected:
  void ProcessConversationCommand(base::Value json, std::optional<Pid> sender = {});

 private:
  void raiseEvent(const std::string& type, const ConversationEventArgs& args, const base::Value& json,
                  const base::Value& meta);
  // After a reconnect the server repeats messages that may have been lost. In a recreated conversation, message ids
  // start from 1 again, with later times.
  bool rememberIfNew(const std::string& conversationId, const conversation::Message& message);
  std::map<std::string, std::set<std::pair<int64_t, int64_t>>> seenMessages_;  // by conversation: times and ids
};

class TesselConversationNotifier final : public ConversationNotifierCommon {
 public:
  static constexpr const char* ConversationTesselServiceName = "conversation";
  explicit TesselConversationNotifier(std::shared_ptr<TesselClientBase> tesselClient);
  ~TesselConversationNotifier() override { Dispose(); }
  void Dispose() override;

 private:
  std::shared_ptr<TesselClientBase> client_;
};

}  // namespace sdk
