// The pages for players, called as Chromium and Firefox call them.
#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include "backend/players/accounts.h"
#include "backend/players/players.h"
#include "backend/services/table.h"
#include "base/data/json.h"
#include "tests/kit/fetch.h"
#include "tests/kit/raw_client.h"

namespace backend {
namespace {

using base::Value;
using testing::HasSubstr;

// A test gets a backend of its own and talks to it over HTTP. The order of the fields matters:
// backend needs the path of folder, and site needs the port that backend has got. They end in
// reverse order, so the server is gone before the folder.
class Pages : public testing::Test {
 protected:
  struct Player {
    std::string id, token;
  };
  // Makes a player without the identity service: account, save and permitted token are set
  // directly on the backend's loop. The lambda fills player by reference. An empty address leaves
  // out the login, which makes a guest.
  Player add(const std::string& address, const std::string& name) {
    Player player;
    backend.loop().call([&] {
      auto& accounts = *backend.find<Accounts>();
      const sdk::Pid id = accounts.addInstall(std::nullopt).player;
      if (!address.empty()) accounts.addLogin("EMAIL", address, id, Accounts::Proof::Given);
      backend.find<Players>()->writeSave(id, {.BlobText = R"({"PlayerName":")" + name + "\"}", .Cas = 1});
      player = {id.ToString(), "token" + id.ToString()};
      backend.tokens().allow(player.token, player.id);
    });
    return player;
  }
  Value ask(const Player& player, const std::string& path) {
    return base::parseJson(kit::fetch({.method = "POST",
                                       .url = backend.url() + path,
                                       .headers = {{"Authorization", "token " + player.token}},
                                       .body = "{}"})
                               .text)["data"];
  }
  // The pin stands for the player from here on: the page is read and submitted without a token.
  std::string openData(const Player& player) {
    const Value data = ask(player, "compliance/v1/apps/1/players/" + player.id + "/pin");
    return site + "/portal?pin=" + std::string(data["pin"].asText());
  }

  static std::string read(const std::string& address) { return kit::fetch({.url = address}).text; }
  // Sends the page's form. Both browsers hide the origin if the page forbids the referrer.
  std::string submit(const std::string& address, const std::string& body) {
    std::string policy;
    for (const auto& [name, value] : kit::fetch({.url = address}).headers) {
      if (base::equalIgnoringCase(name, "Referrer-Policy")) policy = value;
    }
    return kit::fetch({.method = "POST",
                       .url = address,
                       .headers = {{"Origin", policy == "no-referrer" ? "null" : site},
                                   {"Content-Type", "application/x-www-form-urlencoded"},
                                   {"Sec-Fetch-Site", "same-origin"}},
                       .body = body})
        .text;
  }

  const base::TempFolder folder;
  Backend backend{{.folder = folder.path(), .restored = true}, allServices()};
  const std::string site = "http://127.0.0.1:" + std::to_string(backend.address().port);
};

TEST_F(Pages, ShowWhatIsSavedAndDeleteIt) {
  const Player ana = add("ana@example.com", "<Ana>"), ben = add("", "Ben");
  const std::string help = site + "/" + std::string(ask(ana, "support/v1/apps/1/conversations")["page"].asText());
  // The form decodes to "Grüße & thanks": %C3%BC is ü, %C3%9F is ß, %26 is & and a plus is a
  // space. The page read below must show the & as &amp;.
  EXPECT_THAT(submit(help, "words=Gr%C3%BC%C3%9Fe+%26+thanks"), HasSubstr("Your message is saved."));
  const std::string data = openData(ana);
  EXPECT_THAT(read(data), testing::AllOf(HasSubstr("the city of &lt;Ana> (ana@example.com)"),
                                         HasSubstr("Grüße &amp; thanks"), testing::Not(HasSubstr("<Ana>"))));
  EXPECT_THAT(submit(data, ""), HasSubstr("We've deleted the city of &lt;Ana> (ana@example.com)"));
  // The first submission has used up the address, so sending the form again must be refused.
  EXPECT_THAT(submit(data, ""), HasSubstr("expired"));
  EXPECT_THAT(read(openData(ben)), HasSubstr("the city of Ben (a guest, without a login)"));
}

TEST_F(Pages, EndWhenAnotherPlayerPlays) {
  const Player ana = add("ana@example.com", "Ana"), ben = add("", "Ben");
  const std::string page = openData(ana);
  // Waiting for the first bytes of the answer keeps the page from being read before the game
  // server has dealt with the login. The connection closes when game goes out of scope.
  const auto play = [&](const Player& player) {
    kit::RawClient game(backend.address().port, "5 session access_token:nat|47|7|" + player.token + " cid:3\r\n");
    game.receiveSome();
  };
  // Ana's own login leaves her page open; Ben's, which comes second, must close it.
  for (const Player* player : {&ana, &ben}) {
    play(*player);
    EXPECT_THAT(read(page), HasSubstr(player == &ana ? "ana@example.com" : "expired"));
  }
  // A refused submission must not delete either. The last check shows it: once Ana plays again,
  // the same address leads to her city.
  EXPECT_THAT(submit(page, ""), HasSubstr("expired"));
  play(ana);
  EXPECT_THAT(read(page), HasSubstr("ana@example.com")) << "her city still exists";
}

}  // namespace
}  // namespace backend
