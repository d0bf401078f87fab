#include "sdk/services/identity/records.h"

#include "sdk/core/unknown_keys.h"
#include "sdk/tasks/logging/log.h"

namespace sdk {

using base::Value;

namespace {

struct RecordsLog {
  static constexpr std::string_view FullName = "Qorvane.Identity.IdentityServiceUtils";
};
using FaultLog = Log<RecordsLog>;

template <class E>
struct ServiceText {
  E value;
  const char* text;
};

constexpr ServiceText<AuthenticationMethod> kMethods[] = {
    {AuthenticationMethod::QorvaneSso, "SSO"},
    {AuthenticationMethod::QorvaneEmailUnverified, "EMAIL_UNVERIFIED"},
    {AuthenticationMethod::QorvaneEmailAuthCode, "EMAIL_AUTHCODE"},
    {AuthenticationMethod::QorvaneEmailPassword, "EMAIL_PASSWORD"},
    {AuthenticationMethod::QorvanePhone, "PHONE"},
    {AuthenticationMethod::Facebook, "FB"},
    {AuthenticationMethod::AppleGameCenter, "AGC"},
    {AuthenticationMethod::GooglePlayGames, "GPG"},
    {AuthenticationMethod::LegacyAnon, "ANON"},
    {AuthenticationMethod::SignInWithApple, "SIWA"},
    {AuthenticationMethod::Line, "LINE"}};
constexpr ServiceText<SecurityLoginType> kChallenges[] = {{SecurityLoginType::QorvaneEmailAuth, "EMAIL_AUTHCODE"},
                                                          {SecurityLoginType::QorvaneEmailPassword, "EMAIL_PASSWORD"},
                                                          {SecurityLoginType::Facebook, "FB"},
                                                          {SecurityLoginType::Captcha, "CAPTCHA"}};
constexpr ServiceText<AdvertisementIdentitifer> kAdvertisementIds[] = {
    {AdvertisementIdentitifer::Idfa, "idfa"},
    {AdvertisementIdentitifer::Idfv, "idfv"},
    {AdvertisementIdentitifer::AndroidId, "android_id"},
    {AdvertisementIdentitifer::GoogleAdvertisingId, "goog_adv_id"}};
constexpr ServiceText<AuthContext> kContexts[] = {{AuthContext::Create, "CREATE"},
                                                  {AuthContext::Recover, "RECOVER"},
                                                  {AuthContext::SecurityChallenge, "SECURITY_CHALLENGE"},
                                                  {AuthContext::ChangeEmail, "CHANGE_EMAIL"},
                                                  {AuthContext::Verify, "VERIFY"}};

template <class E, size_t N>
std::string textOf(const ServiceText<E> (&table)[N], E value, const char* unknown, const char* otherwise) {
  for (const auto& row : table) {
    if (row.value == value) return row.text;
  }
  FaultLog::Error(unknown, static_cast<int32_t>(value));
  return otherwise;
}

// In responses the services use another name for one network; accounts of the old anonymous kind have no method.
std::optional<AuthenticationMethod> methodOf(std::string_view text) {
  if (text == "GG") return AuthenticationMethod::GooglePlayGames;
  if (text == "GPG" || text == "ANON") return std::nullopt;
  for (const auto& row : kMethods) {
    if (row.text == text) return row.value;
  }
  return std::nullopt;
}

bool sameTime(base::Date a, base::Date b) {
  return std::abs(a.toUtc().ticks - b.toUtc().ticks) <= base::TimeSpan::kSecond;
}
bool sameMethods(std::vector<AuthenticationMethod> a, std::vector<AuthenticationMethod> b) {
  std::sort(a.begin(), a.end());
  std::sort(b.begin(), b.end());
  return a == b;
}

struct QisName {
  static constexpr const char* text = "QisToken";
};
struct SsoName {
  static constexpr const char* text = "SsoToken";
};
template <class Token>
struct Methods {
  static Value Write(const std::vector<AuthenticationMethod>& methods) { return ToJson(methods); }
  static void Read(const Value& json, std::vector<AuthenticationMethod>& methods) {
    for (const Value& item : json.asList()) {
      const auto method = item.isText() ? methodOf(item.asText()) : std::nullopt;
      if (!method) {
        FaultLog::Warn("Unknown AuthenticationContext '{0}' in parsing {1}", item.isText() ? item.asText() : "",
                       Token::text);
      } else if (std::find(methods.begin(), methods.end(), *method) == methods.end()) {
        methods.push_back(*method);
      }
    }
  }
};

struct Logins {
  using Map = std::optional<base::OrderedMap<Snid, Qid>>;
  static Value Write(const Map& logins) {
    if (!logins) return {};
    Value list = Value::list();
    for (const auto& [network, id] : *logins)
      list.asList().push_back(Value::map({{"sn_id", static_cast<int32_t>(network)}, {"qid", id.ToString()}}));
    return list;
  }
  static void Read(const Value& json, Map& logins) {
    logins.emplace();
    for (const Value& item : json.asList()) {
      const Value &network = item["sn_id"], &id = item["qid"];
      if (network.isNull() || id.isNull()) continue;
      const auto snid = static_cast<Snid>(network.asInt());
      if (!base::isDeclared(snid)) {
        FaultLog::Warn("Unknown snid '{0}' in parsing AccountGame.Logins", network.asInt());
      } else if (logins->contains(snid)) {
        throw base::BadFormat("An account has two logins at one network.");
      } else {
        logins->set(snid, Qid(id.asText()));
      }
    }
  }
};

}  // namespace

std::string IdentityServiceUtils::ToServiceString(AuthenticationMethod method) {
  return textOf(kMethods, method, "Unknown AuthenticationMethod {0}, returning empty string", "");
}
std::string IdentityServiceUtils::ToServiceString(SecurityLoginType type) {
  return textOf(kChallenges, type, "Unknown SecurityLoginType {0}, returning empty string", "");
}
std::string IdentityServiceUtils::ToServiceString(AdvertisementIdentitifer kind) {
  return textOf(kAdvertisementIds, kind, "Unknown AdvertisementIdentitifer {0}, returning empty string", "");
}
std::string IdentityServiceUtils::AuthContextToString(AuthContext context) {
  return textOf(kContexts, context, "Unknown AuthenticationContext {0}, returning SECURITY_CHALLENGE",
                "SECURITY_CHALLENGE");
}

VerificationMethod IdentityServiceUtils::StringToVerificationMethod(std::string_view text) {
  if (text == "link") return VerificationMethod::Link;
  if (text != "code") FaultLog::Error("Unknown JSON string {0} for VerificationMethod, returning {1}", text, "Code");
  return VerificationMethod::Code;
}

Snid IdentityServiceUtils::ToSnid(AuthenticationMethod method) {
  switch (method) {
    case AuthenticationMethod::Facebook:
      return Snid::Facebook;
    case AuthenticationMethod::AppleGameCenter:
      return Snid::AppleGameCenter;
    case AuthenticationMethod::GooglePlayGames:
      return Snid::GoogleGames;
    case AuthenticationMethod::Line:
      return Snid::Line;
    default:
      if (method > AuthenticationMethod::QorvanePhone || method < AuthenticationMethod::QorvaneSso)
        FaultLog::Error("Unknown AuthenticationMethod {0}, returning Snid.QorvaneLogin", base::nameOf(method));
      return Snid::QorvaneLogin;
  }
}

void JsonForm<AuthenticationMethod>::Read(const Value& json, AuthenticationMethod& method) {
  method = methodOf(json.asText()).value_or(method);
}
void JsonForm<SecurityLoginType>::Read(const Value& json, SecurityLoginType& type) {
  for (const auto& row : kChallenges) {
    if (json.asText() == row.text) type = row.value;
  }
}

bool operator==(const QisToken& a, const QisToken& b) {
  return a.Token == b.Token && sameTime(a.IssuedAt, b.IssuedAt) && sameTime(a.ExpiresAt, b.ExpiresAt) &&
         sameMethods(a.AuthenticationContexts, b.AuthenticationContexts);
}
bool operator==(const SsoToken& a, const SsoToken& b) {
  return a.Token == b.Token && sameTime(a.IssuedAt, b.IssuedAt) &&
         sameMethods(a.AuthenticationContexts, b.AuthenticationContexts);
}

std::string LoginCredentials::ToString() const { return LogText(*this); }
std::string SecurityLoginCredentials::ToString() const { return LogText(*this); }
std::string UserAccount::ToString() const { return LogText(*this); }
std::string AccountCreated::ToString() const { return LogText(*this); }
std::string AccountUpdated::ToString() const { return LogText(*this); }
std::string AccountInfo::ToString() const { return LogText(*this); }
std::string AccountImpersonated::ToString() const { return LogText(*this); }
std::string FolioAccount::ToString() const { return LogText(*this); }

std::optional<SecurityChallengeInfo> SecurityChallengeInfo::ParseUnwrapping(const base::OptText& detail) {
  try {
    static constexpr const char* kOptions = "security_challenge_options";
    const Value wrapper = ReadJson(detail.value_or(""));
    if (wrapper.isNull()) return std::nullopt;
    LogUnknownKeys<RecordsLog>(wrapper, "SecurityChallengeInfo wrapper", {kOptions});
    return FromJson<SecurityChallengeInfo>(wrapper[kOptions]);
  } catch (const base::Error& error) {
    FaultLog::Warn("The services ask for a proof that cannot be read: {0}", error.message());
    return std::nullopt;
  }
}

std::optional<Pid> ConflictingPlayer(const base::OptText& detail) {
  try {
    const Value json = ReadJson(detail.value_or(""));
    const Value& player = json["game_account_id"];
    if (player.isText()) return Pid(player.asText());
  } catch (const base::Error& error) {
    FaultLog::Warn("The services name the owner of a login in a form that cannot be read: {0}", error.message());
  }
  return std::nullopt;
}

}  // namespace sdk

