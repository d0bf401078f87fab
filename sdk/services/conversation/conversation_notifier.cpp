/*
 * Turns the JSON commands of the realtime channel into typed events. A payload goes from the
 * handler that TesselConversationNotifier registers to ProcessConversationCommand, which unwraps
 * it and finds the conversation, sender and time, and then to raiseEvent, which picks the event by
 * the command's type. Chat messages pass one more step: seenMessages_ remembers them between
 * commands, so that a repeated one raises no second event. The handler holds a plain pointer to
 * the notifier, so Dispose has to remove it before the object goes; the destructor calls Dispose
 * for this.
 */
#include "sdk/services/conversation/conversation_notifier.h"

#include "sdk/core/collections_util.h"
#include "sdk/core/json.h"
#include "sdk/core/time_util.h"

namespace sdk {

using base::Value;
using conversation::IncomingInvitation;
using conversation::OutgoingInvitation;
using NotifierLog = Log<ConversationNotifierCommon>;

namespace {

// Limits the unwrapping to eight steps. A command that still has no conversation id then is
// processed with an empty one.
constexpr int kDeepestMessage = 8;
constexpr size_t kRememberedMessages = 1000;  // of each conversation

// The log line for each kind of event.
constexpr std::pair<std::string_view, const char*> kTexts[] = {
    {"message", "Message received: conversation ID = {0}, sender = {1}"},
    {"editMessage", "Conversation message edited: conversation ID = {0}, sender = {1}"},
    {"deleteMessage", "Conversation message deleted: conversation ID = {0}, sender = {1}"},
    {"create", "Create conversation ID = {0}, pid = {1}"},
    {"delete", "Delete conversation ID = {0}, pid = {1}"},
    {"joinConversation", "Join conversation ID = {0}, pid = {1}"},
    {"leaveConversation", "Leave conversation ID = {0}, pid = {1}"},
    {"editConversation", "Conversation edited: conversation ID = {0}, editor = {1}"},
    {"like", "Conversation liked: conversation ID = {0}, sender = {1}"},
    {"unlike", "Conversation unliked: conversation ID = {0}, sender = {1}"},
    {"invite", "Invite received: conversation ID = {0}, sender = {1}"},
    {"cancelInvite", "Invite cancelled: conversation ID = {0}, sender = {1}"},
    {"accept", "Invite accepted: conversation ID = {0}, invitee = {1}"},
    {"decline", "Invite declined: conversation ID = {0}, invitee = {1}"},
    {"blockUsers", "User blocked: conversation ID = {0}, sender = {1}"},
    {"unblockUsers", "User unblocked: conversation ID = {0}, sender = {1}"}};

// Sender and time come from args, where they are already resolved. The fallback id -1 matters to
// rememberIfNew, which does not track negative ids.
conversation::Message messageIn(const Value& json, const ConversationEventArgs& args, const Value& meta) {
  conversation::Message message;
  message.MessageId = CollectionsUtil::GetLong(json, "messageID", -1);
  message.Pid = args.Pid;
  message.CreationTime = args.Timestamp;
  if (json["text"].isText()) message.Text = std::string(json["text"].asText());
  message.Meta = meta;
  message.Language = CollectionsUtil::GetNullableString(json, "language");
  if (!json["translations"].isMap()) return message;
  for (const auto& [language, text] : json["translations"].asMap()) {
    const std::string key(std::string_view{language});
    // A null drops only its own language: {"de": null, "fr": "Salut"} leaves the French text.
    if (text.isNull())
      NotifierLog::Info("The translation value for language {0} is null. Ignoring.", key);
    else
      message.Translations.set(key, CollectionsUtil::GetString(json["translations"], key));
  }
  return message;
}

}  // namespace

// A sender passed in takes precedence over the one in the JSON. The json is a copy because the
// loop replaces it with the nested command.
void ConversationNotifierCommon::ProcessConversationCommand(Value json, std::optional<Pid> sender) {
  std::string id;
  for (int depth = 0;; ++depth) {  // some commands are nested in others
    if (!Preconditions::True(json.isMap(), "json")) return;
    id = CollectionsUtil::GetString(json, "conversationID");
    // For {"msg": {"conversationID": "c1", "type": "like"}}, depth 0 finds no id and descends, and
    // depth 1 finds "c1" and stops. Type, sender, time and meta are then read from the inner map
    // only.
    if (!id.empty() || !json["msg"].isMap() || depth == kDeepestMessage) break;
    // Held separately, because assigning to json replaces the map that this value comes from.
    const Value inner = json["msg"];
    json = inner;
  }
  if (!sender) {
    const char* key = json.find("actor") ? "actor" : "qid";
    const Value* senderValue = json.find(key);
    // A missing sender is only logged, and the event still goes out with a default Pid. A sender
    // that is present but null throws below, and no event is raised.
    if (!senderValue)
      NotifierLog::Error(
          "The conversation service sent us a notification with no sender PID.  Using default(Pid), which may cause "
          "issues elsewhere.");
    if (senderValue && senderValue->isNull()) throw base::NoObject("A notification's sender is null.");
    // "qid" can be a list, as in removedPlayersFromChat, where it holds the removed players. A
    // list is no sender, so Pid() is used.
    sender = senderValue && !senderValue->isList() ? Pid(CollectionsUtil::GetString(json, key)) : Pid();
  }
  const std::optional<double> seconds =
      json["timestamp"].isNumber() ? std::optional(json["timestamp"].asDouble()) : std::nullopt;
  // Without a numeric timestamp, the event gets the time of processing.
  const base::Date time = seconds ? TimeUtil::TimestampToDateTime(*seconds) : TimeUtil::CurrentDateTime();
  // Listeners thus get either a map or an empty value.
  const Value meta = json["meta"].isMap() ? json["meta"] : Value();
  raiseEvent(CollectionsUtil::GetString(json, "type"), {id, *sender, time}, json, meta);
}

bool ConversationNotifierCommon::rememberIfNew(const std::string& conversationId,
                                               const conversation::Message& message) {
  // Without a valid id a repeat cannot be recognised, so the message counts as new and is not
  // stored.
  if (message.MessageId < 0) return true;
  auto& seen = seenMessages_[conversationId];
  // The second member is false if the pair is already stored. With (500, 7) seen, another (500, 7)
  // is a repeat, while (900, 7) is new.
  const bool isNew = seen.emplace(message.CreationTime.ticks, message.MessageId).second;
  // The set is sorted by time and then id, so the first entry is the oldest. Storing the 1001st
  // drops it.
  if (seen.size() > kRememberedMessages) seen.erase(seen.begin());
  return isNew;
}

void ConversationNotifierCommon::raiseEvent(const std::string& type, const ConversationEventArgs& args,
                                            const Value& json, const Value& meta) {
  for (const auto& [kind, text] : kTexts) {
    if (kind == type) NotifierLog::Trace(text, args.ConversationId, args.Pid.ToString());
  }
  // Events that need nothing beyond args. Pointers to members let one loop raise them all.
  static const std::pair<std::string_view, base::Event<const ConversationEventArgs&> ConversationNotifierBase::*>
      plain[] = {{"create", &ConversationNotifierBase::ConversationCreated},
                 {"delete", &ConversationNotifierBase::ConversationDeleted},
                 {"joinConversation", &ConversationNotifierBase::PlayerSubscribed},
                 {"leaveConversation", &ConversationNotifierBase::PlayerUnsubscribed},
                 {"like", &ConversationNotifierBase::ConversationLiked},
                 {"unlike", &ConversationNotifierBase::ConversationUnliked},
                 {"blockUsers", &ConversationNotifierBase::UsersBlocked},
                 {"unblockUsers", &ConversationNotifierBase::UsersUnblocked}};
  // Has to come before the loop, which returns for both of these types.
  if (type == "create" || type == "delete") seenMessages_.erase(args.ConversationId);
  for (const auto& [name, event] : plain) {
    if (name == type) return (this->*event).raise(args);
  }
  const auto invitation = [&]<class T>(T invitation, const auto& event) {
    invitation.ConversationId = args.ConversationId;
    invitation.Timestamp = args.Timestamp;
    event.raise(invitation);
  };
  // The acting player is the inviter for invite and cancelInvite, but the invitee for accept and
  // decline. Hence the same Pid fills Sender in one record and Receiver in the other.
  IncomingInvitation incoming;
  incoming.Sender = args.Pid;
  OutgoingInvitation outgoing;
  outgoing.Receiver = args.Pid;

  if (type == "message") {
    conversation::Message message = messageIn(json, args, meta);
    // Edits and deletions below are raised without this check.
    if (rememberIfNew(args.ConversationId, message))
      ChatMessageReceived.raise({args.ConversationId, std::move(message)});
  } else if (type == "editMessage") {
    MessageEdited.raise({args.ConversationId, messageIn(json, args, meta)});
  } else if (type == "deleteMessage") {
    MessageDeleted.raise({args.ConversationId, messageIn(json, args, meta)});
  } else if (type == "editConversation") {
    ConversationEdited.raise({args.ConversationId, args.Pid, meta, args.Timestamp});
  } else if (type == "invite") {
    invitation(incoming, InvitationReceived);
  } else if (type == "cancelInvite") {
    invitation(incoming, InvitationCancelled);
  } else if (type == "accept") {
    invitation(outgoing, InvitationAccepted);
  } else if (type == "decline") {
    invitation(outgoing, InvitationDeclined);
  } else if (type == "removedPlayersFromChat") {
    std::vector<Pid> removed;
    CollectionsUtil::SafeForEach<std::string>(json["qid"], [&](const std::string& player) {
      NotifierLog::Trace(
          "Player kicked from chat: conversation ID = {0}, kicker = {1}, "
          "removed player = {2}",
          args.ConversationId, args.Pid.ToString(), player);
      removed.emplace_back(player);
    });
    PlayersKicked.raise({args.ConversationId, std::move(removed), args.Timestamp});
  } else if (type == "removePlayer") {
    // The player list stays empty here; the event itself says who was removed.
    CurrentPlayerKicked.raise({args.ConversationId, {}, args.Timestamp});
  } else {
    NotifierLog::Info("Unkown conversation notification type: {0}", type);
  }
}

TesselConversationNotifier::TesselConversationNotifier(std::shared_ptr<TesselClientBase> tesselClient)
    : client_(std::move(tesselClient)) {
  // Tests the member, since the parameter has been moved from. Without a client no handler is set,
  // and Dispose does nothing.
  if (!Preconditions::NotNull(client_, "tesselClient")) return;
  client_->SetHandler(ConversationTesselServiceName, [this](const std::string& payload) {
    NotifierLog::Trace("Received Conversation command from Tessel: {0}", payload);
    const Value json = Json::Deserialize(payload);
    if (json.isMap()) return ProcessConversationCommand(json);
    NotifierLog::Error(
        "Ignoring conversation message received that could not be parsed. The JSON could be malformed. Found JSON: {0}",
        payload);
  });
}

void TesselConversationNotifier::Dispose() {
  // The exchange empties client_, so a second call, such as the destructor's after an explicit
  // Dispose, does nothing.
  if (const auto client = std::exchange(client_, nullptr)) client->RemoveHandler(ConversationTesselServiceName);
}

}  // namespace sdk
