// Converts the service's responses to records.
#pragma once

#include "sdk/core/collections_util.h"
#include "sdk/core/time_util.h"
#include "sdk/net/service_client.h"
#include "sdk/services/conversation/conversation_service.h"

namespace sdk::conversation::responses {

ConversationPtr ConversationIn(const ServiceClientPtr& client, const base::Value& response);
SubscribedConversation SubscribedConversationIn(const base::Value& object);
std::vector<Message> MessagesIn(const base::Value& response);
std::optional<Message> FirstMessage(const base::Value& response);
Pids PlayersIn(const base::Value& response, std::string_view key);
std::vector<Pid> RemovedPlayersIn(const base::Value& response);  // includes duplicates
Audience AudienceIn(const base::Value& response);
base::Date TimeOrNow(const base::Value& object, std::string_view key);

std::string OwnKey(const ServiceClientPtr& client);
// From a response keyed by player: the player's own entry, or the only one if the server itself asked.
base::Value OwnEntry(const ServiceClientPtr& client, const base::Value& response);

template <class T>
std::vector<T> InvitationsIn(const base::Value& response, Pid T::*player) {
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
