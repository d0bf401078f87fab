// The tracking service under the names of its first versions: a function for each call, a builder for custom events,
// and a class for each typed event.
#pragma once

#include "sdk/forms/batched_track_service.h"
#include "sdk/forms/track_events.h"
#include "sdk/forms/track_facts.h"
#include "sdk/forms/track_settings.h"
#include "sdk/services/track/areas.h"

namespace sdk::forms {

// ---- promised names for our own classes ----
using TrackServiceBase = track::Tracker;
using TrackHeartbeat = track::Heartbeat;
using TrackAppLoadIdProviderBase = track::AppLoadIds;
using TrackHooksBase = track::Hooks;
using TrackHeartbeatBase = track::Heartbeat;
using TrackEventBase = track::Event;
using TrackCallBase = track::Event;
using StandardPropsStrategyBase = track::StandardProps;
// Values for StandardPropsStrategy in TrackSettings::Builder. If that field stays null, the built
// settings keep the default of track::Settings.
inline constexpr StandardPropsStrategyBase FolioStandardPropsStrategy = track::WriteFolio,
                                           QuartoStandardPropsStrategy = track::WriteQuarto,
                                           QisStandardPropsStrategy = track::WriteQis;
using FileTrackStorage = track::StoredEvents;
using FloodWindowItem = track::FloodWindow;
using TrackCallDroppedCause = track::DropCause;
using TrackEventDroppedCause = track::DropCause;
// Converts implicitly from the service's own arguments. Events and calls share this type, and both
// getters return the same pointer, so a handler that must tell them apart has to ask the event's
// IsCall().
struct TrackEventDroppedEventArgs : track::Service::Dropped {
  TrackEventDroppedEventArgs(Dropped args) : Dropped(std::move(args)) {}
  const track::EventPtr& DroppedEvent() const { return Event; }
  const track::EventPtr& DroppedCall() const { return Event; }
};
using TrackCallDroppedEventArgs = TrackEventDroppedEventArgs;
// Also shared by events and calls: TrackCall() returns the same pointer as the field, whichever
// kind it is.
struct TrackEventEventArgs {
  TrackEventEventArgs(track::EventPtr event) : TrackEvent(std::move(event)) {}
  track::EventPtr TrackEvent;
  const track::EventPtr& TrackCall() const { return TrackEvent; }
};
using TrackCallEventArgs = TrackEventEventArgs;
struct TrackBatchEventArgs {  // after sending
  TrackBatchEventArgs(const std::vector<track::EventPtr>& sent, bool isHighPriority) : IsHighPriority(isHighPriority) {
    // Sorts each entry into one of the two lists. The order within a list is that of sending, but
    // the order between calls and events is lost.
    for (const track::EventPtr& event : sent) (event->IsCall() ? TrackCalls : TrackEvents).push_back(event);
  }
  std::vector<track::EventPtr> TrackCalls, TrackEvents;
  bool IsHighPriority;
};
struct CancelableTrackBatchEventArgs {  // before sending; handlers may cancel jobs
  using Job = CancelableJob<track::EventPtr>;
  // Takes the jobs by non-const reference because the lists point into this vector. A job
  // cancelled through them is therefore changed in the sender's own vector, not in a copy.
  CancelableTrackBatchEventArgs(std::vector<Job>& jobs, bool isHighPriority) : IsHighPriority(isHighPriority) {
    for (Job& job : jobs) (job.Job->IsCall() ? TrackCalls : TrackEvents).push_back(&job);
  }
  // Valid while the vector given to the constructor lives and does not grow or shrink. A handler
  // must not keep these pointers for later.
  std::vector<Job*> TrackCalls, TrackEvents;
  bool IsHighPriority;
};
struct OnBatchFlushEventArgs {
  bool Success = false, IsHighPriority = false;
};
struct AppLoadIdInitializedEventArgs {
  // Converts implicitly from a plain number, so an event that passes an int64_t can serve handlers
  // that expect this type.
  AppLoadIdInitializedEventArgs(int64_t id) : AppLoadId(id) {}
  int64_t AppLoadId;
};
using AppLoadIdRefreshedEventArgs = AppLoadIdInitializedEventArgs;
using LogEventsError = track::SendError;
using LogEventsResult = track::SendResult;
using LogEventsResponse = track::ServerResponse;
using LogEventsUniqueBatchResponse = track::BatchResponse;
using LogEventsRecordResponse = track::RecordResponse;
using LogBatchResponse = track::ServerResponse;
struct LogBatchUniqueBatchResponse : track::BatchResponse {
  LogBatchUniqueBatchResponse(track::BatchResponse answer) : BatchResponse(std::move(answer)) {}
  // Any code but 200 is a failure, so 204 counts as one too, and so does 0.
  bool IsBatchFailure() const { return HttpCode != 200; }  // stricter than for events
};
using LogBatchRecordResponse = track::RecordResponse;
using LogBatchError = track::SendError;
using LogBatchResult = track::SendResult;
// The server's answer to each event or call, in their order.
inline constexpr auto EventResults = [](const auto& sent) -> const auto& { return sent.SuccessValue(); };
// The same function under a second name. It returns a reference, so keep the result passed in
// alive while the answers are read, and test IsSuccessful() first, as TrackServiceJson::LogEvent
// does.
inline constexpr auto CallResults = EventResults;
inline const track::EventError UnknownTrackEventError;  // if the server's answer does not mention the event
struct AnalyticsFlowResponse {
  base::OptText AnalyticsFlow;
  bool IsSandbox = false;
  friend bool operator==(const AnalyticsFlowResponse&, const AnalyticsFlowResponse&) = default;
  // The flag flips a single bit of the text's hash: a hash of 9 stays 9 without the sandbox and
  // becomes 13 with it. Equal responses get equal hashes, as operator== compares the same two
  // fields.
  size_t GetHashCode() const { return std::hash<base::OptText>()(AnalyticsFlow) ^ (IsSandbox ? 4 : 0); }
  std::string ToString() const {
    // An unset flow is left out with its label, giving "IsSandbox = False". A flow that is set but
    // empty still prints its label.
    return (AnalyticsFlow ? "AnalyticsFlow = " + *AnalyticsFlow + ", " : "") +
           "IsSandbox = " + (IsSandbox ? "True" : "False");
  }
};
// The fixed underlying type lets any 32-bit code be cast to this enum, named or not. A switch over
// it therefore needs a default case.
enum class LogBatchCallError : int32_t { Unknown = -1, InternalError = -2 };  // or a code from the server

// The same calls, each sent immediately and on its own.
class TrackServiceJson : public track::DirectCalls,
                         public NamedTrackCalls<TrackServiceJson>,
                         public NamedLoadIds<TrackServiceJson> {
 public:
  using DirectCalls::DirectCalls;
  // Uses the direct calls of an existing package, so the service needs no settings of its own.
  explicit TrackServiceJson(track::Package& package) : DirectCalls(package.Direct()) {}
  // Wraps the event in a list of one and reduces the answer to a single result. A failed request
  // and a refused event both end as errors, but just the refused event carries the server's error
  // value.
  Task<Result<track::EventError>> LogEvent(track::EventPtr event);
  static void SendImmediately() {}  // there is no queue
  static JsonTrackCallFactory GetTrackCallFactory() { return {}; }

 private:
  // Opens the private loadIds() to the base template, which is given this class as its argument.
  friend NamedLoadIds<TrackServiceJson>;
  track::AppLoadIds* loadIds() { return &LoadIds(); }
};

// Events between the parts of the tracking client; not raised after `Dispose`.
class TrackHooks : public track::Hooks {
 public:
  // Each Raise method passes its own name along, which fills the {0} in the message if the hooks
  // were already disposed.
  void RaiseAppLoadIdInitialized(int64_t id) { raise("RaiseAppLoadIdInitialized()", AppLoadIdInitialized, id); }
  void RaiseAppLoadIdRefreshed(int64_t id) { raise("RaiseAppLoadIdRefreshed()", AppLoadIdRefreshed, id); }
  // The type is a view and not a copy; a handler that keeps it beyond the call must make its own
  // string.
  void RaiseTrackCallsGenerated(std::string_view type, int32_t count = 1) {
    raise("RaiseTrackCallsGenerated()", CallsGenerated, type, count);
  }
  // Returns the event itself, so handlers attached here are the ones that RaiseTrackCallsGenerated
  // reaches.
  auto& TrackCallsGenerated() { return CallsGenerated; }
  // Sets a flag and nothing more: handlers stay attached, and calling it again changes nothing.
  void Dispose() { disposed_ = true; }

