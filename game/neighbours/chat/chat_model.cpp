/*
 * Keeps the list of one conversation in step with the service in two ways. Fetches rebuild the
 * list (`show`) or merge into it (`addMissed`), and channel events change single entries, found by
 * message id. A fetch follows each join; if a full fetch fails, the list holds one error entry
 * until a later one succeeds. Unread messages are stored only as a count, which `firstUnread`
 * turns into a position by walking back from the end, so the count and the list have to change
 * together.
 */
#include "game/neighbours/chat/chat_model.h"

#include <algorithm>

#include "base/tasks/clock.h"
#include "game/neighbours/chat/chat_manager.h"
#include "sdk/tasks/logging/log.h"
#include "sdk/tasks/task.h"

namespace game {

using sdk::conversation::Message;
using Log = sdk::Log<ChatModel>;

// Withdrawn, from a blocked player, or not a message of this game.
static bool isHidden(const Message& message) {
  // The metadata must be known to be a map before it is searched below.
  if (message.Visibility || !message.Meta.isMap() || message.Meta.size() == 0 || message.Pid.Value() < 1) return true;
  const auto* removed = message.Meta.find<base::Kind::Bool>(ChatMessage::kMetadataKeyRemoveMessage);
  return removed && removed->asBool();
}

ChatModel::ChatModel(std::string conversationId, Service service, const Observable<sdk::Pid>& localPlayer)
    : ConversationId(std::move(conversationId)), service_(std::move(service)), localPlayer_(localPlayer) {
  Join();
}

// ---- joining ------------------------------------------------------------------------------------------------------

void ChatModel::Join() {
  // Nothing is scheduled here; another call has to join once a player is known.
  if (localPlayer_.Value().Value() <= 0) return showFailure();  // the service needs a logged-in player
  sdk::LogExceptions(joinAndFetch(Fetched::All));
}
void ChatModel::Fetch() { sdk::LogExceptions(fetchConversation(Fetched::All)); }
void ChatModel::CatchUp() { sdk::LogExceptions(joinAndFetch(Fetched::Missed)); }

void ChatModel::RetryFetch() {
  if (LastFetchSucceeded.Value()) return Log::Error("ChatModel::RetryFetch - Last Fetch was successful");
  Join();
}

base::Task<> ChatModel::joinAndFetch(Fetched fetched) {
  const auto joining = service_->Join({.ConversationId = ConversationId});
  const auto joined = co_await base::within(life_, joining);
  joined.PreventUncheckedError();  // the fetch reports any error
  // After a failure the list holds only the error entry, so there is nothing to merge into and
  // everything is fetched.
  const auto fetchTask = fetchConversation(LastFetchSucceeded.Value() ? fetched : Fetched::All);
  co_await base::within(life_, fetchTask);
}

base::Task<> ChatModel::fetchConversation(Fetched fetched) {
  bool onlyCatchesUp = fetched == Fetched::Missed;
  // Emptied before the request, not after it: whatever is in the list when the answer comes has
  // arrived meanwhile, and `show` keeps it.
  if (!onlyCatchesUp) {
    Players.Clear();
    Messages.Clear();
  }
  using F = sdk::FilterAttribute;
  const auto request = service_->Get({ConversationId}, F::Subscribers | F::Messages | F::Unread | F::Meta, {},
                                     sdk::conversation::Range{.Limit = kMaxMessages}, {});
  const sdk::ConversationsResult result = co_await base::within(life_, request);
  if (!result.IsSuccessful()) {
    if (onlyCatchesUp) co_return;  // keep what is shown; the next reconnection tries again
    showFailure();
    // Only one retry waits at a time. If fetches fail at 0 and 5 seconds, the second returns here
    // and the first joins again at 15.
    if (std::exchange(waitsToRetry_, true)) co_return;
    const base::Task<> resting = base::delay(base::TimeSpan::exactSeconds(kRetrySeconds));
    co_await base::within(life_, resting);
    // Reset before joining, so that another failure can start the next wait.
    waitsToRetry_ = false;
    // Another fetch may have succeeded during the wait.
    if (!LastFetchSucceeded.Value()) Join();
    co_return;
  }
  const sdk::ConversationPtr* found = result.SuccessValue().find(ConversationId);
  const sdk::Conversation* conversation = found ? found->get() : nullptr;
  // The exchange stores the new creation time and yields the old one. On the first fetch there is
  // no old one, so the time is compared with itself and nothing is reset.
  if (conversation &&
      std::exchange(conversationCreatedAt_, conversation->CreationTime).value_or(conversation->CreationTime) !=
          conversation->CreationTime) {  // a new conversation: message ids start at 1 again
    onlyCatchesUp = false;
    // `show` never lowers this id. Without the reset, an old 500 would outlive a new conversation
    // whose last id is 3, and `MarkAllMessagesRead` would send 500.
    LastChatMessageId = 0;
    Players.Clear();
    Messages.Clear();
  }
  // A full fetch that finds no conversation still counts as a success and shows an empty list; a
  // catch-up then leaves the list alone.
  if (!onlyCatchesUp) {
    show(conversation);
  } else if (conversation) {
    addMissed(*conversation);
  }
}

ChatMessagePtr ChatModel::toChatMessage(const Message& message) const {
  return std::make_shared<const ChatMessage>(
      ChatMessage{.Sender = message.Pid,
                  .Text = ChatManager::ParseConversationProfanity(message.Text.value_or(""), nullptr),
                  .Metadata = message.Meta,
                  .CreationTime = message.CreationTime,
                  .Id = message.MessageId,
                  .ConversationId = ConversationId});
}

// Builds the whole list from the service's answer, which is null if there is no such conversation,
// and joins to it what the channel delivered during the request.
void ChatModel::show(const sdk::Conversation* conversation) {
  std::vector<ChatMessagePtr> messages;
  int64_t last = 0;
  int32_t unread = 0;
  if (conversation) {
    for (const auto& [player, since] : conversation->Subscribers) Players.Add(player);
    const auto& allMessages = conversation->Messages;
    for (size_t i = 0; i < allMessages.size(); ++i) {
      if (isHidden(allMessages[i])) continue;
      messages.push_back(toChatMessage(allMessages[i]));
      // The unread messages are the last ones of the answer: with 10 messages and 3 unread,
      // indices 7 to 9 count, except hidden ones. The signed casts matter if more are unread than
      // were fetched: 75 - 100 gives -25, so all count, where an unsigned result would wrap.
      if (static_cast<int64_t>(i) >= static_cast<int64_t>(allMessages.size()) - conversation->UnreadMessages) ++unread;
    }
    // Hidden messages count here too, so the id covers everything in the answer.
    if (!allMessages.empty()) last = allMessages.back().MessageId;
  }
  // Messages of the same time keep the service's order.
  std::stable_sort(messages.begin(), messages.end(), [](const auto& a, const auto& b) { return *a < *b; });
  for (const ChatMessagePtr& live : Messages) {  // messages that arrived after the service's answer
    // Already in the answer, or an error entry, whose id is 0.
    if (live->Id <= last) continue;
    messages.push_back(live);
    if (!isOwn(live->Sender)) ++unread;
  }
  // Drops the oldest: of 80 messages, the first 5 go.
  if (std::ssize(messages) > kMaxMessages) messages.erase(messages.begin(), messages.end() - kMaxMessages);
  LastChatMessageId = std::max(last, LastChatMessageId);
  Messages.Clear();
  UnreadMessages.SetValue(unread);
  Messages.AddRange(messages);
  ChatDataFetched.raise();
  LastFetchSucceeded.SetValue(true);
}

// Replaces the whole list by one error entry. Its id stays 0, so `show` drops it once a fetch
// succeeds.
void ChatModel::showFailure() {
  Messages.Clear();
  Messages.Add(std::make_shared<const ChatMessage>(
      ChatMessage{.Sender = localPlayer_.Value(),
                  .Text = "Failed to fetch chat :(",  // for external callers; players see "Chat_Offline"
                  .Metadata = ChatMessage::Meta(ChatMessage::MessageType::ConnectFailed),
                  .CreationTime = base::utcNow()}));
  // Set before the event, so that a handler may call `RetryFetch`, which refuses while this is
  // true.
  LastFetchSucceeded.SetValue(false);
  ChatFetchFailed.raise();
}

// Sends each message down the same path as a live event. Known ids are skipped there, and a
// message withdrawn during the gap is taken out of the list.
void ChatModel::addMissed(const sdk::Conversation& conversation) {
  for (const Message& message : conversation.Messages) {
    if (isHidden(message))
      Deleted(message.MessageId);
    else
      Received(message);
  }
  ChatDataFetched.raise();
}

// ---- events of the channel ----------------------------------------------------------------------------------------

// Also takes missed messages, and those that the channel repeats after a reconnection: each has its place by its id.
void ChatModel::Received(const Message& message) {
  const int64_t id = message.MessageId;
  if (isHidden(message) || (id > 0 && find(id) >= 0)) return;
  const auto& items = Messages.Items();
  // The place is before the first larger id: with 4, 7 and 9 in the list, 8 gets index 2. A
  // message without an id goes to the end.
  const auto later = std::find_if(items.begin(), items.end(), [&](const auto& m) { return id > 0 && m->Id > id; });
  const auto index = static_cast<int32_t>(later - items.begin());
  if (index == 0 && Messages.Count() >= kMaxMessages) return;  // older than the list's limit
  LastChatMessageId = std::max(LastChatMessageId, id);
  // Must come before the insertion, since `firstUnread` counts back through the present list. A
  // late message that lands among the read ones counts as read.
  if (!isOwn(message.Pid) && index >= firstUnread()) UnreadMessages.SetValue(UnreadMessages.Value() + 1);
  Players.Add(message.Pid);
  if (index == Messages.Count())
    Messages.Add(toChatMessage(message));
  else
    Messages.Insert(index, toChatMessage(message));
  if (Messages.Count() > kMaxMessages) Messages.RemoveAt(0);
}

int32_t ChatModel::find(int64_t id) const {
  for (int32_t i = Messages.Count(); i-- > 0;) {
    if (Messages[i]->Id == id) return i;
  }
  return -1;
}

// The end of the list if all messages are read. The player's own ones are not counted.
int32_t ChatModel::firstUnread() const {
  int32_t index = Messages.Count();
  for (int32_t left = UnreadMessages.Value(); left > 0 && index > 0;) {
    if (!isOwn(Messages[--index]->Sender)) --left;
  }
  return index;
}

void ChatModel::Deleted(int64_t id) {
  const int32_t index = find(id);
  if (index < 0) return;
  // Worked out before the removal, which would shift the positions.
  const bool wasUnread = !isOwn(Messages[index]->Sender) && index >= firstUnread();
  Messages.RemoveAt(index);
  if (wasUnread) UnreadMessages.SetValue(UnreadMessages.Value() - 1);
}

void ChatModel::Edited(const Message& message) {
  // A removal by `RemoveMessage` also comes as an edit, with the mark in its metadata.
  if (isHidden(message)) return Deleted(message.MessageId);
  setMetadata(message.MessageId, message.Meta);
}

void ChatModel::setMetadata(int64_t id, base::Value metadata) {
  const int32_t index = find(id);
  if (index < 0) return;
  // Entries are shared and const, so a changed copy takes the old one's place; whoever holds the
  // old pointer keeps the old state.
  ChatMessage edited = *Messages[index];
  edited.Metadata = std::move(metadata);
  Messages.Set(index, std::make_shared<const ChatMessage>(std::move(edited)));
}

// ---- actions of the player ----------------------------------------------------------------------------------------

void ChatModel::MarkAllMessagesRead() {
  UnreadMessages.SetValue(0);
  // Without a known id there is nothing to report, and only the local count is cleared.
  if (LastChatMessageId > 0)
    sdk::LogExceptions(service_->MarkRead(ConversationId, LastChatMessageId, sdk::FilterAttribute::Unread));
}

bool ChatModel::IsFirstUnreadMessage(int32_t index) const {
  return UnreadMessages.Value() >= 1 && firstUnread() == index;
}

base::Task<ChatModel::MessageResult> ChatModel::SendMessage(std::string text, base::Value metadata,
                                                            std::string language) {
  // Nothing is added to the list here, even on success; the message shows up through `Received`.
  if (!LastFetchSucceeded.Value())
    return base::finished(
        MessageResult::Error(sdk::ConversationMessageError::PreconditionFailure, "Conversation service not connected"));
  return service_->Message({.ConversationId = ConversationId,
                            .Text = std::move(text),
                            .ProfanityFilterLanguage = std::move(language),
                            .MetaData = std::move(metadata)});
}

void ChatModel::RemoveMessage(const ChatMessage& message) {
  if (!message.Metadata.isMap()) return;
  base::Value metadata = message.Metadata;
  metadata.asMap().set(ChatMessage::kMetadataKeyRemoveMessage, true);
  sdk::LogExceptions(service_->EditMessage(message.ConversationId, message.Id, metadata));
  // Marks the local entry at once without waiting for the service. It stays in the list until
  // `Edited` or a catch-up brings the marked message.
  setMetadata(message.Id, metadata);
}

base::Task<sdk::Result<sdk::ConversationReadError>> ChatModel::BlockUser(sdk::Pid player) {
  return service_->IgnoreUsers({player});
}

base::Task<sdk::Result<sdk::ConversationReadError>> ChatModel::UnblockUser(sdk::Pid player) {
  return service_->AcknowledgeUsers({player});
}

base::Task<std::optional<std::vector<sdk::Pid>>> ChatModel::GetBlockedUsers() {
  const auto request = service_->GetIgnoredUsers();
  // After this wait only local values are used, no members of the model.
  const auto ignored = co_await request.inlined();
  if (!ignored.IsSuccessful()) co_return std::nullopt;
  co_return ignored.SuccessValue();
}

base::Task<ChatModel::MessageResult> ChatModel::ReportMessage(const ChatMessage& message) {
  return service_->ReportMessage(
      {.ConversationId = ConversationId, .MessageId = message.Id, .CategoryCodes = sdk::ReportCategoryCode::Other});
}

base::Task<sdk::ConversationResult> ChatModel::ReportUser(sdk::Pid player) {
  return service_->ReportUsers(
      {.ConversationId = ConversationId, .OffensivePids = {player}, .CategoryCodes = sdk::ReportCategoryCode::Other});
}

}  // namespace game
