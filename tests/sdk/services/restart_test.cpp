// The services must still have all their data about players after a restart. When a service stores something new, add
// two lines: one that stores it on the first server, and one that reads it from the second.
#include <gtest/gtest.h>

#include "backend/services/table.h"
#include "base/io/files.h"
#include "sdk/services/conversation/conversation_client.h"
#include "sdk/services/guilds/guilds_client.h"
#include "sdk/services/leaderboard/leaderboard_service.h"
#include "sdk/services/messaging/messaging_service.h"
#include "sdk/services/payments/payments_client.h"
#include "sdk/services/profile/profile_client.h"
#include "sdk/services/storage/storage_client.h"
#include "tests/kit/connection/player.h"

namespace sdk {
namespace {

struct Customer : kit::Player {
  using Player::Player;
  template <class R>
  bool good(const Task<R>& task) const {
    return wait(task).IsSuccessful();
  }
  // The answer, or an empty one if the service refuses.
  template <class R>
  auto read(const Task<R>& task) const {
    return wait(task).SuccessOrDefault();
  }

  std::shared_ptr<GuildsServiceBase> teams = std::make_shared<GuildsService>(line.client);
  std::shared_ptr<ConversationServiceBase> chat = std::make_shared<ConversationService>(line.client);
  LeaderboardV2ServiceJson boards{line.client};
  MessagingService messages{line.client};
  ProfileService profiles{line.client};
  StorageService storage{line.client};
  payments::InAppPurchaseService shop{
      line.client, payments::InAppPurchaseSettings{.StoreOverride = payments::Store::Simulator}.Build()};
};

TEST(PlayerServices, ForgetNothingOverARestart) {
  const base::TempFolder folder;
  const backend::Options options{.folder = folder.path(), .seedCitizens = false, .allowCheats = true};
  const Pid me(int64_t{20000000001}), other(int64_t{20000000002});
  const payments::PassthroughData wish("request 1", "gems", {}, base::Value::map(), nullptr);
  const payments::TransactionData gems{
      .ProductId = "gems",
      .Purchase = payments::TransactionData::PurchaseData{.TransactionId = "order 1", .Date = "2024-01-02T03:04:05Z"}};
  GuildId team;
  {
    backend::Backend first(options, backend::allServices());
    Customer ada(first, me.Value());
    EXPECT_TRUE(ada.good(ada.storage.SaveBlob({me, "note"}, "milk", {}, true, {}, true)));
    EXPECT_TRUE(ada.good(ada.profiles.Set(me, {.Name = "ada"})));
    EXPECT_EQ(ada.wait(ada.shop.CreateTransaction(gems, wish)), payments::CreateTransactionResult::Successful);
    EXPECT_TRUE(ada.good(ada.boards.SetScore(LeaderboardId("week"), 7, "", "", {})));
    team = ada.read(ada.teams->GuildCreate({.CreatorPlayerId = me, .Name = "Swans"}));
    EXPECT_TRUE(ada.good(ada.teams->GuildCurrenciesUpdate(team, {{"bricks", 5}})));
    EXPECT_TRUE(ada.good(ada.teams->PlayerCurrenciesUpdate(me, {{"medals", 3}})));
    EXPECT_TRUE(ada.good(ada.chat->Join({.ConversationId = "club"})));
    EXPECT_TRUE(ada.good(ada.chat->Message({.ConversationId = "club", .Text = "Hello!"})));
    EXPECT_TRUE(ada.good(ada.chat->IgnoreUsers({other})));
    EXPECT_TRUE(ada.good(ada.messages.SetOptInStatus(false, {})));
    EXPECT_TRUE(ada.good(ada.messages.SetConsentBackoff("a@b")));
  }
  backend::Backend second(options, backend::allServices());
  Customer ada(second, me.Value());
  EXPECT_EQ(ada.read(ada.storage.GetBlob({me, "note"}, BlobType::Private, {})).Blob, "milk");
  EXPECT_EQ(ada.read(ada.profiles.Get(me)).Name, "ada");
  EXPECT_EQ(ada.read(ada.shop.FetchUnconsumed()).size(), 1u);
  EXPECT_EQ(ada.wait(ada.boards.GetPlayerData(me, false, false, false, false)).Entries.size(), 1u);
  EXPECT_EQ(ada.read(ada.teams->PlayerGuildId(me)), team);
  EXPECT_EQ(ada.read(ada.teams->GuildCurrenciesGet(team)).valueOr("bricks", 0), 5);
  EXPECT_EQ(ada.read(ada.teams->PlayerCurrenciesGet(me)).valueOr("medals", 0), 3);
  const ConversationPtr club =
      ada.read(ada.chat->Get({.ConversationId = "club", .FilterAttributes = FilterAttribute::Messages}));
  EXPECT_TRUE(club && club->Messages.size() == 1);
  EXPECT_EQ(ada.read(ada.chat->GetIgnoredUsers()), std::vector{other});
  EXPECT_FALSE(ada.wait(ada.messages.GetOptInStatus({})).SuccessOrElse({.OptIn = true}).OptIn);
  EXPECT_FALSE(
      ada.wait(ada.messages.ShouldShowConsentPrompt("a@b", {})).SuccessOrElse({.ShowConsent = true}).ShowConsent);
}

}  // namespace
}  // namespace sdk
