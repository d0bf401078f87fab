#include "sdk/services/conversation/responses.h"

#include "sdk/services/conversation/conversation_client.h"

namespace sdk {

namespace conversation {

bool operator==(const Message& a, const Message& b) {
  return a.MessageId == b.MessageId && a.Pid == b.Pid && a.CreationTime == b.CreationTime && a.Meta == b.Meta &&
         a.Text == b.Text;
}

namespace responses {

using base::Value;
using Util = CollectionsUtil;

static base::Date timeIn(const Value& object, std::string_view key, double otherwise = 0) {
  return TimeUtil::TimestampToDateTime(Util::GetDouble(object, key, otherwise));
}
base::Date TimeOrNow(const Value& object, std::string_view key) {
  return timeIn(object, key, TimeUtil::CurrentTimestampDouble());
}

static Message messageOf(int64_t id, const Value& object, double creation) {
  if (!object.isMap()) throw base::BadFormat("A message is not an object.");
  Message message;
  message.MessageId = id;
  if (const std::string sender = Util::GetString(object, "qid"); !sender.empty()) message.Pid = Pid(sender);
  message.CreationTime = timeIn(object, "creationTime", creation);
  message.Text = Util::GetNullableString(object, "text");
  message.Meta = Util::GetDictionaryOrDefault(object, "meta");
  message.Language = Util::GetNullableString(object, "language");
  if (const auto visibility = Util::GetNullableString(object, "visibility")) {
    message.Visibility = base::parseNameIgnoringCase<MessageVisibility>(*visibility);
    if (!message.Visibility) {
      Log<ConversationService>::Warn(
          "Exception when trying to parse message visibility.  Value: {0}.  Will proceed assuming it's not set.",
          *visibility);
    }
  }
  const Value translations = Util::GetDictionaryOrDefault(object, "translations");
  for (const auto& [language, text] : translations.asMap()) {
    const std::string key(std::string_view{language});
    message.Translations.set(key, Util::GetString(translations, key));
  }
  return message;
}

std::vector<Message> MessagesIn(const Value& response) {
  std::vector<Message> messages;
  const Value entries = Util::GetDictionaryOrDefault(response, "messages");
  for (const auto& [key, object] : entries.asMap()) {
    int64_t id = 0;
    if (base::parse(std::string_view(key), id) == base::Parse::Ok) {
      messages.push_back(messageOf(id, object, 0));
    } else {
      Log<ConversationService>::Warn("Message ID could not be parsed in dictionary key.  Skipping message.  Value: {0}",
                                     std::string_view(key));
    }
  }
  return messages;
}
std::optional<Message> FirstMessage(const Value& response) {
  const std::vector<Message> messages = MessagesIn(response);
  return messages.empty() ? std::nullopt : std::optional(messages.front());
}

Pids PlayersIn(const Value& response, std::string_view key) {
  Pids players;
  Util::SafeForEach<std::string>(response[key], [&](const std::string& player) { players.add(Pid(player)); });
  return players;
}

std::vector<Pid> RemovedPlayersIn(const Value& response) {
  std::vector<Pid> removed;
  const Value& players = response["removedQIDs"];
  if (!players.isList()) return removed;
  for (const Value& player : players.asList()) {
    if (player.isNull()) throw base::BadFormat("The response names no removed player.");
    removed.emplace_back(Util::ConvertValue<std::string>(player).value_or(""));
  }
  return removed;
}

SubscribedConversation SubscribedConversationIn(const Value& object) {
  SubscribedConversation subscribed;
  subscribed.ConversationId = Util::GetStringOrThrow(object, "convId");
  subscribed.CreationTime = timeIn(object, "creationTime");
  subscribed.ModifiedTime = timeIn(object, "modifiedTime");
  subscribed.UnreadMessageCount = Util::GetInt(object, "unreadMsgCount", -1);
  for (const std::string& player : Util::GetListOrDefault<std::string>(object, "subscribers"))
    subscribed.Subscribers.emplace_back(player);
  const Value last = Util::GetDictionaryOrDefault(object, "lastMessage");
  subscribed.LastMessage = messageOf(Util::GetLong(last, "messageID"), last, Util::GetDouble(object, "modifiedTime"));
  subscribed.Meta = Util::GetDictionary(object, "meta");
  return subscribed;
}

Audience AudienceIn(const Value& response) {
  const std::string text = Util::GetString(response, "audience");
  if (base::equalIgnoringCase(text, "1:n") || base::equalIgnoringCase(text, "1:Many")) return Audience::OneToMany;
  return text == "1:1" ? Audience::OneToOne : Audience::Unspecified;
}

std::string OwnKey(const ServiceClientPtr& client) {
  const ServiceSessionPtr session = client->Session();
  if (!session) throw base::BadOperation("No player is logged in.");
  return session->PlayerId().ToString();
}

Value OwnEntry(const ServiceClientPtr& client, const Value& response) {
  if (client->Session()) return response[OwnKey(client)];
  return response.asMap().empty() ? Value() : (*response.asMap().begin()).second;
}

ConversationPtr ConversationIn(const ServiceClientPtr& client, const Value& response) {
  if (!response.isMap()) return nullptr;
  const auto conversation = std::make_shared<Conversation>();
  conversation->ConversationId = Util::GetString(response, "conversationID");
  conversation->Snid = static_cast<Snid>(Util::GetInt(response, "snid"));
  conversation->AppId = Util::GetNullableString(response, "gameID");
  Util::SafeForEach<double>(response["subscribers"], [&](std::string_view player, double since) {
    if (!conversation->Subscribers.add(Pid(player), TimeUtil::TimestampToDateTime(since)))
      throw base::BadFormat("A player has subscribed twice.");
  });
  if (const std::string creator = Util::GetString(response, "creator"); !creator.empty())
    conversation->Creator = Pid(creator);
  conversation->CreationTime = timeIn(response, "creationTime");
  conversation->ModifiedTime = timeIn(response, "modifiedTime");
  conversation->Messages = MessagesIn(response);
  conversation->Meta = Util::GetDictionaryOrDefault(response, "meta");
  if (!conversation->Messages.empty())
    conversation->MaxUnreadMessagesOtherSubscribers = conversation->Messages.back().MessageId;
  if (const Value& unread = response["unread"]; unread.isMap()) {
    const std::string ownId = OwnKey(client);
    int64_t mostUnread = -1;
    for (const auto& [player, number] : unread.asMap()) {
      const std::string_view playerId = player;
      if (number.isNull()) throw base::BadFormat("The number of a player's unread messages is missing.");
      int64_t count = 0;
      if (base::parse(Util::GetString(unread, playerId), count) != base::Parse::Ok) continue;
      if (playerId == ownId)
        conversation->UnreadMessages = count;
      else
        mostUnread = std::max(mostUnread, count);
    }
    if (mostUnread >= 0) conversation->MaxUnreadMessagesOtherSubscribers = mostUnread;
  }
  return conversation;
}

}  // namespace responses
}  // namespace conversation

bool operator==(const Conversation& a, const Conversation& b) {
  return a.ConversationId == b.ConversationId && a.Snid == b.Snid && a.AppId == b.AppId &&
         a.Subscribers == b.Subscribers && a.Creator == b.Creator && a.CreationTime == b.CreationTime &&
         a.ModifiedTime == b.ModifiedTime && a.UnreadMessages == b.UnreadMessages && a.Messages == b.Messages &&
         a.Meta == b.Meta;
}

}  // namespace sdk
