/*
 * Does the work behind the account, consent, help and notification names that takes more than a
 * single forwarded call. Most functions reach the game's own objects through ModelRoot or
 * PushMessages::Current(), and the messaging ones quietly do nothing or return null while there is
 * no current PushMessages. Registering a phone runs as a task, and its outcome comes back through
 * the callback. The tracking functions instead work at once, by exchanging the current tracker
 * during one call.
 */
#include "game/forms/account_forms.h"

#include "game/account/client_packages.h"
#include "game/account/incentive_chest.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/player_prefs.h"
#include "game/social/network/social_manager.h"
#include "game/social/support.h"
#include "sdk/bootstrap/sdk.h"
#include "sdk/core/json.h"
#include "sdk/tasks/task.h"

namespace game::forms {

// Every category but GDPR gets the key "COPPA", so a new category needs a key of its own here, or
// it would share that state.
static PrefKey<int32_t> keyOf(ComplianceCategoryKeys category) {
  return PrefKey<int32_t>(category == ComplianceCategoryKeys::GDPR ? "GDPR" : "COPPA");
}
int32_t ComplianceHelper::GetComplianceState(ComplianceCategoryKeys category) { return keyOf(category).Value(); }
void ComplianceHelper::UpdateComplianceState(ComplianceCategoryKeys category, int32_t value) {
  // An unchanged state is not written again.
  if (GetComplianceState(category) != value) keyOf(category).Set(value);
}

bool SocialLoginViewModel::HasFacebookChestToClaim() {
  return IncentiveChest(*ModelRoot::Instance().TransactionProcessor, "fb_connect_chest_id").IsWaiting();
}
bool SocialLoginViewModel::IsConnectedToEmailOrFacebook() {
  // Asks for the current root, which may be null, so this can be called before a game is loaded
  // and then answers false.
  const ModelRoot* root = ModelRoot::Current();
  return root && root->SocialManager && root->SocialManager->IsLoggedIn();
}

// Callers of this and of ShowFAQ have to expect base::BadOperation.
void HelpshiftManager::InitializeHelpshift() { throw base::BadOperation("helpshift not configured"); }
void HelpshiftManager::ShowFAQ() { InitializeHelpshift(); }
void HelpshiftManager::ShowConversation() { ShowSupport(); }
base::Value HelpshiftManager::getFAQConfig(const std::vector<std::string>& tags, const std::string& tagOperator,
                                           bool isFeedback) {
  const ModelRoot& root = ModelRoot::Instance();
  return SupportConfiguration(root.ClientPackages->Pid.Value().Value(), tags, tagOperator, isFeedback);
}

using Log = sdk::Log<QorvaneLocalNotifications>;
std::string QorvaneLocalNotifications::UILocalNotification::ToJson() const {
  return sdk::Json::Serialize(ToDictionary());
}
void QorvaneLocalNotifications::ScheduleNotifications() {
  Log::Trace(" Notif : _ScheduleNotifications not available for Android");
}
void QorvaneLocalNotifications::DonotDisturb(const std::string&, const std::string&) {
  Log::Trace(" Notif : _DonotDisturb not available for Android");
}

// Sends the game's own counters to another service for the duration of the call.
template <class F>
static void tellTo(const QTrackUtil::Service& service, F tell) {
  // Without a service the count is dropped; it does not go to the game's own tracker instead.
  if (!service) return;
  const auto own = CurrentTracker();
  // Made before the switch, so that the game's own tracker comes back however the call ends.
  const base::Hold back([&] { SetCurrentTracker(own); });
  SetCurrentTracker(service);
  tell();
}
void QTrackUtil::WriteTrackCount(const Service& service, const CountStat& stat) {
  tellTo(service, [&] { game::TrackCount(stat); });
}
void QTrackUtil::TrackMessage(const Service& service, const MessageStat& stat) {
  tellTo(service, [&] { game::TrackMessage(stat); });
}

using Registering = base::Task<sdk::Result<>>;
// Both functions are taken by value because the coroutine outlives the caller's arguments once it
// waits. If there is no PushMessages, no root or no messaging, it ends without calling back, so
// nothing may depend on the callback being called.
static base::Task<> registerAndTell(BFCallback callback, std::function<Registering(PushMessages&)> registerHim) {
  const ModelRoot* root = ModelRoot::Current();
  if (!PushMessages::Current() || !root || !root->ClientPackages->Sdk().Messaging()) co_return;
  const auto registering = registerHim(*PushMessages::Current());
  const sdk::Result<> registered = co_await registering;
  const bool good = registered.IsSuccessful();
  // Tested only after the wait, so that a null callback still registers the phone.
  if (!callback) co_return;
  good ? callback(base::Value::map({{"result", "success"}}), std::nullopt)
       : callback({}, registered.ErrorInfo()->Message);
}
void QorvanePushNotification::RegisterForRemoteNotifications(QorvaneKilnCallbacks::Callback callback, bool isKindle) {
  sdk::LogExceptions(
      registerAndTell(std::move(callback), [=](PushMessages& messages) { return messages.RegisterDevice(isKindle); }));
}
void QorvanePushNotification::RegisterDeviceToken(const std::string& deviceToken, BFCallback callback) {
  // The lambda holds its own copy of the token, as the caller's string may be gone before the
  // registration ends.
  sdk::LogExceptions(registerAndTell(
      std::move(callback), [=](PushMessages& messages) { return messages.RegisterDeviceToken(deviceToken); }));
}

// Both trigger times start out equal. The state is not touched, so an expired item that is set up
// again stays expired until SetExpired(false).
void NotificationItem::SetupNotif(NotificationType kind, std::string id, std::string tracked, int64_t seconds,
                                  std::string text, std::string item, std::string category, std::string subcategory,
                                  std::string imageKey) {
  type = kind;
  uniqueId = std::move(id);
  trackData = std::move(tracked);
  triggerTimeSeconds = originalTriggerTimeSeconds = seconds;
  message = std::move(text);
  itemStringKey = std::move(item);
  statCategory = std::move(category);
  statSubcategory = std::move(subcategory);
  richImageKey = std::move(imageKey);
}

// All the queueing functions of the helper end here. The board, the player info and the minigame
// system of the root must exist, as the reminders are worked out from them.
void NotificationHelper::plan(const ModelRoot& root, game::NotificationManager& manager,
                              const ReminderOptions& options) {
  PlanReminders(manager, *root.GameboardModel, root.LocalPlayerInfo->Blob, *root.MinigameSystem, options);
}

void NotificationManager::RegisterDeviceForPushNotification(const std::function<void(bool)>& callback) {
  QorvanePushNotification::RegisterForRemoteNotifications(
      [callback](const base::Value&, const base::OptText& error) {
        using Log = sdk::Log<NotificationManager>;
        Log::Info("*****PN: In ProcessPushNotificationRegistration method of PN singleton , {0}",
                  callback ? "will attempt callback" : "callback null");
        if (callback) callback(!error);
      },
      false);
}
// Null also means that there is no PushMessages. PushNotification hands the result on unchecked,
// because PushNotificationSend deals with null.
const ProtoPushNotification* NotificationManager::GetPushNotificationOfType(PushNotificationType type) {
  return PushMessages::Current() ? PushMessages::Current()->OfType(type) : nullptr;
}
void NotificationManager::PushNotificationSend(const ProtoPushNotification* message, const std::string& player,
                                               const std::string& locale, const base::Value& words) {
  // Comes before the test for PushMessages, so a missing message is logged even when nothing could
  // be sent.
  if (!message) {
    return sdk::Log<NotificationManager>::Error("*****PN: PushNotificationSend - Error !!! pushNotification == null");
  }
  if (PushMessages::Current()) PushMessages::Current()->Send(*message, player, locale, words);
}
void NotificationManager::SendPushNotificationToFriend(const std::string& player, PushNotificationType type,
                                                       const std::string& level) {
  if (player.empty())
    return sdk::Log<NotificationManager>::Error("*****PN: Error!!! SendPushNotificationToFriend, PID is null");
  if (PushMessages::Current()) PushMessages::Current()->SendToFriend(player, type, level);
}

base::Value QorvanePushNotification::GetLaunchReason() {
  const base::OptText payload = PushMessages::LaunchPayload();
  if (!payload) return base::Value::map();
  // A payload that is not a JSON object, such as "[1]", gives {"Remote": null}, which differs from
  // the empty map for no payload at all.
  const base::Value message = sdk::Json::TryDeserialize(payload);
  return base::Value::map({{"Remote", message.isMap() ? message : base::Value()}});
}

}  // namespace game::forms
