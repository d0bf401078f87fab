// A power cut takes whatever was never flushed to the disk. Players may then lose only what their devices bring back.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <filesystem>

#include "backend/players/accounts.h"
#include "backend/players/players.h"
#include "backend/services/table.h"
#include "base/data/hash.h"
#include "base/data/json.h"
#include "game/data/wire/generated_serializer.h"
#include "game/transactions/actions/new_player.h"
#include "game/transactions/processor/endpoints.h"
#include "tests/kit/ask.h"
#include "tests/kit/line/line.h"

// While this is set, files are copied to it instead of being flushed.
static std::map<ino_t, std::string>* disk = nullptr;

// What happens to each flush. While the disk is stuck, none of them ends.
enum class Disk { Works, IsStuck, Fails };
static std::atomic<Disk> state = Disk::Works;
static std::atomic<int> stuck = 0;
static base::ManualClock* slowed = nullptr;  // each flush takes 10 ms of this clock

extern "C" int fsync(int id) { return disk ? 0 : static_cast<int>(::syscall(SYS_fsync, id)); }  // for folders

extern "C" int fdatasync(int id) {
  if (state == Disk::Fails) return errno = ENOSPC, -1;
  if (slowed) slowed->advance(0.01);
  ++stuck;
  state.wait(Disk::IsStuck);
  --stuck;
  if (!disk) return static_cast<int>(::syscall(SYS_fdatasync, id));
  struct stat facts {};
  if (::fstat(id, &facts) != 0) return -1;
  (*disk)[facts.st_ino] = base::readFile("/proc/self/fd/" + std::to_string(id));
  return 0;
}

namespace backend {
namespace {

namespace fs = std::filesystem;

class PowerCut : public testing::TestWithParam<bool> {
 protected:
  PowerCut() { disk = &flushed; }
  ~PowerCut() override { disk = nullptr; }

  template <class Visit>
  void eachFile(const Visit& visit) {
    std::vector<std::string> paths;
    for (const auto& one : fs::recursive_directory_iterator(folder.path())) {
      if (one.is_regular_file()) paths.push_back(one.path());
    }
    for (const std::string& path : paths) {
      struct stat facts {};
      ASSERT_EQ(::stat(path.c_str(), &facts), 0);
      visit(path, facts.st_ino);
    }
  }
  void passHalfAMinute() {  // the system has written everything
    eachFile([&](const std::string& path, ino_t id) { flushed[id] = base::readFile(path); });
  }
  void cutPower() {
    std::map<std::string, std::optional<std::string>> left;
    eachFile([&](const std::string& path, ino_t id) {
      const auto kept = flushed.find(id);
      const std::string last = base::readFile(path);
      if (kept != flushed.end())
        left[path] = kept->second == last ? last : last.substr(0, last.size() / 2);
      else
        left[path] = GetParam() ? std::nullopt : std::optional(std::string());
    });
    players.reset();
    accounts.reset();
    for (const auto& [path, bytes] : left) {
      if (!bytes)
        base::removeFile(path);
      else if (base::readFile(path) != *bytes)
        base::writeFile(path, *bytes);
    }
  }
  void start(bool restored) {
    players.emplace(folder.path(), base::Flush::Data, restored);
    accounts.emplace(folder.path(), sdk::Pid(), restored);
  }
  std::vector<Accounts::Install> found(int cities) {
    std::vector<Accounts::Install> made;
    while (cities-- > 0) {
      made.push_back(accounts->install(std::nullopt));
      players->keep(made.back().player, {.User = "new", .Cas = 1});
    }
    return made;
  }
  base::OptText cityOf(const Accounts::Install& one) {
    try {
      return players->save(one.player).User;
    } catch (const base::DamagedFile&) {  // the device is told so, and sends it back
      return std::nullopt;
    }
  }
  size_t known(const std::vector<Accounts::Install>& all) {
    return static_cast<size_t>(
        std::ranges::count_if(all, [&](const auto& one) { return accounts->check(one.id, one.secret) != nullptr; }));
  }

