// Accounts and the tokens that open a session.
#include "backend/services/identity.h"

#include "backend/players/accounts.h"
#include "backend/services/captchas.h"
#include "base/data/json.h"
#include "base/tasks/clock.h"
#include "base/text/text.h"
#include "sdk/services/authentication/network_stand_in.h"

namespace backend {
namespace {

using base::Value;

constexpr int64_t kTokenSeconds = 86400;
constexpr base::TimeSpan kImpersonationTime{2 * base::TimeSpan::kHour};
constexpr int64_t kReplacedTokenSeconds = 60;  // what was sent with it just before may still arrive

[[noreturn]] void refuse(const char* category, const std::string& message, const Value& detail = {}) {
  throw Refusal(envelopeError(403, 1, category, message, detail));
}

class Identity : public Service {
 public:
  explicit Identity(Backend& backend)
      : Service("identity"),
        backend_(backend),
        players_(*backend.find<Players>()),
        accounts_(*backend.find<Accounts>()),
        captchas_(*backend.find<Captchas>()) {
    const auto serve = [this](const char* method, const std::string& path,
                              Value (Identity::*handler)(const Value& body, const Call& call)) {
      on(method, "qis/v2/app/{app}/" + path, [this, handler](const Call& call) {
        applyFault();
        checkCaptcha(call.json()[kChallenge]);
        return envelopeResponse((this->*handler)(call.json(), call));
      });
    };
    serve("POST", "account/create", &Identity::create);
    serve("POST", "account/recover", &Identity::recover);
    serve("POST", "token/refresh", &Identity::refresh);
    serve("PUT", "account/attach", &Identity::attach);
    serve("POST", "auth_code/request", &Identity::requestCode);
    serve("PUT", "account/info", &Identity::info);
    serve("PUT", "user_account/exists", &Identity::userExists);
    serve("PUT", "account/game_account/exists", &Identity::gameExists);
    serve("POST", "accounts", &Identity::accountsOf);
    serve("PUT", "user_account/email/update", &Identity::changeEmail);
    serve("POST", "user_account/email/confirm_update", &Identity::confirmEmail);
    for (const char* path : {"migrate", "recoverAndMigrate", "rollback"})
      serve("POST", path, &Identity::refuseMigration);
    on("POST", "qis/v1/token/impersonate", [this](const Call& call) { return envelopeResponse(impersonateFor(call)); });
  }

  // By the error's category; for "securityChallenge" and conflicts, the detail is sent to the client. "captcha":
  // requires an answered captcha first.
  bool setFault(const std::string& name, const Value& detail) override {
    if (name == "captcha") return asksCaptcha_ = true;
    static const std::map<std::string, const char*> categories = {
        {"accountNotFound", "qis.account.accountNotFound"},
        {"invalidAccountCredentials", "qis.auth.invalidAccountCredentials"},
        {"securityChallenge", "qis.auth.securityChallenge"},
        {"codeInvalid", "qis.auth.codeInvalid"},
        {"attachedElsewhere", "qis.account.extLoginAttachedToDifferentAccount"}};
    const auto found = categories.find(name);
    if (found == categories.end()) return false;
    fault_ = std::pair(found->second, detail);
    return true;
  }

 private:
  void applyFault() {
    if (std::exchange(asksCaptcha_, false)) requireCaptcha();
    if (const auto fault = std::exchange(fault_, std::nullopt)) refuse(fault->first, fault->first, fault->second);
  }

  [[noreturn]] void requireCaptcha() {
    const Value options = Value::map({{"captcha", captchas_.ask()}});
    refuse("qis.auth.securityChallenge", "Is anybody there?", Value::map({{"security_challenge_options", options}}));
  }
  static bool isCaptcha(const Value& proof) { return proof.isMap() && proof["type"].asText() == "CAPTCHA"; }
  void checkCaptcha(const Value& proof) {
    if (!isCaptcha(proof)) return;
    if (!captchas_.redeem(std::string(proof["id"].asText()), std::string(proof["secret"].asText())))
      refuse("qis.auth.invalidCaptcha", "The answer is wrong.");
  }