 private:
  template <class Event, class... A>
  void raise(const char* what, Event& event, const A&... arguments) {
    // Preconditions::False returns true when its condition is false, so the event is raised as
    // long as the hooks are not disposed.
    if (Preconditions::False(disposed_, "TrackHooks was already disposed when calling {0}", what))
      event.raise(arguments...);
  }
  // No method sets this back, so disposed hooks stay silent for good.
  bool disposed_ = false;
};

// The whole client, as built at the start of the SDK.
struct TrackPackage : track::Package {
  using Package::Package;
  std::shared_ptr<track::Service> Service() const {  // null after the end
    // Hides the function of the base, which is why the calls name Package explicitly; without
    // that, the function would call itself without end. The base must still hold a service at this
    // point, since it is asked for its state. Callers have to test the result for null on each
    // use, because a service obtained earlier can be disposed in the meantime.
    return Preconditions::False(Package::Service()->IsDisposed(), "disposed") ? Package::Service() : nullptr;
  }
  // Makes a new object on each call, as BatchedService() does; the caller owns the result.
  TrackServiceJson RawService() { return TrackServiceJson(*this); }
  forms::BatchedTrackService BatchedService() { return forms::BatchedTrackService(*this); }
  TrackAppLoadIdProviderBase& AppLoadIdProvider() { return LoadIds(); }
  // Returns a separate value; changing it does not change the running client.
  forms::BatchedTrackSettings BatchedTrackSettings() const { return *settings_; }
  // Unsent events are stored with the app's other files, unless another folder is given.
  static std::optional<TrackSettings> CreateDefaultTrackSettings(
      const base::OptText& storagePath, const std::optional<forms::BatchedTrackSettings>& batchedTrackSettings,
      const ServiceClientPtr& client, const std::string& appVersion, bool initializeForServer,
      int32_t trackHeartbeatIntervalSecs);
  // Goes by the name alone, the rule that JsonTrackCall uses to fill its HighPriority. The
  // HighPriority field of the event passed in is not read.
  static bool IsHighPriorityTrackCall(const track::Event& call) { return track::isHighPriority(call.Name); }
};

struct TrackEnums {
  template <class E>
  static std::string StringValue(E value) {
    // Qualified, so the overload for E is taken from track; unqualified, the name would find this
    // template itself.
    return track::StringValue(value);
  }
  static track::Gender StringToGender(const base::OptText& text) { return track::StringToGender(text); }
};

// Builds an event with custom members, in their order. Unset members are left out.
class TrackEventBuilder {
 public:
  TrackEventBuilder(std::string eventName, std::string eventVersion)
      : name_(std::move(eventName)), version_(std::move(eventVersion)) {}
  // There is no way back: once set, the priority holds for each later Build() of this builder.
  TrackEventBuilder& HighPriority() {
    highPriority_ = true;
    return *this;
  }
  // Passing an empty optional undoes an earlier time, so Build() uses the current time again.
  TrackEventBuilder& ClientDeviceTs(std::optional<int64_t> seconds) {
    clientDeviceTs_ = seconds;
    return *this;
  }

