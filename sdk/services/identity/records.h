// The records of the identity service: logins, accounts and tokens. Their JSON is the same for the service and on the
// device; their texts for the log hide all credentials.
#pragma once

#include "base/data/field_table.h"
#include "sdk/core/record_json.h"
#include "sdk/net/player_ids.h"

namespace sdk {

// The order carries meaning: IsEmail tests a range, so the email methods must stay next to each
// other, and a new one has to go between the first and the last of them. The names are also listed
// by hand in base::Names below, so an enumerator added here needs a line there too.
enum class AuthenticationMethod : int32_t {
  QorvaneSso,
  QorvaneEmailUnverified,
  QorvaneEmailAuthCode,
  QorvaneEmailPassword,
  QorvanePhone,
  Facebook,
  AppleGameCenter,
  GooglePlayGames,
  LegacyAnon,
  SignInWithApple,
  Line
};
// Compares positions in the enum, from 1 to 3: QorvaneEmailAuthCode is 2 and passes, QorvanePhone
// is 4 and does not.
inline bool IsEmail(AuthenticationMethod method) {
  return method >= AuthenticationMethod::QorvaneEmailUnverified && method <= AuthenticationMethod::QorvaneEmailPassword;
}
// Numbered apart from AuthenticationMethod: QorvaneEmailPassword is 1 here but 3 there, so a cast
// between the two enums picks another method. Convert by name.
enum class SecurityLoginType : int32_t { QorvaneEmailAuth, QorvaneEmailPassword, Facebook, Captcha };
enum class AuthContext : int32_t { Create, Recover, SecurityChallenge, ChangeEmail, Verify };
enum class VerificationMethod : int32_t { Code, Link };
enum class AdvertisementIdentitifer : int32_t { Idfa, Idfv, AndroidId, GoogleAdvertisingId };
using AdvertisementIds = base::OrderedMap<AdvertisementIdentitifer, std::string>;
using CustomAttributes = base::OrderedMap<std::string, std::string>;

// ---- logins ----
struct LoginCredentials {
  AuthenticationMethod Type = AuthenticationMethod::QorvaneSso;
  base::OptText Identifier;  // an email address, a user's id at a network
  base::OptText Secret;      // a password, a code, a network's token
  std::string ToString() const;
  // Secret takes part in the comparison: the same user with a renewed token is a different login
  // here, though std::hash below gives both the same value.
  friend bool operator==(const LoginCredentials&, const LoginCredentials&) = default;
};
// The answer to a security challenge.
struct SecurityLoginCredentials {
  SecurityLoginType Type = SecurityLoginType::QorvaneEmailAuth;
  base::OptText Identifier, Secret;
  std::string ToString() const;
  friend bool operator==(const SecurityLoginCredentials&, const SecurityLoginCredentials&) = default;
};
// Identifies this installation of the game. For a guest it is the only way to the city.
struct InstallCredentials {
  int64_t Identifier = 0;
  std::string Secret;
  friend bool operator==(const InstallCredentials&, const InstallCredentials&) = default;
};

// ---- accounts ----
struct GameAccount {
  int32_t AppId = 0;
  Pid PlayerId;
  bool Active = false;
  // An absent map and an empty one are different states, and they compare as unequal. The network
  // is the key, so an account holds at most one Qid for a network.
  std::optional<base::OrderedMap<Snid, Qid>> Logins;
  friend bool operator==(const GameAccount&, const GameAccount&) = default;
};
struct EmailState {
  std::string Id;
  bool Verified = false, MarketingOptIn = false;
  friend bool operator==(const EmailState&, const EmailState&) = default;
};
struct FacebookState {
  bool Verified = false;
  friend bool operator==(const FacebookState&, const FacebookState&) = default;
};
struct SiwaState {
  sdk::Qid Id;
  bool Verified = false;
  friend bool operator==(const SiwaState&, const SiwaState&) = default;
};
// A person, across all games.
struct UserAccount {
  Qid Id;
  base::OptText Name;
  // The three states are optional as a whole: an absent EmailState is not the same as one with
  // Verified false. Test for presence before reading the flags.
  std::optional<EmailState> Email;
  std::optional<FacebookState> Facebook;
  std::optional<SiwaState> Siwa;
  std::string ToString() const;
  friend bool operator==(const UserAccount&, const UserAccount&) = default;
};

// ---- tokens; times are compared with a tolerance of a second ----
struct QisToken {
  std::string Token;
  base::Date IssuedAt, ExpiresAt;
  std::vector<AuthenticationMethod> AuthenticationContexts;
  // Not defaulted, because the dates are compared with the tolerance named above. Such an equality
  // is not transitive: times of 0.0, 0.8 and 1.6 seconds match pairwise as neighbours, but the
  // first and the last differ. Do not build a hash or a sorted key on it.
  friend bool operator==(const QisToken& a, const QisToken& b);
};
struct SsoToken {
  std::string Token;
  base::Date IssuedAt;
  std::vector<AuthenticationMethod> AuthenticationContexts;
  friend bool operator==(const SsoToken& a, const SsoToken& b);
};

// ---- responses ----
struct AccountCreated {
  // The members bear the names of their types, so the types are written with sdk::. Without it the
  // name would mean the type first and the member afterwards within one class, which C++ does not
  // allow.
  std::optional<sdk::InstallCredentials> InstallCredentials;
  std::optional<sdk::GameAccount> GameAccount;
  std::optional<sdk::QisToken> QisToken;
  std::optional<sdk::UserAccount> UserAccount;
  std::optional<sdk::SsoToken> SsoToken;
  std::optional<sdk::VerificationMethod> VerificationMethod;  // empty: no verification was sent
  // Compares member by member, and two empty parts are equal. For the tokens it calls their own
  // operators, so the tolerance for times applies to the whole answer too.
  friend bool operator==(const AccountCreated&, const AccountCreated&) = default;
  std::string ToString() const;
};
// Has no InstallCredentials, unlike AccountCreated, so they cannot be learned from an update.
struct AccountUpdated {
  std::optional<sdk::GameAccount> GameAccount;
  std::optional<sdk::QisToken> QisToken;
  std::optional<sdk::UserAccount> UserAccount;
  std::optional<sdk::SsoToken> SsoToken;
  std::optional<sdk::VerificationMethod> VerificationMethod;
  friend bool operator==(const AccountUpdated&, const AccountUpdated&) = default;
  std::string ToString() const;
};
struct AccountInfo {
  std::optional<sdk::GameAccount> GameAccount;
  std::optional<sdk::UserAccount> UserAccount;
  friend bool operator==(const AccountInfo&, const AccountInfo&) = default;
  std::string ToString() const;
};
// Neither part is optional here. A part that was not filled shows up as a default value, such as
// an AppId of 0, and not as an empty optional.
struct AccountImpersonated {
  sdk::GameAccount GameAccount;
  QisToken Token;
  friend bool operator==(const AccountImpersonated&, const AccountImpersonated&) = default;
  std::string ToString() const;
};
struct FolioAccount {
  std::string Token, UserId;
  Qid Id;
  std::string Password;
  friend bool operator==(const FolioAccount&, const FolioAccount&) = default;
  std::string ToString() const;
};

// ---- details of an error ----
struct SecurityChallengeInfo {
  struct Option {
    std::string Id, Label;
  };
  // Each option is empty on its own, so a caller has to test the one it wants to offer even when
  // the object as a whole is there.
  std::optional<Option> FaceboookId, EmailAuthId, EmailPasswordId, Captcha;
  // Empty if the detail offers no method or cannot be read.
  static std::optional<SecurityChallengeInfo> ParseUnwrapping(const base::OptText& detail);
};
std::optional<Pid> ConflictingPlayer(const base::OptText& detail);  // the owner of a disputed login

struct IdentityServiceUtils {
  static std::string ToServiceString(AuthenticationMethod method);
  static std::string ToServiceString(SecurityLoginType type);
  static std::string ToServiceString(AdvertisementIdentitifer kind);
  static std::string AuthContextToString(AuthContext context);
  static VerificationMethod StringToVerificationMethod(std::string_view text);
  static Snid ToSnid(AuthenticationMethod method);
};

// The enum goes into JSON as the text from ToServiceString and not as its number. That text is
// therefore part of the format, while the position of an enumerator is not written.
template <>
struct JsonForm<AuthenticationMethod> {
  static base::Value Write(AuthenticationMethod method) { return IdentityServiceUtils::ToServiceString(method); }
  static void Read(const base::Value& json, AuthenticationMethod& method);  // unchanged if the text is unknown
};
template <>
struct JsonForm<SecurityLoginType> {
  static base::Value Write(SecurityLoginType type) { return IdentityServiceUtils::ToServiceString(type); }
  static void Read(const base::Value& json, SecurityLoginType& type);
};
// Has Write alone: a context can be sent, but this form offers no way to read one back.
template <>
struct JsonForm<AuthContext> {
  static base::Value Write(AuthContext context) { return IdentityServiceUtils::AuthContextToString(context); }
};
template <>
struct JsonForm<VerificationMethod> {
  // Link is the one value tested for; whatever else the enum holds is written as "code".
  static base::Value Write(VerificationMethod method) { return method == VerificationMethod::Link ? "link" : "code"; }
  static void Read(const base::Value& json, VerificationMethod& method) {
    // Assigns whatever the conversion returns, so the previous value of method is not kept as a
    // fallback.
    method = IdentityServiceUtils::StringToVerificationMethod(json.asText());
  }
};

}  // namespace sdk