  struct Login {
    std::string type, id, secret;
    bool isProved = false;
    std::string name;  // of a user of the social network
  };
  static constexpr std::string_view kChallenge = "security_challenge_login";
  static constexpr size_t kMaxId = 254, kMaxSecret = 4096;  // limited, as they are stored
  Login loginIn(const Value& body, std::string_view name = "login") {
    const auto text = [](const Value& value) { return value.isText() ? std::string(value.asText()) : std::string(); };
    const Value& login = body[name];
    Login parsed{std::string(login["type"].asText()), text(login["id"]), text(login["secret"])};
    if (parsed.id.size() > kMaxId || parsed.secret.size() > kMaxSecret)
      refuse("qis.request.denied", "The login is too long.");
    if (parsed.type.starts_with("EMAIL")) {  // all kinds of email logins name the same account
      parsed.type = "EMAIL";
      parsed.id = accounts_.storedAddress(parsed.id);
    }
    parsed.isProved = isCaptcha(body[name]) && name == kChallenge;  // the captcha was checked before
    if (!parsed.isProved && parsed.type != "EMAIL" && parsed.type != "FB" && parsed.type != "SSO")
      refuse("qis.auth.invalidExtToken", "This kind of login is not known here.");
    const size_t slash = parsed.secret.find('/');  // of "Ann/password"
    if (parsed.type == "FB" && slash != std::string::npos &&
        parsed.secret.size() - slash > sdk::FacebookWrapperStandIn::ShortestPassword) {
      const auto user = accounts_.identifyNetworkUser(parsed.secret);
      if (!user) refuse("qis.request.denied", "Too many wrong passwords. Wait a moment.");
      parsed = {parsed.type, *user, parsed.secret, true, parsed.secret.substr(0, slash)};
    }
    if (parsed.type == "SSO") {  // valid for any verified login of its player
      const sdk::Pid player(numberIn(parsed.secret.substr(0, parsed.secret.find('.'))).value_or(0));
      if (accounts_.signOnToken(player) != parsed.secret) return parsed;
      for (const auto& ownLogin : accounts_.loginsOf(player)) {
        if (ownLogin->Verified) return {ownLogin->Type, ownLogin->Id, parsed.secret, true};
      }
    }
    return parsed;
  }

  static Value account(sdk::Pid player) {
    return Value::map({{"app_id", 1}, {"player_id", player.ToString()}, {"active", true}, {"logins", Value::list()}});
  }
  Value userAccount(const StoredLogin& first) const {  // also lists the player's other logins
    Value user = Value::map({{"id", std::to_string(first.Player)}, {"name", first.Id}});
    for (const auto& login : accounts_.loginsOf(sdk::Pid(first.Player))) {
      Value state = Value::map({{"verified", login->Verified}});
      const bool isEmail = login->Type != "FB";
      if (isEmail) {
        state.asMap().set("id", login->Id);
        state.asMap().set("marketing_opt_in", false);
      } else {
        user.asMap().set("name", login->Name);
      }
      user.asMap().set(isEmail ? "email" : "facebook", state);
    }
    return user;
  }
  // The token opens the session; the one before it ends soon.
  Value openSession(sdk::Pid player, const std::string& replaced = "") {
    const std::string token = newSecret();
    const int64_t now = secondsNow();
    if (players_.isForgotten(player)) backend_.tokens().close(player.ToString());
    backend_.tokens().expireBy(replaced, now + kReplacedTokenSeconds);
    backend_.tokens().allow(token, player.ToString(), now + kTokenSeconds);
    Value response = Value::map({{"game_account", account(player)},
                                 {"qis_token", Value::map({{"token", token},
                                                           {"issued_at", std::to_string(now)},
                                                           {"expires_at", std::to_string(now + kTokenSeconds)},
                                                           {"auth_context", Value::list()}})}});
    if (const auto login = accounts_.loginOf(player)) {
      response.asMap().set("user_account", userAccount(*login));
      response.asMap().set(
          "sso_token", Value::map({{"token", accounts_.signOnToken(player)},
                                   {"issued_at", std::to_string(now)},
                                   {"auth_context", Value::list({login->Type == "FB" ? "FB" : "EMAIL_AUTHCODE"})}}));
    }
    return response;
  }
  Value openNewInstall(std::optional<sdk::Pid> player) { return openNewInstall(accounts_.addInstall(player)); }
  Value openNewInstall(const Accounts::Install& install) {
    Value response = openSession(install.player);
    response.asMap().set("install_credentials",
                         Value::map({{"id", std::to_string(install.id)}, {"secret", install.secret}}));
    return response;
  }
  std::shared_ptr<const StoredInstall> findInstall(const Value& body) const {
    const Value& credentials = body["install_credentials"];
    const int64_t id = numberIn(credentials["id"].asText()).value_or(0);
    return accounts_.findInstall(id, std::string(credentials["secret"].asText()));
  }
  StoredInstall installOf(const Value& body) const {
    const auto install = findInstall(body);
    if (!install) refuse("qis.auth.invalidAccountCredentials", "These credentials are not known.");
    return *install;
  }
  sdk::Pid ownerIn(const Value& body, const Call& call) const {
    const sdk::Pid player(call.player());
    if (installOf(body).Player != player.Value())
      refuse("qis.auth.invalidAccountCredentials", "The credentials are another player's.");
    return player;
  }
  // An email address needs the code that was sent there. Other networks cannot be verified here.
  void checkProof(const Login& login) {
    if (login.isProved) return;
    if (login.type != "EMAIL") refuse("qis.auth.invalidExtToken", "This login cannot be checked here.");
    if (!accounts_.useCode(login.id, login.secret)) refuse("qis.auth.codeInvalid", "The code is wrong.");
  }
  void refuseOthers(const Login& login, sdk::Pid player) {
    const auto storedLogin = accounts_.findLogin(login.type, login.id);
    if (!storedLogin || storedLogin->Player == player.Value()) return;
    const bool isOwner = login.isProved || (!login.secret.empty() && accounts_.tryCode(login.id, login.secret));
    refuse("qis.account.extLoginAttachedToDifferentAccount", "The login belongs to another player.",
           isOwner ? Value::map({{"game_account_id", std::to_string(storedLogin->Player)}}) : Value());
  }

