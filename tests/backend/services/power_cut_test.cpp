// A power cut takes whatever was never flushed to the disk.
#include <fcntl.h>
#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <filesystem>
#include <map>
#include <mutex>

#include "backend/players/accounts.h"
#include "backend/players/players.h"
#include "backend/services/table.h"
#include "base/data/hash.h"
#include "base/data/json.h"
#include "game/data/wire/generated_serializer.h"
#include "game/transactions/actions/new_player.h"
#include "game/transactions/processor/endpoints.h"
#include "tests/kit/fetch.h"
#include "tests/kit/game_server/link.h"

// While this is set, files are copied to it instead of being flushed. Threads of earlier tests may still flush theirs.
static std::map<ino_t, std::string>* disk = nullptr;
// Guards both the pointer above and the map behind it, since a server thread may flush while a
// test swaps the pointer.
static std::mutex diskMutex;

static std::atomic<bool> isFull = false;  // flushing fails, on every thread

// Defined in the test program, this takes the place of the C library's function at link time, and
// so does fdatasync below. The real call is still reached through syscall. A folder's flush
// records nothing, and isFull does not affect it.
extern "C" int fsync(int id) {  // for folders
  const std::lock_guard lock(diskMutex);
  return disk ? 0 : static_cast<int>(::syscall(SYS_fsync, id));
}

extern "C" int fdatasync(int id) {
  // The comma expression sets errno first and then returns -1, the way a real failed call reports
  // itself.
  if (isFull) return errno = ENOSPC, -1;
  const std::lock_guard lock(diskMutex);
  if (!disk) return static_cast<int>(::syscall(SYS_fdatasync, id));
  // The inode is the key because a descriptor carries no path, and a file keeps its inode when it
  // is renamed. Opening the file through /proc reads it from the start without moving the caller's
  // offset. Each flush replaces the previous copy.
  struct stat facts {};
  if (::fstat(id, &facts) != 0) return -1;
  (*disk)[facts.st_ino] = base::readFile("/proc/self/fd/" + std::to_string(id));
  return 0;
}

namespace backend {
namespace {

namespace fs = std::filesystem;

// The parameter decides what becomes of a file that was never flushed: true removes it, false
// leaves it empty.
class PowerCut : public testing::TestWithParam<bool> {
 protected:
  PowerCut() { setDisk(&flushedFiles); }
  // The body runs before the members are destroyed, so no thread can write into flushedFiles once
  // it is gone.
  ~PowerCut() override { setDisk(nullptr); }
  static void setDisk(std::map<ino_t, std::string>* now) {
    const std::lock_guard lock(diskMutex);
    disk = now;
  }

