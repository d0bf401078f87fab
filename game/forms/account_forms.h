// Accounts, consent, help and messages of the phone by the names of the first versions.
#pragma once

#include "game/shell/statistics.h"
#include "game/social/accounts/show.h"
#include "game/social/app_rating.h"
#include "game/social/compliance/compliance_helper.h"
#include "game/social/compliance/show.h"
#include "game/social/notifications/native_replies.h"
#include "game/social/notifications/notification_manager.h"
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

// ---- questions and pages; who has asked gets the answer when the dialog has gone ----
struct LoginController {
  static void Show(const base::TaskSource<LoginChoice>& answer) {
    const auto asking = AskWhoPlays();
    asking.onEnd([asking, answer] { answer.tryDone(asking.done() ? asking.value() : LoginChoice::Cancel); });
  }
};
struct AuthConfirmController {
  static void Show(AuthQuestion state, std::string accountName, const base::TaskSource<bool>& answer) {
    const auto asking = AskToConfirm(state, std::move(accountName));
    asking.onEnd([asking, answer] { answer.tryDone(asking.done() && asking.value().value_or(false)); });
  }
};
struct QISEntryController {
  static void Show(const base::TaskSource<EntryChoice>& answer) {
    const auto asking = AskHowToSignIn();
    asking.onEnd([asking, answer] { answer.tryDone(asking.done() ? asking.value() : EntryChoice::Cancel); });
  }
};
struct QISProfileCenterController {
  static void Show() { ShowProfileCenter(); }
};
struct EmailLoginController {
  static void Show(sdk::LoginFlowPtr flow) { ShowEmailEntry(std::move(flow), EmailEntry::Login); }
};
// Why an address cannot take the place of another, as the page of addresses shows it.
enum class ChangeEmailError : int32_t { Unknown, InvalidEmailAddress, AlreadyTaken };
constexpr const char* ErrorStateOf(ChangeEmailError error) {
  return error == ChangeEmailError::AlreadyTaken          ? "EmailAddressAlreadyUsed"
         : error == ChangeEmailError::InvalidEmailAddress ? "InvalidEmailAddress"
                                                          : "GenericError";
}
struct GDPRDialogController {
  static void Show(GdprState state) { ShowDataProtection(state); }
};
struct GDPRErrorDialogController {
  static void Show() { ShowDataProtectionError(); }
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
  struct UILocalNotification : PhoneReminder {
    std::string timezone, repeatInterval, repeatCalendar, alertAction, applicationIconBadgeNumber;  // for other phones
  };
  struct LocalNotificationKeys {
    static constexpr const char *kFiredateunixts = "firedateunixts", *kTimezone = "timezone",
                                *kRepeatInterval = "repeatInterval", *kRepeatCalendar = "repeatCalendar",
                                *kAlertBody = "alertBody", *kAlertTitle = "alertTitle", *kAlertAction = "alertAction",
                                *kHasAction = "hasAction", *kAlertLaunchImage = "alertLaunchImage",
                                *kApplicationIconBadgeNumber = "applicationIconBadgeNumber", *kSoundName = "soundName",
                                *kTicker = "ticker", *kUserInfo = "userInfo", *kId = "id",
                                *kRichImageKey = "richImageKey";
  };
  static void ScheduleNotifications();  // those two are other phones' affair
  static void DonotDisturb(const std::string& startTime, const std::string& endTime);
};

struct NotificationHelper {
  static constexpr const char *RetentionKey = "local_notif_retention",
                              *CoinWalletFullKey = "local_notif_coin_wallet_full",
                              *AttractionReadyKey = "local_notif_attraction_ready",
                              *ProjectReadyKey = "local_notif_project_ready";
  static void QueueLocalNotifications(const ModelRoot& root, game::NotificationManager& manager,
                                      std::vector<NotificationItem>* planned = nullptr) {
    PlanReminders(root, manager, {}, planned);
  }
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
  // {"result": "success"}, or why not. Without a messaging service nobody answers.
  static void RegisterForRemoteNotifications(QorvaneKilnCallbacks::Callback callback, bool isKindle);
  // {"Remote": the message that has led here, or null}; empty where the phone does not tell.
  static base::Value GetLaunchReason();
};

// What the phone's reminders and the messages of other players had in common.
struct NotificationManager : game::NotificationManager {
  using game::NotificationManager::NotificationManager;
  // Whether messages come to this phone now.
  static void RegisterDeviceForPushNotification(const std::function<void(bool)>& callback);
  static const ProtoPushNotification* GetPushNotificationOfType(PushNotificationType type);
  static void PushNotification(const std::string& player, const std::string& locale, PushNotificationType type,
                               const base::Value& words) {
    PushNotificationSend(GetPushNotificationOfType(type), player, locale, words);
  }
  static void PushNotificationSend(const ProtoPushNotification* message, const std::string& player,
                                   const std::string& locale, const base::Value& words);
  static void SendPushNotificationToFriend(const std::string& player, PushNotificationType type,
                                           const std::string& level);
};

// Counts and messages for a tracking service of one's own.
struct QTrackUtil {
  using Service = std::shared_ptr<sdk::track::Tracker>;
  static void WriteTrackCount(const Service& service, const CountStat& stat);
  static void TrackCount(const Service& service, const std::string& counter, const sdk::track::Taxonomy& levels,
                         int32_t value) {
    TrackCount(service, counter, levels, std::nullopt, value);
  }
  static void TrackCount(const Service& service, const std::string& counter, const sdk::track::Taxonomy& levels,
                         const base::OptText& milestone, int32_t value) {
    WriteTrackCount(
        service, {counter, levels.Kingdom, levels.Phylum, levels.Class, levels.Family, levels.Genus, milestone, value});
  }
  static void TrackMessage(const Service& service, const MessageStat& stat);
};

}  // namespace game::forms
