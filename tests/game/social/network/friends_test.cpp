/*
 * Checks how the game reads a player's friends from the social network, matches them to players,
 * invites them and shows their pictures. Some tests use Graph, which hands out prepared replies by
 * path, and GameFacebookWrapper turns these into names, permissions and two lists of friends
 * before it calls ProcessFriends. Game time passes only while the stage runs frames, and answers
 * from the web need steps of the connection, so the waits drive one or both. The last test
 * replaces the prepared replies by a running backend, where three users log in and a letter from
 * one reaches another.
 */
#include <gtest/gtest.h>

#include "backend/players/accounts.h"
#include "backend/services/table.h"
#include "base/data/json.h"
#include "base/io/files.h"
#include "base/io/idle.h"
#include "engine/device/preferences.h"
#include "engine/scene/world.h"
#include "game/data/definitions/proto_database.h"
#include "game/social/network/graph_stand_in.h"
#include "game/social/network/social_manager.h"
#include "sdk/services/authentication/network_stand_in.h"
#include "sdk/services/identity/identity_client.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/connection/connection.h"
#include "tests/kit/device/device.h"
#include "tests/kit/scene/stage.h"
#include "tests/kit/web_server.h"

namespace game {
namespace {

using base::Value;

// This network is ready and logged in from the start, so Initialize() can go straight on to the
// requests.
struct LoggedIn final : sdk::FacebookWrapperBase {
  bool IsInitialized() const override { return true; }
  bool IsLoggedIn() const override { return true; }
  std::optional<sdk::FacebookAccessToken> CurrentAccessToken() const override { return std::nullopt; }
  base::Task<> Init(std::string, base::OptText) override { return base::finished(); }
  base::Task<sdk::FacebookLoginResult> Login(std::vector<std::string>) override { return {}; }
  void Logout() override {}
};

// The network with answers by path; each is given once, the last one stays.
struct Graph final : SocialGraph {
  std::map<std::string, std::vector<std::string>> answers;
  std::vector<std::string> askedRequests;
  Reply invitationReply{.Raw = "{}"};
  std::vector<Invitation> sentInvitations;
  void Ask(const std::string& method, const std::string& path, Fields, OnReply answer) override {
    askedRequests.push_back(method + " " + path);
    // For an unknown path this creates an empty queue, which leads to the error below. An empty
    // text in a queue stands for a lost connection: with an empty text and a page, the first
    // request fails and each later one gets the page.
    auto& queue = answers[path];
    if (queue.empty()) return answer({.Error = "unknown"});
    // The text is copied because erasing the front of the queue would destroy it. The queue is
    // also moved on before the answer runs, since the answer may ask again from within.
    const std::string text = queue.front();
    if (queue.size() > 1) queue.erase(queue.begin());
    text.empty() ? answer({.Error = "down"}) : answer({.Result = base::parseJson(text), .Raw = text});
  }
  void Invite(Invitation invitation, OnReply answer) override {
    sentInvitations.push_back(std::move(invitation));
    answer(invitationReply);
  }
};

struct FriendsOfThePlayer : testing::Test {
  FriendsOfThePlayer() {
    sdk::Config::SetCurrent(std::make_shared<sdk::Config>());
    // One id is stored as text and the other as a number. Friend 7 of the network is player
    // 20000000007.
    engine::preferences().set("snuidToPlayerIdMap", std::string(R"({"7":"20000000007","8":20000000008})"));
    network.ProcessFriends = [this] { ++rebuildCount; };
  }
  // The order of these members matters: the host object is made after the stage, and the wrapper
  // takes both the graph and the host when it is built.
  kit::Stage stage;
  engine::SceneObject& host = engine::makeObject("host");
  const std::shared_ptr<Graph> graph = std::make_shared<Graph>();
  GameFacebookWrapper network{
      {.Facebook = std::make_shared<LoggedIn>(), .Graph = graph, .Host = host, .LocalPlayer = [] {
         return sdk::Pid(20000000001);
       }}};
  int rebuildCount = 0;
};

TEST_F(FriendsOfThePlayer, AreReadPageByPageAndMatchedToPlayers) {
  // The first request for friends is lost and the repeated one gives Ben. The second page holds
  // Cleo, who does not have the game, and an entry without an id; it also names a third page, for
  // which there is no answer.
  graph->answers = {
      {"me", {R"({"id":"1","name":"Ad&#x61; Love","first_name":"Ada","email":"ada@x"})"}},
      {"me/permissions", {R"({"data":[{"permission":"user_friends","status":"granted"}]})"}},
      {"me/picture", {R"({"data":{"url":"http://x/me"}})"}},
      {"me/friends", {"", R"({"data":[{"id":"7","name":"Ben","installed":true}],"paging":{"next":"page2"}})"}},
      {"page2",
       {R"({"data":[{"id":"9","name":"Cleo","picture":{"data":{"url":"http://x/9"}}},{"name":"?"}],"paging":{"next":"page3"}})"}}};
  network.Initialize(false);
  // The code 61 is hexadecimal for the letter a, so the name in the reply becomes Ada Love.
  EXPECT_EQ(network.PlayerName, "Ada Love");
  EXPECT_EQ(network.Email, "ada@x");
  EXPECT_TRUE(network.IsFriendsPermissionGranted);
  EXPECT_EQ(network.PictureURL, "http://x/me");
  EXPECT_EQ(rebuildCount, 0) << "the first page was lost";
  // These frames make 50 seconds of game time, enough for the lost page to be asked for again.
  stage.frames(1000, 0.05);
  EXPECT_EQ(rebuildCount, 1);
  // Ben is listed under his player id, found through the stored map. Cleo keeps the id of the
  // network, and the entry without an id is left out.
  EXPECT_EQ(network.AppFriends.keys(), std::vector<std::string>{"20000000007"});
  EXPECT_EQ(network.NonAppFriends.keys(), std::vector<std::string>{"9"});
  EXPECT_EQ(graph->askedRequests.back(), "GET page2") << "no friend on that page plays the game";

  EXPECT_TRUE(Friend(network.AppFriends.at("20000000007")).Pid == sdk::Pid(20000000007));
  const Friend cleo(network.NonAppFriends.at("9"));
  EXPECT_EQ(cleo.SnId + "/" + cleo.UserId + "/" + cleo.Picture, "1/9/http://x/9");
  // Parsing the inner text leaves a backslash before each slash, and these must be removed as well
  // to get a usable address.
  EXPECT_EQ(Friend({{"params", R"({"picSquare":"http:\\/\\/x\\/s"})"}}).Picture, "http://x/s");
}

TEST_F(FriendsOfThePlayer, HaveTheirNamesDecodedFromHtml) {
  // Only a complete code is decoded: e9 becomes é. If the digits are invalid, the semicolon is
  // missing or the number is far too large, just the opening characters are dropped and the rest
  // stays, so 41 does not become the letter A.
  constexpr std::pair<const char*, const char*> names[] = {{"Andr&#xe9;", "André"},
                                                           {"no &#xzz; code", "no zz; code"},
                                                           {"&#x41", "41"},
                                                           {"plain", "plain"},
                                                           {"&#x11111111111111111;", "11111111111111111;"}};
  for (const auto& [encoded, decoded] : names) EXPECT_EQ(GameFacebookWrapper::DecodeHtmlChars(encoded), decoded);
  EXPECT_EQ(GameFacebookWrapper::DecodeHtmlChars(std::nullopt), std::nullopt);
}

TEST_F(FriendsOfThePlayer, AreInvitedDirectlyOrChosenByThePlayer) {
  const SocialGraph::Reply success{.Result = Value::map(), .Raw = "{}"};
  // Without a filter the invitation goes to 7 and 9, and the caller hears of both even though the
  // reply does not list them. With a filter no recipients are sent, since the player chooses, and
  // the caller gets an empty list. An error calls the second callback; a cancelled invitation
  // calls neither, so the result stays empty.
  const struct {
    SocialGraph::Reply reply;
    const char *filter, *sent, *told;
  } cases[] = {{success, "", "7,9", "7,9"},
               {success, "app_users", "", "chosen by the player"},
               {{.Error = "down"}, "", "7,9", "failed"},
               {{.Result = Value::map(), .Cancelled = true}, "", "7,9", ""}};
  for (const auto& test : cases) {
    graph->invitationReply = test.reply;
    std::string result;
    network.Request(
        {"7", "9"}, "Come!", "We build.", Value::map(), test.filter,
        [&](const auto& to) { result = to.empty() ? "chosen by the player" : base::join(to, ","); },
        [&] { result = "failed"; });
    // The callbacks may come some frames after the reply, so 1.5 seconds of game time pass before
    // the check.
    stage.frames(30, 0.05);
    EXPECT_EQ(result, test.told);
    EXPECT_EQ(base::join(graph->sentInvitations.back().Recipients, ","), test.sent);
  }
}

TEST_F(FriendsOfThePlayer, HavePicturesThatAreFetchedOnce) {
  engine::Image image(8, 8);
  const std::string bytes = engine::encodePng(image);
  kit::WebServer web;
  web.on("ben", backend::Response{.body = bytes});
  web.on("bad", backend::Response{.body = "no picture"});
  kit::Connection connection(web.url());
  base::TempFolder folder;
  // The optional lets the test destroy the cache and build a new one on the same folder, as a
  // restart of the game would.
  std::optional<JXSocialPictureCache> pictures(std::in_place, folder.file("socialimages"), connection.web);
  const auto requestCount = [&web] {
    const auto requests = web.requests();
    return std::count_if(requests.begin(), requests.end(),
                         [](const backend::Request& request) { return request.path == "ben"; });
  };
  int loaded = 0;
  // Two loads are started on one handle, and both callbacks must come, even if the picture cannot
  // be read. A path that begins with a slash is passed on as it is; others become addresses at the
  // test server.
  const auto load = [&](const std::string& path) {
    const auto handle = pictures->GetHandle(path.starts_with('/') ? path : web.url(path), 64);
    const int before = loaded;
    for (int i = 0; i < 2; ++i) handle->LoadTexture([&] { ++loaded; });
    kit::waitUntil([&] { return loaded == before + 2; }, [&] { connection.step(); });
    return handle->Texture;
  };
  const auto picture = load("ben");
  ASSERT_TRUE(picture);
  EXPECT_EQ(load("ben"), picture);
  EXPECT_FALSE(load("bad"));
  EXPECT_FALSE(load("/local"));
  EXPECT_EQ(requestCount(), 1);
  // Only the good picture was stored; the unreadable answer left no file behind.
  EXPECT_EQ(base::listFiles(folder.file("socialimages")).size(), 1u);
  // So many other handles make the cache drop what nobody uses, while the texture held here has to
  // survive.
  for (int i = 0; i < 70; ++i) pictures->GetHandle("other" + std::to_string(i), 64);
  EXPECT_EQ(picture->width, 8) << "pictures in use must stay loaded";

  const std::string own = folder.file("socialimages/cat.jpg");
  base::writeFile(own, "the player's own");
  pictures.emplace(folder.file("socialimages"), connection.web);  // deletes its pictures once
  EXPECT_TRUE(load("ben"));
  EXPECT_TRUE(base::fileExists(own));
  pictures.emplace(folder.file("socialimages"), connection.web);
  EXPECT_TRUE(load("ben"));
  // The first new cache deleted the stored picture, so it was fetched a second time. The next one
  // found the file and asked for nothing, which keeps the count at 2.
  EXPECT_EQ(requestCount(), 2);
}

// Two players who know each other at the local network.
TEST_F(FriendsOfThePlayer, AreFoundAndInvitedAtTheServices) {
  backend::Backend backend({.seedCitizens = false}, backend::allServices());
  kit::Connection connection(backend.url(), "1");
  const auto user = [&](const char* name) {
    auto wrapper = std::make_shared<sdk::FacebookWrapperStandIn>();
    wrapper->AskUser = [name] { return base::finished(base::OptText(name)); };
    connection.wait(wrapper->Init("1", {}));
    EXPECT_TRUE(connection.wait(wrapper->Login({})).AccessToken);
    return wrapper;
  };
  const auto ada = user("Ada Love/long password"), ben = user("Ben/long password"), cleo = user("Cleo/long password");
  // Ben's network login is tied to a player, Cleo's is not, so Ada must later find one friend in
  // each list. This comes after the logins above, which make Ben known to the accounts.
  backend.loop().call([&] {
    auto& accounts = *backend.find<backend::Accounts>();
    accounts.addLogin("FB", accounts.identifyNetworkUser("Ben/long password").value(), sdk::Pid(20000000002),
                      backend::Accounts::Proof::Given);
    backend.tokens().allow("mine", "20000000001");
  });
  connection.login("mine", sdk::Pid(20000000001));
  const auto graphOf = [&](const std::shared_ptr<sdk::FacebookWrapperBase>& network) {
    return std::make_shared<SocialGraphStandIn>(connection.web, backend.url(), network);
  };
  const auto wrapperOf = [&](const std::shared_ptr<sdk::FacebookWrapperBase>& network) {
    return std::make_unique<GameFacebookWrapper>(
        GameFacebookWrapper::Sources{.Facebook = network,
                                     .Graph = graphOf(network),
                                     .Identity = std::make_shared<sdk::IdentityService>(connection.client),
                                     .Host = host,
                                     .LocalPlayer = [] { return sdk::Pid(20000000001); }});
  };
  const auto until = [&](const std::function<bool()>& isDone, kit::Place place = kit::Place::current()) {
    const auto step = [&] {
      base::waitUntilIdle();  // or the game's time would run out before a busy machine answers
      connection.step();
      stage.frame(0.05);
    };
    kit::waitUntil(isDone, step, place);
  };
  for (const auto& other : {ben, cleo}) {  // they have used the network before
    bool isKnown = false;
    // Asking for their own data is enough to make these users known to the network.
    graphOf(other)->Ask("GET", "me", {}, [&](const SocialGraph::Reply& reply) { isKnown = !reply.Error; });
    until([&] { return isKnown; });
  }

  const auto ofAda = wrapperOf(ada);
  bool areFriendsRead = false;
  ofAda->ProcessFriends = [&] { areFriendsRead = true; };
  ofAda->Initialize(false);
  // The friends and the picture arrive through separate requests, so the test waits for both.
  until([&] { return areFriendsRead && ofAda->IsPictureURLLoaded; });
  EXPECT_EQ(ofAda->PlayerFirstName, "Ada");
  EXPECT_TRUE(ofAda->IsFriendsPermissionGranted);
  EXPECT_EQ(ofAda->AppFriends.keys(), std::vector<std::string>{"20000000002"});
  ASSERT_EQ(ofAda->NonAppFriends.size(), 1u);
  const Friend found(ofAda->AppFriends.at("20000000002"));
  EXPECT_EQ(found.Name, "Ben");
  const base::TempFolder folder;
  JXSocialPictureCache pictures(folder.path(), connection.web);
  const auto picture = pictures.GetHandle(found.Picture, 64);
  bool isShown = false;
  picture->LoadTexture([&] { isShown = true; });
  until([&] { return isShown; });
  ASSERT_TRUE(picture->Texture);
  EXPECT_EQ(picture->Texture->width, 64);

  const auto ofCleo = wrapperOf(cleo);
  Value letters;
  // Each call asks the service anew and waits for the list, which stays in letters for the checks
  // that follow.
  const auto countLetters = [&] {
    bool hasList = false;
    ofCleo->GetRequests([&](const Value& list) { letters = list, hasList = true; });
    until([&] { return hasList; });
    return letters.asList().size();
  };
  EXPECT_EQ(countLetters(), 0u);
  // The first invitation is refused by the player and must leave no letter; the second is sent.
  // That is why exactly one letter is found below.
  for (const bool wants : {false, true}) {
    const auto graph = graphOf(ada);
    graph->AskPlayer = [=](const SocialGraph::Invitation&) { return base::finished(wants); };
    bool isDone = false;
    graph->Invite({.Message = "Come!", .Data = "{}", .Filter = "app_non_users"}, [&](const SocialGraph::Reply& reply) {
      // With this filter the only recipient is Cleo, the friend without a player.
      isDone = wants ? reply.Result["to"].size() == 1 : reply.Cancelled;
    });
    until([&] { return isDone; });
  }
  ASSERT_EQ(countLetters(), 1u);
  EXPECT_EQ(letters.asList()[0]["from"]["name"].asText(), "Ada Love");
  ofCleo->DeleteRequest(std::string(letters.asList()[0]["id"].asText()));
  // The condition itself waits for a fresh list, so each check sees whether the deletion has
  // reached the service yet.
  until([&] { return countLetters() == 0; });
}

}  // namespace
}  // namespace game
