// Whatever happens to one file of the server, its players get back the city they had.
#include <gtest/gtest.h>

#include <filesystem>

#include "backend/players/players.h"
#include "backend/services/table.h"
#include "base/data/hash.h"
#include "base/data/json.h"
#include "base/io/files.h"
#include "base/tasks/clock.h"
#include "game/data/wire/generated_serializer.h"
#include "game/transactions/actions/new_city.h"
#include "game/transactions/actions/new_player.h"
#include "game/transactions/actions/visit_text.h"
#include "game/transactions/processor/endpoints.h"
#include "tests/kit/fetch.h"
#include "tests/kit/game_server/link.h"

namespace backend {
namespace {

using base::Value;
namespace fs = std::filesystem;

// Keeps one folder over several runs of the backend, so that a test can stop it, spoil files and
// see what the next run makes of them. The helpers act as a device would: they create an account,
// play one batch and later compare the city the server returns with the remembered one.
class DamagedFiles : public testing::Test {
 protected:
  struct Guest {
    Value credentials;
    std::string token, number, city;
  };

  void startBackend(bool isRestored = false) {
    // The old backend has to be gone before the new one opens the same folder; the assignment
    // alone would build the new one first.
    backend.reset();
    backend = std::make_unique<Backend>(Options{.folder = folder.path(),
                                                .definitions = kit::shippedDefinitions(),
                                                .seedCitizens = false,
                                                .restored = isRestored},
                                        allServices());
  }
  Value post(const std::string& path, const Value& body, const std::string& token = "") {
    base::HttpCall call;
    call.method = "POST";
    call.url = backend->url() + path;
    if (!token.empty()) call.headers = {{"Authorization", "token " + token}};
    call.body = base::writeJson(body);
    const kit::Response answer = kit::fetch(std::move(call));
    // Any status but 200 becomes a null Value, which cityOf and regainsCity detect with isMap.
    return answer.status == 200 ? base::parseJson(answer.text) : Value();
  }
  std::string cityOf(const Guest& guest) {
    const Value reply = post("tallmast-prod/init", Value::map({{"clientId", 200}}), guest.token);
    if (!reply.isMap()) return "no answer";
    const auto answer = game::EndpointResultParser::ParseInitResponse(200, reply);
    return answer.IsDamaged ? "damaged" : answer.InitResult->Blob.value_or("none");
  }
  Guest createGuest() {
    const Value account = post("qis/v2/app/1/account/create", Value::map())["data"];
    Guest guest{account["install_credentials"], std::string(account["qis_token"]["token"].asText()),
                std::string(account["game_account"]["player_id"].asText())};
    game::BatchEndpointArgs args{std::make_shared<game::TransactionBatch>()};
    args.Batch->Guid = base::Guid::random();
    const base::OffsetDate now = base::offsetNow();
    args.Batch->Transactions = {std::make_shared<game::NewPlayer>(true), std::make_shared<game::NewCity>("0", now)};
    args.DeviceId = 1001;
    const std::string bytes = game::GeneratedSerializer::Serialize(args);
    post("tallmast-prod/batch", Value::map({{"payload", base::base64(bytes)}}), guest.token);
    // The city is read back from the server, so later comparisons are with what it really handed
    // out.
    guest.city = cityOf(guest);
    return guest;
  }
  // Signs in anew with the install credentials and stores the fresh token in guest, because cityOf
  // needs it. True means that both the player number and the whole city are the same as before.
  bool regainsCity(Guest& guest) {
    const Value body = Value::map({{"install_credentials", guest.credentials}, {"token", ""}});
    const Value reply = post("qis/v2/app/1/token/refresh", body);
    if (!reply.isMap() || !reply["data"].isMap()) return false;
    guest.token = reply["data"]["qis_token"]["token"].asText();
    return reply["data"]["game_account"]["player_id"].asText() == guest.number && cityOf(guest) == guest.city;
  }