  // Returns the builder even if the key is refused, so a chain never breaks. An empty key simply
  // adds no member.
  TrackEventBuilder& Datum(const std::string& key, base::Value value);
  // Adds the member if there is a value; a zero or false that is set counts as a value. With
  // asString, numbers, flags and enums are written as text, so 5 becomes "5".
  template <class T>
  TrackEventBuilder& DatumIfSet(const std::string& key, const std::optional<T>& value, bool asString = false) {
    return value ? Datum(key, valueOf(*value, asString)) : *this;
  }
  // Stricter than the template above: a text that is set but empty is left out as well.
  // DatumSetEmptyIfNotSet is the choice if the key must appear.
  TrackEventBuilder& DatumIfSet(const std::string& key, const base::OptText& text) {
    return text && !text->empty() ? Datum(key, *text) : *this;
  }
  // A date of zero ticks counts as unset. It becomes an empty text, which the text overload then
  // drops; the fourth of July 2020 is written as "2020-07-04".
  TrackEventBuilder& DatumIfSet(const std::string& key, base::Date date) {
    return DatumIfSet(key, date.ticks == 0 ? "" : base::toText(date, "yyyy-MM-dd"));
  }
  // The key is present even without a text: unset becomes "", which the receiver cannot tell from
  // a text that was set to be empty.
  TrackEventBuilder& DatumSetEmptyIfNotSet(const std::string& key, const base::OptText& text) {
    return Datum(key, text.value_or(""));
  }
  track::EventPtr Build();  // null without a name, a version and at least one member

