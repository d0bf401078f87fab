#include "sdk/core/time_util.h"
#include "sdk/services/guilds/guild_operations.h"

namespace sdk {

using base::Value;
using guilds::LogUnknown;

GuildId::GuildId(int64_t id) : id_(id) { Preconditions::True(id > 0, "guildId > 0"); }
GuildId::GuildId(std::string_view id) {
  if (Preconditions::True(base::parse(id, id_) == base::Parse::Ok, "unable to parse '{0}' as long", id))
    Preconditions::True(id_ > 0, "guildId > 0");
}

std::vector<std::string> guilds::NamesOf(GuildRole roles) {
  std::vector<std::string> names;
  for (const base::EnumName& role : base::Names<GuildRole>::list) {
    if (role.value & static_cast<int64_t>(roles)) names.emplace_back(role.name);
  }
  return names;
}

std::string guilds::TextOf(GuildRole roles) {
  return roles == GuildRole::None ? "NONE" : base::flagsText(base::Names<GuildRole>::list, static_cast<int64_t>(roles));
}

GuildRole guilds::RolesIn(const Value& list, std::vector<std::string>& all) {
  GuildRole roles = GuildRole::None;
  for (const Value& name : list.asList()) {
    if (name.isNull()) continue;
    all.emplace_back(name.asText());
    if (const auto role = base::parseName<GuildRole>(name.asText())) roles = roles | *role;
  }
  return roles;
}

template <int kPerSecond>
Value UnixTime<kPerSecond>::Write(const base::Date& date) {
  return static_cast<int64_t>(TimeUtil::DateTimeToMillisecondsTimestamp(date)) / (1000 / kPerSecond);
}
template <int kPerSecond>
void UnixTime<kPerSecond>::Read(const Value& json, base::Date& date) {
  date = TimeUtil::MillisecondsTimestampToDateTime(json.asDouble() * (1000 / kPerSecond));
}
template <int kPerSecond>
Value UnixTime<kPerSecond>::Write(const std::optional<base::OrderedMap<Pid, base::Date>>& dates) {
  if (!dates) return {};
  Value object = Value::map();
  for (const auto& [player, date] : *dates) object.asMap().set(player.ToString(), Write(date));
  return object;
}
template <int kPerSecond>
void UnixTime<kPerSecond>::Read(const Value& json, std::optional<base::OrderedMap<Pid, base::Date>>& dates) {
  dates.emplace();
  for (const auto& [player, time] : json.asMap()) {
    base::Date date;
    Read(time, date);
    dates->set(Pid(std::string_view(player)), date);
  }
}
template struct UnixTime<1>;
template struct UnixTime<1000>;

Value KnownPresence::Write(const GuildPresenceStatus& status) { return base::nameOf(status); }
void KnownPresence::Read(const Value& json, GuildPresenceStatus& status) {
  const auto presence = base::parseName<GuildPresenceStatus>(json.asText());
  if (!presence) throw base::BadFormat("\"" + std::string(json.asText()) + "\" is not a presence.");
  status = *presence;
}

namespace {

using InSeconds = UnixTime<1>;

// The one key "roles" fills both lists.
void readRoles(const Value& json, guilds::RoleNames& to) {
  if (json["roles"].isList()) to.Roles = guilds::RolesIn(json["roles"], to.CustomRoles);
}
void writeRoles(Value& json, const guilds::RoleNames& from) {
  if (from.Roles != GuildRole::None) json.asMap().set("roles", ToJson(guilds::NamesOf(from.Roles)));
}

template <class T>
void set(Value& json, std::string_view key, const T& value) {
  Value written = ToJson(value);
  if (!written.isNull()) json.asMap().set(key, std::move(written));
}
template <class T>
void get(const Value& json, std::string_view key, T& value) {
  if (const Value& field = json[key]; !field.isNull()) JsonForm<T>::Read(field, value);
}
// It may be missing, but not be null.
template <class Form, class T>
void getValue(const Value& json, std::string_view key, T& value) {
  const Value* field = json.find(key);
  if (field && field->isNull()) throw base::BadFormat("\"" + std::string(key) + "\" is null.");
  if (field) Form::Read(*field, value);
}
template <class T>
void getValue(const Value& json, std::string_view key, T& value) {
  getValue<JsonForm<T>>(json, key, value);
}

}  // namespace

Value JsonForm<GuildMemberView>::Write(const GuildMemberView& value) {
  Value json = Value::map();
  writeRoles(json, value);
  json.asMap().set("joinDate", InSeconds::Write(value.JoinDate));
  set(json, "playerId", value.PlayerId);
  set(json, "presence", value.Presence);
  return json;
}
void JsonForm<GuildMemberView>::Read(const Value& json, GuildMemberView& value) {
  LogUnknown(json, "GuildMemberView", {"roles", "joinDate", "playerId", "presence", "memberMeta", "version"});
  readRoles(json, value);
  getValue<InSeconds>(json, "joinDate", value.JoinDate);
  getValue(json, "playerId", value.PlayerId);
  get(json, "presence", value.Presence);
  get(json, "memberMeta", value.Meta);
}

Value JsonForm<GuildMemberBlob>::Write(const GuildMemberBlob& value) {
  Value json = Value::map();
  set(json, "currencies", value.Currencies);
  set(json, "meta", value.Meta);
  json.asMap().set("lastActivity", InSeconds::Write(value.LastActivity));
  writeRoles(json, value);
  set(json, "guildId", value.GuildId);
  set(json, "presence", value.Presence);
  return json;
}
void JsonForm<GuildMemberBlob>::Read(const Value& json, GuildMemberBlob& value) {
  LogUnknown(json, "GuildMemberBlob",
             {"currencies", "meta", "lastActivity", "roles", "guildId", "presence", "attributes"});
  get(json, "currencies", value.Currencies);
  getValue(json, "meta", value.Meta);
  getValue<InSeconds>(json, "lastActivity", value.LastActivity);
  readRoles(json, value);
  getValue(json, "guildId", value.GuildId);
  get(json, "presence", value.Presence);
}

// Read as nested JSON, but written flat.
Value JsonForm<GuildBlobFull>::Write(const GuildBlobFull& value) {
  Value members = Value::map();
  for (const auto& [player, member] : value.Members) members.asMap().set(player.ToString(), ToJson(member));
  Value json = Value::map({{"members", members}});
  const Value team = ToJson(static_cast<const GuildBlob&>(value));
  for (const auto& [key, field] : team.asMap()) json.asMap().set(key, field);
  return json;
}
void JsonForm<GuildBlobFull>::Read(const Value& json, GuildBlobFull& value) {
  LogUnknown(json, "GuildBlobFull", {"guild", "members", "guildId", "version"});
  if (const Value& team = json["guild"]; !team.isNull()) {
    detail::JsonRecord record = detail::JsonRecordOf<GuildBlob>();
    record.name = "GuildBlobFull/guild";
    detail::ReadRecord(record, team, static_cast<GuildBlob*>(&value));
  }
  getValue(json, "guildId", value.GuildId);
  if (json["members"].isMap())
    LogUnknown(json["members"], "GuildBlobFull/members", {"members", "version", "guildId", "memberCount"});
  const Value& members = json["members"]["members"];
  if (!members.isList()) return;
  for (const Value& entry : members.asList()) {
    GuildMemberView member;
    JsonForm<GuildMemberView>::Read(entry, member);
    if (value.Members.contains(member.PlayerId)) throw base::BadFormat("Two members have the same player id.");
    const Pid player = member.PlayerId;
    value.Members.set(player, std::move(member));
  }
}

Value JsonForm<GuildCurrencyTransactionResult>::Write(const GuildCurrencyTransactionResult&) { return Value::map(); }
void JsonForm<GuildCurrencyTransactionResult>::Read(const Value& json, GuildCurrencyTransactionResult& value) {
  LogUnknown(json, "GuildCurrencyTransactionResult",
             {"transactionId", "transactionDate", "applied", "resultingBalance", "name", "amount", "comment", "version",
              "targetScope", "targetPlayerId", "targetGuildId"});
  const Value* id = json.find("transactionId");
  if (id && base::parse(id->asText(), value.TransactionId) != base::Parse::Ok)
    throw base::BadFormat("\"" + std::string(id->asText()) + "\" is not a transaction.");
  getValue<UnixTime<1000>>(json, "transactionDate", value.TransactionDate);
  getValue(json, "applied", value.Applied);
  getValue(json, "resultingBalance", value.ResultingBalance);
  getValue(json, "name", value.Transaction.Name);
  getValue(json, "amount", value.Transaction.Amount);
  get(json, "comment", value.Transaction.Comment);
}

Value JsonForm<GuildCreateParameters>::Write(const GuildCreateParameters& value) {
  Value json = Value::map({{"creatorPlayerId", value.CreatorPlayerId.ToString()}, {"name", value.Name}});
  if (!value.Description.empty()) json.asMap().set("description", value.Description);
  if (!value.Alias.empty()) json.asMap().set("alias", value.Alias);
  set(json, "inviteStatus", value.InviteStatus);
  if (value.Meta.isMap() && !value.Meta.asMap().empty()) json.asMap().set("meta", value.Meta);
  set(json, "additionalMaxMembers", value.AdditionalMaxMembers);
  set(json, "level", value.Level);
  return json;
}
void JsonForm<GuildCreateParameters>::Read(const Value&, GuildCreateParameters&) {}  // only sent

}  // namespace sdk
