// Promised names for accounts, consent, help and phone notifications.
#pragma once

#include "game/shell/model_root.h"
#include "game/shell/statistics.h"
#include "game/social/accounts/account_screens.h"
#include "game/social/accounts/accounts.h"
#include "game/social/app_rating.h"
#include "game/social/compliance/compliance_helper.h"
#include "game/social/compliance/compliance_screens.h"
#include "game/social/notifications/native_replies.h"
#include "game/social/notifications/notification_manager.h"
#include "game/social/notifications/phone_reminders.h"
#include "game/social/notifications/push_messages.h"

namespace game::forms {

// ---- account state stored on the device ----
enum class ComplianceCategoryKeys : int32_t { GDPR, COPPA };
// Adds the stored consent states to the game's own helper. They are plain numbers, one for each
// category, so the caller has to know which enum a category's number belongs to.
struct ComplianceHelper : game::ComplianceHelper {
  using game::ComplianceHelper::ComplianceHelper;
  static constexpr const char* PortalUrlKeySetting = "CompliancePortalURL";
  static int32_t GetComplianceState(ComplianceCategoryKeys category);
  static void UpdateComplianceState(ComplianceCategoryKeys category, int32_t value);
  // Without a category, GDPR is meant, the same one that IsComplianceState reads.
  static void UpdateComplianceState(int32_t value) { UpdateComplianceState(ComplianceCategoryKeys::GDPR, value); }
  // Compares the stored number with the enum's value. Renumbering GdprState would therefore change
  // the meaning of what devices have already stored.
  static bool IsComplianceState(GdprState state) {
    return GetComplianceState(ComplianceCategoryKeys::GDPR) == static_cast<int32_t>(state);
  }
  void DeleteAllUserData() { deleteAllUserData(); }
  base::Task<base::OptText> GetUserPin() { return getUserPin(); }
  void ClearCachedPin() {}  // none is kept
  static base::OptText DecodePinFromResonse(const base::OptText& reply, const std::string& appId, int64_t player) {
    return DecodePin(reply, appId, player);
  }
  static void ClearLocalNotifs() { game::NotificationManager::ClearPhone(); }
  static void ShowErrorDialag() { ShowDataProtectionError(); }
};

struct SocialLoginViewModel {
  static constexpr const char* kShouldHideEmailLoginSetting = "fb_master_onoff";
  static bool HasFacebookChestToClaim();
  static bool IsConnectedToEmailOrFacebook();
  // Events of the current session.
  static base::Event<>& OnFacebookConnectedChanged() { return Accounts::Current()->FacebookConnectedChanged; }
  // The reference leads into the current Accounts, so one must exist. Handlers added here belong
  // to that object and have to be added again for a later one.
  static base::Event<>& OnEmailConnectedChanged() { return Accounts::Current()->EmailConnectedChanged; }
};
struct AuthInterstitialViewModel {
  static constexpr const char* kRecognizePlayerKey = "fb_connect_recognize_player_interstitial";
};
struct TermsOfServiceViewModel {
  static constexpr const char *TermsOfServiceUrlSetting = "ToSURL", *PrivacyPolicyUrlSetting = "PrivacyPolicyURL";
};

// ---- dialogs; the answer comes after the dialog has closed ----
struct LoginController {
  // Returns before the player has chosen. The handler therefore holds its own copies of the task
  // and of the answer.
  static void Show(const base::TaskSource<LoginChoice>& answer) {
    const auto asking = AskWhoPlays();
    // A dialog that fails counts as Cancel, so whoever waits for the answer gets a choice and not
    // an error.
    asking.onEnd([asking, answer] { answer.tryDone(asking.succeeded() ? asking.value() : LoginChoice::Cancel); });
  }
};
struct AuthConfirmController {
  static void Show(AuthQuestion state, std::string accountName, const base::TaskSource<bool>& answer) {
    const auto asking = AskToConfirm(state, std::move(accountName));
    // The dialog's value is optional. False thus covers three cases: the dialog failed, it ended
    // without a value, or the player said no. Only a clear yes gives true.
    asking.onEnd([asking, answer] { answer.tryDone(asking.succeeded() && asking.value().value_or(false)); });
  }
};
struct QISEntryController {
  static void Show(const base::TaskSource<EntryChoice>& answer) {
    const auto asking = AskHowToSignIn();
    // As in LoginController, a failure becomes Cancel.
    asking.onEnd([asking, answer] { answer.tryDone(asking.succeeded() ? asking.value() : EntryChoice::Cancel); });
  }
};
struct QISProfileCenterController {
  static void Show() { ShowProfileCenter(); }
};
struct EmailLoginController {
  // Takes over the caller's share of the flow and moves it on into the dialog.
  static void Show(EmailEntry state, const base::TaskSource<base::OptText>& answer, sdk::LoginFlowPtr flow) {
    const auto asking = AskEmail(std::move(flow), state);
    // No default replaces a failure here, unlike in the dialogs that offer choices: the answer
    // follows the task itself.
    asking.onEnd([asking, answer] { answer.follow(asking); });
  }
};
struct SecurityChallenge {
  // Works like EmailLoginController, with the code in place of the address.
  static void Show(const base::TaskSource<base::OptText>& answer, sdk::AuthCodeFlowPtr flow) {
    const auto asking = AskCode(std::move(flow));
    asking.onEnd([asking, answer] { answer.follow(asking); });
  }
};
struct EmailVerifyViewModel {  // the purpose of the code; the game's own page only separates new from known logins
  enum class State : int32_t { LoginNew, LoginExisting, LoginImplicit, ChangeEmailCurrent, ChangeEmailNew };
};
// Why an address cannot be changed, as the address page shows it.
enum class ChangeEmailError : int32_t { Unknown, InvalidEmailAddress, AlreadyTaken };
// Unknown, and any value added later without a branch of its own, ends up as "GenericError".
// AlreadyTaken becomes "EmailAddressAlreadyUsed", so the names of the enum and of the page's
// states are not interchangeable.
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

// The values count from zero: OneStar is 0 and FiveStar is 4, so the number of stars is the value
// plus one. NoStar is 5 and has to be sorted out before such a sum, or it would count as six
// stars.
enum class RatingPromptStarCount : int32_t { OneStar, TwoStar, ThreeStar, FourStar, FiveStar, NoStar };
enum class RatingPromptState : int32_t { Stars, Feedback };
struct AppRatingHelper : game::AppRatingHelper {
  // Both conditions must hold. The player's eligibility is looked at only if the prompt is enabled
  // at all.
  static bool AreRatingPromptRequirementsMet(const ModelRoot& root, const std::string& buildVersion,
                                             const std::string& platform) {
    return IsRatingPromptEnabled(root) && IsPlayerEligibleToRateOnDevice(root, buildVersion, platform);
  }
};

struct PushNotifEnablePromptHelper {
  static constexpr const char* Setting_PN_Soft_Prompt_Incentive_Chest_ID = "pn_soft_prompt_incentive_chest_id";
};

// The questions page belongs to an outside provider and is missing here; conversations open the game's own page.
struct HelpshiftManager {
  static bool IsHelpshiftEnabled() { return true; }
  // The attribute promises the compiler that the call does not come back. Before this function
  // gets a body that returns, remove it here and from HelpshiftInstance and ShowFAQ, or the
  // behaviour is undefined.
  [[noreturn]] static void InitializeHelpshift();
  [[noreturn]] static void HelpshiftInstance() { InitializeHelpshift(); }
  [[noreturn]] static void ShowFAQ();
  // Does not go through InitializeHelpshift, so it works without the outside provider.
  static void ShowConversation();
  static base::Value getFAQConfig(const std::vector<std::string>& tags, const std::string& tagOperator,
                                  bool isFeedback);
};

// ---- phone notifications ----
struct QorvaneLocalNotifications : PhoneReminders {
  struct UILocalNotification : PhoneReminder {
    // unused on this platform
    std::string timezone, repeatInterval, repeatCalendar, alertAction, applicationIconBadgeNumber;
    std::string ToJson() const;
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
  static void ScheduleNotifications();  // both do nothing on this platform
  static void DonotDisturb(const std::string& startTime, const std::string& endTime);
};

struct NotificationHelper {
  using NotificationType = game::NotificationType;
  static constexpr const char *RetentionKey = "local_notif_retention",
                              *CoinWalletFullKey = "local_notif_coin_wallet_full",
                              *AttractionReadyKey = "local_notif_attraction_ready",
                              *ProjectReadyKey = "local_notif_project_ready";
  static std::span<const ComeBackReminder> RetentionNotifs() { return ComeBackReminders(); }
  // Sets only the list for the planned items and leaves the other options at their defaults, while
  // the functions made by PLAN name one kind of reminder. The manager is the caller's choice here;
  // those functions take the one of the root.
  static void QueueLocalNotifications(const ModelRoot& root, game::NotificationManager& manager,
                                      std::vector<game::NotificationItem>* planned = nullptr) {
    plan(root, manager, {.planned = planned});
  }
// Kind ends the function's name and which is the value in Reminders: PLAN(CoinWalletFull, Coins)
// defines QueueLocalNotificationCoinWalletFull, which plans Reminders::Coins. The options are
// filled by position, so the first three fields of ReminderOptions must stay the kind, the seconds
// and the list. The root's NotificationManager must exist.
#define PLAN(Kind, which)                                                                             \
  static void QueueLocalNotification##Kind(const ModelRoot& root, std::optional<double> seconds = {}, \
                                           std::vector<game::NotificationItem>* planned = nullptr) {  \
    plan(root, *root.NotificationManager, {Reminders::which, seconds, planned});                      \
  }
  PLAN(Retention, Retention)
  PLAN(CoinWalletFull, Coins)
  PLAN(AttractionReady, Attractions)
  PLAN(ProjectReady, Projects)
#undef PLAN
  static bool IsNotifExperimentGated(const std::string& uniqueId) { return game::IsNotifExperimentGated(uniqueId); }

