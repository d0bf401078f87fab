#include "game/forms/account_forms.h"

#include <gtest/gtest.h>

#include "engine/device/reminders.h"
#include "tests/kit/start/served.h"

namespace game::forms {
namespace {

struct OldNames : kit::ServedGame {
  ~OldNames() override {
    engine::NativeBridge::current().remove(PhoneReminders::ClassName);
    engine::NativeBridge::current().remove(PushMessages::ClassName);
  }
};

TEST_F(OldNames, OfAccountsAndPhonesDoWhatTheyDid) {
  const ModelRoot& root = logIn();
  EXPECT_TRUE(SocialLoginViewModel::HasFacebookChestToClaim());
  EXPECT_FALSE(SocialLoginViewModel::IsConnectedToEmailOrFacebook());
  ComplianceHelper::UpdateComplianceState(2);
  EXPECT_TRUE(ComplianceHelper::IsComplianceState(GdprState::PendingDeletion));
  EXPECT_EQ(ComplianceHelper::GetComplianceState(ComplianceCategoryKeys::COPPA), 0);
  EXPECT_TRUE(AppRatingHelper::AreRatingPromptRequirementsMet(root, "2.0", "Android"));
  EXPECT_ANY_THROW(HelpshiftManager::ShowFAQ());

  const auto phone = engine::standInForReminders(PhoneReminders::ClassName);
  for (const char* id : {"3", "4", "5"}) QorvaneLocalNotifications::QueueNotification({.alertBody = "Hello", .id = id});
  QorvaneLocalNotifications::CancelLocalNotifications("3,5");
  EXPECT_EQ(phone->planned().size(), 1u);

  int answers = 0;
  const std::string key = QorvaneCallbackHelper::AddCallbackObjectToCallbackDictionary(
      [&](const base::Value&, const base::OptText& error) { answers += error ? 10 : 1; });
  for (int twice = 0; twice < 2; ++twice)
    QorvaneCallbackHelper::HandleCallbacks("{\"callbackKey\":\"" + key + "\",\"response\":{}}");
  EXPECT_EQ(answers, 1);
  base::Value result;
  QorvanePushNotification::RegisterForRemoteNotifications(
      [&](const base::Value& data, const base::OptText&) { result = data; }, false);
  game.run([&] { return result.isMap(); });
  EXPECT_EQ(result["result"].asText(), "success");
}

}  // namespace
}  // namespace game::forms
