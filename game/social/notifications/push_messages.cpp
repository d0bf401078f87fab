/*
 * Registers this phone at the messaging service, sends messages to the phones of other players,
 * and records when a player opens the game through one. Registration needs consent, the stored
 * wish and a login; a change in any of these runs the same check, so their order doesn't matter.
 * RegisterDevice obtains a token and RegisterDeviceToken saves it at the service. SendToFriend and
 * PushNotification look up a definition and end in Send, which refuses it or starts sendAndLog. A
 * launch payload goes through CheckLaunchReason to HandleLaunchReason, whose PushClicked event
 * comes back to the handler that the constructor subscribes.
 */
#include "game/social/notifications/push_messages.h"

#include "engine/device/push_service.h"
#include "engine/scene/safely.h"
#include "game/account/client_packages.h"
#include "game/data/records/i_proto_database.h"
#include "game/shell/build_info.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/player_prefs.h"
#include "game/shell/statistics.h"
#include "game/shell/translate.h"
#include "game/social/network/social_manager.h"
#include "game/social/notifications/native_replies.h"
#include "sdk/bootstrap/sdk.h"
#include "sdk/core/collections_util.h"
#include "sdk/core/json.h"
#include "sdk/services/analytics/service.h"
#include "sdk/services/messaging/messaging_service.h"
#include "sdk/services/track/typed_events.h"
#include "sdk/tasks/task.h"

