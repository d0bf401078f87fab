// The records of the teams service, and the parameters to create or change a team.
#pragma once

#include "sdk/core/record_json.h"
#include "sdk/net/player_ids.h"

namespace sdk {

class GuildId {
 public:
  constexpr GuildId() = default;
  explicit GuildId(int64_t id);           // logs a number below 1, but keeps it
  explicit GuildId(std::string_view id);  // 0 if it is not a number
  int64_t Value() const { return id_; }
  std::string ToString() const { return std::to_string(id_); }
  friend auto operator<=>(const GuildId&, const GuildId&) = default;

 private:
  int64_t id_ = 0;
};

inline std::string toText(const GuildId& id) { return id.ToString(); }

enum class GuildInviteStatus : int32_t { Open, Closed, Secret };
enum class GuildPresenceStatus : int32_t { Online, Offline };
// The values can be combined.
enum class GuildRole : int32_t {
  None = 0,
  Member = 1,
  Leader = 2,
  Owner = 4,
  Creator = 8,
  Invitee = 16,
  Requester = 32,
  User = 64,
  Self = 128,
  System = 256
};
constexpr GuildRole operator|(GuildRole a, GuildRole b) {
  return static_cast<GuildRole>(static_cast<int32_t>(a) | static_cast<int32_t>(b));
}

}  // namespace sdk

template <>
struct std::hash<sdk::GuildId> {
  size_t operator()(const sdk::GuildId& id) const { return std::hash<int64_t>()(id.Value()); }
};

namespace sdk {

namespace guilds {

using Currencies = std::optional<base::OrderedMap<std::string, int32_t>>;
using Meta = base::Value;  // any map, or null

// A member's roles: those that are known, and all names that the service sent, including unknown ones.
struct RoleNames {
  GuildRole Roles = GuildRole::None;
  std::vector<std::string> CustomRoles;
};

std::vector<std::string> NamesOf(GuildRole roles);  // "MEMBER", "LEADER" …, each role of the mask
std::string TextOf(GuildRole roles);                // "MEMBER, LEADER"; "NONE"
// The known roles of a list of names; adds all names to `all`, including unknown ones.
GuildRole RolesIn(const base::Value& list, std::vector<std::string>& all);

}  // namespace guilds

struct GuildAttributes {
  base::OptText Name, Description, Alias;
  GuildInviteStatus InviteStatus = GuildInviteStatus::Open;
  int32_t MemberCount = 0, AdditionalMaxMembers = 0, Level = 0;
  base::Date LastUpdated;
  bool Active = false;
};

struct GuildBlob {
  sdk::GuildId GuildId;
  std::optional<GuildAttributes> Attributes;
  guilds::Currencies Currencies;
  guilds::Meta Meta;
};

struct PresenceContainer {
  GuildPresenceStatus Status = GuildPresenceStatus::Online;
  std::optional<base::Date> LastUpdate;
};

struct GuildMemberView : guilds::RoleNames {
  Pid PlayerId;
  base::Date JoinDate;
  std::optional<PresenceContainer> Presence;
  guilds::Meta Meta;
};
struct GuildMemberBlob : guilds::RoleNames {
  sdk::GuildId GuildId;
  guilds::Currencies Currencies;
  guilds::Meta Meta;
  base::Date LastActivity;
  std::optional<PresenceContainer> Presence;
};

struct GuildBlobFull : GuildBlob {
  base::OrderedMap<Pid, GuildMemberView> Members;
};
struct GuildPlayerBlob {
  Pid PlayerId;
  guilds::Currencies Currencies;
  guilds::Meta Meta;
  std::vector<GuildMemberBlob> Guilds;
  std::optional<PresenceContainer> Presence;
};

struct GuildMembersView {
  sdk::GuildId GuildId;
  std::vector<GuildMemberView> Members;
};
struct GuildMembersBannedView {
  sdk::GuildId GuildId;
  std::vector<Pid> Banned;
};
struct GuildSearch {
  std::optional<std::vector<GuildBlob>> Guilds;
  int32_t Limit = 0, Offset = 0;
};
struct GuildSessionStart {
  std::optional<GuildBlobFull> FullGuild;
  std::optional<base::OrderedMap<Pid, base::Date>> LastActivities;
  std::optional<GuildPlayerBlob> User;
};

struct GuildCurrencyTransaction {
  base::OptText Name;
  int32_t Amount = 0;
  base::OptText Comment;
};
struct GuildCurrencyTransactionResult {
  int64_t TransactionId = 0;
  base::Date TransactionDate;
  bool Applied = false;
  GuildCurrencyTransaction Transaction;
  int32_t ResultingBalance = 0;
};

struct GuildCreateParameters {
  Pid CreatorPlayerId;
  std::string Name, Description, Alias;
  std::optional<GuildInviteStatus> InviteStatus;
  guilds::Meta Meta;
  std::optional<int32_t> AdditionalMaxMembers, Level;
  std::vector<std::string> Locales;  // part of the request's path
};
struct GuildAttributesUpdateParameters {
  base::OptText Name, Description, Alias;
  std::optional<GuildInviteStatus> InviteStatus;
  std::optional<int32_t> MemberCount, AdditionalMaxMembers, Level;
};
struct GuildUpdateParameters {
  std::optional<GuildAttributesUpdateParameters> Attributes;
  guilds::Currencies Currencies;
  guilds::Meta Meta;
};

// Records with their own JSON conversion.
#define SDK_GUILD_FORM(Type)                                \
  template <>                                               \
  struct JsonForm<Type> {                                   \
    static base::Value Write(const Type& value);            \
    static void Read(const base::Value& json, Type& value); \
  }
SDK_GUILD_FORM(GuildMemberView);
SDK_GUILD_FORM(GuildMemberBlob);
SDK_GUILD_FORM(GuildBlobFull);
SDK_GUILD_FORM(GuildCurrencyTransactionResult);
SDK_GUILD_FORM(GuildCreateParameters);
#undef SDK_GUILD_FORM

// An unknown presence makes the read fail, instead of counting as online.
struct KnownPresence {
  static base::Value Write(const GuildPresenceStatus& status);
  static void Read(const base::Value& json, GuildPresenceStatus& status);
};

// Times as this service writes them; also optional ones.
template <int kPerSecond>
struct UnixTime {
  static base::Value Write(const base::Date& date);
  static void Read(const base::Value& json, base::Date& date);
  static base::Value Write(const std::optional<base::Date>& date) { return date ? Write(*date) : base::Value(); }
  static void Read(const base::Value& json, std::optional<base::Date>& date) { Read(json, date.emplace()); }
  static base::Value Write(const std::optional<base::OrderedMap<Pid, base::Date>>& dates);
  static void Read(const base::Value& json, std::optional<base::OrderedMap<Pid, base::Date>>& dates);
};

}  // namespace sdk

