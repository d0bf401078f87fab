/*
 * Tests how accounts get through restarts, full disks, guessing, wrong clocks and older data. An
 * install is found by its number and secret, a login by its kind and name, and both lead to a
 * player's number. Several tests change accounts through one Accounts object, then build another
 * on the same folder, as a restart would, and look them up again. Some folders are prepared by
 * hand, with a list of accounts, stray files or an earlier state. Full disks and clocks are
 * simulated by objects that act until their scope ends, so the braces around them matter.
 */
#include "backend/players/accounts.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "backend/players/stored_file.h"
#include "base/data/hash.h"
#include "base/io/files.h"
#include "base/tasks/clock.h"
#include "tests/kit/full_disk.h"

namespace backend {
namespace {

TEST(Accounts, AreNotWrittenAgainWithEachNewOne) {
  const base::TempFolder folder;
  StoredAccounts old{.Salt = "salt"};
  std::map<int64_t, std::string> secrets;
  const auto login = [](int64_t i) { return "user" + std::to_string(i); };
  for (int64_t i = 1; i <= 60; ++i) {
    const std::string secret = std::to_string(i);
    old.Installs.push_back(std::make_shared<StoredInstall>(
        StoredInstall{++old.LastInstall, ++old.LastPlayer, base::hex(base::hmacSha256("salt", secret))}));
    old.Logins.push_back(std::make_shared<StoredLogin>(StoredLogin{"FB", login(i), old.LastPlayer, true}));
    secrets[old.LastInstall] = secret;
  }
  const std::string file = folder.file("accounts.bin");
  writeStored(base::SealedFile(file, "list of accounts"), old);
  // The yardstick for the end of each pass: the list holds sixty accounts, so a file below an
  // eighth of it has room for about seven.
  const int64_t size = base::fileSize(file);
  {
    // Starting on an old list has to write files, so it fails here. The list must outlast that
    // failure, as the loop below still expects all sixty accounts.
    const kit::FullDisk full;
    EXPECT_THROW(Accounts(folder.path()), base::IoError);
  }
  sdk::Pid last(old.LastPlayer);
  // The first pass takes over the old list, the second reads what the first one left.
  for (int start = 0; start < 2; ++start) {
    Accounts accounts(folder.path());
    for (const auto& [id, secret] : secrets) {
      const auto install = accounts.findInstall(id, secret);
      ASSERT_TRUE(install) << id;
      EXPECT_FALSE(accounts.findInstall(id, "guess"));
      if (start > 0 && id == 1001) continue;  // has moved
      // Installs count from 1001 and logins from 1, so install 1007 goes with user7.
      const auto found = accounts.findLogin("FB", login(id - 1000));
      ASSERT_TRUE(found) << id;
      EXPECT_EQ(found->Player, install->Player);
      EXPECT_EQ(accounts.loginsOf(sdk::Pid(install->Player)).size(), 1u);
    }
    const Accounts::Install install = accounts.addInstall(std::nullopt);
    EXPECT_GT(install.player, last);
    last = install.player;
    secrets[install.id] = install.secret;
    // Added only to be replaced: a player keeps one login of a kind, so this one is gone after the
    // next call.
    accounts.addLogin("FB", login(install.id - 1000), install.player, Accounts::Proof::Given);
    accounts.addLogin("FB", login(1), install.player,
                      Accounts::Proof::Given);  // replaces that login, and takes it from another player
    EXPECT_FALSE(accounts.findLogin("FB", login(install.id - 1000)));
    EXPECT_TRUE(accounts.loginsOf(sdk::Pid(20000000001)).empty());
    secrets.erase(install.id);
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder.path()))
      EXPECT_LT(entry.is_regular_file() ? entry.file_size() : 0, size / 8) << entry.path();
  }
}

// The disk gets full between two files, or the services end there.
TEST(Accounts, StayReachableIfMovingALoginIsInterrupted) {
  const base::TempFolder folder;
  std::optional<Accounts> accounts(std::in_place, folder.path());
  const sdk::Pid ada = accounts->addInstall(std::nullopt).player, ben = accounts->addInstall(std::nullopt).player;
  accounts->addLogin("EMAIL", "ada@city", ada, Accounts::Proof::Given);
  accounts->addLogin("EMAIL", "ben@city", ben, Accounts::Proof::Given);
  accounts->addLogin("FB", std::string(3000, 'b'), ben,
                     Accounts::Proof::Given);  // so that only his own file is too long
  {
    const kit::FullDisk full(2000);
    EXPECT_THROW(accounts->addLogin("EMAIL", "ada@city", ben, Accounts::Proof::Given), base::IoError);
  }
  // Gives the default Pid for an address that nobody has.
  const auto owner = [&](const char* address) {
    const Accounts::Login login = accounts->findLogin("EMAIL", address);
    return login ? sdk::Pid(login->Player) : sdk::Pid();
  };
  // The first pass asks the object that met the error, the second one that has read the files.
  // Memory and disk must tell the same.
  for (int start = 0; start < 2; ++start) {
    EXPECT_EQ(owner("ada@city"), ada);
    EXPECT_EQ(owner("ben@city"), ben);
    EXPECT_EQ(accounts->loginsOf(ben).size(), 2u);
    accounts.reset();
    accounts.emplace(folder.path());
  }
  accounts->addLogin("EMAIL", "ada@city", ben, Accounts::Proof::Given);
  EXPECT_EQ(owner("ada@city"), ben);
  // Ben has one EMAIL login at a time, so taking over ada@city cost him ben@city.
  EXPECT_EQ(owner("ben@city"), sdk::Pid());
  accounts->addLogin("EMAIL", "ben@city", ben, Accounts::Proof::Given);
  EXPECT_TRUE(accounts->loginsOf(ada).empty()) << "it was his since";
}