namespace game {

using PushLog = sdk::Log<PushMessages>;
using Util = sdk::CollectionsUtil;

// App number and sender number.
static constexpr const char *kProductId = "1-1", *kAmazonProductId = "1-2";
static constexpr PrefKey<int32_t> kPushMessagesWanted{"pushMessagesWanted"};
static constexpr const char* kPlayerClass = "com.qorvane.kiln.KilnPlayer";

PushMessages* PushMessages::Current() { return ModelRoot::Current() ? ModelRoot::Current()->PushMessages : nullptr; }

PushMessages::PushMessages(ClientPackages& packages, const LocalPlayerInfo& player, const SocialManager& friends)
    : packages_(packages), player_(player), friends_(friends), consent_(player.Blob, db(), [this](bool agreed) {
        // Acts only when the answer differs from the last one. A withdrawal gets here too, but
        // registerIfWanted then finds hasConsent_ false and does nothing.
        if (std::exchange(hasConsent_, agreed) != agreed) registerIfWanted();
      }) {
  // Consent and the wish may both be there before the login, so the login has to try as well.
  loginSubscription_ = packages_.LoggedIn.Changed.on(engine::safely([this] { registerIfWanted(); }));
  // HandleLaunchReason raises this event after its check for duplicates, so analytics hears of
  // such a click here and must not be told there again. A payload with a missing or empty sendkey
  // is logged but not reported.
  clickSubscription_ =
      QorvaneKilnCallbacks::Instance().PushClicked.on(engine::safely([this](const base::Value& payload) {
        PushLog::Info("Push notif click track: {0}", sdk::Json::Serialize(payload));
        const auto* key = payload.find<base::Kind::Text>("sendkey");
        if (const auto& analytics = packages_.Sdk().Analytics(); analytics && key && !key->asText().empty())
          analytics->OnPushNotificationClicked(std::string(key->asText()));
      }));
}

// The constructor calls this while it builds consent_, so it may use only members declared before
// that one. player_ is.
const IProtoDatabase& PushMessages::db() const { return *player_.Blob.ProtoDB(); }

// ---- this phone ----------------------------------------------------------------------------------------------------

bool PushMessages::IsWanted() { return kPushMessagesWanted.Value() != 0; }

// The wish is stored first because registerIfWanted reads it back through IsWanted. Without a
// session it is just stored, and a later session registers once consent and login are there.
void PushMessages::SetWanted() {
  kPushMessagesWanted.Set(1);
  if (Current()) Current()->registerIfWanted();
}

// Called after a change of consent, a login and SetWanted. Whichever completes the three
// conditions starts the registration; the earlier calls do nothing. Nobody here reads the result,
// so a refusal shows only in the log.
void PushMessages::registerIfWanted() {
  if (hasConsent_ && IsWanted() && packages_.LoggedIn.Value()) sdk::LogExceptions(RegisterDevice());
}

static sdk::Result<> refused(const std::string& reason) { return sdk::Result<>::Error(base::Any(), reason); }

// A token from an earlier call is used again, and the phone is asked only if there is none. With
// isKindle it is asked in any case, as a stored token may come from the other service.
base::Task<sdk::Result<>> PushMessages::RegisterDevice(bool isKindle) {
  PushLog::Info("*****PN: RegisterDeviceForPushNotification called");
  std::string token = token_;
  if (token.empty() || isKindle) {
    // Shared between this coroutine and the callback, which is kept elsewhere and must not refer
    // to this frame. The text set here remains the reason if the phone reports no error but gives
    // no token either.
    const auto reason = std::make_shared<std::string>("The phone has no push address.");
    const char* service = isKindle ? KindleClassName : ClassName;
    const base::TaskSource<std::string> answered;
    const std::string key =
        QorvaneKilnCallbacks::Instance().Keep([answered, reason](const base::Value& data, const base::OptText& error) {
          // An error or missing data doesn't end the callback early: the wait below must be
          // completed on failure too, or the coroutine would never get past it.
          if (error) {
            PushLog::Warn("*****PN: Failure while registering for PN: {0}", *error);
            *reason = *error;
          } else if (data.isNull()) {
            PushLog::Warn("*****PN: No Error Message but Data is null: ");
          }
          // An empty token stands for failure; the check after the wait turns it into a refusal
          // with the reason.
          answered.tryDone(Util::GetString(data, "deviceToken"));
        });
    engine::NativeBridge& bridge = engine::NativeBridge::current();
    // Must come before make(service), which needs the class. Where the device lacks it, an
    // emulated service takes its place and is told the same callback object.
    if (!bridge.findClass(service)) engine::emulatePushService(service, QorvaneKilnCallbacks::ObjectName);
    // The key from Keep goes along with the request, so that the answer can be matched to the
    // callback above.
    bridge.make(service).call(isKindle ? "_RegisterForADM" : "_RegisterForFCM",
                              {base::Any(engine::NativeObject()), key});
    const auto answering = answered.task();
    // Bound to life_ because the code after the wait uses members, and the session may end before
    // the phone answers.
    token = co_await base::within(life_, answering);
    if (token.empty()) co_return refused(*reason);
  }
  const auto registerTask = RegisterDeviceToken(std::move(token));
  co_return co_await base::within(life_, registerTask);
}

// The token is kept before anything can fail. If saving it fails, the next RegisterDevice skips
// the phone and goes straight to saving.
base::Task<sdk::Result<>> PushMessages::RegisterDeviceToken(std::string token) {
  token_ = std::move(token);
  const auto& messaging = packages_.Sdk().Messaging();
  if (!messaging) co_return refused("There is no messaging service.");
  const std::string locale = Localization() ? Localization()->LocaleSelector().CurrentLocale()->Code : "en_US";
  // One test picks both the platform and the product number, so the two stay a matching pair.
  const bool isAmazon = sdk::DeviceInfo::Manufacturer() == QorvaneConstants::Amazon;
  const auto saving = messaging->Service()->SavePushNotificationContact(
      isAmazon ? sdk::PushNotificationPlatform::Adm : sdk::PushNotificationPlatform::Gcm,
      isAmazon ? kAmazonProductId : kProductId, token_, locale);
  const auto result = co_await base::within(life_, saving);
  if (result.IsSuccessful()) {
    PushLog::Info("*****PN: Registered for PN successfully: ");
    co_return sdk::Result<>::Success();
  }
  PushLog::Warn("*****PN: Failure while registering for PN: {0}", result.ErrorInfo()->Message);
  co_return refused(result.ErrorInfo()->Message);
}

// ---- messages to others --------------------------------------------------------------------------------------------

const ProtoPushNotification* PushMessages::OfType(PushNotificationType type) const {
  for (const ProtoPushNotification& message : db().GetDataByType<ProtoPushNotification>()) {
    if (message.pushNotificationType == type) return &message;
  }
  PushLog::Error("*****PN: Error !!! can't find push notification Type = {0}", static_cast<int32_t>(type));
  return nullptr;
}

// Fills in the text parameters: "friend" is the sender's name as the recipient will read it, and
// "level" is left out if empty. With no first name and no preferred name, "NoName" is sent.
void PushMessages::SendToFriend(const std::string& player, PushNotificationType type, const std::string& level) {
  const ProtoPushNotification* message = OfType(type);
  if (!message) return;
  std::string name = friends_.FirstName();
  if (name.empty()) name = PlayerPrefsManager::PreferredName.Value();  // the name that neighbours see
  base::Value templateParameters = base::Value::map({{"friend", name.empty() ? "NoName" : name}});
  if (!level.empty()) templateParameters.asMap().set("level", level);
  const FriendPtr recipient = friends_.GetFriendByPID(player);
  // The language is the recipient's, not that of this phone. Someone who is not among the friends,
  // or has no known language, gets en_US.
  const std::string locale = recipient && !recipient->Locale.empty() ? recipient->Locale : "en_US";
  PushLog::Info(
      "*****PN: SendPushNotificationToFriend: Push Notif = {0} locale = {1} notification type = {2} "
      "payloadParameters = {3}",
      message->id, locale, static_cast<int32_t>(type), templateParameters);
  Send(*message, player, locale, templateParameters);
}

// For callers that know the definition's id and bring their own language and parameters. An
// unknown id is logged and nothing is sent.
void PushMessages::PushNotification(const std::string& player, const std::string& locale, const std::string& id,
                                    const base::Value& templateParameters) {
  const auto* message = db().GetDataByTypeAndId<ProtoPushNotification>(id);
  if (!message) return PushLog::Error("*****PN: Error !!! can't find push notification ID = {0}", id);
  Send(*message, player, locale, templateParameters);
}

void PushMessages::Send(const ProtoPushNotification& message, const std::string& player, const std::string& locale,
                        const base::Value& templateParameters) {
  if (player.empty()) {
    return PushLog::Error(
        "*****PN: PushNotificationSend - Attempted to send push notification to invalid destination id = {0}", player);
  }
  // The setting works as a switch for this message. A definition without a settingId has no switch
  // and passes; one with a settingId needs the setting to be true.
  if (!message.settingId.empty() && !db().SettingAsBool(message.settingId))
    return PushLog::Error("*****PN: Settings ID control {0} does not allow {1} to be sent", message.settingId,
                          message.id);
  // Starts the sending and returns without waiting for it, so callers don't learn whether it
  // succeeded.
  sdk::LogExceptions(sendAndLog(message, player, locale, templateParameters));
}

// The strings and parameters are taken by value, since the caller's may be gone after the first
// wait. The definition is a reference and is read again after the wait, so it must stay valid
// until then.
base::Task<> PushMessages::sendAndLog(const ProtoPushNotification& message, std::string player, std::string locale,
                                      base::Value templateParameters) {
  const auto& messaging = packages_.Sdk().Messaging();
  if (!messaging) co_return;
  // The sender is the player in this statistic, and the labels come from the definition. It is
  // prepared here but recorded only after a successful send.
  const MessageStat stat{.players = {player_.Pid.Value().Value()},
                         .channel = message.ClickTrackChannel,
                         .status = "b",
                         .category = message.ClickTrackCategory,
                         .subcategory = message.ClickTrackSubCategory};
  sdk::PushNotificationParameters parameters;
  parameters.TemplateId = message.productionTemplateID;
  parameters.TemplateParameters = std::move(templateParameters);
  parameters.Locale = std::move(locale);
  // HandleLaunchReason reads the same three keys from a payload, so a click can be counted under
  // the labels of the sent message. A key renamed here must be renamed there.
  parameters.ExtraData = base::OrderedMap<std::string, std::string>{
      {"channel", stat.channel}, {"category", stat.category}, {"subcategory", stat.subcategory}};
  const sdk::Pid recipient(player);
  PushLog::Info("*****PN: Found & attempting to push PushNotifID = {0} templateID = {1} destinationID = {2}",
                message.id, message.productionTemplateID, player);
  const auto sendTask = messaging->Service()->SendPushNotification(recipient, std::move(parameters));
  const auto result = co_await base::within(life_, sendTask);
  // A failed send ends here, before the two tracking calls, so the statistics count only messages
  // that the service accepted.
  if (!result.IsSuccessful())
    co_return PushLog::Error("*****PN: NEW error while sending pushnotification = {0}", result.ErrorInfo()->Message);
  PushLog::Info("*****PN: NEW pushnotification sent to PushNotifID = {0} templateID = {1} destinationID = {2}",
                message.id, message.productionTemplateID, player);
  TrackMessage(stat);
  Track(sdk::track::LocalNotificationAction{
      .Sender = recipient, .SourceChannel = stat.channel, .Status = sdk::track::Delivery::Sent});
}

// ---- players who come by a message ---------------------------------------------------------------------------------

base::OptText PushMessages::LaunchPayload() {
  // Reads the extras of the intent that the current activity was started with. The text under
  // "payload" comes first and "userInfo" is the fallback. If both are empty the result is an empty
  // string rather than nullopt; CheckLaunchReason treats the two alike.
  const auto extras = engine::NativeBridge::current()
                          .findClass(kPlayerClass)
                          .get<engine::NativeObject>("currentActivity")
                          .call<engine::NativeObject>("getIntent")
                          .call<engine::NativeObject>("getExtras");
  if (!extras) return std::nullopt;
  const std::string payload = extras.call<std::string>("getString", {std::string("payload")});
  return payload.empty() ? extras.call<std::string>("getString", {std::string("userInfo")}) : payload;
}

void PushMessages::CheckLaunchReason() {
  const std::string payload = LaunchPayload().value_or("");
  // Static because handledSendKeys_ belongs to one PushMessages and starts empty in the next,
  // while the intent still holds the old message.
  static std::string launchedBy;  // the phone repeats it until the next one, also after a change of players
  if (payload.empty() || payload == launchedBy) return;
  // Remembered before it is parsed, so an unreadable payload gives one warning and not another at
  // each check.
  launchedBy = payload;
  try {
    // Valid JSON that isn't a map is dropped without a log line.
    if (const base::Value read = sdk::Json::Deserialize(payload); read.isMap()) HandleLaunchReason(read);
  } catch (const base::Error& error) {
    PushLog::Warn("The push message that started the game cannot be read: {0}", error.message());
  }
}

void PushMessages::HandleLaunchReason(const base::Value& payload) {
  const std::string key = Util::GetString(payload, "sendkey");
  // insert reports false if the key was there already: of two payloads with sendkey "a", the
  // second stops here and raises no event. Payloads without a key cannot be compared, so each of
  // them is handled.
  if (!key.empty() && !handledSendKeys_.insert(key).second)
    return PushLog::Info("*****PN: Received dupe PN with sendkey {0}", key);
  // Stays behind the duplicate check, so that analytics counts a repeated message once.
  QorvaneKilnCallbacks::Instance().PushClicked.raise(payload);
  const sdk::Pid player = player_.Pid.Value();
  // The labels come from the payload; one without a channel is counted under "notif". The event
  // tracked below uses the fixed channel Pn instead.
  TrackMessageClick(player.Value(), {.channel = Util::GetString(payload, "channel", "notif"),
                                     .status = "clicked",
                                     .category = Util::GetString(payload, "category"),
                                     .subcategory = Util::GetString(payload, "subcategory"),
                                     .genus = Util::GetString(payload, "LaunchReason")});
  Track(sdk::track::LocalNotificationAction{
      .Sender = player, .SourceChannel = sdk::track::Channel::Pn, .Status = sdk::track::Delivery::Clicked});
  PushLog::Info("*****PN: pushnotificationclicked contains reason = {0} rewards = {1}",
                Util::GetString(payload, "LaunchReason"), "");
}

}  // namespace game
