/*
 * Checks how a contest ranks scores, and how the names, points and minigames of other players are
 * gathered from chat messages and stored saves. The fixture connects a PlayerNameCache to chat
 * models and to a storage that answers at once from a map. Names can be read as soon as a message
 * is in a chat, but saves are only taken over while frames run, so the tests add players or
 * messages, let frames pass and then look at AreContestsReady and GetRank. The storage also notes
 * the size of each request, which shows how often the services are asked.
 */
#include <gtest/gtest.h>

#include "backend/services/table.h"
#include "game/neighbours/players/player_name_cache.h"
#include "game/shell/player_prefs.h"
#include "game/transactions/actions/acknowledge_contest.h"
#include "sdk/services/conversation/conversation_client.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/connection/connection.h"
#include "tests/kit/district/district.h"

namespace game {
namespace {

using base::Value;
constexpr int64_t kAda = 20000000001, kBen = 20000000002, kCleo = 20000000003;

// The scores 50, 40, 40 and 10 give the ranks 1, 2, 2 and 4: the tie shares place 2 and uses up
// place 3. Player 9 has no score and comes after the others, at 5.
TEST(Contest, RanksEqualScoresAlikeAndSkipsThePlacesAfterThem) {
  Contest contest(40);
  int updates = 0;
  const base::Subscription subscription = contest.OnContestUpdated.on([&] { ++updates; });
  const std::pair<int64_t, int32_t> scores[] = {{1, 50}, {3, 40}, {2, 40}, {4, 10}};
  for (const auto& [player, score] : scores) contest.UpdatePlayer(player, score);
  const auto ranks = [&] {
    std::vector<int32_t> result;
    for (const int64_t player : {1, 2, 3, 4, 9}) result.push_back(contest.GetRank(player));
    return result;
  };
  EXPECT_EQ(ranks(), (std::vector{1, 2, 2, 4, 5}));
  // Player 3 scored before player 2, yet 2 is listed first: the order within a tie doesn't depend
  // on who came first.
  EXPECT_EQ(contest.Ranking()[1], (std::vector<int64_t>{2, 3}));
  // The same score again must not raise OnContestUpdated, so the count stays at four.
  contest.UpdatePlayer(4, 10);
  EXPECT_EQ(updates, 4);
  // 60 replaces the 40 of player 2 and passes the 50 of player 1. Player 3 is no longer in a tie
  // and falls to place 3.
  contest.UpdatePlayer(2, 60);
  EXPECT_EQ(ranks(), (std::vector{2, 1, 3, 4, 5}));
  EXPECT_EQ(contest.GetSecondsRemaining(), 0) << "the contest ended long ago";
}

// Saves of other players, as the services have them.
struct StorageStandIn final : kit::NoServices {
  std::map<int64_t, std::string> saves;
  std::set<int64_t> missingPlayers;  // from the reply
  int failuresLeft = 0;
  std::vector<size_t> batchSizes;
  base::Task<sdk::MultiBlobDataResult> GetBlobs(std::vector<sdk::BlobId> ids, bool, bool) override {
    batchSizes.push_back(ids.size());
    // Tested before it is lowered, so the counter stops at 0 and later requests succeed. The size
    // is noted above, so that failed requests count too.
    if (failuresLeft > 0 && failuresLeft--)
      return base::finished(sdk::MultiBlobDataResult::Error(sdk::StorageError::InternalError));
    sdk::BlobDataResults found;
    for (const sdk::BlobId& id : ids) {
      const auto save = saves.find(id.UserId.Value());
      // There are two ways to have no save: these players get no entry in the reply at all, others
      // who are not in `saves` get a DoesNotExist error.
      if (missingPlayers.count(id.UserId.Value())) continue;
      found.set(id, save == saves.end() ? sdk::BlobDataResult::Error(sdk::StorageError::DoesNotExist)
                                        : sdk::BlobDataResult::Success({save->second, sdk::Cas{1}}));
    }
    return base::finished(sdk::MultiBlobDataResult::Success(found));
  }
};

struct Neighbours : testing::Test {
  Neighbours() {
    sdk::Config::SetCurrent(std::make_shared<sdk::Config>());
    for (ChatModel* chat : {&teamChat, &noticeChat, &scoreChat}) chat->LastFetchSucceeded.SetValue(true);
  }
  // Runs before the members are destroyed, so the chats are closed while the cache still exists.
  ~Neighbours() override { chats.Dispose(); }
  // The blob is always made for kBen, but tests store the text for kCleo and kAda too: the key in
  // `saves` decides whose save it is.
  std::string saveWith(int32_t points, int32_t stadiums) {
    PlayerBlob blob(sdk::Pid(kBen), &city.db, nullptr);
    blob.CopyFrom(city.device.blob());
    // The stadiums go into a new CityData, not into the one that the blob got from the city.
    const auto home = std::make_shared<CityData>(*blob.Cities["0"]);
    home->Placed.Set(PlayerNameCache::kMinigameBuilding, stadiums);
    blob.Cities.Set("0", home);
    blob.Rep.Set(currentContest, points);
    return blob.Serialize();
  }
  // Without a name there is no "_prefName" at all. That differs from an empty name, which in a
  // notice takes the known name away.
  ChatMessagePtr makeMessage(int64_t sender, const char* text, const char* name = nullptr) {
    ChatMessage message{.Sender = sdk::Pid(sender), .Text = text, .Metadata = Value::map({{"MessageType", 0}})};
    if (name) message.Metadata.asMap().set("_prefName", name);
    return std::make_shared<const ChatMessage>(std::move(message));
  }

