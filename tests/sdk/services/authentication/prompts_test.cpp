// What the login asks the player, and what happens if a screen or the device does not answer.
#include <gtest/gtest.h>

#include "base/text/format.h"
#include "sdk/services/authentication/authentication_package.h"
#include "sdk/services/authentication/captcha.h"
#include "sdk/services/identity/identity_client.h"
#include "tests/kit/connection/connection.h"
#include "tests/kit/web_server.h"

namespace sdk {
namespace {

constexpr const char* kAccount =
    R"({"http_code":200,"data":{"install_credentials":{"id":"1001","secret":"s"},
        "game_account":{"app_id":7,"player_id":"2001","active":true,"logins":[]},
        "qis_token":{"token":"t","issued_at":"1700000000","expires_at":"1700086400","auth_context":[]}}})";

struct Prompts : testing::Test {
  // Services that ask for a captcha first.
  void answerWithChallenge(const std::string& page) {
    for (const char* action : {"create", "recover"}) {
      server.on(std::string("qis/v2/app/7/account/") + action,
                [page](const backend::Request& request) -> backend::Response {
                  if (request.body.find(R"("type":"CAPTCHA","id":"c1","secret":"human")") != std::string::npos)
                    return {200, kAccount};
                  return {403, R"({"http_code":403,"error_data":{"code":1,"category":"qis.auth.securityChallenge",
                                  "detail":{"security_challenge_options":{"captcha":{"id":"c1","label":")" +
                                   page + R"("}}}}})"};
                });
    }
  }
  LoginError logInWith(const NativeCaptchaView& view, const std::optional<LoginCredentials>& known = {}) {
    const kit::Connection connection(server.url());
    AuthenticationFlowSettings settings;
    settings.HandleFrictionlessRecovery = nullptr;
    settings.AuthFlowCallbacks = std::make_shared<AuthenticationFlowCallbacksCaptchaDecorator>(
        std::make_shared<AuthenticationFlowCallbacksNoOp>(),
        [view] { return std::make_shared<CaptchaChallengeFlowHandler>(view); });
    const ServicesCommonPreconfiguredClientPackage common(connection.client, connection.client->Settings());
    InMemoryPreferences preferences;
    const AuthenticationPackage package(settings, common, preferences,
                                        {.Identity = std::make_shared<IdentityService>(connection.client)});
    const LoginResult result =
        connection.wait(known ? package.Flow()->Login(*known, false) : package.Flow()->Login(true));
    return result.IsSuccessful() ? LoginError::Preconditions : result.ErrorInfo()->Error.LoginError;
  }
  kit::WebServer server;
};

TEST_F(Prompts, ACaptchaIsShownByTheDevice) {
  PluginCallbacks callbacks;
  std::string shownUrl, answer = R"({"status":0,"token":"human"})";
  const NativeCaptchaView view{[&](const std::string& id, const std::string& url) {
                                 shownUrl = url;
                                 callbacks.InvokeCallback(R"({"callbackId":")" + id + R"(","data":)" + answer + "}");
                                 return true;
                               },
                               &callbacks};
  constexpr std::string_view added = "platform=android&engine=kiln&auth-version=3.1.0";
  for (const auto& [page, expected] : {std::pair("https://c.example/?lang=en", "https://c.example/?lang=en&{0}"),
                                       std::pair("https://c.example/p#top", "https://c.example/p?{0}#top")}) {
    answerWithChallenge(page);
    EXPECT_EQ(logInWith(view), LoginError::Preconditions);  // means success here
    EXPECT_EQ(shownUrl, base::format(expected, added));
  }
  EXPECT_EQ(logInWith(view, LoginCredentials{AuthenticationMethod::Facebook, "anna", "key"}),
            LoginError::Preconditions);
  answer = R"({"status":-3})";
  EXPECT_EQ(logInWith(view), LoginError::SecuringCanceledLogin);
  answer = R"({"status":7})";
  EXPECT_EQ(logInWith(view), LoginError::CaptchaVerificationFailed);
  EXPECT_EQ(logInWith({}), LoginError::CaptchaVerificationFailed);
  shownUrl.clear();
  EXPECT_EQ(logInWith(NativeCaptchaView::OfPlatform(callbacks)), LoginError::CaptchaVerificationFailed)
      << "there is no plugin";
  answerWithChallenge("file:///etc/passwd");
  EXPECT_EQ(logInWith(view), LoginError::Unknown);
  EXPECT_EQ(shownUrl, "");
}

// A phone with the publisher's plugins.
struct Phone : NativePlugins, NativeObject, std::enable_shared_from_this<Phone> {
  PluginCallbacks& callbacks;
  std::string callbackId;
  std::vector<std::string> tokens;  // in the shared store
  std::vector<std::string> calledMethods;
  explicit Phone(PluginCallbacks& callbacks) : callbacks(callbacks) {}

  NativeObjectPtr Create(const std::string& name, const NativeArguments& arguments) override {
    calledMethods.push_back(name);
    if (name == NativeCaptchaView::Adapter) callbackId = std::get<std::string>(arguments.at(1));
    return shared_from_this();
  }
  NativeObjectPtr Class(const std::string&) override { return shared_from_this(); }
  NativeObjectPtr CurrentActivity() override { return shared_from_this(); }

