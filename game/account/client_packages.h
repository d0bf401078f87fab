// The game's access to the publisher's services: the SDK with this game's settings, the connection, and the login.
#pragma once

#include "base/data/hold.h"
#include "base/io/local_address.h"
#include "game/account/city_login.h"
#include "game/transactions/processor/services.h"

namespace sdk {
class PlayerIdService;
class QidsService;
class WebClientBase;
}  // namespace sdk

namespace game {

class LocalCrashReporter;

class ClientPackages final : public IServiceLocator, public LoginState {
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
  void ProcessAnswersUntil(const std::function<bool()>& hasEnded) const;

  CityLogin& Login() const { return *login_; }
  bool IsOnline() const;
  // After a request has failed: whether a missing connection is the reason. `IsOnline` may notice it later.
  bool HasLostConnection() const { return !IsOnline() || !wasConnected_; }
  // The same, but at the player's request: tries first to reconnect, and to log in, as the next regular attempt may be
  // a minute away. Takes up to a second.
  base::Task<bool> TryToComeOnline();
  // Call before something that needs the services. If the player has put off a question of the login, it is asked
  // again. False without a connection or a login; the player then knows why.
  base::Task<bool> EnsureLoggedIn();
  base::LifeRef Life() const { return life_; }  // for tasks that must end with the session
  // Maps players between the publisher's accounts and the social network.
  std::unique_ptr<sdk::PlayerIdService> PlayerId;
  std::unique_ptr<sdk::QidsService> Qids;
  LoginPrompts& Prompts() { return *prompts_; }  // screens set their callbacks here

  // Version of the definitions that the server uses; set by the session, added to log entries.
  std::function<base::OptText()> ServerVersion;

  void SetBuild(const std::string& commit);  // the commit of this build, added to log entries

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
  void followConnection();

  class SplunkAppenderVersionInserter;
  const std::shared_ptr<LocalCrashReporter> crashReporter_;
  const base::Hold crashReporterHold_;  // first, so that it reports all later failures
  const std::shared_ptr<LoginPrompts> prompts_;
  const std::unique_ptr<sdk::ZarediVireve> sdk_;
  const std::shared_ptr<sdk::ServiceClientBase> client_;
  const std::shared_ptr<sdk::IStorageService> storage_;
  base::Life life_;  // the destructor ends it first
  const std::unique_ptr<CityLogin> login_;
  std::shared_ptr<SplunkAppenderVersionInserter> versionInserter_;
  base::Subscriptions subscriptions_;
  const bool hasServices_;
  bool wasConnected_ = true;  // at the latest request
  bool hasStarted_ = false;
  bool isTrackingStopped_ = false;  // until the next start
};

}  // namespace game