CITY_TABLE_OF(sdk, LoginCredentials, JsonField<&T::Type>("type"), JsonField<&T::Identifier>("id").mark(kWriteNull),
              JsonField<&T::Secret>("secret").mark(kWriteNull));
CITY_TABLE_OF(sdk, SecurityLoginCredentials, JsonField<&T::Type>("type"),
              JsonField<&T::Identifier>("id").mark(kWriteNull), JsonField<&T::Secret>("secret").mark(kWriteNull));
CITY_TABLE_OF(sdk, InstallCredentials, JsonField<&T::Identifier, NumberText>("id"), JsonField<&T::Secret>("secret"));
CITY_TABLE_OF(sdk, GameAccount, JsonField<&T::AppId>("app_id"), JsonField<&T::PlayerId>("player_id"),
              JsonField<&T::Active>("active"), JsonField<&T::Logins, Logins>("logins"));
CITY_TABLE_OF(sdk, EmailState, JsonField<&T::Id>("id"), JsonField<&T::Verified>("verified"),
              JsonField<&T::MarketingOptIn>("marketing_opt_in"));
CITY_TABLE_OF(sdk, FacebookState, JsonField<&T::Verified>("verified"), SkippedField("connected"));
CITY_TABLE_OF(sdk, SiwaState, JsonField<&T::Id>("qid"), JsonField<&T::Verified>("verified"));
CITY_TABLE_OF(sdk, UserAccount, JsonField<&T::Id>("id"), JsonField<&T::Name>("name").mark(kWriteNull),
              JsonField<&T::Email>("email"), JsonField<&T::Facebook>("facebook"),
              JsonField<&T::Siwa>("siwa").mark(kReadOnly));
