// Two players chat through the real services, over connections that break.
#include <gtest/gtest.h>

#include "backend/services/table.h"
#include "sdk/services/conversation/conversation_client.h"
#include "sdk/services/conversation/responses.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/connection/online_player.h"

namespace sdk {
namespace {

using base::Value;

// Adds the chat service and its notifier to an online player and records the texts that arrive.
// The handler keeps a pointer to this object, so a player must stay where it was constructed.
struct Player : kit::OnlinePlayer {
  Player(backend::Backend& backend, int64_t number, Transport transport = Transport::Tcp)
      : OnlinePlayer(backend, number, transport) {
    notifier = std::make_shared<TesselConversationNotifier>(channel->Client());
    chat = std::make_shared<ConversationService>(connection.client);
    // A message without text is recorded as an empty string, so the number of entries still equals
    // the number of messages that arrived.
    messageSubscription = notifier->ChatMessageReceived.on([this](const ConversationMessageEventArgs& event) {
      receivedTexts.push_back(event.Message.Text.value_or(""));
    });
  }
  // Sends to "room", which the player must have joined, with the English profanity filter on. Just
  // success or failure is returned, so a test that needs the error has to call the service itself.
  bool sendText(const std::string& text, Value meta = Value::map({{"MessageType", 1}})) {
    return wait(chat->Message({.ConversationId = "room",
                               .Text = text,
                               .ProfanityFilterLanguage = "en",
                               .MetaData = std::move(meta)}))
        .IsSuccessful();
  }