template <>
struct base::Names<sdk::GuildInviteStatus> {
  using enum sdk::GuildInviteStatus;
  static constexpr EnumName list[] = {{"OPEN", Open}, {"CLOSED", Closed}, {"SECRET", Secret}};
};
template <>
struct base::Names<sdk::GuildPresenceStatus> {
  using enum sdk::GuildPresenceStatus;
  static constexpr EnumName list[] = {{"online", Online}, {"offline", Offline}};
};
template <>
struct base::Names<sdk::GuildRole> {
  using enum sdk::GuildRole;
  static constexpr EnumName list[] = {{"MEMBER", Member},   {"LEADER", Leader},   {"OWNER", Owner},
                                      {"CREATOR", Creator}, {"INVITEE", Invitee}, {"REQUESTER", Requester},
                                      {"USER", User},       {"SELF", Self},       {"SYSTEM", System}};
};
template <>
struct base::Fields<sdk::GuildAttributes> {
  using T = sdk::GuildAttributes;
  static constexpr bool refusesNull = true;
  static constexpr Entry list[] = {sdk::JsonField<&T::Name>("name").mark(sdk::kWriteNull),
                                   sdk::JsonField<&T::Description>("description").mark(sdk::kWriteNull),
                                   sdk::JsonField<&T::Alias>("alias").mark(sdk::kWriteNull),
                                   sdk::JsonField<&T::InviteStatus>("inviteStatus"),
                                   sdk::JsonField<&T::MemberCount>("memberCount"),
                                   sdk::JsonField<&T::AdditionalMaxMembers>("additionalMaxMembers"),
                                   sdk::JsonField<&T::Level>("level"),
                                   sdk::JsonField<&T::LastUpdated, sdk::UnixTime<1000>>("lastUpdated"),
                                   sdk::JsonField<&T::Active>("active")};
};
template <>
struct base::Fields<sdk::GuildBlob> {
  using T = sdk::GuildBlob;
  static constexpr bool refusesNull = true;
  static constexpr Entry list[] = {sdk::JsonField<&T::Attributes>("attributes").mark(sdk::kMayBeNull),
                                   sdk::JsonField<&T::Currencies>("currencies").mark(sdk::kMayBeNull),
                                   sdk::JsonField<&T::Meta>("meta"),
                                   sdk::JsonField<&T::GuildId>("guildId"),
                                   sdk::SkippedField("version"),
                                   sdk::SkippedField("active"),
                                   sdk::SkippedField("inviteStatus"),
                                   sdk::SkippedField("lastUpdated"),
                                   sdk::SkippedField("additionalMaxMembers"),
                                   sdk::SkippedField("alias"),
                                   sdk::SkippedField("memberCount"),
                                   sdk::SkippedField("level"),
                                   sdk::SkippedField("description"),
                                   sdk::SkippedField("name")};
};
template <>
struct base::Fields<sdk::PresenceContainer> {
  using T = sdk::PresenceContainer;
  static constexpr bool refusesNull = true;
  static constexpr Entry list[] = {sdk::JsonField<&T::Status, sdk::KnownPresence>("status"),
                                   sdk::JsonField<&T::LastUpdate, sdk::UnixTime<1>>("lastStatusUpdate"),
                                   sdk::SkippedField("version")};
};
template <>
struct base::Fields<sdk::GuildPlayerBlob> {
  using T = sdk::GuildPlayerBlob;
  static constexpr bool refusesNull = true;
  static constexpr Entry list[] = {sdk::JsonField<&T::Currencies>("currencies").mark(sdk::kMayBeNull),
                                   sdk::JsonField<&T::Meta>("meta"),
                                   sdk::JsonField<&T::Guilds>("guilds").mark(sdk::kMayBeNull),
                                   sdk::JsonField<&T::PlayerId>("playerId"),
                                   sdk::JsonField<&T::Presence>("presence").mark(sdk::kMayBeNull),
                                   sdk::SkippedField("version"),
                                   sdk::SkippedField("attributes")};
};
template <>
struct base::Fields<sdk::GuildMembersView> {
  using T = sdk::GuildMembersView;
  static constexpr bool refusesNull = true;
  static constexpr Entry list[] = {sdk::JsonField<&T::Members>("members").mark(sdk::kMayBeNull),
                                   sdk::JsonField<&T::GuildId>("guildId"), sdk::SkippedField("version"),
                                   sdk::SkippedField("memberCount")};
};
template <>
struct base::Fields<sdk::GuildMembersBannedView> {
  using T = sdk::GuildMembersBannedView;
  static constexpr bool refusesNull = true;
  static constexpr Entry list[] = {sdk::JsonField<&T::Banned>("bannedUsers").mark(sdk::kMayBeNull),
                                   sdk::JsonField<&T::GuildId>("guildId"), sdk::SkippedField("version"),
                                   sdk::SkippedField("bannedUserCount")};
};
template <>
struct base::Fields<sdk::GuildSearch> {
  using T = sdk::GuildSearch;
  static constexpr bool refusesNull = true;
  static constexpr Entry list[] = {sdk::JsonField<&T::Guilds>("resultSet").mark(sdk::kMayBeNull),
                                   sdk::JsonField<&T::Limit>("limit"), sdk::JsonField<&T::Offset>("offset"),
                                   sdk::SkippedField("version")};
};
template <>
struct base::Fields<sdk::GuildSessionStart> {
  using T = sdk::GuildSessionStart;
  static constexpr Entry list[] = {sdk::JsonField<&T::FullGuild>("fullGuild").mark(sdk::kReadOnly),
                                   sdk::JsonField<&T::FullGuild>("guild"),
                                   sdk::JsonField<&T::LastActivities, sdk::UnixTime<1>>("lastActivities"),
                                   sdk::JsonField<&T::User>("user"), sdk::SkippedField("version")};
};
template <>
struct base::Fields<sdk::GuildCurrencyTransaction> {
  using T = sdk::GuildCurrencyTransaction;
  static constexpr Entry list[] = {sdk::JsonField<&T::Name>("name").mark(sdk::kWriteNull),
                                   sdk::JsonField<&T::Amount>("amount"), sdk::JsonField<&T::Comment>("comment")};
};
template <>
struct base::Fields<sdk::GuildAttributesUpdateParameters> {
  using T = sdk::GuildAttributesUpdateParameters;
  static constexpr Entry list[] = {sdk::JsonField<&T::Name>("name"),
                                   sdk::JsonField<&T::Description>("description"),
                                   sdk::JsonField<&T::Alias>("alias"),
                                   sdk::JsonField<&T::InviteStatus>("inviteStatus"),
                                   sdk::JsonField<&T::MemberCount>("memberCount"),
                                   sdk::JsonField<&T::AdditionalMaxMembers>("additionalMaxMembers"),
                                   sdk::JsonField<&T::Level>("level")};
};
template <>
struct base::Fields<sdk::GuildUpdateParameters> {
  using T = sdk::GuildUpdateParameters;
  static constexpr Entry list[] = {sdk::JsonField<&T::Attributes>("attributes"),
                                   sdk::JsonField<&T::Currencies>("currencies"), sdk::JsonField<&T::Meta>("meta")};
};