 private:
  // Chooses the JSON form by type, and the order of the branches matters. Snuid has a ToString()
  // of its own and would fall into the branch for player ids if that came first. A flag needs its
  // own branch so that its text is exactly "true" or "false".
  template <class T>
  static base::Value valueOf(const T& value, bool asString) {
    if constexpr (std::is_enum_v<T>) {
      // Calls itself with the number behind the enum, which ends in the last branch: a member with
      // value 3 becomes 3, or "3" with asString.
      return valueOf(static_cast<int64_t>(value), asString);
    } else if constexpr (std::is_same_v<T, Snuid>) {
      // Text in either case; asString has no effect here.
      return value.ToString();
    } else if constexpr (requires { value.ToString(); }) {  // a player id
      int64_t number = 0;
      const std::string text = value.ToString();
      // Without asString the id must read as a whole number: "42" becomes 42, while a text that
      // does not parse becomes 0.
      return asString ? base::Value(text) : base::Value(base::parse(text, number) == base::Parse::Ok ? number : 0);
    } else if constexpr (std::is_same_v<T, bool>) {
      return asString ? base::Value(value ? "true" : "false") : base::Value(value);
    } else {
      return asString ? base::Value(base::toText(value)) : base::Value(value);
    }
  }
  const std::string name_, version_;
  // Has to start as a map, since Datum() and Build() call asMap() without testing the kind of
  // value.
  base::Value data_ = base::Value::map();
  bool highPriority_ = false;
  std::optional<int64_t> clientDeviceTs_;
};

// ---- typed events ----
template <track::Trackable E>
struct QTrackEvent : E {
  std::optional<int64_t> ClientDeviceTs = {};  // seconds since 1970; by default the current time
  track::EventPtr ToTrackEvent() const {
    // The cast loses nothing for real times: a double holds whole seconds exactly up to 2^53.
    const auto at = ClientDeviceTs ? std::optional(base::Date::fromUnixSeconds(static_cast<double>(*ClientDeviceTs)))
                                   : std::nullopt;
    // Passes just the E part, so the event is made from the trackable type. Members that a derived
    // class adds are not seen by MakeEvent.
    return track::MakeEvent(static_cast<const E&>(*this), at);
  }
};

// Holds static constants alone, so event classes can inherit the names without gaining any data.
struct QTrackChannels {
  static constexpr const char *ChannelPn = track::Channel::Pn, *ChannelEmail = track::Channel::Email,
                              *ChannelA2U = track::Channel::A2U, *ChannelSms = track::Channel::Sms,
                              *ChannelFacebook = track::Channel::Facebook, *ChannelTwitter = track::Channel::Twitter,
                              *ChannelFeed = track::Channel::Feed;
};
// Inherits the channels, so a notification event finds channel and status names in one place.
struct QTrackDeviceNotificationAction : QTrackChannels {
  static constexpr const char *StatusSent = track::Delivery::Sent, *StatusFailed = track::Delivery::Failed,
                              *StatusReceived = track::Delivery::Received, *StatusOpened = track::Delivery::Opened,
                              *StatusClicked = track::Delivery::Clicked, *StatusCancelled = track::Delivery::Cancelled,
                              *StatusScheduled = track::Delivery::Scheduled;
};
// The event comes first among the bases, the constants second; the second base adds names but no
// state.
struct QTrackLocalNotificationAction : QTrackEvent<track::LocalNotificationAction>, QTrackDeviceNotificationAction {};
struct QTrackScheduledNotificationAction : QTrackEvent<track::ScheduledNotificationAction>,
                                           QTrackDeviceNotificationAction {};
using QTrackGameEconomyAction = QTrackEvent<track::GameEconomyAction>;
// Gives the constants of the track event a second, longer name. The values stay defined in one
// place, so the two cannot drift apart.
struct QTrackGameLocaleEvent : QTrackEvent<track::GameLocaleEvent> {
  static constexpr const char *LocaleTypeGameUiLang = GameUiLang, *LocaleTypeGameBoardLang = GameBoardLang;
};
using QTrackDeviceLocaleEvent = QTrackEvent<track::DeviceLocaleEvent>;
using QTrackTermsOfServiceAction = QTrackEvent<track::TermsOfServiceAction>;
using QTrackAdjustAttributionEvent = QTrackEvent<track::AdjustAttributionEvent>;
using QTrackPlayerActiveEvent = QTrackEvent<track::PlayerActiveEvent>;
// Adds one channel to the inherited ones; that name is thus available on this event but not
// through QTrackChannels.
struct QTrackPlayerAuthEvent : QTrackEvent<track::PlayerAuthEvent>, QTrackChannels {
  static constexpr const char* ChannelQisGameAccount = track::Channel::QisGameAccount;
};
struct QTrackPlayerGraphAction : QTrackEvent<track::PlayerGraphAction> {
  static constexpr const char *ActionCreated = Created, *ActionAccepted = Accepted, *ActionViewed = Viewed,
                              *ActionDeleted = Deleted;
};
// None is a text like the others and not the same as leaving the relationship unset.
struct QTrackPlayerGiftAction : QTrackEvent<track::PlayerGiftAction> {
  static constexpr const char *RelationshipTypeFriend = Friend, *RelationshipTypeGuild = Guild,
                              *RelationshipTypeAlly = Ally, *RelationshipTypeNone = None;
};
using QTrackInAppGiftingEvent = QTrackPlayerGiftAction;
// The payment provider; converts to the text that events need.
class PaymentProvider {
 public:
  // Upper case makes spellings equal: "stripe" gives the same text as STRIPE. The name is not
  // compared with the list below, so other providers can be used as well.
  explicit PaymentProvider(std::string_view provider) : provider_(base::upperInvariant(provider)) {}
  const std::string& Provider() const { return provider_; }
  const std::string& ToString() const { return provider_; }
  // Implicit on purpose of use: a provider can be assigned straight to a std::string member of an
  // event, which receives a copy.
  operator std::string() const { return provider_; }
  // Only declared here, because the class is still incomplete at this point and cannot have inline
  // members of its own type. A new provider needs a name here and a PROVIDER line in tracking.cpp.
  static const PaymentProvider AMAZON, APPLE, APPLE_ITUNES, FACEBOOK, FB_CREDITS, GAME_CARD, GOOGLE_IAB, GOOGLE_PLAY,
      ITUNES, KINDLE, MICROSOFT, PAYMENTECH, PAYMENTECH_INTL, PAYPAL_EXO, STRIPE;