  std::shared_ptr<ConversationNotifierBase> notifier;
  std::shared_ptr<ConversationServiceBase> chat;
  base::Subscription messageSubscription;
  std::vector<std::string> receivedTexts;
};

// The players use different transports and take turns as senders, and each is expected to receive
// all lines, including those they sent themselves.
TEST(Chat, DeliversEachMessageOnceAndInOrder) {
  sdk::Config::SetCurrent(std::make_shared<sdk::Config>());  // connections break on purpose
  backend::Backend backend({.seedCitizens = false}, backend::allServices());
  Player ada(backend, 20000000001), ben(backend, 20000000002, Player::Transport::WebSocket);
  // Both must have joined before the first line is sent, or the one who came later would miss it.
  for (Player* player : {&ada, &ben}) {
    const auto joined = player->wait(player->chat->Join({.ConversationId = "room"}));
    ASSERT_TRUE(joined.IsSuccessful());
  }
  std::vector<std::string> lines;
  for (int i = 0; i < 30; ++i) {
    if (i % 5 == 4) backend.fault("realtime", "drop");
    if (i % 7 == 3) backend.fault("conversation", "cut");  // the answer is lost, so the message is sent again
    lines.push_back("line " + std::to_string(i));
    // Ada sends the odd lines and Ben the even ones. Each line is also its own guid, so no two
    // messages share one, while a repeated sending carries the same one again.
    ASSERT_TRUE((i % 2 ? ada : ben).sendText(lines.back(), Value::map({{"MessageType", 1}, {"guid", lines.back()}})));
  }
  for (Player* player : {&ada, &ben}) {
    // Reaching 30 texts just ends the wait; the comparison after it finds a line that came twice,
    // is missing or is out of order.
    player->until([&] { return player->receivedTexts.size() >= lines.size(); });
    EXPECT_EQ(player->receivedTexts, lines);
  }
}

TEST(Chat, LetsPlayersChooseWhatTheyRead) {
  backend::Backend backend({.seedCitizens = false}, backend::allServices());
  Player ada(backend, 20000000001), ben(backend, 20000000002), cleo(backend, 20000000003);
  int joinCount = 0;
  // Ada listens before anyone joins, because the count of three includes her own joining.
  const base::Subscription joining = ada.notifier->PlayerSubscribed.on([&](const auto&) { ++joinCount; });
  for (Player* player : {&ada, &ben, &cleo}) player->wait(player->chat->Join({.ConversationId = "room"}));
  ada.until([&] { return joinCount == 3; });
  EXPECT_TRUE(ada.sendText("well, shit!"));
  // Each call asks the service again, for at most 75 messages and the unread count. The
  // conversation is returned as a copy, since the result that owns it is gone when the lambda
  // ends.
  const auto room = [](Player& player) {
    const auto attributes = FilterAttribute::Messages | FilterAttribute::Unread;
    return *player.wait(player.chat->Get({"room"}, attributes, {}, conversation::Range{.Limit = 75}))
                .SuccessValue()
                .at("room");
  };
  Conversation conversation = room(ben);
  ASSERT_EQ(conversation.Messages.size(), 1u);
  // The filter puts one asterisk for each letter of the masked word and leaves the rest of the
  // text alone.
  EXPECT_EQ(conversation.Messages[0].Text, "well, ****!");
  EXPECT_GT(conversation.Messages[0].CreationTime.ticks, 0);
  EXPECT_EQ(conversation.UnreadMessages, 1);
  EXPECT_EQ(room(ada).UnreadMessages, 0) << "players know their own messages";
  // The number 99 lies far beyond the single message in the room. It clears the count now but must
  // not cover messages that are sent later, as the last unread check shows.
  EXPECT_TRUE(ben.wait(ben.chat->MarkRead("room", 99, FilterAttribute::Unread)).IsSuccessful());
  EXPECT_EQ(room(ben).UnreadMessages, 0);

  // A withdrawn message keeps its place; only its author may withdraw it.
  const Value removal = Value::map({{"MessageType", 1}, {"remove", true}});
  EXPECT_EQ(ben.wait(ben.chat->EditMessage("room", 1, removal)).ErrorValue(),
            ConversationMessageError::WriteAccessDenied);
  EXPECT_TRUE(ada.wait(ada.chat->EditMessage("room", 1, removal)).IsSuccessful());
  // The message is still the first in the list and carries the mark in its metadata, so later
  // messages do not move up.
  EXPECT_TRUE(room(ben).Messages[0].Meta["remove"].asBool());

  EXPECT_TRUE(ben.wait(ben.chat->IgnoreUsers({ada.pid})).IsSuccessful());
  EXPECT_EQ(ben.wait(ben.chat->GetIgnoredUsers()).SuccessValue(), std::vector{ada.pid});
  ada.sendText("can you hear me?");
  // The service still hands out the message of an ignored player when the room is read, marked as
  // such; it is the notifier that must not report it.
  EXPECT_EQ(room(ben).Messages.back().Visibility, MessageVisibility::UserIgnored);
  EXPECT_TRUE(cleo.sendText("good night"));
  // Cleo's message was sent after the ignored one. Once it has arrived, the ignored one would have
  // been there too, so its absence can be checked without a fixed delay. The two texts are "well,
  // ****!" and "good night".
  ben.until([&] { return !ben.receivedTexts.empty() && ben.receivedTexts.back() == "good night"; });
  EXPECT_EQ(ben.receivedTexts.size(), 2u) << "messages from ignored players must not arrive";
  // Both messages sent since MarkRead count, the one from the ignored player included.
  EXPECT_EQ(room(ben).UnreadMessages, 2) << "new messages are unread, whatever the device has marked";

  EXPECT_EQ(ben.wait(ben.chat->Get({.ConversationId = "nowhere"})).ErrorValue(),
            ConversationReadError::ConversationDoesNotExist);
  EXPECT_EQ(ben.wait(ben.chat->Subscribe("room", ada.pid)).ErrorValue(), ConversationReadError::PreconditionFailure)
      << "players can only subscribe themselves";
}

TEST(Chat, AnswersEveryKindOfRequest) {
  backend::Backend backend({.seedCitizens = false}, backend::allServices());
  Player ada(backend, 20000000001), ben(backend, 20000000002);
  const auto succeeds = [](const Player& player, const auto& task) { return player.wait(task).IsSuccessful(); };
  ConversationServiceBase &ofAda = *ada.chat, &ofBen = *ben.chat;

  // Ben's handlers append to one string, so a single comparison checks which events came, how
  // often and in which order.
  std::string invited;  // what Ben hears
  bool hasAccepted = false;
  base::Subscriptions subscriptions;
  subscriptions += ben.notifier->InvitationReceived.on(
      [&](const conversation::IncomingInvitation& by) { invited += by.Sender == ada.pid ? "yes " : "by a stranger "; });
  subscriptions += ben.notifier->InvitationCancelled.on([&](const auto&) { invited += "no "; });
  subscriptions += ben.notifier->ConversationEdited.on([&](const auto&) { invited += "edited"; });
  subscriptions += ada.notifier->InvitationAccepted.on([&](const auto&) { hasAccepted = true; });

  conversation::CreateParameters club{.ConversationId = "club", .AccessType = AccessType::Private};
  // These rights alone do not let Ben into a private conversation; his attempt to join below still
  // fails while the invitation is pending.
  club.Permissions.set(ben.pid, Permission::Read | Permission::Write);
  EXPECT_TRUE(succeeds(ada, ofAda.Create(club)));
  EXPECT_TRUE(ada.wait(ofAda.Invite("club", {ben.pid})).SuccessValue().InviteSentPids.contains(ben.pid));
  EXPECT_EQ(ada.wait(ofAda.GetOutgoingPendingInvites()).SuccessValue().at(0).Receiver, ben.pid);
  EXPECT_EQ(ben.wait(ofBen.GetIncomingPendingInvites()).SuccessValue().at(0).Sender, ada.pid);
  EXPECT_FALSE(succeeds(ben, ofBen.Join({.ConversationId = "club"}))) << "the invitation must be accepted first";
  // A cancelled invitation must not stand in the way of a new one, and neither must a declined
  // one, so Ben is invited three times in all.
  EXPECT_TRUE(succeeds(ada, ofAda.CancelInvite("club", {ben.pid})));
  EXPECT_TRUE(succeeds(ada, ofAda.Invite("club", {ben.pid})));
  Pid declining;
  const auto declined = ada.notifier->InvitationDeclined.on(
      [&](const conversation::OutgoingInvitation& invitation) { declining = invitation.Receiver; });
  EXPECT_TRUE(succeeds(ben, ofBen.DeclineInvite("club")));
  // The event reaches Ada through her channel, separately from the answer to Ben's call, so the
  // test has to wait for it before going on.
  ada.until([&] { return declining == ben.pid; });
  EXPECT_TRUE(ben.wait(ofBen.GetIncomingPendingInvites()).SuccessValue().empty());
  EXPECT_TRUE(succeeds(ada, ofAda.Invite("club", {ben.pid})));
  EXPECT_TRUE(succeeds(ben, ofBen.AcceptInvite("club")));
  ada.until([&] { return hasAccepted; });
  // The word is masked although the language given is not English, as the last message read below
  // shows.
  EXPECT_TRUE(succeeds(
      ada, ofAda.Message({.ConversationId = "club", .Text = "hello, shit", .ProfanityFilterLanguage = "zh-cht"})));
  // These two and the club make up Ada's three conversations, which the pages below divide into
  // two and one.
  EXPECT_TRUE(succeeds(ada, ofAda.Create({})) && succeeds(ada, ofAda.Create({}))) << "the service chooses their ids";
  const auto talks = ben.wait(ofBen.GetSubscribedConversations({})).SuccessValue();
  ASSERT_EQ(talks.size(), 1u) << "only his own";
  EXPECT_EQ(talks.at("club").LastMessage.Text, "hello, ****");
  // Numbering starts at 1 in a conversation; the report further down refers to this message by
  // that number.
  EXPECT_EQ(talks.at("club").LastMessage.MessageId, 1);
  // Pages are counted from 0, and the last one may be shorter than the page size.
  for (const int32_t page : {0, 1})  // of three conversations
    EXPECT_EQ(ada.wait(ofAda.GetSubscribedConversations({.PageNumber = page, .PageSize = 2})).SuccessValue().size(),
              page == 0 ? 2u : 1u);
  EXPECT_TRUE(succeeds(ada, ofAda.EditMeta({.ConversationId = "club", .MetaData = Value::map({{"topic", "rain"}})})));
  // Ben is a member with the right to write, which is not enough to edit the metadata.
  EXPECT_FALSE(succeeds(ben, ofBen.EditMeta({.ConversationId = "club"}))) << "only the founder manages it";
  ben.until([&] { return invited.ends_with("edited"); });
  // Invited, cancelled, invited, declined, invited and accepted, then edited: declining and
  // accepting add no word here, because Ada hears of those.
  EXPECT_EQ(invited, "yes no yes yes edited");

  EXPECT_TRUE(ben.wait(ofBen.GetSupportedLanguages()).SuccessValue().contains("de"));
  // The request succeeds but holds no language until one has been set.
  EXPECT_FALSE(ben.wait(ofBen.GetUserLanguage()).SuccessValue());
  EXPECT_EQ(ben.wait(ofBen.SetUserLanguage("de")).SuccessValue(), "de");
  EXPECT_TRUE(ben.wait(ofBen.SetUserTranslationStatus(true)).SuccessValue());
  EXPECT_TRUE(ben.wait(ofBen.GetUserTranslationStatus()).SuccessValue());

  EXPECT_TRUE(succeeds(
      ben, ofBen.ReportMessage({.ConversationId = "club", .MessageId = 1, .CategoryCodes = ReportCategoryCode{1}})));
  EXPECT_TRUE(succeeds(ben, ofBen.ReportUsers({.ConversationId = "club", .OffensivePids = {ada.pid}})));
  // The report on a message and the report on a player are both kept with the conversation
  // service.
  EXPECT_EQ(backend.received("conversation").size(), 2u);
  EXPECT_TRUE(succeeds(ada, ofAda.HideUsers("club", {ben.pid})));
  EXPECT_TRUE(succeeds(ada, ofAda.ShowUsers("club", {ben.pid})));
  EXPECT_TRUE(succeeds(ben, ofBen.IgnoreUsers({ada.pid})));
  // Acknowledging takes back the ignoring, so the list must be empty again.
  EXPECT_TRUE(succeeds(ben, ofBen.AcknowledgeUsers({ada.pid})));
  EXPECT_TRUE(ben.wait(ofBen.GetIgnoredUsers()).SuccessValue().empty());
  EXPECT_EQ(ada.wait(ofAda.RemoveUsers("club", {ben.pid})).SuccessValue().RemovedPids, std::vector{ben.pid});
  EXPECT_FALSE(succeeds(ben, ofBen.Message({.ConversationId = "club", .Text = "still here"})));

  // Created without an access type, this conversation can be joined directly, unlike the club, and
  // joining must also use up the pending invitation.
  EXPECT_TRUE(succeeds(ada, ofAda.Create({.ConversationId = "square"})));
  EXPECT_TRUE(succeeds(ada, ofAda.Invite("square", {ben.pid})));
  EXPECT_TRUE(succeeds(ben, ofBen.Join({.ConversationId = "square"})));
  EXPECT_TRUE(ben.wait(ofBen.GetIncomingPendingInvites()).SuccessValue().empty()) << "he has joined without it";
}

TEST(Chat, ChecksTheServicesAnswers) {
  backend::Backend backend({.seedCitizens = false}, backend::allServices());
  // The reader needs a client that is logged in, because it separates this player's unread count
  // from those of the others.
  const Player ada(backend, 20000000001);
  const auto room = [&](const char* part, Value is) {
    return conversation::responses::ConversationIn(ada.connection.client, Value::map({{part, std::move(is)}}));
  };
  // A subscriber whose value is not a number is left out, and the other two are kept.
  EXPECT_EQ(room("subscribers", Value::map({{"5", 1}, {"6", 1}, {"7", "never"}}))->Subscribers.size(), 2u);
  // "5" and "05" are the same player, and one player listed twice makes the whole answer invalid.
  EXPECT_THROW(room("subscribers", Value::map({{"5", 1}, {"05", 2}})), base::Error);
  // Ada's own count is accepted as text. Among the others 3 and 9 are valid, so the highest is 9;
  // "many" and 10.5 are passed over, or 10.5 would have raised it.
  const ConversationPtr read =
      room("unread", Value::map({{"20000000001", "7"}, {"5", 3}, {"6", 9}, {"7", "many"}, {"8", 10.5}}));
  EXPECT_EQ(read->UnreadMessages, 7);
  EXPECT_EQ(read->MaxUnreadMessagesOtherSubscribers, 9);
  EXPECT_EQ(room("unread", Value::map({{"20000000001", 7}}))->MaxUnreadMessagesOtherSubscribers, 0);
  // A null is treated more strictly than an odd value: it throws instead of being skipped.
  EXPECT_THROW(room("unread", Value::map({{"5", Value()}})), base::Error);

  const auto removed = [](Value players) {
    return conversation::responses::RemovedPlayersIn(Value::map({{"removedQIDs", std::move(players)}}));
  };
  const Pid five(int64_t{5}), six(int64_t{6});
  // Numbers and text are both accepted as ids, and order and repetitions are kept as they came.
  EXPECT_EQ(removed(Value::list({"6", 5, "6"})), (std::vector{six, five, six}));
  EXPECT_THROW(removed(Value::list({"6", Value()})), base::Error);
}

// What the channel reports about a room, without a server.
struct ExposedNotifier : ConversationNotifierCommon {
  using ConversationNotifierCommon::ProcessConversationCommand;
};

TEST(Chat, FollowsARoomThatWasCreatedAgain) {
  ExposedNotifier notifier;
  std::vector<int64_t> received;
  const auto subscription = notifier.ChatMessageReceived.on(
      [&](const ConversationMessageEventArgs& event) { received.push_back(event.Message.MessageId); });
  // Feeds one command straight into the notifier, as if the channel had delivered it, with the
  // message number and time that decide whether it is reported.
  const auto receive = [&](const char* type, int64_t id, int64_t time) {
    notifier.ProcessConversationCommand(Value::map(
        {{"type", type}, {"conversationID", "room"}, {"actor", "5"}, {"messageID", id}, {"timestamp", time}}));
  };
  receive("message", 5, 100);
  receive("message", 5, 100);  // repeated after a lost connection
  // Lower in number and older in time, yet not seen before, so it must be reported; just the exact
  // repetition above is dropped.
  receive("message", 4, 90);   // overtaken by the newer one
  std::vector<int64_t> deleted;
  const auto losing = notifier.MessageDeleted.on(
      [&](const ConversationMessageEventArgs& event) { deleted.push_back(event.Message.MessageId); });
  receive("deleteMessage", 5, 150);
  EXPECT_EQ(deleted, std::vector<int64_t>{5});
  receive("message", 1, 200);  // the services have lost the room
  // A new room starts its numbers again, so the notifier has to forget what it has seen. Without
  // that, the next message 1 with time 200 would pass for a repetition of the one before.
  receive("create", 0, 200);
  receive("message", 1, 200);
  // Of the five messages before this line, the second 5 is missing and both 1s are present.
  EXPECT_EQ(received, (std::vector<int64_t>{5, 4, 1, 1}));
  const Value anonymous = Value::map({{"type", "message"}, {"conversationID", "room"}, {"actor", Value()}});
  EXPECT_THROW(notifier.ProcessConversationCommand(anonymous), base::Error);
  // The command without an actor must throw before any handler has been called, so the number
  // stays at four.
  EXPECT_EQ(received.size(), 4u);

  std::vector<Pid> kicked;
  const auto kicking =
      notifier.PlayersKicked.on([&](const PlayersKickedEventArgs& event) { kicked = event.KickedPlayers; });
  // The null between the two players is skipped here, whereas the list of removed players in an
  // answer throws on one.
  const Value kick = Value::map({{"type", "removedPlayersFromChat"},
                                 {"conversationID", "room"},
                                 {"actor", "5"},
                                 {"qid", Value::list({"5", Value(), "9"})}});
  notifier.ProcessConversationCommand(Value::map({{"msg", kick}}));  // some commands are nested
  EXPECT_EQ(kicked, (std::vector{Pid(int64_t{5}), Pid(int64_t{9})}));
}

}  // namespace
}  // namespace sdk