  template <class Visit>
  void visitFiles(const Visit& visit) {
    // The walk ends before the first visit. A failed ASSERT leaves only this function, so the
    // caller carries on with the files visited so far.
    std::vector<std::string> paths;
    for (const auto& entry : fs::recursive_directory_iterator(folder.path())) {
      if (entry.is_regular_file()) paths.push_back(entry.path());
    }
    for (const std::string& path : paths) {
      struct stat facts {};
      ASSERT_EQ(::stat(path.c_str(), &facts), 0);
      visit(path, facts.st_ino);
    }
  }
  void cutPower() {
    std::map<std::string, std::optional<std::string>> left;
    // Recording stops first, so flushedFiles can be read below without the lock, and flushes made
    // while the services close cannot count as saved.
    setDisk(nullptr);
    visitFiles([&](const std::string& path, ino_t id) {
      const auto it = flushedFiles.find(id);
      // A file that still matches its last flush survives whole. Any later unflushed change costs
      // half of the current file: with 100 bytes flushed and 120 now present, 60 remain, so even
      // flushed bytes can go.
      const std::string last = base::readFile(path);
      if (it != flushedFiles.end())
        left[path] = it->second == last ? last : last.substr(0, last.size() / 2);
      else
        left[path] = GetParam() ? std::nullopt : std::optional(std::string());
    });
    // The services close before the files are put back, otherwise their last writes could land on
    // top of the restored contents.
    players.reset();
    accounts.reset();
    for (const auto& [path, bytes] : left) {
      if (!bytes)
        base::removeFile(path);
      else if (base::readFile(path) != *bytes)
        base::writeFile(path, *bytes);
    }
  }
  void start() {
    players.emplace(folder.path());
    accounts.emplace(folder.path());
  }
  std::vector<Accounts::Install> createCities(int cities) {
    std::vector<Accounts::Install> installs;
    while (cities-- > 0) {
      installs.push_back(accounts->addInstall(std::nullopt));
      players->writeSave(installs.back().player, {.BlobText = "new", .Cas = 1});
    }
    return installs;
  }
  std::map<ino_t, std::string> flushedFiles;
  // Members are destroyed in reverse order, so both services close before their folder goes.
  base::TempFolder folder;
  std::optional<Players> players;
  std::optional<Accounts> accounts;
};

TEST_P(PowerCut, LosesNothingThatTheServicesHadAccepted) {
  start();
  const std::vector installs = createCities(40);
  accounts->addLogin("FB", "ada", installs[0].player, Accounts::Proof::Given);
  accounts->addLogin("EMAIL", "ben@city", installs[1].player, Accounts::Proof::Missing);
  players->writeBlob(installs[2].player, sdk::BlobType::Append, {.Name = "visits", .Text = "like"});
  cutPower();
  // New services on the same folder know only what the cut left there.
  start();
  for (const auto& install : installs) {
    EXPECT_TRUE(accounts->findInstall(install.id, install.secret)) << install.id;
    EXPECT_EQ(players->readSave(install.player).BlobText, "new") << install.player.ToString();
  }
  EXPECT_EQ(accounts->findLogin("FB", "ada")->Player, installs[0].player.Value());
  EXPECT_EQ(accounts->loginsOf(installs[1].player).size(), 1u);
  EXPECT_EQ(players->readBlob(installs[2].player, sdk::BlobType::Append, "visits")->Text, "like");
}

TEST(FullDisk, LetsTheServicesAcceptNothing) {
  const base::TempFolder folder;
  Backend backend({.folder = folder.path(), .definitions = kit::shippedDefinitions(), .seedCitizens = false},
                  allServices());
  backend.loop().call([&] { backend.tokens().allow("ada", "20000000001"); });
  game::BatchEndpointArgs args{std::make_shared<game::TransactionBatch>()};
  args.Batch->Guid = base::Guid::random();
  args.Batch->Transactions = {std::make_shared<game::NewPlayer>(true)};
  const auto send = [&](const std::string& path, const base::Value& body) {
    return kit::fetch({.method = "POST",
                       .url = backend.url() + path,
                       .headers = {{"Authorization", "token ada"}},
                       .body = base::writeJson(body)});
  };
  const auto town = base::Value::map({{"id", "town"}, {"text", "Hello"}});
  const auto ada = base::Value::list({"20000000001"});
  const auto change = base::Value::map(
      {{"id", "town"}, {"messageID", 1}, {"meta", base::Value::map({{"mood", "glad"}})}, {"offensiveQIDs", ada}});
  const auto readTown = [&] { return send("conversation/get", base::Value::map({{"ids", "town"}})).text; };
  EXPECT_EQ(send("conversation/join", town).status, 200);
  // Order matters: the batch founds the city that later rows expect, and "Hello" is posted before
  // the edit. The score must be exactly 5, as a failed try that still counted would give 10.
  const struct {
    const char* path;
    base::Value body;
    const char* answer;  // to the second try
  } calls[] = {
      {"tallmast-prod/batch", base::Value::map({{"payload", base::base64(game::GeneratedSerializer::Serialize(args))}}),
       "results"},
      {"guilds/v3/app/1/guild", base::Value::map({{"name", "Swans"}}), "Swans"},
      {"leaderboards/v2/app/1/leaderboard/race/id/20000000001", base::Value::map({{"incr", 5}}), "\"score\":5,"},
      {"conversation/create", base::Value::map({{"id", "club"}}), "club"},
      {"conversation/message", town, "Hello"},
      {"conversation/editMessage", change, "glad"},
      {"conversation/invite", base::Value::map({{"id", "town"}, {"qids", base::Value::list({"7"})}}),
       R"("invitedQIDs":["7"])"},
      {"conversation/hideUsers", change, "UserHidden"},
      {"conversation/ignoreUsers", change, "{}"},
      {"conversation/removePlayers", base::Value::map({{"id", "town"}, {"qids", ada}}), "removedQIDs"}};
  // A fresh Players reads the save from the folder, not from the running backend's memory.
  const auto isFounded = [&] { return Players(folder.path()).readSave(sdk::Pid(20000000001)).BlobText.has_value(); };
  for (const auto& [path, body, answer] : calls) {
    const std::string before = readTown();
    isFull = true;
    EXPECT_EQ(send(path, body).status, 503) << path;
    EXPECT_EQ(readTown(), before) << path;
    // Only the first row runs before the city exists. Its second try founds it, so each later row
    // must find the save.
    EXPECT_EQ(isFounded(), path != calls[0].path);
    isFull = false;
    const kit::Response second = send(path, body);
    EXPECT_EQ(second.status, 200) << path;
    EXPECT_THAT(second.text, testing::HasSubstr(answer));
  }
  EXPECT_TRUE(isFounded());
  const std::string messages = readTown();
  // A copy kept from the failed try would make the first and last positions differ.
  EXPECT_EQ(messages.find("Hello"), messages.rfind("Hello")) << messages;

  const kit::Response pin = send("compliance/v1/apps/1/players/20000000001/pin", base::Value::map());
  // The pin is fetched while flushing works, and the same link is used twice, so a failed deletion
  // must not use it up.
  const std::string deletion = "portal?pin=" + std::string(base::parseJson(pin.text)["data"]["pin"].asText());
  isFull = true;
  EXPECT_EQ(send(deletion, {}).status, 503);
  isFull = false;
  EXPECT_EQ(send("conversation/join", town).status, 200) << "the account still exists";
  EXPECT_EQ(send(deletion, {}).status, 200);
  // The same join that gave 200 after the failed deletion now gives 410, which shows the account
  // is gone.
  EXPECT_EQ(send("conversation/join", town).status, 410);
}

INSTANTIATE_TEST_SUITE_P(LeavesFiles, PowerCut, testing::Bool(),
                         [](const auto& info) { return info.param ? "Missing" : "Empty"; });

}  // namespace
}  // namespace backend