// Declares the field table of a record. The list is only declared here and needs one definition in
// a source file, or the program does not link. The macro writes sdk:: before the record itself and
// must be used outside namespace sdk; the semicolon comes from the place of use. Since
// confidential is set inside it, a record added this way cannot lack the mark.
#define SDK_IDENTITY_TABLE_NAMED(Record, name)         \
  template <>                                          \
  struct base::Fields<sdk::Record> {                   \
    static constexpr bool confidential = true;         \
    static constexpr std::string_view jsonName = name; \
    struct Table;                                      \
    static const std::span<const base::Entry> list;    \
  }
// Takes the JSON name from the spelling of the type: SsoToken becomes "SsoToken". Renaming a
// struct therefore changes its jsonName as well, unless the old name is passed to the NAMED form.
#define SDK_IDENTITY_TABLE(Record) SDK_IDENTITY_TABLE_NAMED(Record, #Record)
SDK_IDENTITY_TABLE(LoginCredentials);
SDK_IDENTITY_TABLE(SecurityLoginCredentials);
SDK_IDENTITY_TABLE(InstallCredentials);
// The JSON name differs from the C++ name, so it has to be given by hand.
SDK_IDENTITY_TABLE_NAMED(GameAccount, "AccountGame");
SDK_IDENTITY_TABLE(EmailState);
SDK_IDENTITY_TABLE(FacebookState);
SDK_IDENTITY_TABLE(SiwaState);
SDK_IDENTITY_TABLE(UserAccount);
SDK_IDENTITY_TABLE(QisToken);
SDK_IDENTITY_TABLE(SsoToken);
SDK_IDENTITY_TABLE(AccountCreated);
SDK_IDENTITY_TABLE(AccountUpdated);
SDK_IDENTITY_TABLE(AccountInfo);
SDK_IDENTITY_TABLE(AccountImpersonated);
SDK_IDENTITY_TABLE(FolioAccount);
SDK_IDENTITY_TABLE(SecurityChallengeInfo);
// The spelling of the type would give "SecurityChallengeInfo::Option"; the name wanted here has a
// dot.
SDK_IDENTITY_TABLE_NAMED(SecurityChallengeInfo::Option, "SecurityChallengeInfo.Option");
#undef SDK_IDENTITY_TABLE
#undef SDK_IDENTITY_TABLE_NAMED

