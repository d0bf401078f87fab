// Players' accounts, devices and logins. Secrets are stored only as hashes: reading the file is not enough to log in.
#pragma once

#include <map>
#include <unordered_map>

#include "backend/front/service.h"
#include "backend/players/account_shelves.h"
#include "backend/players/allowance.h"
#include "base/io/whole_file.h"
#include "sdk/net/player_ids.h"

namespace backend {

// The beginning of the list; the accounts themselves are on the shelves.
struct StoredAccounts {
  std::string Salt;
  int64_t LastInstall = 1000, LastPlayer = 20000000000;  // or higher: some numbers are reserved at a time
  // Older versions kept all accounts here.
  std::vector<std::shared_ptr<StoredInstall>> Installs;
  std::vector<std::shared_ptr<StoredLogin>> Logins;
};

std::string newSecret();  // 32 unpredictable digits

class Accounts : public Service {
 public:
  // New players get ids above `lastKnown`, so that none gets an existing city. `restored`: the list may be lost, as
  // devices register again.
  explicit Accounts(const std::string& folder, sdk::Pid lastKnown = {}, bool restored = false);
  ~Accounts() override;

  struct Install {
    int64_t id;
    std::string secret;  // returned only once
    sdk::Pid player;
  };
  Install install(std::optional<sdk::Pid> player);  // empty: a new player
  std::shared_ptr<const StoredInstall> check(int64_t id, const std::string& secret) const;

  // Finds a verified login. Unverified ones give no access, and are replaced when another player verifies the login.
  using Login = std::shared_ptr<const StoredLogin>;
  Login login(const std::string& type, const std::string& id) const;
  Login loginOf(sdk::Pid player) const;  // the first
  std::vector<Login> loginsOf(sdk::Pid player) const;
  void attach(const std::string& type, const std::string& id, sdk::Pid player, bool verified);
  // Keeps the keys of the player's devices, which contain no personal data: without them the devices would never learn
  // of the deletion.
  void forgetPlayer(const std::string& player) override;

  // Creates a code that would be emailed; here it is printed on the console. It works once, for ten minutes, and allows
  // five guesses. In this time an address gets three codes; further requests return the last one. If strangers have
  // used up the guesses, the next code is too long to be guessed and always works: so they cannot lock the owner out.
  // The number of open codes is limited: the player for whom there are most loses the oldest. Strangers, who have no
  // name, count as one player.
  std::string newCode(const std::string& id, const std::string& player = {});
  std::string lastCode(const std::string& id) const;  // empty if none is valid
  bool useCode(const std::string& id, const std::string& code);
  bool isCode(const std::string& id, const std::string& code);  // counts as a guess, but does not use up the code

  // The simulated social network has no list of users: any name with its password is a user. After some wrong passwords
  // a name is locked, longer each time. Then the result is empty, except for callers who solved a captcha, who get more
  // tries.
  std::optional<std::string> networkUser(const std::string& nameAndPassword, bool isPerson = false);
  bool networkNameRests(const std::string& nameAndPassword) const;
  // Opens the account of a login from another app of the same publisher.
  std::string signOnToken(sdk::Pid player) const {
    return player.ToString() + "." + sum("sign-on " + player.ToString());
  }

 private:
  std::string sum(const std::string& secret) const;
  void keep();
  void reserve();
  sdk::Pid newPlayer();
  void takeFromOldList();
  void putOldListOn(AccountShelves& shelves) const;
  void remove(const StoredLogin& login);
  void dropCodes(const std::string& id);
  const std::string folder_;
  std::optional<base::WholeFile> file_;
  StoredAccounts held_;
  int64_t lastInstall_ = 0, lastPlayer_ = 0;
  size_t newcomers_ = 0;      // since the start
  int64_t lastNewcomer_ = 0;  // when a player last came, in seconds since 1970
  mutable AccountShelves shelves_;
  struct Codes {
    std::vector<std::pair<std::string, int64_t>> open;  // with expiry; all times here in seconds since 1970
    int64_t since = 0;
    int made = 0, guesses = 0;
    std::string player;
  };
  static void dropOld(Codes& codes, int64_t now);
  std::map<std::string, Codes> codes_;
  Allowance room_{3u << 20};  // for codes
  struct Tries {
    int wrong = 0, wrongWhileResting = 0;
    int64_t restsUntil = 0, last = 0;
  };
  std::string keyOf(const std::string& nameAndPassword) const;
  void forgetTries(int64_t now);
  std::unordered_map<std::string, Tries> tries_;  // by a short hash of the network name
};

}  // namespace backend

template <>
struct base::Fields<backend::StoredAccounts> {
  using T = backend::StoredAccounts;
  static constexpr Entry list[] = {field<&T::Salt>("Salt").wire(1), field<&T::LastInstall>("LastInstall").wire(2),
                                   field<&T::LastPlayer>("LastPlayer").wire(3), field<&T::Installs>("Installs").wire(4),
                                   field<&T::Logins>("Logins").wire(5)};
};