  std::map<ino_t, std::string> flushed;
  base::TempFolder folder;
  std::optional<Players> players;
  std::optional<Accounts> accounts;
};

TEST_P(PowerCut, TakesOnlyTheNewestOfManyNewcomers) {
  constexpr size_t kMany = 60;
  start(true);
  const std::vector old = found(kMany);
  passHalfAMinute();
  const std::vector fresh = found(kMany);
  for (size_t i = 0; i < kMany; i += 2) players->keep(fresh[i].player, {.User = "played", .Cas = 2});
  cutPower();

  start(true);
  EXPECT_EQ(known(old), old.size());
  EXPECT_LT(known(fresh), fresh.size() / 2) << "each of them has waited for the disk";
  for (const auto& one : old) EXPECT_EQ(cityOf(one), "new") << one.player.ToString();
  for (size_t i = 0; i < kMany; ++i) EXPECT_EQ(cityOf(fresh[i]), i % 2 == 0 ? base::OptText("played") : std::nullopt);
  std::set<int64_t> ids;
  for (const auto& all : {old, fresh, found(kMany)}) {  // those who were lost register again
    for (const auto& one : all) EXPECT_TRUE(ids.insert(one.id).second && ids.insert(one.player.Value()).second);
  }
}

TEST_P(PowerCut, SparesOlderAccountsInTheSameFile) {
  for (int64_t count = 1; count <= 4; ++count) {
    const std::string place = folder.file(std::to_string(count));
    AccountShelves shelves(place, true);
    shelves.open("salt", true);
    for (int64_t id = 1; id <= count; ++id) {
      passHalfAMinute();
      shelves.changeQuickly("key", [&](StoredShelf& shelf) {
        shelf.Installs.push_back(std::make_shared<StoredInstall>(StoredInstall{id, id, "sum"}));
      });
    }
    cutPower();
    AccountShelves after(place, true);
    after.open("salt", false);
    EXPECT_GE(after.of("key").Installs.size(), static_cast<size_t>(count - 1));
  }
}

// One player at home must not be asked to register again, and elsewhere no device may bring back a city.
TEST_P(PowerCut, TakesNothingWhereFewArriveOrNoneMayComeBack) {
  for (const bool restored : {true, false}) {
    start(restored);
    const std::vector all = found(restored ? 10 : 100);
    cutPower();
    start(restored);
    EXPECT_EQ(known(all), all.size());
    for (const auto& one : all) EXPECT_EQ(cityOf(one), "new");
  }
}

// Everybody waits during a flush, and hundreds of players may attach logins without a pause.
TEST_P(PowerCut, TakesNoAccountWhoseAddressWasNotFlushed) {
  start(true);
  const std::vector all = found(10);
  accounts->attach("FB", "ada", all[0].player, true);
  {
    const auto clock = std::make_shared<base::ManualClock>();
    const base::Hold replaced = base::useClock(clock), end([] { slowed = nullptr; });
    slowed = clock.get();
    for (size_t i = 0; i < 100; ++i) {
      accounts->attach("FB", "ada", all[0].player, true);
      accounts->attach("EMAIL", std::to_string(i) + "@example.org", all[i % all.size()].player, false);
    }
    EXPECT_EQ(base::steadyNow().ticks, 0) << "something was flushed";
  }
  cutPower();
  start(true);
  EXPECT_EQ(known(all), all.size());
  EXPECT_TRUE(accounts->login("FB", "ada"));
}

// Two players found a city, on a disk that does what the test says.
class SlowDisk : public testing::Test {
 protected:
  SlowDisk() {
    backend->loop().call([&] {
      backend->tokens().allow("ada", "20000000001");
      backend->tokens().allow("ben", "20000000002");
    });
  }
  ~SlowDisk() override { set(Disk::Works); }
  static void set(Disk next) {
    state = next;
    state.notify_all();
  }
  // With an experiment, the first call of a player also changes their save.
  static Options options(const std::string& folder) {
    const std::string experiments = base::joinPath(folder, "experiments.json");
    base::writeFile(experiments, R"({"road_price": {"variants": ["usual"]}})");
    return {
        .folder = folder, .definitions = kit::shippedDefinitions(), .seedCitizens = false, .experiments = experiments};
  }
  base::HttpCall call(const std::string& who, const std::string& path, const base::Value& body) const {
    return {.method = "POST",
            .url = backend->url() + "tallmast-prod/" + path,
            .headers = {{"Authorization", "token " + who}},
            .body = base::writeJson(body)};
  }
  base::HttpCall batch(const std::string& who, const base::Guid& id = base::Guid::random()) const {
    game::BatchEndpointArgs args{std::make_shared<game::TransactionBatch>()};
    args.Batch->Guid = id;
    args.Batch->Transactions = {std::make_shared<game::NewPlayer>(true)};
    const std::string payload = base::base64(game::GeneratedSerializer::Serialize(args));
    return call(who, "batch", base::Value::map({{"payload", payload}}));
  }
  bool isFounded(int64_t player) const { return Players(folder.path()).save(sdk::Pid(player)).User.has_value(); }

