// Signs the player in: with the account that this device used last, or with a new one. What proves the account to the
// services stays in the game's own settings.
#pragma once

#include "sdk/core/preferences.h"
#include "sdk/net/service_client.h"

namespace game {

class AccountLogin {
 public:
  AccountLogin(sdk::ServiceClientPtr client, sdk::PreferencesBase& preferences)
      : client_(std::move(client)), preferences_(preferences) {}

  // None when the services cannot be reached or refuse; the log says why.
  base::Task<sdk::ServiceSessionPtr> Login();

 private:
  base::Task<sdk::JsonResult> call(const char* what, base::Value body);
  sdk::ServiceSessionPtr opened(const base::Value& answer);

  const sdk::ServiceClientPtr client_;
  sdk::PreferencesBase& preferences_;
};

}  // namespace game