CITY_TABLE_OF(sdk, QisToken, JsonField<&T::Token>("token"), JsonField<&T::IssuedAt, SecondsText>("issued_at"),
              JsonField<&T::ExpiresAt, SecondsText>("expires_at"),
              JsonField<&T::AuthenticationContexts, Methods<QisName>>("auth_context"));
CITY_TABLE_OF(sdk, SsoToken, JsonField<&T::Token>("token"), JsonField<&T::IssuedAt, SecondsText>("issued_at"),
              JsonField<&T::AuthenticationContexts, Methods<SsoName>>("auth_context"));
CITY_TABLE_OF(sdk, AccountCreated, JsonField<&T::InstallCredentials>("install_credentials"),
              JsonField<&T::GameAccount>("game_account"), JsonField<&T::QisToken>("qis_token"),
              JsonField<&T::UserAccount>("user_account"), JsonField<&T::SsoToken>("sso_token"),
              JsonField<&T::VerificationMethod>("verification_method").mark(kReadOnly));
CITY_TABLE_OF(sdk, AccountUpdated, JsonField<&T::GameAccount>("game_account"), JsonField<&T::QisToken>("qis_token"),
              JsonField<&T::UserAccount>("user_account"), JsonField<&T::SsoToken>("sso_token"),
              JsonField<&T::VerificationMethod>("verification_method").mark(kReadOnly));
CITY_TABLE_OF(sdk, AccountInfo, JsonField<&T::GameAccount>("game_account"), JsonField<&T::UserAccount>("user_account"));
CITY_TABLE_OF(sdk, AccountImpersonated, JsonField<&T::GameAccount>("account"), JsonField<&T::Token>("token"));
CITY_TABLE_OF(sdk, FolioAccount, JsonField<&T::Token>("token"), JsonField<&T::UserId>("userId"),
              JsonField<&T::Id, IdNumber>("qid"), JsonField<&T::Password>("password"));
CITY_TABLE_OF(sdk, SecurityChallengeInfo, JsonField<&T::FaceboookId>("facebook"),
              JsonField<&T::EmailAuthId>("email_authcode"), JsonField<&T::EmailPasswordId>("email_password"),
              JsonField<&T::Captcha>("captcha"));
CITY_TABLE_OF(sdk, SecurityChallengeInfo::Option, JsonField<&T::Id>("id"), JsonField<&T::Label>("label"));