  kit::District city{{"H#S"}};
  const int32_t currentContest = AcknowledgeContest::GetContestNum(base::offsetNow());
  backend::Backend backend{{.seedCitizens = false}, backend::allServices()};
  kit::Connection connection{backend.url()};
  const Observable<sdk::Pid> self{sdk::Pid(kAda)};
  const Observable<int64_t> device{1};
  const Observable<bool> loggedIn{true};
  LocalPlayerInfo player{city.db, nullptr, self, device, loggedIn};
  ChatManager chats{self, std::make_shared<sdk::ConversationService>(connection.client), nullptr};
  ChatModel& teamChat = *chats.GetChat(ChatManager::kTempTallmastConversationId);
  ChatModel& noticeChat = *chats.GetChat(ChatManager::kTempNameChangeConversationId);
  ChatModel& scoreChat = *chats.GetChat(ChatManager::kTempNotificationConversationId);
  StorageStandIn storage;
  // Declared last because it refers to members above: it is made after them and destroyed before
  // them.
  PlayerNameCache players{{.ProtoDB = city.db,
                           .LocalPlayer = player,
                           .Storage = storage,
                           .Board = city.board,
                           .Chats = chats,
                           .Host = city.host}};
};

TEST_F(Neighbours, HaveTheNamesThatTheyAnnounce) {
  EXPECT_EQ(players.GetPlayerName(kBen).Value(), "Player20000000002");
  teamChat.Messages.AddRange(std::vector{makeMessage(kBen, "hello", "Old"), makeMessage(kBen, "hello again", "New")});
  EXPECT_EQ(players.GetPlayerName(kBen).Value(), "Old") << "a name in a message is only used while the name is unknown";
  noticeChat.Messages.AddRange(
      std::vector{makeMessage(kBen, "NameChange", "Ben"), makeMessage(kBen, "NameChange", "Benjamin")});
  EXPECT_EQ(players.GetPlayerName(kBen).Value(), "Benjamin");
  // New messages are added at the end, so the front is the past. Benno therefore loses to
  // Benjamin, while Cleo, who has no name yet, gets hers even from an old notice.
  noticeChat.Messages.Insert(0, makeMessage(kBen, "NameChange", "Benno"));
  noticeChat.Messages.Insert(0, makeMessage(kCleo, "NameChange", "Cleo"));
  EXPECT_EQ(players.GetPlayerName(kBen).Value(), "Benjamin") << "the missed notice is older";
  EXPECT_EQ(players.GetPlayerName(kCleo).Value(), "Cleo");
  noticeChat.Messages.Add(makeMessage(kBen, "NameChange", ""));
  EXPECT_EQ(players.GetPlayerName(kBen).Value(), "Player20000000002");
  noticeChat.Messages.Add(makeMessage(kBen, "NameChange", std::string(500, 'n').c_str()));
  EXPECT_EQ(players.GetPlayerName(kBen).Value(), std::string(32, 'n')) << "it would cover the whole screen";
}

TEST_F(Neighbours, DoNotGiveThePlayerTheNameOfAnEarlierOne) {
  PlayerPrefsManager::PreferredName.Set("Lena");
  // The empty name comes second, so it must also clear the "Ada" of the first round from the
  // preference.
  for (const auto& [savedName, shownName] : {std::pair{"Ada", "Ada"}, {"", "Player20000000001"}}) {
    player.Blob.PlayerName.SetValue(savedName);
    EXPECT_EQ(PlayerPrefsManager::PreferredName.Value(), savedName);
    EXPECT_EQ(players.GetPlayerName(kAda).Value(), shownName);
  }
}

TEST_F(Neighbours, BringTheirPointsAndGamesInSmallBatches) {
  storage.saves = {{kBen, saveWith(40, 1)}, {kCleo, saveWith(70, 0)}};
  storage.missingPlayers = {20000000005};
  // Twelve players make requests of 5, 5 and 2. Only Ben and Cleo have saves, and the others must
  // not keep the results waiting.
  for (int64_t player = kBen; player < kBen + 12; ++player) players.AddPlayer(player);
  EXPECT_FALSE(players.AreContestsReady());
  city.stage.frames(30);
  EXPECT_TRUE(players.AreContestsReady());
  scoreChat.LastFetchSucceeded.SetValue(false);
  EXPECT_FALSE(players.AreContestsReady()) << "it may name further players";
  scoreChat.LastFetchSucceeded.SetValue(true);
  EXPECT_EQ(storage.batchSizes, (std::vector<size_t>{5, 5, 2}));
  EXPECT_TRUE(players.GetPlayerMinigame(kBen, "0").Value());
  EXPECT_FALSE(players.GetPlayerMinigame(kCleo, "0").Value());
  EXPECT_EQ(players.GetContest().GetRank(kBen), 2);

  storage.saves[kBen] = saveWith(90, 1);
  storage.batchSizes.clear();
  // A hundred notices, one a second, lead to a single request, and it is answered while they still
  // arrive.
  for (int second = 0; second < 100; ++second) {
    noticeChat.Messages.Add(makeMessage(kBen, "ScoreChange"));
    city.stage.frames(10, 0.1);
  }
  EXPECT_TRUE(players.AreContestsReady()) << "a chatty neighbour must not hold back the results";
  EXPECT_EQ(players.GetContest().GetRank(kBen), 1);
  EXPECT_EQ(storage.batchSizes.size(), 1u) << "their save may be large";

  // Points that change while older saves are still being read.
  const std::function<void()> changes[] = {[&] { noticeChat.Messages.Add(makeMessage(kCleo, "ScoreChange")); },
                                           [&] { players.ReloadAllPlayers(); }};
  for (const auto& change : changes) {
    storage.saves[kCleo] = saveWith(70, 0);
    players.ReloadAllPlayers();
    city.stage.frames(2);  // their saves have arrived, but not all are taken over yet
    // Makes sure that the old 70 points have been read but the fetch is still under way, or the
    // change below would not overlap with it.
    ASSERT_FALSE(players.AreContestsReady());
    // Ben has 90 points, so Cleo is first with 95 but only second if the old 70 is kept.
    storage.saves[kCleo] = saveWith(95, 0);
    change();
    city.stage.frames(700, 0.1);
    EXPECT_TRUE(players.AreContestsReady());
    EXPECT_EQ(players.GetContest().GetRank(kCleo), 1) << "by way " << &change - changes;
  }

  player.Blob.Rep.Set(currentContest, 200);
  EXPECT_EQ(players.GetContest().GetRank(kAda), 1) << "the player's own points need no services";
  // With these 10 points the player would fall behind Cleo's 95 and Ben's 90.
  storage.saves[kAda] = saveWith(10, 0);  // without the latest ones
  players.ReloadAllPlayers();
  city.stage.frames(60);
  EXPECT_EQ(players.GetContest().GetRank(kAda), 1);

  // Without the services it soon gives up, and continues when they answer again.
  storage.failuresLeft = 2;
  storage.batchSizes.clear();
  players.AddPlayer(20000000100);
  city.stage.frames(30);
  // A third request would have succeeded, so two requests without a result show that it stopped
  // after the second failure.
  EXPECT_EQ(storage.batchSizes.size(), 2u);
  EXPECT_FALSE(players.AreContestsReady());
  // Even an empty range of messages is enough to make it continue.
  teamChat.Messages.AddRange(std::vector<ChatMessagePtr>());
  city.stage.frames(10);
  EXPECT_TRUE(players.AreContestsReady());
  storage.failuresLeft = 2;
  players.AddPlayer(20000000101);
  city.stage.frames(30);
  players.RetryFetch();  // a screen waits for the scores
  city.stage.frames(10);
  EXPECT_TRUE(players.AreContestsReady());
}

}  // namespace
}  // namespace game
