// Players' accounts, devices and logins. Secrets are stored only as hashes: reading the file is not enough to log in.
#pragma once

#include <map>

#include "backend/front/gate.h"
#include "backend/front/service.h"
#include "backend/players/account_shards.h"
#include "base/io/sealed_file.h"
#include "sdk/net/player_ids.h"

namespace backend {

// What all accounts share. The accounts themselves are in the files of `AccountShards`.
struct StoredAccounts {
  std::string Salt;
  int64_t LastInstall = 1000, LastPlayer = 20000000000;  // or higher: some numbers are reserved at a time
  // Older versions kept all accounts here.
  std::vector<std::shared_ptr<StoredInstall>> Installs;
  std::vector<std::shared_ptr<StoredLogin>> Logins;
};

class Accounts : public Service {
 public:
  // New players get ids above `lastKnown`, so that none gets an existing city. `isRestored`: the list may be lost, as
  // devices register again.
  explicit Accounts(const std::string& folder, sdk::Pid lastKnown = {}, bool isRestored = false);
  ~Accounts() override;

  struct Install {
    int64_t id;
    std::string secret;  // returned only once
    sdk::Pid player;
  };
  Install addInstall(std::optional<sdk::Pid> player);  // empty: a new player
  std::shared_ptr<const StoredInstall> findInstall(int64_t id, const std::string& secret) const;

  // Finds a verified login. Unverified ones give no access, and are replaced when another player verifies the login.
  using Login = std::shared_ptr<const StoredLogin>;
  Login findLogin(const std::string& type, const std::string& id) const;
  Login loginOf(sdk::Pid player) const;  // the first
  std::vector<Login> loginsOf(sdk::Pid player) const;
  // The email address under which a login is stored, or will be: many phones begin it with a capital letter. Older
  // versions stored it as it was typed, so two cities may have addresses that differ only in that.
  std::string storedAddress(const std::string& typed) const;
  enum class Proof : uint8_t { Missing, Given };  // that the login is the player's own
  void addLogin(const std::string& type, const std::string& id, sdk::Pid player, Proof proof, std::string name = {});
  // Keeps the keys of the player's devices, which contain no personal data: without them the devices would never learn
  // of the deletion.
  void forgetPlayer(const std::string& player) override;

  // Creates a code that would be emailed; here it is printed on the console. It replaces the last one of this address,
  // works once, for ten minutes, and ends after five wrong guesses. Empty: there were so many that no code is given
  // now.
  std::string newCode(const std::string& id);
  std::string lastCode(const std::string& id) const;  // empty if none is valid
  bool useCode(const std::string& id, const std::string& code);
  bool tryCode(const std::string& id, const std::string& code);  // counts as a guess, but does not use up the code

  // The simulated social network has no list of users: any name with its password is a user. After some wrong passwords
  // a name is locked, longer each time. Then the result is empty.
  std::optional<std::string> identifyNetworkUser(const std::string& nameAndPassword);
  // Opens the account of a login from another app of the same publisher.
  std::string signOnToken(sdk::Pid player) const {
    return player.ToString() + "." + hashOf("sign-on " + player.ToString());
  }

 private:
  std::string hashOf(const std::string& secret) const;
  void writeList();
  void reserveIds();
  void importOldList();
  void copyOldListTo(AccountShards& shards) const;
  void removeLogin(const StoredLogin& login);
  bool isLocked(const std::string& guessKey) const;
  void countWrongGuess(const std::string& guessKey);
  void forgetWrongGuesses(const std::string& guessKey);
  const std::string folder_;
  std::optional<base::SealedFile> file_;
  StoredAccounts stored_;
  int64_t lastInstall_ = 0, lastPlayer_ = 0;
  mutable AccountShards shards_;
  struct Code {
    std::string digits;
    int64_t until = 0;  // seconds since 1970
    int guessesLeft = 0;
  };
  std::map<std::string, Code> codes_;  // by address
  // Stored addresses with capital letters, by their lower-case spelling. Only older versions wrote them, so they are
  // read once, for the first unknown address: that takes all files.
  mutable std::optional<std::multimap<std::string, std::string>> capitalized_;
  std::string lastUnknownUser_;  // the last user of the social network who has no account
};

}  // namespace backend

template <>
struct base::Fields<backend::StoredAccounts> {
  using T = backend::StoredAccounts;
  static constexpr Entry list[] = {field<&T::Salt>("Salt").wire(1), field<&T::LastInstall>("LastInstall").wire(2),
                                   field<&T::LastPlayer>("LastPlayer").wire(3), field<&T::Installs>("Installs").wire(4),
                                   field<&T::Logins>("Logins").wire(5)};
};
