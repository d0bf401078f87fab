// The services must still have all their data about players after a restart. When a service stores something new, add
// two lines: one that stores it on the first server, and one that reads it from the second. For accounts and the
// letters of friends, tests/backend/services/players_test.cpp does this.
#include <gtest/gtest.h>

#include <filesystem>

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
  template <class Service>
  Service at() const {
    return Service(connection.client);
  }
};

TEST(PlayerServices, ForgetNothingOverARestart) {
  const base::TempFolder folder;
  const backend::Options options{.folder = folder.path(), .seedCitizens = false, .allowCheats = true};
  const Pid me(int64_t{20000000001}), other(int64_t{20000000002});
  const payments::PassthroughData request("request 1", "gems", {}, base::Value::map(), nullptr);
  const payments::TransactionData gems{
      .ProductId = "gems",
      .Purchase = payments::TransactionData::PurchaseData{.TransactionId = "order 1", .Date = "2024-01-02T03:04:05Z"}};
  const auto store = payments::InAppPurchaseSettings{.StoreOverride = payments::Store::Simulator}.Build();
  GuildId team, bensTeam;
  {
    backend::Backend first(options, backend::allServices());
    Customer ada(first, me.Value());
    EXPECT_TRUE(ada.good(ada.at<StorageService>().SaveBlob({me, "note"}, "milk", {}, true, {}, true)));
    EXPECT_TRUE(ada.good(ada.at<ProfileService>().Set(me, {.Name = "ada"})));
    EXPECT_EQ(ada.wait(payments::InAppPurchaseService(ada.connection.client, store).CreateTransaction(gems, request)),
              payments::CreateTransactionResult::Successful);
    EXPECT_TRUE(ada.good(ada.at<LeaderboardV2ServiceJson>().SetScore(LeaderboardId("week"), 7, "", "", {})));
    team = ada.read(ada.at<GuildsService>().GuildCreate(
        {.CreatorPlayerId = me, .Name = "Swans", .InviteStatus = GuildInviteStatus::Closed}));
    EXPECT_TRUE(ada.good(ada.at<GuildsService>().GuildCurrenciesUpdate(team, {{"bricks", 5}})));
    EXPECT_TRUE(ada.good(ada.at<GuildsService>().PlayerCurrenciesUpdate(me, {{"medals", 3}})));
    const Customer ben(first, other.Value());
    EXPECT_TRUE(ben.good(ben.at<GuildsService>().PlayerRequestGuild(other, team)));
    EXPECT_TRUE(ben.good(ben.at<GuildsService>().PlayerRequestGuildCancel(other, team)));
    bensTeam = ben.read(ben.at<GuildsService>().GuildCreate({.CreatorPlayerId = other, .Name = "Geese"}));
    EXPECT_TRUE(ben.good(ben.at<GuildsService>().GuildInvitePlayer(bensTeam, me)));
    EXPECT_TRUE(ada.good(ada.at<ConversationService>().Join({.ConversationId = "club"})));
    EXPECT_TRUE(ada.good(ada.at<ConversationService>().Message({.ConversationId = "club", .Text = "Hello!"})));
    EXPECT_TRUE(ada.good(ada.at<ConversationService>().IgnoreUsers({other}, {})));
    EXPECT_TRUE(ada.good(ada.at<MessagingService>().SetOptInStatus(false, {})));
    EXPECT_TRUE(ada.good(ada.at<MessagingService>().SetConsentBackoff("a@b")));
  }
  for (const auto& file : std::filesystem::recursive_directory_iterator(folder.path())) {  // each has a second copy
    if (base::fileExists(file.path().string() + ".twin")) base::removeFile(file.path());
  }
  backend::Backend second(options, backend::allServices());
  Customer ada(second, me.Value());
  EXPECT_EQ(ada.read(ada.at<StorageService>().GetBlob({me, "note"}, BlobType::Private, {})).Blob, "milk");
  EXPECT_EQ(ada.read(ada.at<ProfileService>().Get(me)).Name, "ada");
  EXPECT_EQ(ada.read(payments::InAppPurchaseService(ada.connection.client, store).FetchUnconsumed()).size(), 1u);
  EXPECT_EQ(ada.wait(ada.at<LeaderboardV2ServiceJson>().GetPlayerData(me, false, false, false, false)).Entries.size(),
            1u);
  EXPECT_EQ(ada.read(ada.at<GuildsService>().PlayerGuildId(me)), team);
  EXPECT_EQ(ada.read(ada.at<GuildsService>().PlayerInvitesRecieved(me)), std::vector{bensTeam});
  EXPECT_TRUE(ada.read(ada.at<GuildsService>().GuildRequestsReceived(team)).empty());
  EXPECT_EQ(ada.read(ada.at<GuildsService>().GuildCurrenciesGet(team, {})).valueOr("bricks", 0), 5);
  EXPECT_EQ(ada.read(ada.at<GuildsService>().PlayerCurrenciesGet(me, {})).valueOr("medals", 0), 3);
  const ConversationPtr club = ada.read(
      ada.at<ConversationService>().Get({.ConversationId = "club", .FilterAttributes = FilterAttribute::Messages}));
  EXPECT_TRUE(club && club->Messages.size() == 1);
  EXPECT_EQ(ada.read(ada.at<ConversationService>().GetIgnoredUsers({})), std::vector{other});
  EXPECT_FALSE(ada.wait(ada.at<MessagingService>().GetOptInStatus({})).SuccessOrElse({.OptIn = true}).OptIn);
  EXPECT_FALSE(ada.wait(ada.at<MessagingService>().ShouldShowConsentPrompt("a@b", {}))
                   .SuccessOrElse({.ShowConsent = true})
                   .ShowConsent);
}

}  // namespace
}  // namespace sdk
