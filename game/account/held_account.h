// The account to which the city on this device belongs. Its key lies beside the save too: services that have lost a
// player make the login forget him, and settings may be damaged or another player's.
//
// No other account may go on with a city that the services have held. It is played on without them until they know its
// own again.
#pragma once

#include <optional>
#include <string>

namespace sdk {
class AccountStoreBase;
struct AccountDetails;
}  // namespace sdk

namespace game {

class HeldAccount {
 public:
  // `folder`: of the save; empty: there is none, and every account will do.
  HeldAccount(const std::string& folder, sdk::AccountStoreBase& accounts) : folder_(folder), accounts_(accounts) {}

  // Before a login: the city's account is the one that opens next. False when its key is lost, and nobody may log in.
  bool Bring() const;
  // The save is this account's.
  void Keep(const sdk::AccountDetails& account) const;
  bool IsOf(const sdk::AccountDetails& account) const;
  bool HoldsCity() const;  // that the services have seen
  void SetKeyAside() const;

  // The player begins anew: the next start of the game puts his city and its key aside. Until then they are in use.
  // `forAccount`: he plays on with the account in use, which has no city yet; else he wants a new one.
  void Leave(bool forAccount = false) const;
  bool WasLeft() const;  // once, before anything is read; true: he wants a new account

 private:
  std::optional<sdk::AccountDetails> kept() const;
  std::string file() const;
  const std::string folder_;
  sdk::AccountStoreBase& accounts_;
};

}  // namespace game