  const base::TempFolder folder;
  std::optional<Backend> backend{std::in_place, options(folder.path()), allServices()};
};

TEST_F(SlowDisk, KeepsOnlyThoseWaitingWhoseSaveIsFlushed) {
  EXPECT_EQ(kit::ask(call("ben", "init", base::Value::map())).status, 200);
  set(Disk::IsStuck);
  base::HttpRequest ada(batch("ada")), again(batch("ada")), start(call("ada", "init", base::Value::map()));
  ada.send();
  kit::waitUntil([] { return stuck == 1; });
  again.send();
  start.send();
  for (int i = 0; i < 20; ++i) EXPECT_EQ(kit::ask(call("ben", "init", base::Value::map())).status, 200);
  base::HttpRequest ben(batch("ben"));
  ben.send();
  kit::waitUntil([] { return stuck == 2; });
  for (const base::HttpRequest* one : {&ada, &again, &start, &ben})
    EXPECT_FALSE(one->isDone()) << "nothing is saved yet";
  set(Disk::Works);
  for (const base::HttpRequest* one : {&ada, &again, &start, &ben}) {
    kit::waitUntil([&] { return one->isDone(); });
    EXPECT_EQ(one->status(), 200);
  }
  EXPECT_TRUE(isFounded(20000000001) && isFounded(20000000002));
}

TEST_F(SlowDisk, PromisesNothingThatItCannotWrite) {
  const base::Guid id = base::Guid::random();
  set(Disk::Fails);
  EXPECT_EQ(kit::ask(batch("ada", id)).status, 503);
  EXPECT_FALSE(isFounded(20000000001));
  set(Disk::Works);
  EXPECT_EQ(kit::ask(batch("ada", id)).status, 200) << "the device sends it again";
  EXPECT_TRUE(isFounded(20000000001));
}

// The new file of a first save is deleted before it has its name.
TEST_F(SlowDisk, DeletesPlayersWhoseSaveIsBeingWritten) {
  set(Disk::IsStuck);
  base::HttpRequest ada(batch("ada"));
  ada.send();
  kit::waitUntil([] { return stuck == 1; });
  std::atomic<bool> isDeleting = false;
  std::thread deleting([&] {
    backend->loop().call([&] {
      const Steps forget = backend->forgetPlayer("20000000001");
      EXPECT_NO_THROW(while (!forget()) isDeleting = true;);
    });
  });
  kit::waitUntil([&] { return isDeleting.load() && fs::is_empty(folder.file("players/20000000001")); });
  set(Disk::Works);
  deleting.join();
  kit::waitUntil([&] { return ada.isDone(); });
  EXPECT_TRUE(Players(folder.path()).save(sdk::Pid(20000000001)).IsForgotten);
}

// Everybody waits while the services wait for a save, as when an account is deleted.
TEST(SaveWriter, FinishesASaveBeforeThoseThatOthersHaveQueued) {
  std::atomic<bool> isStuck = true;
  SaveWriter writer;
  const base::Hold end([&] {
    isStuck = false;
    isStuck.notify_all();
  });
  for (int64_t player = 1; player <= 100; ++player)
    writer.start(sdk::Pid(player), "", [&](const std::string&) { isStuck.wait(true); });
  std::string written;
  writer.start(sdk::Pid(101), "mine", [&](const std::string& save) { written = save; });
  writer.finish(sdk::Pid(101));
  EXPECT_EQ(written, "mine");
}

// Hundreds of strangers may write texts without a pause, and everybody waits during a flush.
TEST(Players, SpendLittleTimeOnFlushingTexts) {
  const auto clock = std::make_shared<base::ManualClock>();
  const base::Hold replaced = base::useClock(clock), end([] { slowed = nullptr; });
  slowed = clock.get();
  const base::TempFolder folder;
  Players players(folder.path());
  const auto write = [&](int64_t player, const std::string& text) {
    players.keepQuickly(sdk::Pid(player), sdk::BlobType::Private, {.Name = "text", .Text = text});
  };
  for (int i = 0; i < 1000; ++i) {
    write(i % 300 + 1, std::to_string(i));
    clock->advance(0.001);
  }
  EXPECT_LT(base::steadyNow().totalSeconds(), 1.2);
  for (int i = 700; i < 1000; ++i)
    EXPECT_EQ(players.blob(sdk::Pid(i % 300 + 1), sdk::BlobType::Private, "text")->Text, std::to_string(i));
  clock->advance(1);
  const base::TimeSpan before = base::steadyNow();
  write(1, "alone");
  EXPECT_GT(base::steadyNow(), before) << "a single text is flushed";
}

INSTANTIATE_TEST_SUITE_P(LeavesFiles, PowerCut, testing::Bool(),
                         [](const auto& info) { return info.param ? "Missing" : "Empty"; });

}  // namespace
}  // namespace backend
