// The maker's services as the game uses them: one client in the player's name, who logs in at the start and again
// whenever the session is lost, and what screens and systems want to know of that.
#pragma once

#include "base/tasks/life.h"
#include "game/data/observable/observable.h"
#include "game/shell/account_login.h"
#include "game/transactions/processor/services.h"
#include "sdk/net/net_status.h"
#include "sdk/services/storage/storage_client.h"

namespace game {

class ClientPackages final : public IServiceLocator {
 public:
  static constexpr const char* AppId = "1";
  static constexpr const char* BaseEndpointURL = "tallmast-prod";

  // The services of this machine, at a port; 0: there are none, and the game is played offline.
  ClientPackages(int port, sdk::PreferencesBase& preferences);
  ~ClientPackages() override;

  void Start();                    // looks for the network and logs in for the first time
  void Update(float seconds);      // each frame
  float LoginCooldownSeconds = 1;  // between two tries

  Observable<bool> LoggedIn{false}, LoginAttempted{false};
  Observable<sdk::Pid> Pid;
  Observable<int64_t> AuthCredentialsDeviceId;
  const sdk::ServiceClientPtr& Client() const { return client_; }

  // ---- for actions ----
  sdk::IStorageService& Storage() override { return storage_; }
  base::Task<std::optional<bool>> ContainsProfanity(std::string text, std::string languageCode) override;
  base::Task<std::optional<PurchaseRecord>> ValidateReceipt(sdk::Pid playerId, std::string transactionId) override;
  base::Task<sdk::Result<std::string, std::string>> Impersonate(sdk::Pid playerId) override;
  void Track(std::string event, std::string version, base::Value data) override;

 private:
  base::Task<> attemptLogin();

  std::shared_ptr<sdk::ThreadDispatcherBase> dispatcher_;
  std::shared_ptr<sdk::WebClientBase> web_;
  sdk::ServiceClientPtr client_;
  sdk::NetStatus status_;
  sdk::StorageService storage_;
  AccountLogin login_;
  base::Subscription expired_;
  const bool reachable_;
  bool loggingIn_ = false, started_ = false;
  float cooldown_ = 0;
  base::Life life_;
};

}  // namespace game
