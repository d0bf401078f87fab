// Converts the service's responses to records.
#pragma once

#include "sdk/core/collections_util.h"
#include "sdk/core/time_util.h"
#include "sdk/net/service_client.h"
#include "sdk/services/conversation/conversation_service.h"

namespace sdk::conversation::responses {

ConversationPtr conversationIn(const ServiceClientPtr& client, const base::Value& response);
SubscribedConversation subscribedIn(const base::Value& object);
std::vector<Message> messagesIn(const base::Value& response);
std::optional<Message> firstMessage(const base::Value& response);
Pids playersIn(const base::Value& response, std::string_view key);
std::vector<Pid> removedIn(const base::Value& response);  // includes duplicates
Audience audienceIn(const base::Value& response);
base::Date timeOrNow(const base::Value& object, std::string_view key);

std::string ownKey(const ServiceClientPtr& client);
// From a response keyed by player: the player's own entry, or the only one if the server itself asked.
base::Value ownEntry(const ServiceClientPtr& client, const base::Value& response);

template <class T>
std::vector<T> invitationsIn(const base::Value& response, Pid T::*player) {
  std::vector<T> invitations;
  const base::Value pending = CollectionsUtil::GetDictionaryOrDefault(response, "pendingInvites");
  for (const auto& [room, players] : pending.asMap()) {
    const std::string id{std::string_view(room)};
    CollectionsUtil::SafeForEach<double>(players, [&](std::string_view playerId, double time) {
      T invitation;
      invitation.ConversationId = id;
      invitation.Timestamp = TimeUtil::TimestampToDateTime(time);
      invitation.*player = Pid(playerId);
      invitations.push_back(std::move(invitation));
    });
  }
  return invitations;
}

}  // namespace sdk::conversation::responses
