// The maker's services as the game uses them: the SDK with this game's settings, who is logged in, and the first login
// and every further one whenever the session is lost. Screens ask the player what the login wants to know.
#pragma once

#include "base/data/hold.h"
#include "base/tasks/life.h"
#include "base/text/date.h"
#include "game/account/held_account.h"
#include "game/data/observable/observable.h"
#include "game/transactions/processor/services.h"

namespace sdk {
class AccountStoreBase;
class AuthenticationFlow;
class PlayerIdService;
class PreferencesBase;
class QidsService;
class ServiceClientBase;
class WebClientBase;
class ZarediVireve;
}  // namespace sdk

namespace game {

class LocalCrashReporter;
class LoginPrompts;

class ClientPackages final : public IServiceLocator {
 public:
  static constexpr const char* AppId = "1";
  static constexpr const char* BaseEndpointURL = "tallmast-prod";
  static constexpr const char* AccountsFile = "accounts.json";  // of all who have played on this device

  // The services of this machine, at a port; 0: there are none, and the game is played offline. The folder keeps what
  // must outlive damaged preferences, and waiting log entries. `queueEverything` is asked whether work for the main
  // thread always waits for the frame. The secret seals what is told of new players; see BuildInfo.
  ClientPackages(int port, sdk::PreferencesBase& preferences, const std::string& folder = {},
                 std::function<bool()> queueEverything = nullptr, const std::vector<int64_t>& attributionSecret = {});
  ~ClientPackages() override;
  static ClientPackages* Current();  // of this run

  void Start();                // looks for the network and logs in for the first time
  void Update(float seconds);  // each frame
  void OnPaused(bool paused);
  float LoginCooldownSeconds = 1;  // between two tries

  Observable<bool> LoggedIn{false}, LoginAttempted{false};
  bool IsOnline() const;
  Observable<sdk::Pid> Pid;
  Observable<int64_t> AuthCredentialsDeviceId;
  // Who is who at the maker's accounts and at the social network.
  std::unique_ptr<sdk::PlayerIdService> PlayerId;
  std::unique_ptr<sdk::QidsService> Qids;
  LoginPrompts& Prompts() { return *prompts_; }  // the screens hang themselves in here

  // The version of the definitions by which the server judges; the session knows it, and log entries name it.
  std::function<base::OptText()> ServerVersion;

  void SetBuild(const std::string& commit);  // from which this game was made: log entries name it, too

  // The services have lost the account of the city on this device: it is played on without them.
  bool IsForgotten() const { return forgotten_; }
  void LogInAnew();        // at the player's wish: the city goes on under a new account, and the old key is put aside
  base::Event<> CityLeft;  // he has begun anew instead of proving who he is: the game shall start again
  // The save on this device is that of the account in use; so after each pull, and when another account's has come.
  void KeepAccount();
  void BeginCity();        // the account in use has none: the game starts again, and founds one
  bool IsOwnCity() const;  // and not that of somebody who has played here before

  void HandleDeeplink(const std::string& link);  // an address of the phone or of an advertisement has led here

  void SetAgreedToTracking(bool agreed);  // false until the player's save says otherwise
  void StopTracking();                    // until the next start, whatever the save says

  sdk::ZarediVireve& Sdk() { return *sdk_; }  // packages that are switched off are not there
  const std::shared_ptr<sdk::ServiceClientBase>& Client() const { return client_; }
  std::shared_ptr<sdk::WebClientBase> Web() const;

  // ---- for actions ----
  sdk::IStorageService& Storage() override { return *storage_; }
  base::Task<std::optional<bool>> ContainsProfanity(std::string text, std::string languageCode) override;
  base::Task<std::optional<PurchaseRecord>> ValidateReceipt(sdk::Pid playerId, std::string transactionId) override;
  base::Task<sdk::Result<std::string, std::string>> Impersonate(sdk::Pid playerId) override;
  void Track(std::string event, std::string version, base::Value data) override;

 private:
  sdk::AuthenticationFlow* flow() const;  // none: this game knows no accounts
  base::Task<> attemptLogin();
  void dropOldToken();
  base::TimeSpan tokenAge() const;
  base::Task<> renewToken();
  void refresh();
  bool mayLogIn();

  class SplunkAppenderVersionInserter;
  const std::shared_ptr<LocalCrashReporter> crashes_;
  const base::Hold reporting_;  // before anything that may go wrong
  const std::shared_ptr<LoginPrompts> prompts_;
  const std::unique_ptr<sdk::ZarediVireve> sdk_;
  const std::shared_ptr<sdk::ServiceClientBase> client_;
  const std::shared_ptr<sdk::IStorageService> storage_;
  const std::shared_ptr<sdk::AccountStoreBase> accounts_;
  std::shared_ptr<SplunkAppenderVersionInserter> versions_;
  const HeldAccount held_;
  base::Subscriptions session_;
  const bool reachable_;
  bool loggingIn_ = false, started_ = false, forgotten_ = false;
  bool untold_ = false;  // nothing more is told of this player
  bool anew_ = false;    // the next login makes a new account
  float cooldown_ = 0;
  base::TimeSpan renewed_, lasts_;  // since when the token is valid, and how long; 0: nobody knows
  base::Life life_;
};

}  // namespace game
