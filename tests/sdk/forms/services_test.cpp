// The promised API of the services' helpers.
#include "sdk/forms/services.h"

#include "sdk/forms/parameters.h"

using namespace sdk;
using namespace sdk::forms;

TEST(OldServiceNames, StillGiveTheSameResults) {
  using Chat = ConversationServiceExtensions;
  using Filter = FilterAttribute;
  using Identity = sdk::forms::IdentityServiceUtils;
  const auto secret = [](IdentityServiceErrorCategory category) {
    return base::nameOf(AuthenticationFlowUtils::ToAuthSecretError(category));
  };
  const std::pair<std::string, std::string> cases[] = {
      {JsonText(Chat::ToDictionary({.Limit = 75})), R"({"limit":75})"},
      {JsonText(Chat::ToDictionary({.Begin = 100})), R"({"begin":100})"},
      {JsonText(Chat::ListValue(Filter::Messages | Filter::Meta | Filter::Subscribers)),
       R"(["subscribers","messages","meta"])"},
      {JsonText(Chat::ListValue(static_cast<ReportCategoryCode>(33))), "[0,5]"},
      {Chat::StringValue(AccessType::Moderated), "moderated"},
      {secret(IdentityServiceErrorCategory::AuthMalformed), "Invalid"},
      {secret(IdentityServiceErrorCategory::InvalidAuthToken), "Expired"},
      {secret(IdentityServiceErrorCategory::NoConnection), "Unknown"},
      {base::nameOf(Identity::LoginTypes().at("GG")), "GooglePlayGames"},
      {Identity::ToServiceString(Identity::SecurityChallengeLoginTypes().at("CAPTCHA")), "CAPTCHA"},
      {Identity::VerificationMethodToString(static_cast<VerificationMethod>(9)), "code"},
      {Identity::IdentityServiceErrors().front().code, "qis.request.invalidAppId"},
      {toText(ToCas("42")) + toText(ToCas("x")) + toText(ToCas({})), "4200"},
      {AttachConflictDetails::Parse(R"({"game_account_id":"43"})")->RemotePlayerId.ToString(), "43"}};
  for (const auto& [given, wanted] : cases) EXPECT_EQ(given, wanted);
  EXPECT_FALSE(AttachConflictDetails::Parse(std::nullopt));

  conversation::EditMetaParameters edit{.ConversationId = "c", .MetaData = base::Value::map({{"a", 1}, {"b", 2}})};
  auto other = edit;
  other.AppAuthTarget = Pid(int64_t{5});
  EXPECT_EQ(edit, other);
  other.MetaData = base::Value::map({{"b", 2}, {"a", 1}});
  EXPECT_FALSE(edit == other);
}

TEST(OldLoginSettings, AreCopiedOnlyIfTheyHaveALocale) {
  using Builder = sdk::forms::AuthenticationFlowSettings::Builder;
  sdk::AuthenticationFlowSettings given{.Locale = "de_DE", .DisableSso = true};
  EXPECT_TRUE(Builder(given).Build().DisableSso);
  given.Locale = "";
  EXPECT_FALSE(Builder(given).Build().DisableSso);
  EXPECT_EQ(Builder(given).Build().Locale, "en_US");
}

TEST(OldAccountRecords, HaveTheSameHashIfTheyAreEqual) {
  using enum AuthenticationMethod;
  AccountUpdated one{.GameAccount = GameAccount{.AppId = 1, .PlayerId = Pid(int64_t{7})},
                     .QisToken = QisToken{"token", base::Date::fromUnixSeconds(5), {}, {Facebook, Line}}};
  AccountUpdated other = one;
  other.QisToken->IssuedAt = base::Date::fromUnixSeconds(5.5);
  other.QisToken->AuthenticationContexts = {Line, Facebook};
  const std::hash<AccountUpdated> hash;
  EXPECT_TRUE(one == other);
  EXPECT_EQ(hash(one), hash(other));
  other.GameAccount->PlayerId = Pid(int64_t{8});
  EXPECT_FALSE(one == other);
  EXPECT_NE(hash(one), hash(other));

  const AccountDetails kept{.Metadata = base::Value::map({{"a", 1}, {"b", 2}})},
      read{.Metadata = base::Value::map({{"b", 2}, {"a", 1}})};
  EXPECT_TRUE(kept == read);
  EXPECT_EQ(std::hash<AccountDetails>()(kept), std::hash<AccountDetails>()(read));
}