 private:
  static void plan(const ModelRoot& root, game::NotificationManager& manager, const ReminderOptions& options);
};

using BFCallback = QorvaneKilnCallbacks::Callback;
struct QorvaneCallbackHelper {
  // Hands the callback to the shared instance and returns the text that Keep gives for it.
  // HandleCallbacks passes replies to the same instance, so a callback has to be kept before its
  // reply arrives.
  static std::string AddCallbackObjectToCallbackDictionary(QorvaneKilnCallbacks::Callback callback) {
    return QorvaneKilnCallbacks::Instance().Keep(std::move(callback));
  }
  static void HandleCallbacks(const std::string& reply) { QorvaneKilnCallbacks::Instance().HandleCallbacks(reply); }
};

struct QorvanePushNotification {
  using Handlers = base::Event<const base::Value&>;
  // The event lives in the shared QorvaneKilnCallbacks. Handlers added through this name and those
  // added to PushClicked directly are in one list, and RaisePushNotificationClicked reaches both.
  static Handlers& OnPushNotificationClicked() { return QorvaneKilnCallbacks::Instance().PushClicked; }
  static Handlers& OnPushNotificationReceived() { return QorvaneKilnCallbacks::Instance().PushReceived; }
  static void RaisePushNotificationClicked(const base::Value& payload) { OnPushNotificationClicked().raise(payload); }
  static void RaisePushNotificationReceived(const base::Value& payload) { OnPushNotificationReceived().raise(payload); }
  // Calls back with {"result": "success"} or an error. Never calls back without a messaging service.
  static void RegisterForRemoteNotifications(QorvaneKilnCallbacks::Callback callback, bool isKindle);
  // Follows the same rules for calling back as RegisterForRemoteNotifications.
  static void RegisterDeviceToken(const std::string& deviceToken, QorvaneKilnCallbacks::Callback callback);
  // {"Remote": the message that has opened the game, or null}; empty if the phone does not say.
  static base::Value GetLaunchReason();
};

using ENotificationItemState = game::NotificationItem::State;
// Adds functions but no fields. Copying one into a game::NotificationItem, as in a list of planned
// items, therefore loses nothing.
struct NotificationItem : game::NotificationItem {
  NotificationItem() = default;
  // Everything after the kind goes to SetupNotif in its order. None of its parameters has a
  // default, so a call with a kind needs all eight others, or it does not compile.
  template <class... Plan>
  explicit NotificationItem(NotificationType kind, Plan&&... plan) {
    SetupNotif(kind, std::forward<Plan>(plan)...);
  }
  void SetupNotif(NotificationType kind, std::string id, std::string tracked, int64_t seconds, std::string text,
                  std::string item, std::string category, std::string subcategory, std::string imageKey);
  // False without a root or a manager; otherwise the answer is the manager's own.
  bool Queue() {
    const ModelRoot* root = ModelRoot::Current();
    return root && root->NotificationManager && root->NotificationManager->Queue(*this);
  }
  bool Expired() const { return state == State::Expired; }
  void SetExpired(bool expired) {  // false only restores expired items
    // True expires an item in any state. False turns Expired into Available and leaves an item in
    // another state as it is, so it cannot undo that state by accident.
    if (expired || Expired()) state = expired ? State::Expired : State::Available;
  }
};
struct NotificationItemComparer {  // latest first
  // Returns a three-way result, not a bool. With x at 100 and y at 200 it gives 1, which puts y
  // first; equal times give 0. For std::sort, test for a result below 0, since 1 and -1 would both
  // count as true.
  static int Compare(const game::NotificationItem& x, const game::NotificationItem& y) {
    return x.triggerTimeSeconds < y.triggerTimeSeconds ? 1 : x.triggerTimeSeconds > y.triggerTimeSeconds ? -1 : 0;
  }
};

// Phone reminders and messages to other players in one class, as they used to be.
struct NotificationManager : game::NotificationManager {
  using game::NotificationManager::NotificationManager;
  static constexpr int32_t DAILY_NOTIFICATION_MAX = DailyMax;
  struct DateSeconds {  // a day
    // The order matters: endSeconds is computed from startSeconds, and members are initialized in
    // the order of their declaration.
    int64_t startSeconds, endSeconds;
    explicit DateSeconds(base::Date from)
        : startSeconds(static_cast<int64_t>(from.unixSeconds())), endSeconds(startSeconds + 86400) {}
    // The start belongs to the day and the end does not. With a start of 0, second 86399 is inside
    // and 86400 is already the next day, so neighbouring days neither overlap nor leave a gap.
    bool IsWithinDate(int64_t seconds) const { return startSeconds <= seconds && seconds < endSeconds; }
    // Moves both ends alike, so the length stays 86400 seconds: 2 adds 172800 to each. A negative
    // number goes back.
    void IncrementDay(int64_t days) { startSeconds += days * 86400, endSeconds += days * 86400; }
  };
  static void HandleGameLoaded() {
    if (PushMessages::Current()) PushMessages::Current()->CheckLaunchReason();
  }
  // Calls back with whether this phone now receives messages.
  static void RegisterDeviceForPushNotification(const std::function<void(bool)>& callback);
  // Without PushMessages the answer is the same text as for a refusal, so callers cannot tell the
  // two apart.
  static std::string GetAuthStatusStr() {
    return PushMessages::Current() ? PushMessages::Current()->GetAuthStatusStr() : "Denied";
  }
  static void HandleLaunchReason(const base::Value& payload) {
    if (PushMessages::Current()) PushMessages::Current()->HandleLaunchReason(payload);
  }
  static const ProtoPushNotification* GetPushNotificationOfType(PushNotificationType type);
  // Takes the message's id and leaves finding the message to PushMessages. Without one, nothing
  // happens and nothing is logged.
  static void PushNotification(const std::string& player, const std::string& locale, const std::string& id,
                               const base::Value& words) {
    if (PushMessages::Current()) PushMessages::Current()->PushNotification(player, locale, id, words);
  }
  // Looks the message up by type first. If none is found, also for want of PushMessages,
  // PushNotificationSend logs an error, unlike the overload with an id.
  static void PushNotification(const std::string& player, const std::string& locale, PushNotificationType type,
                               const base::Value& words) {
    PushNotificationSend(GetPushNotificationOfType(type), player, locale, words);
  }
  static void PushNotificationSend(const ProtoPushNotification* message, const std::string& player,
                                   const std::string& locale, const base::Value& words);
  static void SendPushNotificationToFriend(const std::string& player, PushNotificationType type,
                                           const std::string& level);
};

// Counters and messages for a tracking service that the caller provides.
struct QTrackUtil {
  using Service = std::shared_ptr<sdk::track::Tracker>;
  static void WriteTrackCount(const Service& service, const CountStat& stat);
  // The short form without a milestone.
  static void TrackCount(const Service& service, const std::string& counter, const sdk::track::Taxonomy& levels,
                         int32_t value) {
    TrackCount(service, counter, levels, std::nullopt, value);
  }
  // The overloads with a count all end here. CountStat is filled by position, and its levels have
  // the same type, so a changed order of its fields would still compile but mix up the levels.
  static void TrackCount(const Service& service, const std::string& counter, const sdk::track::Taxonomy& levels,
                         const base::OptText& milestone, int32_t value) {
    WriteTrackCount(
        service, {counter, levels.Kingdom, levels.Phylum, levels.Class, levels.Family, levels.Genus, milestone, value});
  }
  // The same with the levels as separate arguments.
  using Level = const base::OptText&;
  // Taxonomy has to be named in the call: a bare {kingdom} would also fit the Level parameter of
  // this same function. Levels that are not given keep the defaults of Taxonomy. The other
  // overloads work alike.
  static void TrackCount(const Service& service, const std::string& counter, Level kingdom, int32_t value) {
    TrackCount(service, counter, sdk::track::Taxonomy{kingdom}, value);
  }
  static void TrackCount(const Service& service, const std::string& counter, Level kingdom, Level phylum,
                         int32_t value) {
    TrackCount(service, counter, sdk::track::Taxonomy{kingdom, phylum}, value);
  }
  static void TrackCount(const Service& service, const std::string& counter, Level kingdom, Level phylum, Level clazz,
                         int32_t value) {
    TrackCount(service, counter, sdk::track::Taxonomy{kingdom, phylum, clazz}, value);
  }
  static void TrackCount(const Service& service, const std::string& counter, Level kingdom, Level phylum, Level clazz,
                         Level family, int32_t value) {
    TrackCount(service, counter, sdk::track::Taxonomy{kingdom, phylum, clazz, family}, value);
  }
  static void TrackCount(const Service& service, const std::string& counter, Level kingdom, Level phylum, Level clazz,
                         Level family, Level genus, int32_t value) {
    TrackCount(service, counter, sdk::track::Taxonomy{kingdom, phylum, clazz, family, genus}, value);
  }
  // Of the six texts after the counter, the last is the milestone and not a further level. In the
  // overload with five, the last is the genus, so leaving out one argument shifts the meaning
  // without an error.
  static void TrackCount(const Service& service, const std::string& counter, Level kingdom, Level phylum, Level clazz,
                         Level family, Level genus, Level milestone, int32_t value) {
    TrackCount(service, counter, sdk::track::Taxonomy{kingdom, phylum, clazz, family, genus}, milestone, value);
  }
  static void TrackMessage(const Service& service, const MessageStat& stat);
};

}  // namespace game::forms
