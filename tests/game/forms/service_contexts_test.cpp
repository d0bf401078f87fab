/*
 * Tests two contexts that gather requests first and load the answers in a later fetch. A
 * conversation request passes through an OperationContext to a service that records the ids it was
 * asked for, while guild requests go to their service by player. Both tests also look at failures:
 * the conversations are asked for again on the next fetch, and one failed guild lookup must not
 * hold up the others.
 */
#include <gtest/gtest.h>

#include "game/forms/guilds_context.h"
#include "game/transactions/processor/conversation_context.h"
#include "game/transactions/processor/operation_context.h"
#include "tests/kit/device/device.h"

namespace game {
namespace {

// Acts as the service locator and as the conversation service at once, since Conversation returns
// the object itself. It records the ids of each call and returns answer, which starts as an error
// and can be replaced between two fetches.
struct Chat final : kit::NoServices, sdk::IConversationService {
  sdk::IConversationService* Conversation() override { return this; }
  base::Task<sdk::ConversationsResult> Get(std::vector<std::string> ids, sdk::FilterAttribute filters,
                                           std::optional<sdk::Pid> appAuthTarget) override {
    asked.push_back(std::move(ids));
    EXPECT_EQ(static_cast<int>(filters), 160);
    EXPECT_EQ(appAuthTarget, std::nullopt);
    return base::finished(answer);
  }
  std::vector<std::vector<std::string>> asked;
  sdk::ConversationsResult answer = sdk::ConversationsResult::Error(sdk::ConversationReadError::InternalError);
};

TEST(ConversationContext, ReadsWhatWasAskedForInOneCall) {
  Chat chat;
  const Observable<sdk::Pid> player{sdk::Pid(int64_t{42})};
  const Observable<int64_t> device;
  const ProtoDatabase definitions;
  const TransactionContext context(
      {.PrimaryPid = &player, .DeviceId = &device, .ProtoDB = &definitions, .ServiceLocator = &chat});
  PlayerBlob blob;
  OperationLog log;
  OperationContext operation(log, context, blob);
  // Nothing has been requested yet, so the service must not be called at all.
  operation.FetchRequestedData().value();
  EXPECT_TRUE(chat.asked.empty());

  ConversationContext& conversations = operation.ConversationContext();
  // "a" is requested twice but must reach the service once.
  for (const char* id : {"a", "b", "a"}) conversations.RequestConversation(id);
  operation.FetchRequestedData().value();
  // After a failed fetch the conversation reads as null, and the failure shows in the level of the
  // log.
  EXPECT_EQ(conversations.GetRequestedConversation("a"), nullptr);
  EXPECT_EQ(log.LogLevel, sdk::LogLevel::Error);

  const auto found = std::make_shared<const sdk::Conversation>();
  chat.answer = sdk::ConversationsResult::Success({{"b", found}});
  operation.FetchRequestedData().value();
  // The second fetch sends both ids again without new requests, because the first one brought no
  // answer.
  EXPECT_EQ(chat.asked, (std::vector<std::vector<std::string>>{{"a", "b"}, {"a", "b"}}));
  EXPECT_EQ(conversations.GetRequestedConversation("b"), found);
}

TEST(GuildsContext, AsksForTheOthersAfterAFailure) {
  struct Teams final : sdk::IGuildsService {
    base::Task<sdk::Result<sdk::GuildId, sdk::GuildError>> PlayerGuildId(sdk::Pid player) override {
      using Answer = sdk::Result<sdk::GuildId, sdk::GuildError>;
      // Player 2 has no guild, and the others get ten times their own id, so a result stored under
      // the wrong player would show.
      return base::finished(player.Value() == 2 ? Answer::Error(sdk::GuildError::PlayerNotInGuild)
                                                : Answer::Success(sdk::GuildId(player.Value() * 10)));
    }
  } teams;
  OperationLog log;
  GuildsContext guilds(log, teams);
  for (const int64_t player : {1, 2, 3}) guilds.RequestGuildInfoForPlayer(sdk::Pid(player));
  // The failure stands in the middle, so the answer for player 3 proves that the fetch went on
  // after it.
  guilds.FetchRequestedData().value();
  const auto of = [&](int64_t player) { return guilds.PlayerToGuildInfoMap[sdk::Pid(player)]; };
  EXPECT_EQ(of(1).GuildId, sdk::GuildId{10});
  EXPECT_EQ(of(2).GuildError, sdk::GuildError::PlayerNotInGuild);
  EXPECT_EQ(of(3).GuildId, sdk::GuildId{30});
}

}  // namespace
}  // namespace game