// The folder for the services may hold somebody's bookkeeping.
TEST(Accounts, DeleteNoFilesButTheirOwn) {
  const base::TempFolder folder;
  base::makeFolder(folder.file("accounts/2026"));
  // All three are empty, so name and place decide: the leftover twin goes, while the foreign
  // ending and the .bin in a subfolder stay.
  for (const char* name : {"accounts/abc.bin.twin", "accounts/abc.xls", "accounts/2026/may.bin"})
    base::writeFile(folder.file(name), "");
  const Accounts accounts(folder.path(), sdk::Pid(), true);
  EXPECT_EQ(base::listFiles(folder.file("accounts")), std::vector<std::string>{"abc.xls"});
  EXPECT_TRUE(base::fileExists(folder.file("accounts/2026/may.bin")));
}

// Anybody can type in the address of somebody else, so without proof a login lasts only until
// another player proves that it is his.
TEST(Accounts, LoseAnUnverifiedLoginToThePlayerWhoVerifiesIt) {
  const base::TempFolder folder;
  Accounts accounts(folder.path());
  const sdk::Pid ada = accounts.addInstall(std::nullopt).player, ben = accounts.addInstall(std::nullopt).player;
  accounts.addLogin("EMAIL", "ben@city", ada, Accounts::Proof::Missing);
  EXPECT_EQ(accounts.loginsOf(ada).size(), 1u);
  accounts.addLogin("EMAIL", "ben@city", ben, Accounts::Proof::Given);
  EXPECT_TRUE(accounts.loginsOf(ada).empty());
}

TEST(Accounts, GiveNoNumberTwice) {
  const base::TempFolder folder, copy;
  std::optional<Accounts> accounts(std::in_place, folder.path());
  {
    const kit::FullDisk full;
    EXPECT_THROW(accounts->addInstall(std::nullopt), base::IoError);
  }
  const Accounts::Install first = accounts->addInstall(std::nullopt);
  const auto copyTo = [](const base::TempFolder& from, const base::TempFolder& to) {
    std::filesystem::copy(from.path(), to.path(),
                          std::filesystem::copy_options::recursive | std::filesystem::copy_options::overwrite_existing);
  };
  copyTo(folder, copy);  // what a crash would leave
  // The copy was made while the first object was still open, so addInstall must have saved the
  // install before it returned, not at the end.
  accounts.emplace(copy.path());
  EXPECT_TRUE(accounts->findInstall(first.id, first.secret));
  const Accounts::Install second = accounts->addInstall(std::nullopt);
  EXPECT_NE(second.id, first.id);
  EXPECT_NE(second.player, first.player);

  accounts.reset();
  const base::TempFolder backup;
  copyTo(copy, backup);
  accounts.emplace(copy.path());
  const Accounts::Install third = accounts->addInstall(std::nullopt);
  accounts.reset();
  // Copying overwrites but deletes nothing: the list is back to the time before the third install,
  // whose own file stays.
  copyTo(backup, copy);  // leaves files that are newer than the list
  // The restored list can't know the third player's number, so the start is told that it is in
  // use.
  accounts.emplace(copy.path(), third.player);
  const Accounts::Install fourth = accounts->addInstall(std::nullopt);
  // Had the fourth install taken the number of the third, one of their two secrets would no longer
  // fit.
  for (const Accounts::Install& install : {first, second, third, fourth}) {
    const auto found = accounts->findInstall(install.id, install.secret);
    ASSERT_TRUE(found) << install.id;
    EXPECT_EQ(found->Player, install.player.Value());
  }
}

