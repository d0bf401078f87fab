// Two players talk through the real services, over lines that break.
#include <gtest/gtest.h>

#include "backend/services/table.h"
#include "sdk/services/conversation/conversation_client.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/connection/online_player.h"

namespace sdk {
namespace {

using base::Value;

struct Player : kit::OnlinePlayer {
  Player(backend::Backend& backend, int64_t number, bool webSocket) : OnlinePlayer(backend, number, webSocket) {
    notifier = std::make_shared<TesselConversationNotifier>(channel->Client());
    chat = std::make_shared<ConversationService>(line.client);
    hears = notifier->ChatMessageReceived.on(
        [this](const ConversationMessageEventArgs& what) { heard.push_back(what.Message.Text.value_or("")); });
  }
  bool says(const std::string& text, Value meta = Value::map({{"MessageType", 1}})) {
    return wait(chat->Message({.ConversationId = "room",
                               .Text = text,
                               .ProfanityFilterLanguage = "en",
                               .MetaData = std::move(meta)}))
        .IsSuccessful();
  }

  std::shared_ptr<ConversationNotifierBase> notifier;
  std::shared_ptr<ConversationServiceBase> chat;
  base::Subscription hears;
  std::vector<std::string> heard;
};

TEST(Chat, LosesRepeatsAndMixesUpNothing) {
  sdk::Config::SetCurrent(std::make_shared<sdk::Config>());  // lines break on purpose
  backend::Backend backend({.seedCitizens = false}, backend::allServices());
  Player ada(backend, 20000000001, false), ben(backend, 20000000002, true);
  for (Player* player : {&ada, &ben}) {
    const auto joined = player->wait(player->chat->Join({.ConversationId = "room"}));
    ASSERT_TRUE(joined.IsSuccessful());
  }
  std::vector<std::string> said;
  for (int i = 0; i < 30; ++i) {
    if (i % 5 == 4) backend.fault("realtime", "drop");
    said.push_back("line " + std::to_string(i));
    ASSERT_TRUE((i % 2 ? ada : ben).says(said.back()));
  }
  for (Player* player : {&ada, &ben}) {
    player->until([&] { return player->heard.size() >= said.size(); });
    EXPECT_EQ(player->heard, said);
  }
}

TEST(Chat, LetsPlayersChooseWhatTheyRead) {
  backend::Backend backend({.seedCitizens = false}, backend::allServices());
  Player ada(backend, 20000000001, false), ben(backend, 20000000002, false), cleo(backend, 20000000003, false);
  for (Player* player : {&ada, &ben, &cleo}) player->wait(player->chat->Join({.ConversationId = "room"}));
  EXPECT_TRUE(ada.says("well, shit!"));
  const auto room = [](Player& player) {
    const auto attributes = FilterAttribute::Messages | FilterAttribute::Unread;
    return *player.wait(player.chat->Get({"room"}, attributes, {}, conversation::Range{.Limit = 75}))
                .SuccessValue()
                .at("room");
  };
  Conversation seen = room(ben);
  ASSERT_EQ(seen.Messages.size(), 1u);
  EXPECT_EQ(seen.Messages[0].Text, "well, ****!");
  EXPECT_EQ(seen.UnreadMessages, 1);
  EXPECT_TRUE(ben.wait(ben.chat->MarkRead("room", 1, FilterAttribute::Unread)).IsSuccessful());
  EXPECT_EQ(room(ben).UnreadMessages, 0);

  // A withdrawn message keeps its place; only who wrote it may withdraw it.
  const Value gone = Value::map({{"MessageType", 1}, {"remove", true}});
  EXPECT_EQ(ben.wait(ben.chat->EditMessage("room", 1, gone)).ErrorValue(), ConversationMessageError::WriteAccessDenied);
  EXPECT_TRUE(ada.wait(ada.chat->EditMessage("room", 1, gone)).IsSuccessful());
  EXPECT_TRUE(room(ben).Messages[0].Meta["remove"].asBool());

  EXPECT_TRUE(ben.wait(ben.chat->IgnoreUsers({ada.pid})).IsSuccessful());
  EXPECT_EQ(ben.wait(ben.chat->GetIgnoredUsers()).SuccessValue(), std::vector{ada.pid});
  ada.says("can you hear me?");
  EXPECT_EQ(room(ben).Messages.back().Visibility, MessageVisibility::UserIgnored);
  EXPECT_TRUE(cleo.says("good night"));
  ben.until([&] { return !ben.heard.empty() && ben.heard.back() == "good night"; });
  EXPECT_EQ(ben.heard.size(), 2u) << "nothing of whom he ignores";

  EXPECT_EQ(ben.wait(ben.chat->Get({.ConversationId = "nowhere"})).ErrorValue(),
            ConversationReadError::ConversationDoesNotExist);
  EXPECT_EQ(ben.wait(ben.chat->Subscribe("room", ada.pid)).ErrorValue(), ConversationReadError::PreconditionFailure)
      << "players ask for themselves";
}

}  // namespace
}  // namespace sdk
