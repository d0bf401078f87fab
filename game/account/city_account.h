// The account that owns the city on this device. Its key is also kept beside the save, as the login forgets it once the
// services have lost the player, and the settings may be damaged or belong to another player.
//
// Once the services have stored a city, no other account may take it over. Until they know its own account again, it is
// played offline.
#pragma once

#include <optional>
#include <string>

#include "sdk/net/player_ids.h"

namespace sdk {
class AccountStoreBase;
struct AccountDetails;
}  // namespace sdk

namespace game {

class CityAccount {
 public:
  // `folder`: the save's; empty if there is none, and then any account will do.
  CityAccount(const std::string& folder, sdk::AccountStoreBase& accounts) : folder_(folder), accounts_(accounts) {}

  // Call before a login: makes the next login use the city's account. False if its key is lost and no login is allowed.
  bool PrepareLogin() const;
  // Marks the save as this account's. Sets aside the previous account's key, unless a login can restore that account.
  void AssignTo(const sdk::AccountDetails& account) const;
  bool IsAssignedTo(const sdk::AccountDetails& account) const;
  bool HasSyncedCity() const;                            // true if the services have seen the city
  std::optional<sdk::AccountDetails> NextLogin() const;  // the account that it uses; none: it creates one
  sdk::Pid Player() const;                               // that account's player; 0 if unknown

  // The player starts over: the next start of the game sets the city aside, as `AssignTo` does with the key. Until then
  // both stay in use. `keepsAccount`: continue with the current account, which has no city yet; otherwise create a new
  // one.
  void ScheduleStartOver(bool keepsAccount = false) const;
  // Call once, before anything is read: sets the city aside if the player starts over.
  void FinishStartOver() const;

  // The city's account has yet to be created, also after a restart: no other account may log in for this city. Ends
  // when the city is assigned to an account.
  void RequireNewAccount() const;
  bool NeedsNewAccount() const;

 private:
  std::optional<sdk::AccountDetails> storedAccount() const;
  void dropKey(const sdk::AccountDetails& cityAccount) const;
  void setKeyAside() const;
  std::string keyFile() const;
  std::string newcomerMark() const;
  const std::string folder_;
  sdk::AccountStoreBase& accounts_;
};

}  // namespace game
