// Two devices in the team's chat, while connections break, servers restart and devices sleep.
#include <gtest/gtest.h>

#include <latch>

#include "backend/services/chat.h"
#include "backend/services/table.h"
#include "base/io/files.h"
#include "base/tasks/clock.h"
#include "game/neighbours/chat/chat_manager.h"
#include "sdk/services/conversation/conversation_client.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/connection/online_player.h"

namespace game {
namespace {

using base::Value;
using sdk::conversation::Message;
// All devices and models below join this one conversation.
constexpr const char* kTeam = ChatManager::kTempTallmastConversationId;

// One player's phone with its own connection and chat. The constructor returns once the first
// fetch has succeeded, so a test starts from a loaded chat and can count messages from there.
struct Device : kit::OnlinePlayer {
  Device(backend::Backend& backend, int64_t number) : OnlinePlayer(backend, number) {
    // A new session may follow a gap in which messages were missed, so the chats ask for them each
    // time.
    sessionSubscription = channel->Client()->SessionEstablished.on([this](const auto&) { chats.CatchUp(); });
    until([&] { return chat.LastFetchSucceeded.Value(); });
  }
  std::vector<std::string> messageTexts() const {
    std::vector<std::string> texts;
    for (const ChatMessagePtr& message : chat.Messages) texts.push_back(message->Text);
    return texts;
  }
  void sendText(const std::string& text) {
    // Waits for the server's answer, so messages sent one after the other keep their order.
    EXPECT_TRUE(wait(chat.SendMessage(text, ChatMessage::Meta(ChatMessage::MessageType::Chat), "en")).IsSuccessful());
  }
  // The order of the members matters: the manager is built from self, and the reference to the
  // chat from the manager. The subscription comes last and so is destroyed first, before the chats
  // that its callback uses.
  const Observable<sdk::Pid> self{pid};
  ChatManager chats{self, std::make_shared<sdk::ConversationService>(connection.client),
                    std::make_shared<sdk::TesselConversationNotifier>(channel->Client())};
  ChatModel& chat = *chats.GetChat(kTeam);
  base::Subscription sessionSubscription;
};

TEST(TeamChat, SurvivesBrokenLinesRestartsAndANightsSleep) {
  sdk::Config::SetCurrent(std::make_shared<sdk::Config>());
  base::TempFolder folder;
  // The folder outlives the server object, so a second server with the same options finds what the
  // first one stored.
  backend::Options options{.folder = folder.path(), .seedCitizens = false};
  std::optional<backend::Backend> backend(std::in_place, options, backend::allServices());
  // The restarted server must listen at the same address, because the devices go on using the one
  // they know.
  options.address = backend->address();
  Device ada(*backend, 20000000001), ben(*backend, 20000000002);

  std::vector<std::string> messages;
  // Also notes the text as expected. The list must not be empty when everybodyKnows is called, as
  // that reads its last entry.
  const auto say = [&](Device& sender, const std::string& text) {
    sender.sendText(text);
    messages.push_back(text);
  };
  // A chat keeps at most kMaxMessages, so just the tail of the expected list is compared. It first
  // waits for the newest text and then compares the whole list, which also finds gaps, duplicates
  // and a wrong order.
  const auto everybodyKnows = [&](const char* after) {
    const std::vector<std::string> last(messages.end() - std::min<ptrdiff_t>(messages.size(), ChatModel::kMaxMessages),
                                        messages.end());
    for (const Device* device : {&ada, &ben}) {
      device->until([&] { return !device->messageTexts().empty() && device->messageTexts().back() == last.back(); });
      EXPECT_EQ(device->messageTexts(), last) << after;
    }
  };
  for (int i = 0; i < 6; ++i) say(i % 2 ? ada : ben, "line " + std::to_string(i));
  everybodyKnows("a talk");
  EXPECT_EQ(ben.chat.UnreadMessages.Value(), 3) << "only the other player's messages count";
  ben.chat.MarkAllMessagesRead();

  backend.reset();  // in the middle of the conversation
  EXPECT_FALSE(
      ada.wait(ada.chat.SendMessage("nobody hears this", Value::map({{"MessageType", 1}}), "en")).IsSuccessful());
  backend.emplace(options, backend::allServices());
  // The new server object has to be given the devices' tokens again before it can accept them.
  for (const Device* device : {&ada, &ben}) device->addToken(*backend);
  say(ada, "there we are again");  // before the connection is back
  everybodyKnows("a restart");
  // Just the line after the restart is unread, so the read mark set before it still holds.
  EXPECT_EQ(ben.chat.UnreadMessages.Value(), 1);

  // Ben's device sleeps; the town talks all night, more than the server would repeat.
  backend->fault("realtime", "drop");
  // These 130 messages are more than the 75 a chat keeps, so nothing from the evening remains in
  // the expected list. A third player writes them directly on the server, without a device.
  for (int i = 0; i < 130; ++i) {
    messages.push_back("night " + std::to_string(i));
    backend->loop().call([&] {
      backend->find<backend::Chat>()->sendMessage("20000000003", kTeam, messages.back(),
                                                  Value::map({{"MessageType", 1}}));
    });
  }
  say(ada, "good morning");
  everybodyKnows("a night");
  const std::string lostText = ada.chat.Messages[40]->Text;
  ada.chat.Deleted(ada.chat.Messages[40]->Id);  // as if this message had been lost on its way
  ada.chats.CatchUp();
  // Waits for exactly one copy: catching up must fill the gap and not add the text twice.
  ada.until([&] { return std::ranges::count(ada.messageTexts(), lostText) == 1; });
  everybodyKnows("a lost message");
  sdk::conversation::Message repeated{.MessageId = ada.chat.Messages[40]->Id, .Text = lostText};
  repeated.Pid = sdk::Pid(int64_t{20000000003});
  repeated.Meta = Value::map({{"MessageType", 1}});
  ada.chat.Deleted(repeated.MessageId);
  // The message is older than the last ones, so it must return to its old place and not to the
  // end; the comparison below checks the order.
  ada.chat.Received(repeated);  // the channel repeats messages after a reconnection
  everybodyKnows("a repeated message");

  ada.chat.MarkAllMessagesRead();
  // Every try builds a fresh device for the same player, which knows nothing but what the server
  // tells it. The read mark must therefore have reached the server.
  ada.until([&] { return Device(*backend, 20000000001).chat.UnreadMessages.Value() == 0; });  // also after a restart
}

TEST(TeamChat, ContinuesWhenTheServicesHaveLostIt) {
  sdk::Config::SetCurrent(std::make_shared<sdk::Config>());
  // No folder is given here, unlike in the test above, and the second server starts with an empty
  // conversation.
  backend::Options options{.seedCitizens = false};
  std::optional<backend::Backend> backend(std::in_place, options, backend::allServices());
  options.address = backend->address();
  Device ada(*backend, 20000000001), ben(*backend, 20000000002);
  for (const char* text : {"one", "two", "three"}) ada.sendText(text);
  for (const Device* device : {&ada, &ben}) device->until([&] { return device->chat.Messages.Count() == 3; });
  backend.reset();
  backend.emplace(options, backend::allServices());
  for (const Device* device : {&ada, &ben}) device->addToken(*backend);
  // The devices must drop their three messages, since the server no longer has them.
  for (const Device* device : {&ada, &ben}) device->until([&] { return device->chat.Messages.Count() == 0; });
  ada.sendText("anybody here?");
  ben.until([&] { return ben.messageTexts() == std::vector<std::string>{"anybody here?"}; });
  // The new server counts from 1 again, so the device's last id has to go back as well after three
  // older messages.
  EXPECT_EQ(ben.chat.LastChatMessageId, 1);
  // Ada removes her own line, using Ben's copy of it, and it must vanish on his device too.
  ada.chat.RemoveMessage(*ben.chat.Messages[0]);
  ben.until([&] { return ben.messageTexts().empty(); });
}

TEST(TeamChat, OpensOnceThePlayerIsLoggedIn) {
  sdk::Config::SetCurrent(std::make_shared<sdk::Config>());
  backend::Backend backend({.seedCitizens = false}, backend::allServices());
  Device ada(backend, 20000000001);
  ada.sendText("hello");
  // An empty id stands for a player who is not logged in. The manager has to wait with its fetch
  // until a real one is set.
  Observable<sdk::Pid> player{sdk::Pid()};
  const ChatManager chats(player, std::make_shared<sdk::ConversationService>(ada.connection.client), nullptr);
  const ChatModel& chat = *chats.GetChat(kTeam);
  EXPECT_FALSE(chat.LastFetchSucceeded.Value());
  player.SetValue(ada.pid);
  ada.until([&] { return chat.LastFetchSucceeded.Value(); });
  EXPECT_EQ(chat.Messages[0]->Text, "hello");
}

TEST(TeamChat, RecoversFromAnErrorByItself) {
  sdk::Config::SetCurrent(std::make_shared<sdk::Config>());
  backend::Backend backend({.seedCitizens = false}, backend::allServices());
  Device ada(backend, 20000000001);
  // The retry waits by this clock, so the test can jump ahead instead of sleeping.
  const auto clock = std::make_shared<base::ManualClock>();
  const base::Hold time = base::useClock(clock);
  // The second round shows that a retry is planned again after an earlier one has succeeded.
  for (int errors = 0; errors < 2; ++errors) {
    // The service goes on failing until the count is set to 0 below.
    backend.fault("conversation", "503", -1);
    ada.chat.Fetch();
    ada.until([&] { return !ada.chat.LastFetchSucceeded.Value(); });
    backend.fault("conversation", "503", 0);
    // One second past the waiting time, so the retry is due without another call to Fetch.
    clock->advance(ChatModel::kRetrySeconds + 1);
    ada.until([&] { return ada.chat.LastFetchSucceeded.Value(); });
  }
  EXPECT_EQ(ada.chat.Messages.Count(), 0) << "the last error is still in place";

  backend.fault("conversation", "503", -1);
  ada.chat.Fetch();
  ada.until([&] { return !ada.chat.LastFetchSucceeded.Value(); });
  backend.fault("conversation", "503", 0);
  // The clock is not moved this time, so the recovery comes from CatchUp and not from the planned
  // retry.
  ada.chats.CatchUp();  // the connection is back before the next try
  ada.until([&] { return ada.chat.LastFetchSucceeded.Value(); });
  for (const char* text : {"I am", "back"}) ada.sendText(text);  // meanwhile, any other fetch ends, too
}

TEST(TeamChat, KeepsMessagesThatArriveBeforeTheAnswerToAFetch) {
  sdk::Config::SetCurrent(std::make_shared<sdk::Config>());
  backend::Backend backend({.seedCitizens = false}, backend::allServices());
  Device ada(backend, 20000000001);
  // A model of its own, without a manager or notifier: messages reach it by Received in this test
  // or by a fetch.
  ChatModel chat(kTeam, std::make_shared<sdk::ConversationService>(ada.connection.client), ada.self);
  ada.until([&] { return chat.LastFetchSucceeded.Value(); });
  bool isFetched = false;
  const auto fetches = chat.ChatDataFetched.on([&] { isFetched = true; });
  std::latch arrived(1);
  // Blocks the server's loop, so the answer to the fetch cannot overtake the two messages. The
  // latch must be opened later, or the loop would stay stuck.
  backend.loop().post([&] { arrived.wait(); });  // the server answers only then
  chat.Fetch();
  Message early{.MessageId = 1, .Text = "Hello", .Meta = ChatMessage::Meta(ChatMessage::MessageType::Chat)};
  // Message 1 is from another player and message 2 from Ada herself.
  for (const sdk::Pid sender : {sdk::Pid(20000000002), ada.pid}) {
    early.Pid = sender;
    chat.Received(early);
    ++early.MessageId;
  }
  arrived.count_down();
  ada.until([&] { return isFetched; });
  // The server's answer knows neither message, but it must not wipe out what came in while it was
  // under way.
  EXPECT_EQ(chat.Messages.Count(), 2);
  EXPECT_EQ(chat.UnreadMessages.Value(), 1) << "the player's own message is not unread";
}

TEST(TeamChat, ShowsOnlyWhatIsMeantToBeRead) {
  sdk::Config::SetCurrent(std::make_shared<sdk::Config>());
  backend::Backend backend({.seedCitizens = false}, backend::allServices());
  Device ada(backend, 20000000001);
  const auto message = [](int64_t id, Value meta, int64_t sender = 20000000002) {
    Message result{.MessageId = id, .Text = std::to_string(id), .Meta = std::move(meta)};
    // A sender of 0 leaves the message without a player.
    if (sender > 0) result.Pid = sdk::Pid(sender);
    return result;
  };
  const Value plain = Value::map({{"MessageType", 1}}), gone = Value::map({{"MessageType", 1}, {"remove", true}});
  // In turn: no meta, a meta without a type, a message marked as removed, and one without a
  // sender. None of them may be shown or move the last id.
  const Message hidden[] = {message(1, {}), message(2, Value::map()), message(3, gone), message(4, plain, 0)};
  for (const Message& entry : hidden) ada.chat.Received(entry);
  EXPECT_EQ(ada.chat.Messages.Count(), 0);
  EXPECT_EQ(ada.chat.LastChatMessageId, 0);

  // Ids 10 to 85 are 76 messages, one more than fits, so 10 falls out and 11 becomes the first.
  // The repeated 85 must not push out another.
  for (int64_t id = 10; id < 10 + 76; ++id) ada.chat.Received(message(id, plain));
  ada.chat.Received(message(85, plain));  // received twice
  EXPECT_EQ(ada.messageTexts().front(), "11");
  EXPECT_EQ(ada.chat.Messages.Count(), 75);

  ada.chat.MarkAllMessagesRead();
  for (int64_t id = 90; id < 93; ++id) ada.chat.Received(message(id, plain));
  // Three new messages push out three old ones, so there are still 75 and the unread ones begin at
  // 75 - 3 = 72.
  EXPECT_TRUE(ada.chat.IsFirstUnreadMessage(72));
  // An edit that carries the removal mark works like a deletion.
  ada.chat.Edited(message(91, gone));
  ada.chat.Deleted(40);
  EXPECT_EQ(ada.chat.UnreadMessages.Value(), 2) << "deleted messages do not count";
  // Without 91 and the long read 40 there are 73 messages, two of them unread: 73 - 2 = 71.
  EXPECT_TRUE(ada.chat.IsFirstUnreadMessage(71));

  for (int i = 0; i < 2; ++i) ada.chat.Received(message(-1, plain));
  EXPECT_EQ(ada.chat.UnreadMessages.Value(), 4) << "messages without an id are not duplicates";

  // The player's own lines are never unread, wherever they are between the others.
  ada.chat.MarkAllMessagesRead();
  const int64_t own = 20000000001, other = 20000000002;
  for (const auto& [id, sender] : {std::pair{100, own}, {101, other}, {102, own}, {103, other}, {104, own}})
    ada.chat.Received(message(id, plain, sender));
  EXPECT_EQ(ada.chat.UnreadMessages.Value(), 2);
  // The last five are 100 to 104. The first unread one is 101, the fourth from the end, although
  // own lines follow it.
  EXPECT_TRUE(ada.chat.IsFirstUnreadMessage(ada.chat.Messages.Count() - 4));
  // Removing an own line must leave the count alone; removing the unread 101 lowers it to 1.
  ada.chat.Deleted(102);
  EXPECT_EQ(ada.chat.UnreadMessages.Value(), 2);
  ada.chat.Deleted(101);
  EXPECT_EQ(ada.chat.UnreadMessages.Value(), 1);
  // Now 100, 103 and 104 are last, so the unread 103 is second from the end.
  EXPECT_TRUE(ada.chat.IsFirstUnreadMessage(ada.chat.Messages.Count() - 2));

  Message marked = message(105, plain);
  marked.Text = "what a <profanity>mess</profanity>";
  ada.chat.Received(marked);
  EXPECT_EQ(ada.messageTexts().back(), "what a mess") << "the service's markup must not be shown";
}

TEST(TeamChat, KnowsWhomThePlayerHasBlocked) {
  sdk::Config::SetCurrent(std::make_shared<sdk::Config>());
  backend::Backend backend({.seedCitizens = false}, backend::allServices());
  Device ada(backend, 20000000001);
  const sdk::Pid ben(20000000002);
  using Players = std::vector<sdk::Pid>;
  EXPECT_TRUE(ada.wait(ada.chat.BlockUser(ben)).IsSuccessful());
  EXPECT_TRUE(ada.wait(ada.chat.GetBlockedUsers()) == Players{ben});
  EXPECT_TRUE(ada.wait(ada.chat.UnblockUser(ben)).IsSuccessful());
  EXPECT_TRUE(ada.wait(ada.chat.GetBlockedUsers()) == Players());
  backend.fault("conversation", "503", -1);
  // A failed request gives no list, which callers must tell apart from the empty list that the
  // unblocking above left.
  EXPECT_FALSE(ada.wait(ada.chat.GetBlockedUsers())) << "unknown, not nobody";
}

TEST(TeamChat, MasksMarkedWordsUnlessTheyAreAllowed) {
  struct Case {
    const char *text, *plain, *masked;
  };
  const std::vector<std::string> allowed{"Scunthorpe"};
  // Each marked letter becomes one star, so "mess" gives four. An allowed word is compared whole
  // and without regard to case, even if just part of it is marked. An opening tag pairs with the
  // nearest closing one after it; tags without a partner stay in the text.
  constexpr Case cases[] = {
      {"what a <profanity>mess</profanity> here", "what a mess here", "what a **** here"},
      {"from <profanity>scunt</profanity>horpe", "from scunthorpe", "from scunthorpe"},
      {"<profanity>a <profanity>b</profanity> c", "<profanity>a b c", "<profanity>a * c"},
      {"</profanity> before <profanity>", "</profanity> before <profanity>", "</profanity> before <profanity>"}};
  for (const Case& test : cases) {
    EXPECT_EQ(ChatManager::ParseConversationProfanity(test.text, &allowed), test.plain);
    // The switch is static, so it goes back to false after each case: the next one starts with the
    // unmasked text, and so do later tests.
    ChatManager::FilterChat = true;
    EXPECT_EQ(ChatManager::ParseConversationProfanity(test.text, &allowed), test.masked);
    ChatManager::FilterChat = false;
  }
}

}  // namespace
}  // namespace game
