#include "sdk/services/track/typed_events.h"

#include "base/text/text.h"

namespace sdk::track {

void GameEconomyAction::Write(Data& data) const {
  data.Put("currency1", Currency)
      .IfSet("amount1", Amount)
      .Put("kingdom", Action)
      .IfSet("phylum", SourceType)
      .IfSet("class", SourceId)
      .Put("currencyFlow", CurrencyFlow)
      .IfSet("amount3", PaidStartingBalance)
      .IfSet("amount4", PaidEndingBalance)
      .IfSet("family", ToOptText(FreeStartingBalance))
      .IfSet("genus", ToOptText(FreeEndingBalance))
      .Put("currency2", GameCurrencyCategory)
      .Put("amount2", PaidAmountIfMixedSpend)
      .IfSet("currency3", ToOptText(TotalStartingBalance))
      .IfSet("currency4", ToOptText(TotalEndingBalance));
}

void LocalNotificationAction::Write(Data& data) const {
  data.Put("fromPlayerId", Sender).Put("channel", SourceChannel).Put("overrideKingdom", "local").Put("status", Status);
}

void ScheduledNotificationAction::Write(Data& data) const {
  data.Put("fromPlayerId", Sender)
      .Put("channel", SourceChannel)
      .Put("overrideFamily", TemplateId + ":" + TemplateName)
      .Put("overrideClass", CampaignId + ":" + CampaignName)
      .Put("overrideGenus", InstanceId)
      .Put("overrideKingdom", "scheduled")
      .Put("status", Status)
      .IfSet("sendKey", SendKey);
}

static void putLocale(Data& data, const base::OptText& locale, const base::OptText& type) {
  data.Put("counter", "locale").Put("kingdom", locale).Put("phylum", type);
}
void GameLocaleEvent::Write(Data& data) const { putLocale(data, Locale, LocaleType); }
void DeviceLocaleEvent::Write(Data& data) const { putLocale(data, Locale, "device_platform_lang"); }

void TermsOfServiceAction::Write(Data& data) const { data.Put("counter", "TOS").Put("kingdom", Action); }
void AdjustAttributionEvent::Write(Data& data) const { data.Put("counter", "adjust_id").Put("kingdom", AdjustId); }
void PlayerActiveEvent::Write(Data& data) const { data.Put("SNUid", SNUId).Put("isActive", Active); }
void PlayerAuthEvent::Write(Data& data) const { data.Put("clientId", ClientId).Put("channel", Channel); }

void PlayerGraphAction::Write(Data& data) const {
  data.Put("fromPlayerId", Sender)
      .Put("targetPlayerIds", Recipients)
      .Put("overrideFamily", Action)
      .Put("channel", "game_client")
      .IfSet("overrideKingdom", Group);
}

void PlayerGiftAction::Write(Data& data) const {
  data.Put("action", "gift").Put("kingdom", RelationshipType).Put("phylum", Gift).Put("amount", Amount);
}

void InAppPurchaseEvent::Write(Data& data) const {
  data.Needs(!PaymentProvider.empty(), "PaymentProvider")
      .Put("provider", base::upperInvariant(PaymentProvider))
      .Put("currency1", CurrencyPurchased)
      .Put("amount1", AmountPurchased)
      .Put("kingdom", IAPName)
      .Put("phylum", PackagePrice)
      .Put("transId", ProviderTransactionId)
      .Put("receiptId", PaymentsReceiptId)
      .Put("local_currency_code", LocalCurrencyCode)
      .Put("local_amount", LocalAmount)
      .Put("amount2", EstimatedUSDAmount)
      .Put("status", Status);
}

base::OptText PlayerDemographicsData::Channel() const {
  if (SourceAppId.empty() || SurfaceLocation.empty() || SourceLocation.empty()) return std::nullopt;
  return SourceAppId + "_" + SurfaceLocation + "_" + SourceLocation;
}

void PlayerDemographicsData::Write(Data& data) const {
  data.Put("firstName", FirstName)
      .Put("lastName", LastName)
      .Put("age", Age)
      .IfSet("birthDate", DayOf(BirthDate))
      .Put("gender", Gender)
      .IfSet("city", City)
      .IfSet("state", State)
      .IfSet("country", Country)
      .IfSet("zip", ZipCode)
      .IfSet("email", Email)
      .IfSet("phone", Phone)
      .IfSet("channel", Channel())
      .IfSet("ip", Ip);
}

// ---- teams ----------------------------------------------------------------------------------------------------------
namespace {

// Which members are written besides the common ones.
enum Further : uint32_t { Target = 1, Members = 2, Invite = 4, RollUp = 8, TargetRole = 16 };
struct Row {
  std::string_view event;
  std::array<std::string_view, 4> actions;
  uint32_t further = 0;
};
constexpr Row kGuildActivities[] = {
    {"count.guilds_guild_create", {"create_guild"}, Invite},
    {"count.guilds_guild_delete", {"delete_guild"}},
    {"count.guilds_guild_update", {"update_guild_attribute", "update_guild_meta"}},
    {"count.guilds_guild_update_currency", {"update_guild_currency"}, RollUp},
    {"count.guilds_guild_invite_player", {"invite_player", "cancel_invite_player"}, Target},
    {"count.guilds_guild_request_accept", {"accept_request"}, Target | Members},
    {"count.guilds_guild_request_decline", {"decline_request"}, Target},
    {"count.guilds_member_add_kick", {"add_member", "kick_out"}, Target | Members},
    {"count.guilds_member_ban", {"ban_player", "unban_player"}, Target},
    {"count.guilds_member_leave", {"leave_guild"}, Members},
    {"count.guilds_member_role", {"add_role", "remove_role"}, Target | TargetRole},
    {"count.guilds_player_invite_accept", {"accept_invite"}},
    {"count.guilds_player_invite_decline", {"decline_invite"}},
    {"count.guilds_player_invite_join", {"join"}},
    {"count.guilds_player_invite_request", {"request_to_join", "cancel_request_to_join"}},
    {"count.guilds_player_system_ban", {"System_Ban", "System_Unban"}},
    {"count.guilds_player_update",
     {"update_player_meta", "update_player_attributes", "update_playerGuild_attribute", "update_playerGuild_meta"}},
    {"count.guilds_player_update_currency", {"update_player_currency", "update_playerGuild_currency"}, RollUp},
};
const Row& rowOf(GuildActivity activity) { return kGuildActivities[static_cast<size_t>(activity)]; }

}  // namespace

Kind KindOf(GuildActivity activity) { return {rowOf(activity).event, "1.0.0"}; }

GuildActivity GuildActivityOf(std::string_view action) {
  for (size_t i = 0; i < std::size(kGuildActivities); ++i) {
    const auto& actions = kGuildActivities[i].actions;
    if (std::find(actions.begin(), actions.end(), action) != actions.end()) return static_cast<GuildActivity>(i);
  }
  throw base::NotFound("Unknown team action: " + std::string(action));
}

std::span<const std::string_view> GuildActionsOf(GuildActivity activity) {
  const auto& actions = rowOf(activity).actions;
  return {actions.begin(), std::find(actions.begin(), actions.end(), std::string_view())};
}

void GuildEvent::Write(Data& data) const {
  const uint32_t further = rowOf(Activity).further;
  const auto actions = GuildActionsOf(Activity);
  data.Put("counter", "game_client")
      .Put("value", Id)
      .Put("kingdom", actions.size() == 1 ? base::OptText(actions.front()) : Action)
      .Put("phylum", (Activity == GuildActivity::PlayerSystemBan ? RoleSystem : Role) + ":" + std::to_string(Rank))
      .Put("attribute", Environment);
  if (further & Target) data.Put("family", TargetPlayer);
  if (further & Members) data.Put("genus", MemberCount);
  if (further & Invite) data.Put("genus", InviteStatus);
  if (further & TargetRole) data.Put("genus", TargetPlayerRole + ":" + ToOptText(TargetPlayerRank).value_or(""));
  if (further & RollUp) data.Put("class", RollUpStatus);
}

// ---- the device and this run of the app -----------------------------------------------------------------------------

EventPtr MakeEvent(const Property& property) {
  Data data;
  data.Put("counter", property.Counter)
      .IfSet("value", property.Value)
      .IfSet("kingdom", property.Kingdom)
      .IfSet("phylum", property.Phylum)
      .PutTime();
  const std::string& name = property.Event.empty() ? property.Counter : property.Event;
  return std::make_shared<Event>(Event{.Name = "count." + name, .Version = "1.0.0", .Data = data.Take()});
}

}  // namespace sdk::track
