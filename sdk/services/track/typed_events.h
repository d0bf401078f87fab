// Events with their own name and version. Each ends with the time.
#pragma once

#include "sdk/services/track/event.h"

namespace sdk::track {

// Earned or spent amounts. The game's transactions report them automatically, see `ClientPackages::Track`.
struct GameEconomyAction {
  static constexpr Kind kind{"economy.game_economy", "1.0.0"};
  static constexpr const char *CurrencyFlowPaid = "paid", *CurrencyFlowFree = "free", *CurrencyFlowMixed = "mixed";
  base::OptText Currency;
  std::optional<int64_t> Amount = {};
  base::OptText Action = {}, SourceType = {}, SourceId = {}, CurrencyFlow = {};
  std::optional<int64_t> PaidStartingBalance = {}, PaidEndingBalance = {}, FreeStartingBalance = {},
                         FreeEndingBalance = {};
  base::OptText GameCurrencyCategory = {};
  int64_t PaidAmountIfMixedSpend = 0;
  std::optional<int64_t> TotalStartingBalance = {}, TotalEndingBalance = {};
  void Write(Data& data) const;
};

// The result of a message to a player, and the channel used.
struct Delivery {
  static constexpr const char *Sent = "sent", *Failed = "failed", *Received = "received", *Opened = "opened",
                              *Clicked = "clicked", *Cancelled = "canceled", *Scheduled = "scheduled";
};
struct Channel {
  static constexpr const char *Pn = "pn", *Email = "email", *A2U = "a2u", *Sms = "sms", *Facebook = "facebook",
                              *Twitter = "twitter", *Feed = "feed", *QisGameAccount = "QisGameAccount";
};
struct LocalNotificationAction {
  static constexpr Kind kind{"message.messaging_notification_local", "1.0.0"};
  Pid Sender;
  base::OptText SourceChannel = {}, Status = {};
  void Write(Data& data) const;
};
struct ScheduledNotificationAction {
  static constexpr Kind kind{"message.messaging_notification_scheduled", "1.0.0"};
  Pid Sender;
  base::OptText SourceChannel = {}, Status = {};
  std::string TemplateId = {}, TemplateName = {}, CampaignId = {}, CampaignName = {};
  base::OptText InstanceId = {}, SendKey = {};
  void Write(Data& data) const;
};

struct GameLocaleEvent {
  static constexpr Kind kind{"count.game_locale", "1.0.0"};
  static constexpr const char *GameUiLang = "game_ui_lang", *GameBoardLang = "gameboard_lang";
  base::OptText LocaleType, Locale;
  void Write(Data& data) const;
};
struct DeviceLocaleEvent {
  static constexpr Kind kind{"count.device_locale", "1.0.0"};
  base::OptText Locale;
  void Write(Data& data) const;
};
struct TermsOfServiceAction {
  static constexpr Kind kind{"count.terms_of_service", "1.0.0"};
  base::OptText Action;
  void Write(Data& data) const;
};
struct AdjustAttributionEvent {
  static constexpr Kind kind{"count.adjust_attribution", "1.0.0"};
  base::OptText AdjustId;
  void Write(Data& data) const;
};
struct PlayerActiveEvent {
  static constexpr Kind kind{"visit.player_active", "1.0.0"};
  bool Active = false;
  base::OptText SNUId = {};
  void Write(Data& data) const;
};
struct PlayerAuthEvent {
  static constexpr Kind kind{"install.player_auth", "1.0.0"};
  int64_t ClientId = 0;
  base::OptText Channel = {};
  void Write(Data& data) const;
};

struct PlayerGraphAction {
  static constexpr Kind kind{"message.friend_list", "1.0.1"};
  static constexpr const char *GroupInvite = "invite", *GroupBond = "bond", *Created = "created",
                              *Accepted = "accepted", *Viewed = "viewed", *Deleted = "deleted";
  Pid Sender;
  std::optional<std::vector<Pid>> Recipients = {};
  base::OptText Action = {}, Group = {};
  void Write(Data& data) const;
};

struct PlayerGiftAction {
  static constexpr Kind kind{"social.gifts", "1.0.1"};
  static constexpr const char *Friend = "friend", *Guild = "guild", *Ally = "ally", *None = "none";
  base::OptText RelationshipType, Gift = {};
  int64_t Amount = 0;
  void Write(Data& data) const;
};

struct InAppPurchaseEvent {
  static constexpr Kind kind{"payment.payment_iap", "1.0.0"};
  static constexpr const char *Amazon = "AMAZON", *Apple = "APPLE", *AppleItunes = "APPLE_ITUNES",
                              *Facebook = "FACEBOOK", *FbCredits = "FB_CREDITS", *GameCard = "GAME_CARD",
                              *GoogleIab = "GOOGLE_IAB", *GooglePlay = "GOOGLE_PLAY", *Itunes = "ITUNES",
                              *Kindle = "KINDLE", *Microsoft = "MICROSOFT", *Paymentech = "PAYMENTECH",
                              *PaymentechIntl = "PAYMENTECH_INTL", *PaypalExo = "PAYPAL_EXO", *Stripe = "STRIPE";
  std::string PaymentProvider;  // one of these or another; written in upper case; required
  base::OptText CurrencyPurchased = {};
  int64_t AmountPurchased = 0;
  base::OptText IAPName = {};
  double PackagePrice = 0;
  base::OptText ProviderTransactionId = {};
  int64_t PaymentsReceiptId = 0;
  base::OptText LocalCurrencyCode = {};
  double LocalAmount = 0, EstimatedUSDAmount = 0;
  base::OptText Status = {};
  void Write(Data& data) const;
};

struct PlayerDemographicsData {
  static constexpr Kind kind{"demographic.player_demographics", "1.0.0"};
  static constexpr const char *Internal = "internal", *External = "external";
  std::string FirstName = {}, LastName = {};
  int64_t Age = 0;
  std::optional<base::Date> BirthDate = {};
  std::string Gender = {};  // "male", "female", "other"
  base::OptText City = {}, State = {}, Country = {}, ZipCode = {}, Email = {}, Phone = {};
  std::string SourceAppId = {}, SurfaceLocation = {}, SourceLocation = {};
  base::OptText Ip = {};
  base::OptText Channel() const;  // where the player came from; empty unless all three parts are known
  void Write(Data& data) const;
};

// ---- teams ----------------------------------------------------------------------------------------------------------

enum class GuildActivity : int32_t {
  Create,
  Delete,
  Update,
  UpdateCurrency,
  InvitePlayer,
  RequestAccept,
  RequestDecline,
  MemberAddKick,
  MemberBan,
  MemberLeave,
  MemberRole,
  PlayerInviteAccept,
  PlayerInviteDecline,
  PlayerInviteJoin,
  PlayerInviteRequest,
  PlayerSystemBan,
  PlayerUpdate,
  PlayerUpdateCurrency
};

Kind KindOf(GuildActivity activity);
GuildActivity GuildActivityOf(std::string_view action);  // throws NotFound
// The allowed values of `Action`; optional if only one.
std::span<const std::string_view> GuildActionsOf(GuildActivity activity);

// The activity decides which of the later members are written.
struct GuildEvent {
  static constexpr const char *RoleLeader = "LEADER", *RoleMember = "MEMBER", *RoleSystem = "SYSTEM";
  GuildActivity Activity;
  Kind kind = KindOf(Activity);
  int64_t Id = 0;
  std::string Role = {};
  int64_t Rank = 0;
  base::OptText Environment = {};  // "dev", "staging", "production"
  base::OptText Action = {};
  base::OptText InviteStatus = {};  // "open", "close", "secret"
  base::OptText RollUpStatus = {};  // "roll-up", "nonRoll-up"
  Pid TargetPlayer = {};
  int64_t MemberCount = 0;
  std::string TargetPlayerRole = {};
  std::optional<int64_t> TargetPlayerRank = {};
  void Write(Data& data) const;
};

// ---- the device and this run of the app -----------------------------------------------------------------------------

// One fact: {"client_make", "Acme"} is the event "count.client_make" with the kingdom "Acme".
struct Property {
  std::string Counter;
  base::OptText Kingdom = {}, Phylum = {};
  std::optional<int64_t> Value = 1;
  std::string Event = {};  // if its name differs from the counter's
};
EventPtr MakeEvent(const Property& property);

}  // namespace sdk::track