  // Allows one login of each kind: a second would replace the one by which the player finds the city. An email address
  // can be changed instead.
  void refuseSecond(const Login& login, sdk::Pid player) {
    for (const auto& ownLogin : accounts_.loginsOf(player)) {
      if (ownLogin->Verified && ownLogin->Type == login.type && ownLogin->Id != login.id)
        refuse("qis.account.sameProviderExtLoginAlreadyAttached", "The player already has another such login.");
    }
  }

  Value create(const Value& body, const Call&) {
    backend_.recordReceived(name(), Value::map({{"adv_metadata", body["adv_metadata"]}}));
    if (body["login"].isNull()) return openNewInstall(std::nullopt);
    const Login login = loginIn(body);
    if (login.type != "EMAIL") checkProof(login);
    if (accounts_.findLogin(login.type, login.id)) {
      // Starting a new city is allowed, but the login stays with the old one.
      if (login.type != "EMAIL") return openNewInstall(std::nullopt);
      refuse("qis.qua.exists", "There is already an account with this login.");
    }
    const Accounts::Install install = accounts_.addInstall(std::nullopt);
    accounts_.addLogin(login.type, login.id, install.player,
                       login.type == "EMAIL" ? Accounts::Proof::Missing : Accounts::Proof::Given, login.name);
    Value response = openNewInstall(install);
    offerProof(login, response);
    return response;
  }

  Value recover(const Value& body, const Call&) {
    const Login login = loginIn(body);
    const auto storedLogin = accounts_.findLogin(login.type, login.id);
    if (!storedLogin) refuse("qis.account.accountNotFound", "There is no account with this login.");
    checkProof(login);
    return openNewInstall(sdk::Pid(storedLogin->Player));
  }

  Value refresh(const Value& body, const Call&) {
    const sdk::Pid player(installOf(body).Player);
    if (!body[kChallenge].isNull()) {
      const Login login = loginIn(body, kChallenge);
      checkProof(login);
      const auto ownLogins = accounts_.loginsOf(player);
      if (std::ranges::any_of(ownLogins, [&](const auto& ownLogin) {
            return ownLogin->Type == login.type && base::equalIgnoringCase(ownLogin->Id, login.id);
          })) {
        refuseOthers(login, player);
        accounts_.addLogin(login.type, login.id, player, Accounts::Proof::Given);
      }
    }
    return openSession(player, std::string(body["token"].asText()));
  }

  Value attach(const Value& body, const Call& call) {
    const sdk::Pid player = ownerIn(body, call);
    const Login login = loginIn(body);
    refuseOthers(login, player);
    refuseSecond(login, player);
    const bool hasProof = !login.secret.empty() || login.type != "EMAIL";
    if (hasProof) checkProof(login);
    accounts_.addLogin(login.type, login.id, player, hasProof ? Accounts::Proof::Given : Accounts::Proof::Missing,
                       login.name);
    Value response = openSession(player);
    if (!hasProof) offerProof(login, response);
    return response;
  }
  // Emails a code, which the player may enter now or later.
  void offerProof(const Login& login, Value& response) {
    if (login.type == "EMAIL" && sendCode(login.id)) response.asMap().set("verification_method", "code");
  }

  Value requestCode(const Value& body, const Call&) {
    const Login login = loginIn(body);
    if (login.type != "EMAIL") refuse("qis.auth.invalidExtToken", "Codes are only sent to email addresses.");
    if (!sendCode(login.id)) refuse("qis.request.denied", "Too many wrong codes. Wait a moment.");
    return Value::map({{"method", "code"}});
  }
  bool sendCode(const std::string& address) {
    const std::string code = accounts_.newCode(address);
    if (code.empty()) return false;
    std::printf("The code for %s is %s.\n", base::writeJson(address).c_str(), code.c_str());
    std::fflush(stdout);
    return true;
  }

