/*
 * Logs in with the id and secret kept in the preferences, or creates an account if there are none
 * or the services do not know them. Login sends its requests through call; both routes end in
 * opened, which stores the new token, saves the preferences and builds the session.
 */
#include "game/shell/account_login.h"

#include "base/tasks/clock.h"
#include "base/text/number.h"
#include "sdk/tasks/logging/log.h"

namespace game {

using base::Value;
using Log = sdk::Log<AccountLogin>;

namespace {
constexpr const char* kInstallId = "install.id";
constexpr const char* kInstallSecret = "install.secret";
constexpr const char* kToken = "install.token";  // of the last session: a new one takes its place
// The only refusal that a new account answers: these services have never heard of the old one.
constexpr std::string_view kUnknownAccount = "qis.auth.invalidAccountCredentials";
}  // namespace

// With app id 7, "token/refresh" goes to qis/v2/app/7/token/refresh.
base::Task<sdk::JsonResult> AccountLogin::call(const char* what, Value body) {
  const std::string path = "qis/v2/app/" + client_->Settings()->QorvaneAppId.value_or("") + "/" + what;
  return client_->SimpleRequestJson(path, sdk::WebMethod::Post, std::move(body));
}

base::Task<sdk::ServiceSessionPtr> AccountLogin::Login() {
  if (preferences_.HasKey(kInstallId)) {
    const Value credentials =
        Value::map({{"id", preferences_.GetString(kInstallId)}, {"secret", preferences_.GetString(kInstallSecret)}});
    Value body = Value::map({{"install_credentials", credentials}, {"token", preferences_.GetString(kToken)}});
    const auto refreshing = call("token/refresh", std::move(body));
    const sdk::JsonResult known = co_await refreshing;
    if (known.IsSuccessful()) co_return opened(known.ResponseValue);
    // Without a response, or with another refusal, the stored account is kept and the login just
    // fails. Being offline must not lead to a new account, because that overwrites the id and
    // secret of the old one.
    const bool unknown = known.Response && known.Response->Text.value_or("").find(kUnknownAccount) != std::string::npos;
    if (!unknown) {
      Log::Warn("The player could not log in: {0}", known.ErrorInfo()->Message);
      co_return nullptr;
    }
    Log::Warn("The services do not know this device's account; it gets a new one.");
  }
  const auto creating = call("account/create", Value::map());
  const sdk::JsonResult created = co_await creating;
  if (!created.IsSuccessful()) {
    Log::Warn("No account could be made: {0}", created.ErrorInfo()->Message);
    co_return nullptr;
  }
  const Value& credentials = created.ResponseValue["data"]["install_credentials"];
  // Both must be stored before opened runs: it reads the id back from the preferences, and its
  // Save writes them together with the token.
  preferences_.SetString(kInstallId, credentials["id"].asText());
  preferences_.SetString(kInstallSecret, credentials["secret"].asText());
  co_return opened(created.ResponseValue);
}

sdk::ServiceSessionPtr AccountLogin::opened(const Value& answer) {
  const Value& data = answer["data"];
  const sdk::Pid player(data["game_account"]["player_id"].asText());
  preferences_.SetString(kToken, data["qis_token"]["token"].asText());
  preferences_.Save();  // before the first action goes out under this account
  int64_t install = 0, expires = 0;
  base::parse(preferences_.GetString(kInstallId), install);
  base::parse(data["qis_token"]["expires_at"].asText(), expires);
  const auto session = std::make_shared<sdk::ServiceSession>(std::nullopt, player.ToQid(), sdk::Snid::QisGameAccount,
                                                             sdk::Snuid(player.ToString()), install);
  session->SetPlayerId(player);
  // The expiry counts seconds since 1970 in UTC: 86400 would be the start of 2 January 1970.
  session->SetToken(std::string(data["qis_token"]["token"].asText()),
                    base::Date::fromUnixSeconds(static_cast<double>(expires)));
  return session;
}

}  // namespace game
