#include "sdk/services/guilds/guilds_notifier.h"

#include "sdk/core/collections_util.h"
#include "sdk/core/events_util.h"
#include "sdk/core/json.h"
#include "sdk/core/time_util.h"

namespace sdk {

using base::Value;
using Util = CollectionsUtil;
using NotifierLog = Log<TesselGuildsNotifier>;

// Unreadable values count as unchanged; the others are still reported.
static GuildAttributesUpdateParameters attributesIn(const Value& json) {
  return {.Name = Util::GetNullableString(json, "name"),
          .Description = Util::GetNullableString(json, "description"),
          .Alias = Util::GetNullableString(json, "alias"),
          .InviteStatus = base::parseName<GuildInviteStatus>(Util::GetString(json, "inviteStatus")),
          .MemberCount = Util::GetNullableInt(json, "memberCount"),
          .AdditionalMaxMembers = Util::GetNullableInt(json, "additionalMaxMembers"),
          .Level = Util::GetNullableInt(json, "level")};
}

TesselGuildsNotifier::TesselGuildsNotifier(std::shared_ptr<TesselClientBase> tesselClient)
    : client_(std::move(tesselClient)) {
  if (!Preconditions::NotNull(client_, "tesselClient")) return;
  client_->SetHandler(GuildsTesselServiceName, [this](const std::string& payload) {
    NotifierLog::Trace("Received Guilds command from Tessel: {0}", payload);
    const Value json = Json::Deserialize(payload);
    if (json.isMap()) return ProcessGuildsCommand(json);
    NotifierLog::Error(
        "Ignoring Guilds message received that could not be parsed. The JSON could be malformed. Found JSON: {0}",
        payload);
  });
}

void TesselGuildsNotifier::Dispose() {
  if (const auto client = std::exchange(client_, nullptr)) client->RemoveHandler(GuildsTesselServiceName);
}

void TesselGuildsNotifier::ProcessGuildsCommand(const Value& json) {
  GuildEventArgs common;
  common.Timestamp = TimeUtil::TimestampToDateTime(static_cast<double>(Util::GetLong(json, "timestamp")));
  common.AppId = Util::GetLong(json, "appid");
  common.GuildId = GuildId(Util::GetLong(json, "guildId"));
  const int64_t player = Util::GetLong(json, json.find("actor") ? "actor" : "playerId");
  if (player > 0) common.PlayerId = Pid(player);

  const auto raise = [](const auto& event, const auto& args) {
    EventsUtil::SafeInvoke(event, NotifierLog::Instance(), args);
  };
  const auto with = [&]<class T>(T args) {
    static_cast<GuildEventArgs&>(args) = common;
    if constexpr (std::is_base_of_v<GuildEventArgsWithMemberView, T>)
      args.MemberView = FromJson<GuildMemberView>(json["memberData"]);
    return args;
  };
  const std::string type = Util::GetString(json, "type");
  if (type == "inviteJoinGuild") return raise(InvitationRecieved, common);
  if (type == "requestJoinGuild") return raise(RequestRecieved, common);
  if (type == "joinGuild") return raise(PlayerJoined, with(GuildEventArgsWithMemberView()));
  if (type == "leaveGuild") return raise(PlayerLeft, common);
  if (type == "ejectFromGuild") return raise(PlayerEjected, common);
  if (type == "addGuildRole" || type == "removeGuildRole") {
    auto args = with(GuildRoleEventArgs());
    const auto role = base::parseName<GuildRole>(Util::GetString(json, "role"));
    if (!role) return;
    args.Role = *role;
    return raise(type == "addGuildRole" ? RoleAdded : RoleRemoved, args);
  }
  if (type == "presence") {
    auto args = with(PresenceChangedEventArgs());
    const auto status = base::parseName<GuildPresenceStatus>(Util::GetString(json, "status"));
    if (!status) return;
    args.Status = *status;
    return raise(PresenceChanged, args);
  }
  if (type == "attributes") {
    auto args = with(AttributesChangedEventArgs());
    args.AttributesChanged = attributesIn(Util::GetDictionaryOrThrow(json["settings"], "attributes"));
    return raise(AttributesChanged, args);
  }
  if (type == "guildMeta") {
    auto args = with(MetaAttributesChangedEventArgs());
    args.MetaAttributesChanged = Util::GetDictionary(json, "settings");
    return raise(MetaAttributesChanged, args);
  }
  if (type == "metaPatch") {
    auto args = with(MetaPatchRequestReceivedEventArgs());
    if (json["patchRequest"].isNull()) return;
    args.MetaPatchRequests = JsonPatchOperationUtil::Parse(JsonText(json["patchRequest"])).value();
    return raise(MetaPatchRequestReceived, args);
  }
  if (type == "currency") {
    auto args = with(CurrencyTransactionReceivedEventArgs());
    args.UpdatedCurrencies = Util::GetDictionary(json, "currencies");
    return raise(CurrencyTransactionReceived, args);
  }
  NotifierLog::Warn("unexpected guilds notification type: {0}", type);
}

}  // namespace sdk