  // Members are destroyed in reverse order, so the backend ends before its folder is deleted.
  base::TempFolder folder;
  std::unique_ptr<Backend> backend;
};

TEST_F(DamagedFiles, CostNoPlayerTheirCity) {
  startBackend();
  Guest ada = createGuest(), ben = createGuest();
  // The texts cityOf returns for failures are far shorter than 100 characters, so this proves a
  // real save. The two cities must differ, or a swapped file would go unnoticed.
  ASSERT_GT(ada.city.size(), 100u);
  ASSERT_NE(ada.city, ben.city);
  using Damage = void (*)(const std::string& path, const std::string& otherPath);
  const std::pair<const char*, Damage> damages[] = {
      {"emptied", [](const std::string& path, const std::string&) { base::writeFile(path, ""); }},
      {"cut", [](const std::string& path, const std::string&) { fs::resize_file(path, fs::file_size(path) / 2); }},
      {"flipped",
       [](const std::string& path, const std::string&) {
         std::string bytes = base::readFile(path);
         // Changes a single bit and leaves the length alone, so only a check of the content can
         // notice it.
         bytes[bytes.size() / 2] ^= 4;
         base::writeFile(path, bytes);
       }},
      {"swapped",
       [](const std::string& path, const std::string& otherPath) {
         fs::copy_file(otherPath, path, fs::copy_options::overwrite_existing);
       }},
      {"deleted", [](const std::string& path, const std::string&) { fs::remove(path); }}};
  const std::string adas = folder.file("players/" + ada.number + "/save.bin");
  const std::string bens = folder.file("players/" + ben.number + "/save.bin");
  for (const auto& [name, damage] : damages) {
    // Each round damages one of the two copies, the file or its .twin: 5 kinds times 2 copies make
    // 10 rounds. Nothing is put back in between, so a start must also repair the bad copy;
    // otherwise the next round would spoil the only good one.
    for (const char* copy : {"", ".twin"}) {
      SCOPED_TRACE(std::string(name) + copy);
      backend.reset();
      damage(adas + copy, bens);
      damage(folder.file("accounts.bin") + copy, bens);
      for (const std::string& file : base::listFiles(folder.file("definitions"))) {
        if (file.ends_with(".protodb")) damage(folder.file("definitions/" + file) + copy, bens);
      }
      startBackend();
      EXPECT_TRUE(regainsCity(ada));
      EXPECT_TRUE(regainsCity(ben));
    }
  }
  // With both copies empty there is nothing to restore from. The backend keeps running, so the
  // next init call has to notice it.
  for (const char* copy : {"", ".twin"}) base::writeFile(adas + copy, "");
  EXPECT_EQ(cityOf(ada), "damaged") << "a damaged save must not look like a missing one";
  EXPECT_EQ(cityOf(ben), ben.city);
}

// If it were treated as missing, a conversation would start over and overwrite the old one.
TEST_F(DamagedFiles, AreNotAssumedWhenAFileCannotBeReadNow) {
  const base::Hold usesClock = base::useClock(std::make_shared<base::ManualClock>());
  startBackend();
  const Guest ada = createGuest();
  const Value room = Value::map({{"id", "town"}, {"ids", "town"}, {"text", "Hello!"}, {"meta", Value::map()}});
  post("conversation/create", room, ada.token);
  post("conversation/message", room, ada.token);
  backend.reset();
  const std::string rooms = folder.file("players/conversations");
  // The names stay but reading fails, which is different from a missing or an empty file.
  fs::rename(rooms, rooms + ".old");
  fs::create_directory(rooms);
  for (const std::string& name : base::listFiles(rooms + ".old"))
    fs::create_symlink("/proc/self/mem", rooms + "/" + name);  // fails at every read
  EXPECT_THROW(startBackend(), base::IoError);
  fs::remove_all(rooms);
  fs::rename(rooms + ".old", rooms);
  startBackend();
  const Guest ben = createGuest();
  post("conversation/join", room, ben.token);
  // The one message is the one Ada sent before; Ben joined without writing.
  EXPECT_EQ(post("conversation/get", room, ben.token)["messages"].size(), 1u);
}

// Visits and their gifts are added to the existing ones.
TEST_F(DamagedFiles, MayBeReadableAgainLater) {
  Players players(folder.path());
  const sdk::Pid ada(20000000001);
  players.writeBlob(ada, sdk::BlobType::Append, {"visits", "~1|7|1|2|4,-2,like"});
  const std::string playerFolder = folder.file("players/" + ada.ToString());
  fs::rename(playerFolder, playerFolder + ".old");
  fs::create_directory(playerFolder);
  for (const std::string& name : base::listFiles(playerFolder + ".old"))
    fs::create_symlink("/proc/self/mem", playerFolder + "/" + name);
  EXPECT_THROW(players.readBlob(ada, sdk::BlobType::Append, "visits"), base::IoError);
  for (const std::string& name : base::listFiles(playerFolder)) {
    // The link goes first, so that an ordinary empty file takes its place.
    fs::remove(playerFolder + "/" + name);
    base::writeFile(playerFolder + "/" + name, "");
  }
  // An unreadable file throws, but a readable one whose content is lost gives an empty result.
  EXPECT_FALSE(players.readBlob(ada, sdk::BlobType::Append, "visits")) << "this file cannot be restored";
}

// A call that fails as a whole is sent again, so the others would get the same visit twice.
TEST_F(DamagedFiles, OfOneHostDoNotKeepAVisitorFromTheOthers) {
  startBackend();
  const Guest ada = createGuest(), ben = createGuest(), visitor = createGuest();
  const std::string list = game::VisitText::BlobName("0", game::VisitText::Week(base::offsetNow()));
  const auto visitBoth = [&] {
    // One value for two ids: the same visit goes to both hosts, and the answer holds a status for
    // each under the player number.
    const Value payload = Value::map(
        {{"ids", Value::list({ada.number, ben.number})}, {"values", Value::list({"~1|7|1|" + visitor.number})}});
    return post("storage/v1/app/1/appendBlob/" + list + "/users/put", Value::map({{"payload", payload}}),
                visitor.token)["data"][list];
  };
  ASSERT_EQ(visitBoth()[ben.number]["status_code"].asText(), "1.0");
  const std::string playerFolder = folder.file("players/" + ben.number);
  for (const std::string& name : base::listFiles(playerFolder)) {
    fs::remove(playerFolder + "/" + name);
    fs::create_symlink("/proc/self/mem", playerFolder + "/" + name);  // fails at every read
  }
  // The call as a whole must still answer 200, or post would return null and Ada's status would be
  // missing too.
  const Value answers = visitBoth();
  EXPECT_EQ(answers[ada.number]["status_code"].asText(), "1.0");
  EXPECT_EQ(answers[ben.number]["status_code"].asText(), "0.0");
}

// Otherwise the services inside a game would stay closed for ever.
TEST_F(DamagedFiles, BeginANewListOfAccountsWhereDevicesMayComeBack) {
  for (const char* content : {"", "no list", "deleted"}) {
    startBackend(true);
    Guest ada = createGuest();
    backend.reset();
    for (const char* copy : {"", ".twin"}) {
      const std::string file = folder.file("accounts.bin") + copy;
      // The cast to void gives both branches of the conditional the same type.
      std::string_view(content) == "deleted" ? void(fs::remove(file)) : base::writeFile(file, content);
    }
    // Both copies are unusable, so a normal start refuses; the restored option lets the backend
    // begin a new list, and Ada's credentials are unknown from then on.
    EXPECT_THROW(startBackend(), base::IoError);
    startBackend(true);
    EXPECT_FALSE(regainsCity(ada));
    // The numbers are strings and compare character by character, which is the numeric order as
    // long as they have the same length.
    EXPECT_GT(createGuest().number, ada.number) << "her player number must not be given to a new player";
  }
}

}  // namespace
}  // namespace backend
