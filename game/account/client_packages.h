// The game's access to the publisher's services: the SDK with this game's settings, the current account, and the logins
// at the start and after each lost session. Screens ask the player for what a login needs.
#pragma once

#include "base/data/hold.h"
#include "base/io/local_address.h"
#include "base/tasks/life.h"
#include "base/text/date.h"
#include "game/account/city_account.h"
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
enum class LoginError : int32_t;
}  // namespace sdk

namespace game {

class LocalCrashReporter;
class LoginPrompts;

class ClientPackages final : public IServiceLocator {
 public:
  static constexpr const char* AppId = "1";
  static constexpr const char* BaseEndpointURL = "tallmast-prod";
  static constexpr const char* AccountsFile = "accounts.json";  // all accounts that have played on this device

  // Without an address, the game is played offline. `folder` keeps what must outlive damaged preferences, and waiting
  // log entries. `queueEverything` tells whether work for the main thread always waits for the frame. The secret signs
  // what is reported of new players; see BuildInfo.
  ClientPackages(const base::LocalAddress& services, sdk::PreferencesBase& preferences, const std::string& folder = {},
                 std::function<bool()> queueEverything = nullptr, const std::vector<int64_t>& attributionSecret = {});
  ~ClientPackages() override;
  static ClientPackages* Current();  // null before and after its lifetime

  void Start();                // starts the network check and the first login
  void Update(float seconds);  // each frame
  void OnPaused(bool paused);
  // Takes the services' answers until `hasEnded`, for a second at most, while no frames run: the game pauses or ends.
  void AwaitAnswer(const std::function<bool()>& hasEnded) const;
  float LoginCooldownSeconds = 1;  // between two attempts

  Observable<bool> LoggedIn{false}, LoginAttempted{false};
  bool IsOnline() const;
  // After a request has failed: whether a missing connection is the reason. `IsOnline` may notice it later.
  bool IsCutOff() const { return !IsOnline() || !wasConnected_; }
  // The same, but at the player's request: tries first to reconnect, and to log in, as the next regular attempt may be
  // a minute away. Takes up to a second.
  base::Task<bool> TryToComeOnline();
  // Call before something that needs the services. If the player has put off a question of the login, it is asked
  // again. False without a connection or a login; the player then knows why.
  base::Task<bool> EnsureLoggedIn();
  base::LifeRef Life() const { return life_; }  // for tasks that must end with the session
  Observable<sdk::Pid> Pid;
  Observable<int64_t> AuthCredentialsDeviceId;
  // Maps players between the publisher's accounts and the social network.
  std::unique_ptr<sdk::PlayerIdService> PlayerId;
  std::unique_ptr<sdk::QidsService> Qids;
  LoginPrompts& Prompts() { return *prompts_; }  // screens set their callbacks here

  // Version of the definitions that the server uses; set by the session, added to log entries.
  std::function<base::OptText()> ServerVersion;

  void SetBuild(const std::string& commit);  // the commit of this build, added to log entries

  // The services no longer know the account of this device's city; it is played without them.
  bool IsAccountLost() const { return accountLost_; }
  void LogInWithNewAccount();         // at the player's request: the city continues under it; sets the old key aside
  std::function<bool()> ReleaseCity;  // called before that; set by the session. False: the save cannot be changed now
  base::Event<> StartOverRequested;   // the player starts over instead of proving who they are: restart the game
  // Marks the save on this device as the current account's. Call it after each pull, and when another account's save
  // has come.
  void AssignSaveToAccount();
  void RestartForNewCity();  // the current account has no city: the game restarts and founds one
  bool IsOwnCity() const;    // false if the city belongs to an earlier player of this device
  sdk::Pid Player() const;   // who is logged in, or else will be; 0 if unknown

  void HandleDeeplink(const std::string& link);  // a link opened by the phone or an advertisement

  void SetAgreedToTracking(bool agreed);  // false until the player's save is known
  void StopTracking();                    // until the next start, whatever the save says

  sdk::ZarediVireve& Sdk() { return *sdk_; }  // null for packages that are switched off
  const std::shared_ptr<sdk::ServiceClientBase>& Client() const { return client_; }
  std::shared_ptr<sdk::WebClientBase> Web() const;

  // ---- for actions ----
  sdk::IStorageService& Storage() override { return *storage_; }
  base::Task<std::optional<bool>> ContainsProfanity(std::string text, std::string languageCode) override;
  base::Task<std::optional<PurchaseRecord>> ValidateReceipt(sdk::Pid playerId, std::string transactionId) override;
  base::Task<sdk::Result<std::string, std::string>> Impersonate(sdk::Pid playerId) override;
  void Track(std::string event, std::string version, base::Value data) override;

 private:
  sdk::AuthenticationFlow* flow() const;  // null: this game has no accounts
  void followSession();
  void followConnection();
  enum class AfterLogin : uint8_t { Rest, TryAtOnce, AskPlayer };
  AfterLogin noteLoginError(sdk::LoginError error);
  base::Task<> attemptLogin();
  void dropOldToken();
  base::TimeSpan tokenAge() const;
  base::Task<> renewToken();
  void applySession();
  bool prepareLogin();

  class SplunkAppenderVersionInserter;
  const std::shared_ptr<LocalCrashReporter> crashReporter_;
  const base::Hold crashReporterHold_;  // first, so that it reports all later failures
  const std::shared_ptr<LoginPrompts> prompts_;
  const std::unique_ptr<sdk::ZarediVireve> sdk_;
  const std::shared_ptr<sdk::ServiceClientBase> client_;
  const std::shared_ptr<sdk::IStorageService> storage_;
  const std::shared_ptr<sdk::AccountStoreBase> accounts_;
  std::shared_ptr<SplunkAppenderVersionInserter> versionInserter_;
  const CityAccount cityAccount_;
  base::Subscriptions subscriptions_;
  const bool hasServices_;
  bool wasConnected_ = true;  // at the latest request
  bool loggingIn_ = false, started_ = false, accountLost_ = false;
  bool trackingStopped_ = false;  // until the next start
  bool needsNewAccount_ = false;  // the next login makes a new account
  float cooldownSeconds_ = 0;
  base::TimeSpan tokenRenewedAt_, tokenLifetime_;  // 0: unknown
  base::Life life_;
};

}  // namespace game