 private:
  std::string provider_;
};
using QTrackInAppPurchaseEvent = QTrackEvent<track::InAppPurchaseEvent>;
struct QTrackPlayerDemographicsData : QTrackEvent<track::PlayerDemographicsData> {
  static constexpr const char *GenderMale = "male", *GenderFemale = "female", *GenderOther = "other",
                              *SourceLocationInternal = Internal, *SourceLocationExternal = External;
  // The same value as Channel(), under the getter's longer name.
  base::OptText GetChannel() const { return Channel(); }
};

// An action on a team. `Action` distinguishes several actions of one event.
struct QTrackGuildEvent : QTrackEvent<track::GuildEvent> {
  static constexpr const char *EnvironmentDev = "dev", *EnvironmentStaging = "staging",
                              *EnvironmentProduction = "production";

 protected:
  // Protected, so code outside creates one of the classes below, each of which fixes its activity
  // here. ClientDeviceTs is not named in the braces and keeps its empty default.
  explicit QTrackGuildEvent(track::GuildActivity activity)
      : QTrackEvent<track::GuildEvent>{track::GuildEvent{.Activity = activity}} {}
};
// Defines one event class whose default constructor sets the activity. The remaining arguments are
// pasted behind a single "const char*" and form one declaration, so the first name has no star and
// each further one needs its own. __VA_OPT__ drops the whole declaration if no constants are
// given, as for QTrackGuildDeleteEvent.
#define QTRACK_GUILD(Class, activity, ...)                        \
  struct Class : QTrackGuildEvent {                               \
    Class() : QTrackGuildEvent(track::GuildActivity::activity) {} \
    __VA_OPT__(static constexpr const char* __VA_ARGS__;)         \
  }
// Expands to const char* InviteStatusOpen = "open", *InviteStatusClose = "close" and so on;
// without its star, the second name would be declared as a single char and not compile.
QTRACK_GUILD(QTrackGuildCreateEvent, Create, InviteStatusOpen = "open", *InviteStatusClose = "close",
             *InviteStatusSecret = "secret");
QTRACK_GUILD(QTrackGuildDeleteEvent, Delete);
QTRACK_GUILD(QTrackGuildUpdateEvent, Update, ActionUpdateAttribute = "update_guild_attribute",
             *ActionUpdateMeta = "update_guild_meta");
// QTrackGuildPlayerUpdateCurrencyEvent declares the same two roll-up values again. They are
// separate constants, so a change here has to be made there too.
QTRACK_GUILD(QTrackGuildUpdateCurrencyEvent, UpdateCurrency, RollUpStatusRollUp = "roll-up",
             *RollUpStatusNonRollUp = "nonRoll-up");
QTRACK_GUILD(QTrackGuildInvitePlayerEvent, InvitePlayer, ActionInvite = "invite_player",
             *ActionCancelInvite = "cancel_invite_player");
QTRACK_GUILD(QTrackGuildRequestAcceptEvent, RequestAccept);
QTRACK_GUILD(QTrackGuildRequestDeclineEvent, RequestDecline);
QTRACK_GUILD(QTrackGuildMemberAddKickEvent, MemberAddKick, ActionAddMember = "add_member", *ActionKickOut = "kick_out");
QTRACK_GUILD(QTrackGuildMemberBanEvent, MemberBan, ActionBanPlayer = "ban_player", *ActionUnbanPlayer = "unban_player");
QTRACK_GUILD(QTrackGuildMemberLeaveEvent, MemberLeave);
QTRACK_GUILD(QTrackGuildMemberRoleEvent, MemberRole, ActionAddRole = "add_role", *ActionRemoveRole = "remove_role");
QTRACK_GUILD(QTrackGuildPlayerInviteAcceptEvent, PlayerInviteAccept);
QTRACK_GUILD(QTrackGuildPlayerInviteDeclineEvent, PlayerInviteDecline);
QTRACK_GUILD(QTrackGuildPlayerInviteJoinEvent, PlayerInviteJoin);
QTRACK_GUILD(QTrackGuildPlayerInviteRequestEvent, PlayerInviteRequest, ActionJoinRequest = "request_to_join",
             *ActionCancelJoinRequest = "cancel_request_to_join");
// Unlike the other actions these values contain capitals, so compare them with exact case.
QTRACK_GUILD(QTrackGuildPlayerSystemBanEvent, PlayerSystemBan, ActionSystemBan = "System_Ban",
             *ActionSystemUnban = "System_Unban");
QTRACK_GUILD(QTrackGuildPlayerUpdateEvent, PlayerUpdate, ActionUpdatePlayerMeta = "update_player_meta",
             *ActionUpdatePlayerAttributes = "update_player_attributes",
             *ActionUpdatePlayerGuildAttribute = "update_playerGuild_attribute",
             *ActionUpdatePlayerGuildMeta = "update_playerGuild_meta");
QTRACK_GUILD(QTrackGuildPlayerUpdateCurrencyEvent, PlayerUpdateCurrency,
             ActionUpdatePlayerCurrency = "update_player_currency",
             *ActionUpdatePlayerGuildCurrency = "update_playerGuild_currency", *RollUpStatusRollUp = "roll-up",
             *RollUpStatusNonRollUp = "nonRoll-up");
#undef QTRACK_GUILD

// ---- groups of events: `package.Guilds.LogEvent(event)` ----
struct QTrackPackage : track::Areas {
  using Areas::Areas;
  // Returns the package itself, so package.Core().OnCrash() and package.OnCrash() are the same
  // call.
  QTrackPackage& Core() { return *this; }  // events about the run of the app
  // The text is accepted but not used. The Areas:: prefix is needed: a plain OnCrash() would pick
  // this function again through its default argument and never return. The same holds for
  // OnStartInteractive.
  bool OnCrash(const std::string& /*crashInfo*/ = {}) { return Areas::OnCrash(); }
  bool OnStartInteractive(const std::string& /*userData*/ = {}) { return Areas::OnStartInteractive(); }
// Joins the name to "Dispose", so QTRACK_END(Graph) defines DisposeGraph(), which calls
// Graph.Dispose().
#define QTRACK_END(Name) \
  void Dispose##Name() { Name.Dispose(); }
  // Each name must be a member of track::Areas. An area added there gets its function here by one
  // more line.
  QTRACK_END(Messaging)
  QTRACK_END(InAppPurchase)
  QTRACK_END(Graph)
  QTRACK_END(Economy)
  QTRACK_END(TermsOfService)
  QTRACK_END(Adjust)
  QTRACK_END(Guilds)
  QTRACK_END(Demographics)
  QTRACK_END(Locale)
  QTRACK_END(Visit)
  QTRACK_END(Install)
  QTRACK_END(Social)
#undef QTRACK_END
};
using QTrackPackageBase = track::Areas;
using QTrackCoreBase = track::Areas;
using QTrackSharedState = track::AreaState;
// The builder is itself an AreaSettings, so its fields are set directly on it.
struct QTrackSettings : track::AreaSettings {
  struct Builder : track::AreaSettings {
    explicit Builder(AreaSettings initial) : AreaSettings(std::move(initial)) {}
    // Fills the first two fields by position, and the others keep their defaults. Both arguments
    // are strings, so swapping them still compiles.
    Builder(std::string appId, std::string appVersion) : AreaSettings{std::move(appId), std::move(appVersion)} {}
    // Copies the settings without any check, so unlike TrackSettings::Builder it has no empty
    // result. The builder stays usable afterwards.
    QTrackSettings Build() const { return {*this}; }
  };
};
using QTrackAdjustBase = track::Area<track::AdjustAttributionEvent>;
struct QTrackAdjust : QTrackAdjustBase {
  using Area::Area;
  // Derived from the area's state, so ask for the key here instead of putting it together
  // elsewhere.
  std::string PrefsAdjustIdKey() const { return state_.GetPrefsKey("adjust_id"); }
};
using QTrackDemographicsBase = track::DemographicsArea;
using QTrackEconomyBase = track::Area<track::GameEconomyAction>;
using QTrackGraphBase = track::Area<track::PlayerGraphAction>;
using QTrackGuildsBase = track::Area<track::GuildEvent>;
using QTrackInAppPurchaseBase = track::Area<track::InAppPurchaseEvent>;
using QTrackInstallBase = track::Area<track::PlayerAuthEvent>;
using QTrackLocaleBase = track::LocaleArea;
using QTrackMessagingBase = track::MessagingArea;
using QTrackSocialBase = track::Area<track::PlayerGiftAction>;
using QTrackTermsOfServiceBase = track::Area<track::TermsOfServiceAction>;
using QTrackVisitBase = track::Area<track::PlayerActiveEvent>;
using QTrackCore = QTrackCoreBase;
using QTrackDemographics = QTrackDemographicsBase;
using QTrackEconomy = QTrackEconomyBase;
using QTrackGraph = QTrackGraphBase;
using QTrackGuilds = QTrackGuildsBase;
using QTrackInAppPurchase = QTrackInAppPurchaseBase;
using QTrackInstall = QTrackInstallBase;
using QTrackLocale = QTrackLocaleBase;
using QTrackMessaging = QTrackMessagingBase;
using QTrackSocial = QTrackSocialBase;
using QTrackTermsOfService = QTrackTermsOfServiceBase;
using QTrackVisit = QTrackVisitBase;

}  // namespace sdk::forms
