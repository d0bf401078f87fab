// Who may play as whom. Secrets are kept only as sums: whoever reads the file cannot log in with it.
#pragma once

#include <deque>
#include <map>
#include <unordered_map>

#include "backend/front/service.h"
#include "backend/players/records.h"
#include "base/io/whole_file.h"
#include "sdk/net/player_ids.h"

namespace backend {

// One installation of the game; the only key that a player without a login has.
struct StoredInstall {
  int64_t Id = 0, Player = 0;
  std::string SecretSum;
};
struct StoredLogin {
  std::string Type, Id;  // "EMAIL", "a@b"
  int64_t Player = 0;
  bool Verified = false;
};
struct StoredAccounts {
  std::string Salt;
  int64_t LastInstall = 1000, LastPlayer = 20000000000;
  std::vector<std::shared_ptr<StoredInstall>> Installs;  // by their numbers
  std::vector<std::shared_ptr<StoredLogin>> Logins;
};

std::string newSecret();  // 32 unpredictable digits

class Accounts : public Service {
 public:
  // New players get numbers above the last one known: nobody may move into a city that is there. `restored`: the list
  // may be lost, as devices write themselves down anew.
  explicit Accounts(const std::string& folder, sdk::Pid lastKnown = {}, bool restored = false);

  struct Install {
    int64_t id;
    std::string secret;  // told only once
    sdk::Pid player;
  };
  Install install(std::optional<sdk::Pid> player);  // none: a new player
  const StoredInstall* check(int64_t id, const std::string& secret) const;

  // Who has proved that it is his. What others only claim leads nowhere, and gives way to him.
  const StoredLogin* login(const std::string& type, const std::string& id) const;
  const StoredLogin* loginOf(sdk::Pid player) const;  // the first
  std::vector<const StoredLogin*> loginsOf(sdk::Pid player) const;
  void attach(const std::string& type, const std::string& id, sdk::Pid player, bool verified);
  // His devices keep their keys, which name nobody: without them they would never hear that he is forgotten.
  void forgetPlayer(const std::string& player) override;

  // A code that goes by mail; here it stands on the console. It serves once and for ten minutes, and brings five
  // guesses with it. In this time an address gets three; whoever asks for more is sent the last one again. When
  // strangers have used up its guesses, the next one is too long to be guessed and always counts: they keep nobody out.
  // Of the codes for those whom nobody here knows, the oldest go first, however many addresses somebody invents.
  std::string newCode(const std::string& id, bool forStranger = false);
  std::string lastCode(const std::string& id) const;  // empty when none is open
  bool useCode(const std::string& id, const std::string& code);
  bool isCode(const std::string& id, const std::string& code);  // a guess like any other, but the code stays good

  // The social network of this machine keeps no list: a user is whoever knows his name and password. After some wrong
  // ones a name has to rest, each time for longer. Nothing is told then, except to people, who have some more tries.
  std::optional<std::string> networkUser(const std::string& nameAndPassword, bool isPerson = false);
  bool networkNameRests(const std::string& nameAndPassword) const;
  // Opens the account of a login from another app of the same maker.
  std::string signOnToken(sdk::Pid player) const {
    return player.ToString() + "." + sum("sign-on " + player.ToString());
  }

 private:
  std::string sum(const std::string& secret) const;
  void keep();
  void sortLogins();
  std::optional<base::WholeFile> file_;
  StoredAccounts held_;
  std::unordered_map<std::string, const StoredLogin*> proved_;  // by type and id
  struct Codes {
    std::vector<std::pair<std::string, int64_t>> open;  // and until when; here and below in seconds since 1970
    int64_t since = 0;
    int made = 0, guesses = 0;
    bool isKnown = false;  // somebody here has to do with the address
  };
  static void dropOld(Codes& codes, int64_t now);
  std::map<std::string, Codes> codes_;
  std::deque<std::string> strangers_;  // who got codes, the oldest first
  struct Tries {
    int wrong = 0, wrongWhileResting = 0;
    int64_t restsUntil = 0, last = 0;
  };
  std::string keyOf(const std::string& nameAndPassword) const;
  void forgetTries(int64_t now);
  std::unordered_map<std::string, Tries> tries_;  // by a short sum of the name at the network
};

}  // namespace backend

template <>
struct base::Fields<backend::StoredInstall> {
  using T = backend::StoredInstall;
  static constexpr Entry list[] = {field<&T::Id>("Id").wire(1), field<&T::Player>("Player").wire(2),
                                   field<&T::SecretSum>("SecretSum").wire(3)};
};
template <>
struct base::Fields<backend::StoredLogin> {
  using T = backend::StoredLogin;
  static constexpr Entry list[] = {field<&T::Type>("Type").wire(1), field<&T::Id>("Id").wire(2),
                                   field<&T::Player>("Player").wire(3), field<&T::Verified>("Verified").wire(4)};
};
template <>
struct base::Fields<backend::StoredAccounts> {
  using T = backend::StoredAccounts;
  static constexpr Entry list[] = {field<&T::Salt>("Salt").wire(1), field<&T::LastInstall>("LastInstall").wire(2),
                                   field<&T::LastPlayer>("LastPlayer").wire(3), field<&T::Installs>("Installs").wire(4),
                                   field<&T::Logins>("Logins").wire(5)};
};