// Whatever happens between the guesses: new codes, restarts, and another user of the same name who logs in.
TEST(Accounts, AllowOnlyFewGuessesOfACode) {
  const auto clock = std::make_shared<base::ManualClock>();
  const base::Hold usesClock = base::useClock(clock);
  const base::TempFolder folder;
  std::optional<Accounts> accounts(std::in_place, folder.path());
  const auto join = [&](const char* user) {
    accounts->addLogin("FB", accounts->identifyNetworkUser(user).value(), accounts->addInstall(std::nullopt).player,
                       Accounts::Proof::Given);
  };
  join("Ada/right password");
  join("Ada/another password");
  int codes = 0, passwords = 0;
  for (int i = 0; i < 10'000; ++i) {
    // All 10,000 rounds take less than three hours, far below the day that is waited after them.
    clock->advance(1);
    if (i % 500 == 0) accounts.emplace(folder.path());
    if (i % 4 == 0 || accounts->lastCode("ada@city").empty()) accounts->newCode("ada@city");
    // Counts the rounds with a code to guess at. A wrong guess follows in each, so this bounds the
    // guesses too.
    codes += !accounts->lastCode("ada@city").empty();
    EXPECT_FALSE(accounts->useCode("ada@city", "guess"));
    // A password that is new for this name still gets an identity, as a new user would. No value
    // means that the guess was turned away.
    passwords += accounts->identifyNetworkUser("Ada/" + std::to_string(i)).has_value();
    // A login that succeeds must not reset the count for the name.
    accounts->identifyNetworkUser("Ada/another password");
  }
  EXPECT_LE(codes, 50);
  EXPECT_LE(passwords, 50);
  // The lock holds for the right password too.
  EXPECT_FALSE(accounts->identifyNetworkUser("Ada/right password"));
  clock->advance(86400);
  // Finding the login shows that the name is the same in lower case, and that the lock is over.
  EXPECT_TRUE(accounts->findLogin("FB", accounts->identifyNetworkUser("ada/right password").value()));
  EXPECT_TRUE(accounts->useCode("ada@city", accounts->newCode("ada@city")));
}

TEST(Accounts, AreNotLockedForYearsByAClockThatWasWrong) {
  Accounts accounts("");
  // The clock is replaced only for the length of one question.
  const auto isLockedIn = [&](int year) {
    const base::Hold usesClock = base::useClock(std::make_shared<base::ManualClock>(base::Date::of(year, 1, 1)));
    return !accounts.identifyNetworkUser("Ada/right password");
  };
  {
    const base::Hold usesClock = base::useClock(std::make_shared<base::ManualClock>(base::Date::of(2050, 1, 1)));
    for (int i = 0; i < 10; ++i) accounts.identifyNetworkUser("Ada/" + std::to_string(i));
  }
  EXPECT_TRUE(isLockedIn(2050));
  // Measured by the clock of 2030, a lock from 2050 would last twenty years.
  EXPECT_FALSE(isLockedIn(2030));
}

TEST(Accounts, LeaveNoCodeWhenTheyAreDeleted) {
  Accounts accounts("");
  const sdk::Pid ada = accounts.addInstall(std::nullopt).player;
  accounts.addLogin("EMAIL", "ada@city", ada, Accounts::Proof::Given);
  const std::string code = accounts.newCode("ada@city");
  // The code was made for an address, not for a player, so forgetting him has to reach the codes
  // of his logins.
  accounts.forgetPlayer(ada.ToString());
  EXPECT_FALSE(accounts.useCode("ada@city", code));
}

// It finds an empty list, and adds its own accounts there.
TEST(Accounts, StayWhenAnOlderVersionOfTheGameWasUsed) {
  const base::TempFolder folder;
  const Accounts::Install ada = Accounts(folder.path()).addInstall(std::nullopt);
  Accounts(folder.path()).addLogin("EMAIL", "ada@city", ada.player, Accounts::Proof::Given);
  const base::SealedFile file(folder.file("accounts.bin"), "list of accounts");
  StoredAccounts list = readStored<StoredAccounts>(file).value();
  // The list keeps an HMAC of the secret instead of the secret. It must be made with the salt of
  // this list, or findInstall would not accept it.
  const std::string secret = "older", sum = base::hex(base::hmacSha256(list.Salt, secret));
  // Counts on from the numbers in the list. If they lagged behind, this install would get Ada's
  // number, and one of the two lookups below would fail.
  list.Installs = {std::make_shared<StoredInstall>(StoredInstall{++list.LastInstall, ++list.LastPlayer, sum})};
  for (const char* address : {"ada@city", "new@city"})
    list.Logins.push_back(std::make_shared<StoredLogin>(StoredLogin{"EMAIL", address, list.LastPlayer, true}));
  writeStored(file, list);

  const Accounts accounts(folder.path());
  EXPECT_TRUE(accounts.findInstall(ada.id, ada.secret));
  EXPECT_TRUE(accounts.findInstall(list.LastInstall, secret));
  // Where both have the same address, the login from before the older version wins. The address
  // that only the list has is taken over.
  EXPECT_EQ(accounts.findLogin("EMAIL", "ada@city")->Player, ada.player.Value()) << "this opens the older city";
  EXPECT_EQ(accounts.findLogin("EMAIL", "new@city")->Player, list.LastPlayer);
}

}  // namespace
}  // namespace backend