  struct Text final : NativeObject {  // a record or its JSON
    std::string text;
    NativeValue Call(const std::string& method, const NativeArguments&) override {
      if (method == "toString") return text;
      const auto json = std::make_shared<Text>();
      json->text = text;
      return NativeObjectPtr(json);
    }
  };
  NativeValue Call(const std::string& method, const NativeArguments& arguments) override {
    calledMethods.push_back(method);
    if (method == "DisplayCaptcha")
      callbacks.InvokeCallback(R"({"callbackId":")" + callbackId + R"(","data":{"status":0,"token":"human"}})");
    if (method == "getApplicationContext") return NativeObjectPtr(shared_from_this());
    if (method == "get" && arguments.empty()) return NativeObjectPtr(shared_from_this());
    if (method == "size") return static_cast<int32_t>(tokens.size());
    if (method == "Parse" || method == "get") {
      const auto record = std::make_shared<Text>();
      record->text = method == "get" ? tokens.at(static_cast<size_t>(std::get<int32_t>(arguments[0])))
                                     : std::get<std::string>(arguments[0]);
      return NativeObjectPtr(record);
    }
    if (method == "save")
      tokens.push_back(std::static_pointer_cast<Text>(std::get<NativeObjectPtr>(arguments[0]))->text);
    if (method == "deleteAll") tokens.clear();
    return {};
  }
};

TEST_F(Prompts, ThePlatformHasViewsAndStoresOfItsOwn) {
  PluginCallbacks callbacks;
  const auto phone = std::make_shared<Phone>(callbacks);
  NativePlugins::SetCurrent(phone);
  const base::Hold cleanup([] { NativePlugins::SetCurrent(nullptr); });
  answerWithChallenge("https://c.example");
  EXPECT_EQ(logInWith(NativeCaptchaView::OfPlatform(callbacks)), LoginError::Preconditions);
  EXPECT_TRUE(std::ranges::count(phone->calledMethods, NativeCaptchaView::Adapter));

  InMemoryPreferences preferences;
  const auto store = AuthenticationPackage::CreateTokenStore(preferences, "7", false);
  SsoTokenInfo info;
  info.UserAccount.emplace().Id = Qid(int64_t{5});
  info.SsoToken.emplace().Token = "key";
  store->Save(info);
  phone->tokens.insert(phone->tokens.begin(), {"no token", "[]"});  // as other apps may leave there
  EXPECT_EQ(store->Get(), std::vector{info});
  store->DeleteAll();
  EXPECT_TRUE(AuthenticationPackage::CreateTokenStore(preferences, "7", true)->Get().empty());
}

TEST(LoginPrompts, AreCancelledByAScreenThatGoesAway) {
  const auto tracking = std::make_shared<AuthenticationFlowTracking>(nullptr);
  auto email = std::make_shared<QorvaneAccountLoginFlow>(AuthenticationMethod::QorvaneEmailUnverified, tracking, false,
                                                         [](LoginCredentials) { return Task<AttachResult>(); });
  auto captcha = std::make_shared<CaptchaChallengeFlow>("https://a", tracking);
  auto code = std::make_shared<QorvaneAccountAuthCodeFlow>(AuthenticationMethod::QorvaneEmailAuthCode, tracking, "a@b",
                                                           AuthContext::Recover, nullptr, nullptr);
  const auto entered = email->CompletionTask();
  const auto solved = captcha->CompletionTask();
  const auto codeTask = code->CompletionTask();
  email.reset(), captcha.reset(), code.reset();
  ASSERT_TRUE(entered.ended() && solved.ended() && codeTask.ended());
  EXPECT_FALSE(codeTask.value());
  EXPECT_FALSE(entered.value().IsSuccessful());
  EXPECT_EQ(solved.value().ErrorValue(), CaptchaChallengeFlowError::Cancel);
}

TEST(LoginPrompts, KnowMailAddresses) {
  for (const char* address : {"a@b", "a b@c", "anna@example.org"}) EXPECT_TRUE(IsValidEmail(address)) << address;
  for (const char* bad :
       {"", "a", " a@b", "a@b ", "a@b@c", "@b", "a@", "a@ ", "a@b\xC2\xA0", "a@\xE3\x80\x80", "\"a\"@b", "<a@b>"})
    EXPECT_FALSE(IsValidEmail(bad)) << bad;
}

TEST(LoginFunnel, CountsEachStepByItsPlace) {
  std::vector<std::string> events;
  AuthenticationFlowTracking tracking([&](const std::string& counter, int32_t value, const CountTaxonomy& names) {
    std::string event = counter + " " + std::to_string(value);
    for (const auto* name : {&names.Kingdom, &names.Phylum, &names.Class, &names.Family, &names.Genus})
      event += " " + name->value_or("-");
    events.push_back(event);
  });
  using enum TrackPromptAction;
  tracking.FlowStep(AuthenticationMethod::QorvaneEmailAuthCode, TrackFlowState::Connect, Cancel);
  tracking.FlowStep(TrackQisAccount::GameAccount, TrackFlowState::Refresh, Fail, "ServerInternal");
  tracking.RecoverPrompt(nullptr, View);
  tracking.AuthenticationPrompt(TrackAuthenticationPromptSource::SettingsPage, std::nullopt);
  tracking.SecurityChallengePrompt(Fail, SecurityMethodChoice::Captcha, "why");
  tracking.CaptchaChallengePrompt(Cancel, CaptchaChallengeFlowError::Cancel);
  tracking.EmailEditAction(Resend, "a@b");
  tracking.FlowStep(AuthenticationMethod::Facebook, static_cast<TrackFlowState>(77), Success);
  EXPECT_EQ(events,
            (std::vector<std::string>{
                "qis_auth 1 email connect cancel - 4", "qis_auth 2 game_account refresh fail ServerInternal 2",
                "qis_auth 3 signup guest_login submit settings_page 2",
                "qis_auth 4 security_challenge todo_reason fail captcha why", "qis_auth 5 captcha - cancel -3 -3",
                "qis_update 6 email_edit update resend a@b 2", "qis_auth 7 facebook_auth unknown_state success - -7"}));
}

}  // namespace
}  // namespace sdk
