// Accounts, consent, help and messages of the phone by the names of the first versions.
#pragma once

#include "game/social/app_rating.h"
#include "game/social/compliance/compliance_helper.h"
#include "game/social/notifications/native_replies.h"
#include "game/social/notifications/phone_reminders.h"
#include "game/social/notifications/push_messages.h"

namespace game::forms {

// ---- what the services say of an account, as the device remembers it ----
enum class ComplianceCategoryKeys : int32_t { GDPR, COPPA };
struct ComplianceHelper {
  static int32_t GetComplianceState(ComplianceCategoryKeys category);
  static void UpdateComplianceState(ComplianceCategoryKeys category, int32_t value);
  static void UpdateComplianceState(int32_t value) { UpdateComplianceState(ComplianceCategoryKeys::GDPR, value); }
  static bool IsComplianceState(GdprState state) {
    return GetComplianceState(ComplianceCategoryKeys::GDPR) == static_cast<int32_t>(state);
  }
};

struct SocialLoginViewModel {
  static bool HasFacebookChestToClaim();
  static bool IsConnectedToEmailOrFacebook();
};

struct AppRatingHelper : game::AppRatingHelper {
  static bool AreRatingPromptRequirementsMet(const ModelRoot& root, const std::string& buildVersion,
                                             const std::string& platform) {
    return IsRatingPromptEnabled(root) && IsPlayerEligibleToRateOnDevice(root, buildVersion, platform);
  }
  static void ShowRatingDialog(const ModelRoot& root) { TryPromptUserForAppRating(root, true); }
};

// The questions that others have asked were on a page of its maker. Conversations lead to ours.
struct HelpshiftManager {
  static bool IsHelpshiftEnabled() { return true; }
  [[noreturn]] static void ShowFAQ();
  static void ShowConversation();
  static base::Value getFAQConfig(const std::vector<std::string>& tags, const std::string& tagOperator,
                                  bool isFeedback);
};

// ---- the phone ----
struct QorvaneLocalNotifications : PhoneReminders {
  using UILocalNotification = PhoneReminder;
  static void ScheduleNotifications();  // those two are other phones' affair
  static void DonotDisturb(const std::string& startTime, const std::string& endTime);
};

struct QorvaneCallbackHelper {
  static std::string AddCallbackObjectToCallbackDictionary(QorvaneKilnCallbacks::Callback callback) {
    return QorvaneKilnCallbacks::Instance().Keep(std::move(callback));
  }
  static void HandleCallbacks(const std::string& reply) { QorvaneKilnCallbacks::Instance().HandleCallbacks(reply); }
};

struct QorvanePushNotification {
  using Handlers = base::Event<const base::Value&>;
  static Handlers& OnPushNotificationClicked() { return QorvaneKilnCallbacks::Instance().PushClicked; }
  static Handlers& OnPushNotificationReceived() { return QorvaneKilnCallbacks::Instance().PushReceived; }
  static void RaisePushNotificationClicked(const base::Value& payload) { OnPushNotificationClicked().raise(payload); }
  static void RaisePushNotificationReceived(const base::Value& payload) { OnPushNotificationReceived().raise(payload); }
  // {"result": "success"}, or why not.
  static void RegisterForRemoteNotifications(QorvaneKilnCallbacks::Callback callback, bool isKindle);
};

}  // namespace game::forms
