/*
 * Connects the game to services on a port of this device and keeps the player logged in. Start
 * makes the first attempt; Update makes another when the player is logged out, the cooldown is
 * over and the status check reports a connection. An expired session just clears LoggedIn, which
 * lets Update log in again. Port 0 stands for no services.
 */
#include "game/shell/client_packages.h"

#include "sdk/device/kiln_thread_dispatcher.h"
#include "sdk/tasks/logging/log.h"

namespace game {

namespace {

using Log = sdk::Log<ClientPackages>;

sdk::NetSettings networkAt(int port) {
  sdk::NetSettings settings;
  settings.ActiveCheckPort = port;
  return settings;
}

sdk::ServicesSettingsPtr servicesAt(int port, std::shared_ptr<sdk::ThreadDispatcherBase> dispatcher) {
  sdk::ServicesSettings settings;
  settings.QorvaneAppId = ClientPackages::AppId;
  settings.QorvaneServiceUrl = "http://127.0.0.1:" + std::to_string(port) + "/";
  settings.ThreadDispatcher = std::move(dispatcher);
  return settings.Build();
}

}  // namespace

ClientPackages::ClientPackages(int port, sdk::PreferencesBase& preferences)
    : dispatcher_(std::make_shared<sdk::KilnThreadDispatcher>()),
      web_(
          std::make_shared<sdk::KilnWebClient>(std::make_shared<const sdk::NetSettings>(networkAt(port)), dispatcher_)),
      client_(std::make_shared<sdk::ServiceClient>(web_, servicesAt(port, dispatcher_))),
      status_(web_, dispatcher_, std::make_shared<const sdk::NetSettings>(networkAt(port))),
      storage_(client_),
      login_(client_, preferences),
      reachable_(port != 0) {
  expired_ = client_->SessionExpired.on([this] {
    Log::Info("session is expired: {0}", Pid.Value());
    LoggedIn.SetValue(false);
  });
}

ClientPackages::~ClientPackages() { client_->Dispose(); }

void ClientPackages::Start() {
  started_ = true;
  // Without services the attempt counts as made, so LoginAttempted still becomes true.
  if (!reachable_) return LoginAttempted.SetValue(true);
  status_.StartPeriodicCheck();
  attemptLogin();
}

void ClientPackages::Update(float seconds) {
  if (cooldown_ > 0) cooldown_ -= seconds;
  if (started_ && reachable_ && !LoggedIn.Value() && !loggingIn_ && cooldown_ <= 0 && status_.IsOnline())
    attemptLogin();
}

base::Task<> ClientPackages::attemptLogin() {
  // Set before the wait, so that Update starts no second attempt meanwhile. The cooldown runs from
  // here: if it were 30 s and the attempt took 10, 20 would remain.
  loggingIn_ = true;
  cooldown_ = LoginCooldownSeconds;
  const auto loggingIn = login_.Login();
  sdk::ServiceSessionPtr session;
  try {
    session = co_await base::within(life_, loggingIn);
  } catch (const base::Error& error) {
    Log::Error("LoginTask failed: {0}", error.message());
  }
  if (session) {
    client_->SetSession(session);
    Pid.SetValue(session->PlayerId());
    AuthCredentialsDeviceId.SetValue(session->DeviceIdentifier().value_or(0));
    // Comes after the session and both ids, so whoever reacts to it finds them in place.
    LoggedIn.SetValue(true);
  }
  // Reached after a caught error too; if it stayed true, Update would not try again.
  loggingIn_ = false;
  LoginAttempted.SetValue(true);
}

// Answers at once with an empty optional, which means neither yes nor no.
base::Task<std::optional<bool>> ClientPackages::ContainsProfanity(std::string, std::string) {
  return base::finished(std::optional<bool>());
}
base::Task<std::optional<PurchaseRecord>> ClientPackages::ValidateReceipt(sdk::Pid, std::string) {
  return base::finished(std::optional<PurchaseRecord>());
}
base::Task<sdk::Result<std::string, std::string>> ClientPackages::Impersonate(sdk::Pid) {
  return base::finished(sdk::Result<std::string, std::string>::Error("Only developers may do that."));
}
void ClientPackages::Track(std::string, std::string, base::Value) {}

}  // namespace game
