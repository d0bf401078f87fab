#include "game/forms/account_forms.h"

#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include "engine/device/push_service.h"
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

TEST_F(OldNames, AccountsAndDevicesAnswerAsBefore) {
  const ModelRoot& root = logIn();
  EXPECT_TRUE(SocialLoginViewModel::HasFacebookChestToClaim());
  EXPECT_FALSE(SocialLoginViewModel::IsConnectedToEmailOrFacebook());
  ComplianceHelper::UpdateComplianceState(2);
  EXPECT_TRUE(ComplianceHelper::IsComplianceState(GdprState::PendingDeletion));
  EXPECT_EQ(ComplianceHelper::GetComplianceState(ComplianceCategoryKeys::COPPA), 0);
  EXPECT_TRUE(AppRatingHelper::AreRatingPromptRequirementsMet(root, "2.0", "Android"));
  EXPECT_ANY_THROW(HelpshiftManager::ShowFAQ());
  std::vector<game::NotificationItem> planned;
  NotificationHelper::QueueLocalNotificationRetention(root, 60, &planned);
  ASSERT_EQ(planned.size(), 3u);
  EXPECT_GT(NotificationItemComparer::Compare(planned[0], planned[2]), 0);

  NotificationItem item(NotificationType::Other, "id", "tracked", 7, "text", "", "category", "", "");
  for (const auto& [expired, wanted] : {std::pair(false, ENotificationItemState::Queued),
                                        {true, ENotificationItemState::Expired},
                                        {false, ENotificationItemState::Available}}) {
    if (wanted == ENotificationItemState::Queued) item.state = wanted;
    item.SetExpired(expired);
    EXPECT_EQ(item.state, wanted);
  }

  const auto phone = engine::emulateReminders(PhoneReminders::ClassName);
  for (const char* id : {"3", "4", "5"}) QorvaneLocalNotifications::QueueNotification({.alertBody = "Hello", .id = id});
  QorvaneLocalNotifications::CancelLocalNotifications("3,5");
  QorvaneLocalNotifications::UILocalNotification reminder;
  reminder.id = "4";
  EXPECT_EQ(reminder.ToJson(), R"({"hasAction":"False","id":"4"})");
  EXPECT_EQ(phone->planned().size(), 1u);

  int answers = 0;
  bool fails = true;
  const std::string key =
      QorvaneCallbackHelper::AddCallbackObjectToCallbackDictionary([&](const base::Value&, const base::OptText& error) {
        if (std::exchange(fails, false)) throw base::BadOperation("not ready");
        answers += error ? 10 : 1;
      });
  for (int replies = 0; replies < 3; ++replies)
    QorvaneCallbackHelper::HandleCallbacks("{\"callbackKey\":\"" + key + "\",\"response\":{}}");
  EXPECT_EQ(answers, 1);
  struct Told : sdk::track::Tracker {
    std::string data;
    bool Add(sdk::track::EventPtr event, bool) override { return data = event->Data, true; }
    std::optional<int64_t> InitializeAppLoadId(const std::string&, bool) override { return 1; }
    std::optional<int64_t> RefreshAppLoadId(const std::string&, bool) override { return 1; }
    void WhenLoggedIn(std::function<void(std::optional<sdk::Pid>)>) override {}
  };
  const auto told = std::make_shared<Told>(), other = std::make_shared<Told>();
  SetCurrentTracker(other);
  QTrackUtil::TrackCount(told, "Dialog", {.Kingdom = "Settings"}, "First", 2);
  EXPECT_THAT(told->data, testing::HasSubstr(R"("kingdom":"settings")"));
  EXPECT_TRUE(other->data.empty());
  QTrackUtil::TrackCount(told, "dialog", "A", "B", "C", 1);
  EXPECT_THAT(told->data, testing::HasSubstr(R"("kingdom":"a","phylum":"b","class":"c")"));

  const auto service = engine::emulatePushService(PushMessages::ClassName, game::QorvaneKilnCallbacks::ObjectName);
  for (const bool allowed : {false, true}) {
    service->allowed = allowed;
    std::string heard;
    QorvanePushNotification::RegisterForRemoteNotifications(
        [&](const base::Value& data, const base::OptText& error) {
          heard = error ? *error : std::string(data["result"].asText());
        },
        false);
    game.run([&] { return !heard.empty(); });
    EXPECT_EQ(heard, allowed ? "success" : "\"The player has turned messages off.\"");
    std::optional<bool> good;
    NotificationManager::RegisterDeviceForPushNotification([&](bool registered) { good = registered; });
    game.run([&] { return good.has_value(); });
    EXPECT_EQ(good, allowed);
  }
  bool known = false;
  QorvanePushNotification::RegisterDeviceToken("token", [&](const base::Value&, const auto& error) { known = !error; });
  game.run([&] { return known; });
  EXPECT_EQ(QorvanePushNotification::GetLaunchReason().size(), 0u) << "this platform does not know the launch reason";
}

}  // namespace
}  // namespace game::forms