// Pairs are kept by hand, and the compiler does not notice a missing one.
template <>
struct base::Names<sdk::AuthenticationMethod> {
  using enum sdk::AuthenticationMethod;
  static constexpr EnumName list[] = {{"QorvaneSso", QorvaneSso},
                                      {"QorvaneEmailUnverified", QorvaneEmailUnverified},
                                      {"QorvaneEmailAuthCode", QorvaneEmailAuthCode},
                                      {"QorvaneEmailPassword", QorvaneEmailPassword},
                                      {"QorvanePhone", QorvanePhone},
                                      {"Facebook", Facebook},
                                      {"AppleGameCenter", AppleGameCenter},
                                      {"GooglePlayGames", GooglePlayGames},
                                      {"LegacyAnon", LegacyAnon},
                                      {"SignInWithApple", SignInWithApple},
                                      {"Line", Line}};
};
// These names are capitalised, unlike the "code" and "link" that JsonForm writes, so the two are
// not interchangeable.
template <>
struct base::Names<sdk::VerificationMethod> {
  using enum sdk::VerificationMethod;
  static constexpr EnumName list[] = {{"Code", Code}, {"Link", Link}};
};
template <>
struct std::hash<sdk::LoginCredentials> {
  size_t operator()(const sdk::LoginCredentials& login) const {
    // Leaves out Secret, which is allowed: equal logins have equal types and identifiers and so
    // equal hashes. The factor of 31 keeps the type from being lost in the sum: one identifier
    // under Facebook (5) and under Line (10) gives h * 31 + 5 and h * 31 + 10.
    return std::hash<std::string>()(login.Identifier.value_or("")) * 31 + static_cast<size_t>(login.Type);
  }
};
