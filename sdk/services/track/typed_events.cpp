#include "sdk/services/track/typed_events.h"

#include "base/text/text.h"

namespace sdk::track {

void GameEconomyAction::Write(Data& data) const {
  data.put("currency1", Currency)
      .ifSet("amount1", Amount)
      .put("kingdom", Action)
      .ifSet("phylum", SourceType)
      .ifSet("class", SourceId)
      .put("currencyFlow", CurrencyFlow)
      .ifSet("amount3", PaidStartingBalance)
      .ifSet("amount4", PaidEndingBalance)
      .ifSet("family", toOptText(FreeStartingBalance))
      .ifSet("genus", toOptText(FreeEndingBalance))
      .put("currency2", GameCurrencyCategory)
      .put("amount2", PaidAmountIfMixedSpend)
      .ifSet("currency3", toOptText(TotalStartingBalance))
      .ifSet("currency4", toOptText(TotalEndingBalance));
}

void LocalNotificationAction::Write(Data& data) const {
  data.put("fromPlayerId", Sender).put("channel", SourceChannel).put("overrideKingdom", "local").put("status", Status);
}

void ScheduledNotificationAction::Write(Data& data) const {
  data.put("fromPlayerId", Sender)
      .put("channel", SourceChannel)
      .put("overrideFamily", TemplateId + ":" + TemplateName)
      .put("overrideClass", CampaignId + ":" + CampaignName)
      .put("overrideGenus", InstanceId)
      .put("overrideKingdom", "scheduled")
      .put("status", Status)
      .ifSet("sendKey", SendKey);
}

static void putLocale(Data& data, const base::OptText& locale, const base::OptText& type) {
  data.put("counter", "locale").put("kingdom", locale).put("phylum", type);
}
void GameLocaleEvent::Write(Data& data) const { putLocale(data, Locale, LocaleType); }
void DeviceLocaleEvent::Write(Data& data) const { putLocale(data, Locale, "device_platform_lang"); }

void TermsOfServiceAction::Write(Data& data) const { data.put("counter", "TOS").put("kingdom", Action); }
void AdjustAttributionEvent::Write(Data& data) const { data.put("counter", "adjust_id").put("kingdom", AdjustId); }
void PlayerActiveEvent::Write(Data& data) const { data.put("SNUid", SNUId).put("isActive", Active); }
void PlayerAuthEvent::Write(Data& data) const { data.put("clientId", ClientId).put("channel", Channel); }

void PlayerGraphAction::Write(Data& data) const {
  data.put("fromPlayerId", Sender)
      .put("targetPlayerIds", Recipients)
      .put("overrideFamily", Action)
      .put("channel", "game_client")
      .ifSet("overrideKingdom", Group);
}

void PlayerGiftAction::Write(Data& data) const {
  data.put("action", "gift").put("kingdom", RelationshipType).put("phylum", Gift).put("amount", Amount);
}

void InAppPurchaseEvent::Write(Data& data) const {
  data.needs(!PaymentProvider.empty(), "PaymentProvider")
      .put("provider", base::upperInvariant(PaymentProvider))
      .put("currency1", CurrencyPurchased)
      .put("amount1", AmountPurchased)
      .put("kingdom", IAPName)
      .put("phylum", PackagePrice)
      .put("transId", ProviderTransactionId)
      .put("receiptId", PaymentsReceiptId)
      .put("local_currency_code", LocalCurrencyCode)
      .put("local_amount", LocalAmount)
      .put("amount2", EstimatedUSDAmount)
      .put("status", Status);
}

base::OptText PlayerDemographicsData::Channel() const {
  if (SourceAppId.empty() || SurfaceLocation.empty() || SourceLocation.empty()) return std::nullopt;
  return SourceAppId + "_" + SurfaceLocation + "_" + SourceLocation;
}

void PlayerDemographicsData::Write(Data& data) const {
  data.put("firstName", FirstName)
      .put("lastName", LastName)
      .put("age", Age)
      .ifSet("birthDate", dayOf(BirthDate))
      .put("gender", Gender)
      .ifSet("city", City)
      .ifSet("state", State)
      .ifSet("country", Country)
      .ifSet("zip", ZipCode)
      .ifSet("email", Email)
      .ifSet("phone", Phone)
      .ifSet("channel", Channel())
      .ifSet("ip", Ip);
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

Kind kindOf(GuildActivity activity) { return {rowOf(activity).event, "1.0.0"}; }

GuildActivity guildActivityOf(std::string_view action) {
  for (size_t i = 0; i < std::size(kGuildActivities); ++i) {
    const auto& actions = kGuildActivities[i].actions;
    if (std::find(actions.begin(), actions.end(), action) != actions.end()) return static_cast<GuildActivity>(i);
  }
  throw base::NotFound("Unknown team action: " + std::string(action));
}

std::span<const std::string_view> guildActions(GuildActivity activity) {
  const auto& actions = rowOf(activity).actions;
  return {actions.begin(), std::find(actions.begin(), actions.end(), std::string_view())};
}

void GuildEvent::Write(Data& data) const {
  const uint32_t further = rowOf(Activity).further;
  const auto actions = guildActions(Activity);
  data.put("counter", "game_client")
      .put("value", Id)
      .put("kingdom", actions.size() == 1 ? base::OptText(actions.front()) : Action)
      .put("phylum", (Activity == GuildActivity::PlayerSystemBan ? RoleSystem : Role) + ":" + std::to_string(Rank))
      .put("attribute", Environment);
  if (further & Target) data.put("family", TargetPlayer);
  if (further & Members) data.put("genus", MemberCount);
  if (further & Invite) data.put("genus", InviteStatus);
  if (further & TargetRole) data.put("genus", TargetPlayerRole + ":" + toOptText(TargetPlayerRank).value_or(""));
  if (further & RollUp) data.put("class", RollUpStatus);
}

// ---- the device and this run of the app -----------------------------------------------------------------------------

EventPtr makeEvent(const Property& property) {
  Data data;
  data.put("counter", property.Counter)
      .ifSet("value", property.Value)
      .ifSet("kingdom", property.Kingdom)
      .ifSet("phylum", property.Phylum)
      .time();
  const std::string& name = property.Event.empty() ? property.Counter : property.Event;
  return std::make_shared<Event>(Event{.Name = "count." + name, .Version = "1.0.0", .Data = data.take()});
}

}  // namespace sdk::track
