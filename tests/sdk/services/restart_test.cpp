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

// Stores something with the SDK's service clients on one backend, lets that backend end, and reads
// it back from a second backend over the same folder. In between, each stored file that has a
// ".twin" beside it is deleted, so the second backend must manage with the copies. Customer ties a
// player's connection to the clients: serviceClient makes one, and succeeds and resultOf wait for
// the tasks it returns. The order is essential: the first backend must be gone before files are
// deleted, and the second may start only after that.
struct Customer : kit::Player {
  using Player::Player;
  // Waits for the answer, so each step below is finished before the next begins. Several steps
  // need this, such as an invitation into a guild that was made just before.
  template <class R>
  bool succeeds(const Task<R>& task) const {
    return wait(task).IsSuccessful();
  }
  // The answer, or an empty one if the service refuses.
  template <class R>
  auto resultOf(const Task<R>& task) const {
    return wait(task).SuccessOrDefault();
  }
  // A new client is made for each call, so no client object carries anything from one step to the
  // next.
  template <class Service>
  Service serviceClient() const {
    return Service(connection.client);
  }
};

TEST(PlayerServices, ForgetNothingOverARestart) {
  // Declared before both backends and so destroyed after them; the folder must exist as long as
  // either one uses it.
  const base::TempFolder folder;
  // Both backends get these same options. The folder in them is what links the first to the
  // second.
  const backend::Options options{.folder = folder.path(), .seedCitizens = false, .allowCheats = true};
  const Pid me(int64_t{20000000001}), other(int64_t{20000000002});
  const payments::PassthroughData request("request 1", "gems", {}, base::Value::map(), nullptr);
  const payments::TransactionData gems{
      .ProductId = "gems",
      .Purchase = payments::TransactionData::PurchaseData{.TransactionId = "order 1", .Date = "2024-01-02T03:04:05Z"}};
  // The purchase and the later reading of it must use the same store, so both take this setting.
  const auto store = payments::InAppPurchaseSettings{.StoreOverride = payments::Store::Simulator}.Build();
  // The first server gives out these ids. They are kept outside the block because the answers of
  // the second server are compared with them.
  GuildId team, bensTeam;
  {
    // Ends with this block, after ada and ben, since locals are destroyed in reverse order. The
    // players never outlive the server they are connected to.
    backend::Backend first(options, backend::allServices());
    Customer ada(first, me.Value());
    // Saved as private by the first true, so it must be read back below as BlobType::Private.
    EXPECT_TRUE(ada.succeeds(ada.serviceClient<StorageService>().SaveBlob({me, "note"}, "milk", {}, true, {}, true)));
    EXPECT_TRUE(ada.succeeds(ada.serviceClient<ProfileService>().Set(me, {.Name = "ada"})));
    // The purchase is not consumed anywhere in the test, so it must still be in the list of
    // unconsumed ones after the restart.
    EXPECT_EQ(ada.wait(payments::InAppPurchaseService(ada.connection.client, store).CreateTransaction(gems, request)),
              payments::CreateTransactionResult::Successful);
    EXPECT_TRUE(
        ada.succeeds(ada.serviceClient<LeaderboardV2ServiceJson>().SetScore(LeaderboardId("week"), 7, "", "", {})));
    team = ada.resultOf(ada.serviceClient<GuildsService>().GuildCreate(
        {.CreatorPlayerId = me, .Name = "Swans", .InviteStatus = GuildInviteStatus::Closed}));
    // The guild and the player have currencies with different names. If the two were mixed up, the
    // reads below would find no such name and give 0 instead of 5 or 3.
    EXPECT_TRUE(ada.succeeds(ada.serviceClient<GuildsService>().GuildCurrenciesUpdate(team, {{"bricks", 5}})));
    EXPECT_TRUE(ada.succeeds(ada.serviceClient<GuildsService>().PlayerCurrenciesUpdate(me, {{"medals", 3}})));
    const Customer ben(first, other.Value());
    // The request is made and then cancelled, because a removal must last as well. The second
    // server must show no request for the team.
    EXPECT_TRUE(ben.succeeds(ben.serviceClient<GuildsService>().PlayerRequestGuild(other, team)));
    EXPECT_TRUE(ben.succeeds(ben.serviceClient<GuildsService>().PlayerRequestGuildCancel(other, team)));
    bensTeam =
        ben.resultOf(ben.serviceClient<GuildsService>().GuildCreate({.CreatorPlayerId = other, .Name = "Geese"}));
    EXPECT_TRUE(ben.succeeds(ben.serviceClient<GuildsService>().GuildInvitePlayer(bensTeam, me)));
    EXPECT_TRUE(ada.succeeds(ada.serviceClient<ConversationService>().Create({.ConversationId = "club"})));
    // Ben subscribes before ada writes and marks the conversation as read after it, so her message
    // falls between the two steps. The second server must then count 0 unread messages for him.
    EXPECT_TRUE(ben.succeeds(ben.serviceClient<ConversationService>().Subscribe("club", {})));
    EXPECT_TRUE(
        ada.succeeds(ada.serviceClient<ConversationService>().Message({.ConversationId = "club", .Text = "Hello!"})));
    EXPECT_TRUE(
        ben.succeeds(ben.serviceClient<ConversationService>().MarkRead("club", 1, FilterAttribute::Unread, {})));
    EXPECT_TRUE(ada.succeeds(ada.serviceClient<ConversationService>().IgnoreUsers({other}, {})));
    EXPECT_TRUE(ada.succeeds(ada.serviceClient<MessagingService>().SetOptInStatus(false, {})));
    EXPECT_TRUE(ada.succeeds(ada.serviceClient<MessagingService>().SetConsentBackoff("a@b")));
  }
  for (const auto& file : std::filesystem::recursive_directory_iterator(folder.path())) {  // each has a second copy
    // Takes "x" away if "x.twin" exists. The twin itself stays, because there is no "x.twin.twin",
    // and a file without a copy stays too.
    if (base::fileExists(file.path().string() + ".twin")) base::removeFile(file.path());
  }
  // Made only after the loop, so that it starts with the folder as the loop left it.
  backend::Backend second(options, backend::allServices());
  Customer ada(second, me.Value());
  // If the service refuses, resultOf gives an empty answer, whose text is not "milk". A refusal
  // therefore fails this check too.
  EXPECT_EQ(ada.resultOf(ada.serviceClient<StorageService>().GetBlob({me, "note"}, BlobType::Private, {})).Blob,
            "milk");
  EXPECT_EQ(ada.resultOf(ada.serviceClient<ProfileService>().Get(me)).Name, "ada");
  EXPECT_EQ(ada.resultOf(payments::InAppPurchaseService(ada.connection.client, store).FetchUnconsumed()).size(), 1u);
  EXPECT_EQ(ada.wait(ada.serviceClient<LeaderboardV2ServiceJson>().GetPlayerData(me, false, false, false, false))
                .Entries.size(),
            1u);
  EXPECT_EQ(ada.resultOf(ada.serviceClient<GuildsService>().PlayerGuildId(me)), team);
  EXPECT_EQ(ada.resultOf(ada.serviceClient<GuildsService>().PlayerInvitesRecieved(me)), std::vector{bensTeam});
  EXPECT_TRUE(ada.resultOf(ada.serviceClient<GuildsService>().GuildRequestsReceived(team)).empty());
  // A currency that was lost reads as 0 here, which differs from the stored 5.
  EXPECT_EQ(ada.resultOf(ada.serviceClient<GuildsService>().GuildCurrenciesGet(team, {})).valueOr("bricks", 0), 5);
  EXPECT_EQ(ada.resultOf(ada.serviceClient<GuildsService>().PlayerCurrenciesGet(me, {})).valueOr("medals", 0), 3);
  const ConversationPtr club = ada.resultOf(ada.serviceClient<ConversationService>().Get(
      {.ConversationId = "club", .FilterAttributes = FilterAttribute::Messages}));
  // The pointer is null if the conversation could not be read, so it is tested before the messages
  // are counted.
  EXPECT_TRUE(club && club->Messages.size() == 1);
  const Customer ben(second, other.Value());
  const ConversationPtr bensClub = ben.resultOf(ben.serviceClient<ConversationService>().Get(
      {.ConversationId = "club", .FilterAttributes = FilterAttribute::Unread}));
  EXPECT_TRUE(bensClub && bensClub->UnreadMessages == 0);
  EXPECT_EQ(ada.resultOf(ada.serviceClient<ConversationService>().GetIgnoredUsers({})), std::vector{other});
  // The fallback is the opposite of what was stored: a refused call would give true and fail the
  // check. The consent prompt below is checked in the same way.
  EXPECT_FALSE(ada.wait(ada.serviceClient<MessagingService>().GetOptInStatus({})).SuccessOrElse({.OptIn = true}).OptIn);
  EXPECT_FALSE(ada.wait(ada.serviceClient<MessagingService>().ShouldShowConsentPrompt("a@b", {}))
                   .SuccessOrElse({.ShowConsent = true})
                   .ShowConsent);
}

}  // namespace
}  // namespace sdk