  Accounts::Login findLogin(const Value& body) {
    const Login login = loginIn(body);
    return accounts_.findLogin(login.type, login.id);
  }
  // Without a proof, the response only tells that the account exists.
  Value info(const Value& body, const Call&) {
    const Login asked = loginIn(body);
    const bool hasCode = asked.type == "EMAIL" && !asked.secret.empty() && !asked.isProved;
    if (hasCode && !accounts_.tryCode(asked.id, asked.secret)) refuse("qis.auth.codeInvalid", "The code is wrong.");
    const auto login = accounts_.findLogin(asked.type, asked.id);
    if (!login && !hasCode) refuse("qis.account.accountNotFound", "There is no account with this login.");
    if (!login || !(asked.isProved || hasCode))
      return Value::map({{"user_account", Value::map({{"name", std::string(base::shortened(asked.id, 1)) + "…"}})}});
    return Value::map({{"game_account", account(sdk::Pid(login->Player))}, {"user_account", userAccount(*login)}});
  }
  Value userExists(const Value& body, const Call&) {
    return Value::map({{"user_account_exists", findLogin(body) != nullptr}});
  }
  Value gameExists(const Value& body, const Call&) {
    return Value::map({{"game_account_exists", findLogin(body) != nullptr}});
  }
  Value accountsOf(const Value& body, const Call& call) {
    const sdk::Pid player(call.player());
    Value list = Value::list();
    for (const Value& wantedLogin : limitedList(body["logins"])) {
      auto login =
          accounts_.findLogin(std::string(wantedLogin["type"].asText()), std::string(wantedLogin["id"].asText()));
      if (login && login->Type != "FB" && login->Player != player.Value())
        login = nullptr;  // player ids are only visible to friends
      list.asList().push_back(login ? account(sdk::Pid(login->Player)) : Value());
    }
    return list;
  }

  Value changeEmail(const Value& body, const Call& call) {
    const sdk::Pid player = ownerIn(body, call);
    const auto owner = findLogin(body);
    if (owner && owner->Player != player.Value()) refuse("qis.qua.exists", "This address is another player's.");
    requestCode(body, call);
    return {};
  }
  Value confirmEmail(const Value& body, const Call& call) {
    const sdk::Pid player = ownerIn(body, call);
    const Login login = loginIn(body);
    checkProof(login);
    refuseOthers(login, player);
    accounts_.addLogin(login.type, login.id, player, Accounts::Proof::Given);
    return openSession(player);
  }

  // Accounts move between this service and an older one, which does not exist here.
  Value refuseMigration(const Value&, const Call&) {
    refuse("qis.request.denied", "There are no accounts of an older service.");
  }

  Value impersonateFor(const Call& call) {
    call.player();
    if (!backend_.options().allowCheats) refuse("qis.request.denied", "Only developers may do that.");
    const auto opened = impersonate(backend_.tokens(), players_, sdk::Pid(call.json()["qid"].asText()));
    if (!opened.IsSuccessful()) refuse("qis.request.denied", opened.ErrorValue());
    const auto& [account, token] = opened.SuccessValue();
    const std::string expiry = std::to_string(static_cast<int64_t>(token.ExpiresAt.unixSeconds()));
    return Value::map({{"account", Value::map({{"app_id", account.AppId}, {"id", account.PlayerId.ToString()}})},
                       {"token", Value::map({{"token", token.Token}, {"expires_at", expiry}})}});
  }

  Backend& backend_;
  const Players& players_;
  Accounts& accounts_;
  Captchas& captchas_;
  std::optional<std::pair<const char*, Value>> fault_;
  bool asksCaptcha_ = false;
};

}  // namespace

sdk::Result<sdk::AccountImpersonated, std::string> impersonate(Tokens& tokens, const Players& players,
                                                               sdk::Pid player) {
  using Opened = sdk::Result<sdk::AccountImpersonated, std::string>;
  if (!players.hadSave(player) || players.isForgotten(player)) return Opened::Error("There is no such player.");
  const base::Date now = base::utcNow(), until = now.plus(kImpersonationTime);
  const std::string token = newSecret();
  tokens.allow(token, player.ToString(), static_cast<int64_t>(until.unixSeconds()));
  const base::OrderedMap<sdk::Snid, sdk::Qid> noLogins;
  return Opened::Success({{1, player, true, noLogins}, {token, now, until, {}}});
}

std::unique_ptr<Service> makeIdentity(Backend& backend) { return std::make_unique<Identity>(backend); }

}  // namespace backend
