// Teams of players: members, invitations and requests, shared property, and search.
#pragma once

#include "base/data/event.h"
#include "base/tasks/task.h"
#include "sdk/core/json_patch.h"
#include "sdk/core/result.h"
#include "sdk/services/guilds/guild_records.h"

namespace sdk {

enum class GuildError : int32_t {
  Unknown,
  Internal,
  Exception,
  ApplicationNotFound,
  PlayerNotFound,
  GuildIsInactive,
  GuildNotFound,
  PlayerInAnotherGuild,
  PermissionDenied,
  InvalidAuthRolesMismatch,
  InvalidParameters,
  GuildNameInUse,
  PlayerWasNotRequested,
  PlayerWasNotInvited,
  PlayerNotInGuild,
  GuildInvalidRole,
  PlayerAlreadyInGuild,
  GuildMemberNotFound,
  PlayerWasBanned,
  PlayerIsNotBanned,
  InvalidArgument,
  GuildIsFull,
  ValueTestError,
  PlayerAlreadyInvited,
  PlayerAlreadyRequested
};

enum class RequestJoinGuildResponseCode : int32_t {
  RequestJoinOpenGuildCreated,
  RequestJoinClosedGuildCreated,
  RequestJoinInviteAcceptSucceeded
};
enum class GuildFieldSort : int32_t { Ascending, Descending };
enum class GuildResultFormat : int32_t { Guild, Members, Full };

// The operations that the player's actions need.
class IGuildsService {
 public:
  virtual ~IGuildsService() = default;
  virtual base::Task<Result<GuildId, GuildError>> PlayerGuildId(Pid playerId) = 0;
};

namespace guilds {

using Names = std::vector<std::string>;
using MaybeNames = std::optional<Names>;  // empty: all of them
using Values = base::Value;               // any map
using Amounts = base::OrderedMap<std::string, int32_t>;
using Transactions = std::vector<GuildCurrencyTransaction>;
using Members = std::vector<GuildMemberView>;
template <class K, class V>
using Map = base::OrderedMap<K, V>;

struct SearchParameters {
  std::string Search = "*";
  std::optional<int32_t> Limit, Offset;
  std::optional<Map<std::string, std::string>> CustomFields;
  std::optional<Map<std::string, std::vector<int32_t>>> CustomRanges;
  std::vector<std::pair<std::string, GuildFieldSort>> SortFields;
  std::optional<Map<std::string, bool>> Flags;
  bool Escape = false;
  std::optional<GuildResultFormat> ResultFormat;
  bool AddPresence = false;
};

}  // namespace guilds

// An action of the player on a team, after the services have accepted it.
struct GuildAction {
  std::string_view Name;  // in the tracking service: "create_guild"
  GuildId Guild = {};
  Pid Target = {};  // the player concerned
  std::string Role = {}, InviteStatus = {};
  int64_t MemberCount = 0;
  bool ByLeader = false;  // as far as it is known from the services
};

class GuildsServiceBase : public IGuildsService {
 public:
  base::Event<const GuildAction&> ActionAccepted;
  template <class T>
  using ResultTask = base::Task<Result<T, GuildError>>;
  using Done = base::Task<Result<GuildError>>;
  using Names = guilds::Names;
  using MaybeNames = guilds::MaybeNames;
  using Amounts = guilds::Amounts;
  using Values = guilds::Values;
  using Transactions = guilds::Transactions;
  using Members = guilds::Members;
  template <class K, class V>
  using Map = guilds::Map<K, V>;

  // ---- players ----
  virtual ResultTask<GuildSessionStart> PlayerStart(Pid playerId) = 0;
  virtual ResultTask<GuildPlayerBlob> PlayerGet(Pid playerId, bool addPresence = false) = 0;
  virtual ResultTask<Map<Pid, GuildPlayerBlob>> PlayerGet(std::vector<Pid> playerIds, bool addPresence = false) = 0;
  virtual ResultTask<Map<Pid, std::vector<GuildId>>> GetGuildIds(std::vector<Pid> playerIds) = 0;
  virtual ResultTask<RequestJoinGuildResponseCode> PlayerRequestGuild(Pid playerId, GuildId guildId) = 0;
  virtual Done PlayerRequestGuildCancel(Pid playerId, GuildId guildId) = 0;
  virtual ResultTask<std::vector<GuildId>> PlayerRequestsSent(Pid playerId) = 0;
  virtual ResultTask<std::vector<GuildId>> PlayerInvitesRecieved(Pid playerId) = 0;
  virtual Done PlayerInviteRespond(Pid playerId, GuildId guildId, bool accept) = 0;
  virtual ResultTask<Amounts> PlayerCurrenciesGet(Pid playerId, MaybeNames currencies = {}) = 0;
  virtual ResultTask<GuildPlayerBlob> PlayerCurrenciesUpdate(Pid playerId, Amounts currencyValues) = 0;
  virtual ResultTask<GuildPlayerBlob> PlayerCurrenciesDelete(Pid playerId, Names currencies) = 0;
  virtual ResultTask<GuildPlayerBlob> PlayerCurrenciesTransaction(Pid playerId, Transactions transactions) = 0;
  virtual ResultTask<Values> PlayerMetaGet(Pid playerId, MaybeNames metaNames = {}) = 0;
  virtual ResultTask<GuildPlayerBlob> PlayerMetaUpdate(Pid playerId, Values metas) = 0;
  virtual ResultTask<GuildPlayerBlob> PlayerMetaDelete(Pid playerId, Names metaNames) = 0;

  // ---- teams ----
  virtual ResultTask<GuildId> GuildCreate(GuildCreateParameters parameters) = 0;
  virtual ResultTask<GuildBlob> GuildGet(GuildId guildId) = 0;
  virtual ResultTask<GuildBlobFull> GuildGetFull(GuildId guildId, bool addPresence = false,
                                                 bool addMemberMeta = false) = 0;
  virtual ResultTask<Map<GuildId, GuildBlobFull>> GuildGetFull(std::vector<GuildId> guildIds, bool addPresence = false,
                                                               bool addMemberMeta = false) = 0;
  virtual Done GuildDelete(GuildId guildId) = 0;
  virtual ResultTask<GuildBlob> GuildUpdate(GuildId guildId, GuildUpdateParameters parameters) = 0;
  virtual ResultTask<Members> GuildMembers(GuildId guildId, Names roles, bool addPresence = false,
                                           bool addMemberMeta = false) = 0;
  ResultTask<Members> GuildMembers(GuildId guildId, GuildRole roles = GuildRole::None, bool addPresence = false,
                                   bool addMemberMeta = false) {
    return GuildMembers(guildId, guilds::NamesOf(roles), addPresence, addMemberMeta);
  }
  virtual ResultTask<Map<GuildId, Members>> GuildMembers(std::vector<GuildId> guildIds, bool addPresence = false) = 0;
  virtual Done GuildInvitePlayer(GuildId guildId, Pid playerId) = 0;
  virtual Done GuildInvitePlayerCancel(GuildId guildId, Pid playerId) = 0;
  virtual ResultTask<std::vector<Pid>> GuildInvitesSent(GuildId guildId) = 0;
  virtual ResultTask<std::vector<Pid>> GuildRequestsReceived(GuildId guildId) = 0;
  ResultTask<std::vector<Pid>> GuildRequestsRecieved(GuildId guildId) { return GuildRequestsReceived(guildId); }
  virtual Done GuildRequestRespond(GuildId guildId, Pid playerId, bool accept) = 0;
  virtual ResultTask<GuildAttributes> GuildAttributesGet(GuildId guildId) = 0;
  virtual ResultTask<Values> GuildAttributesGet(GuildId guildId, Names attributes) = 0;
  virtual ResultTask<GuildBlob> GuildAttributesUpdate(GuildId guildId, Values attributeValues) = 0;
  virtual ResultTask<GuildBlob> GuildAttributesUpdate(GuildId guildId,
                                                      GuildAttributesUpdateParameters attributeValues) = 0;
  virtual ResultTask<Amounts> GuildCurrenciesGet(GuildId guildId, MaybeNames currencies = {}) = 0;
  virtual ResultTask<GuildBlob> GuildCurrenciesUpdate(GuildId guildId, Amounts currencyValues) = 0;
  virtual ResultTask<std::vector<GuildCurrencyTransactionResult>> GuildCurrenciesTransaction(
      GuildId guildId, Transactions transactions) = 0;
  virtual ResultTask<Values> GuildMetaGet(GuildId guildId, MaybeNames metaNames = {}) = 0;
  virtual ResultTask<Map<GuildId, Values>> GuildMetaGet(std::vector<GuildId> guildIds) = 0;
  virtual ResultTask<Values> GuildMetaGroupGet(GuildId guildId, std::string metaGroup, Names metaNames) = 0;
  virtual ResultTask<GuildBlob> GuildMetaUpdate(GuildId guildId, Values metas) = 0;
  virtual ResultTask<GuildBlob> GuildMetaDelete(GuildId guildId, Names metaNames) = 0;
  virtual ResultTask<GuildBlob> GuildMetaPatch(GuildId guildId, std::vector<JsonPatchOperation> operations) = 0;

  // ---- members ----
  virtual ResultTask<GuildMemberBlob> MemberGet(GuildId guildId, Pid playerId, bool addPresence = false) = 0;
  virtual ResultTask<Members> MemberAdd(GuildId guildId, Pid playerId) = 0;
  virtual ResultTask<Members> MemberRemove(GuildId guildId, Pid playerId) = 0;
  virtual ResultTask<std::vector<Pid>> MembersBanned(GuildId guildId) = 0;
  virtual Done MemberBan(GuildId guildId, Pid playerId) = 0;
  virtual ResultTask<std::vector<Pid>> MemberUnban(GuildId guildId, Pid playerId) = 0;
  virtual Done MemberRoleAdd(GuildId guildId, Pid playerId, std::string role) = 0;
  virtual Done MemberRoleRemove(GuildId guildId, Pid playerId, std::string role) = 0;
  Done MemberRoleAdd(GuildId guildId, Pid playerId, GuildRole role) {
    return MemberRoleAdd(guildId, playerId, guilds::TextOf(role));
  }
  Done MemberRoleRemove(GuildId guildId, Pid playerId, GuildRole role) {
    return MemberRoleRemove(guildId, playerId, guilds::TextOf(role));
  }
  virtual ResultTask<Amounts> MemberCurrenciesGet(GuildId guildId, Pid playerId, MaybeNames currencies = {}) = 0;
  virtual ResultTask<GuildPlayerBlob> MemberCurrenciesUpdate(GuildId guildId, Pid playerId, Amounts currencyValues) = 0;
  virtual ResultTask<GuildPlayerBlob> MemberCurrenciesDelete(GuildId guildId, Pid playerId, Names currencies) = 0;
  virtual ResultTask<GuildPlayerBlob> MemberCurrenciesTransaction(GuildId guildId, Pid playerId,
                                                                  Transactions transactions) = 0;
  virtual ResultTask<Values> MemberMetaGet(GuildId guildId, Pid playerId, MaybeNames metaNames = {}) = 0;
  virtual ResultTask<GuildPlayerBlob> MemberMetaUpdate(GuildId guildId, Pid playerId, Values metas) = 0;
  virtual ResultTask<GuildPlayerBlob> MemberMetaDelete(GuildId guildId, Pid playerId, Names metaNames) = 0;

  // ---- search ----
  virtual ResultTask<GuildSearch> Search(guilds::SearchParameters parameters) = 0;
  virtual ResultTask<std::vector<GuildBlob>> RecommendedGuilds(std::optional<int32_t> limit = {},
                                                               std::optional<int32_t> offset = {},
                                                               Values contextValues = {},
                                                               std::optional<Pid> appAuthPid = {}) = 0;
};

}  // namespace sdk

template <>
struct base::Names<sdk::GuildFieldSort> {
  using enum sdk::GuildFieldSort;
  static constexpr EnumName list[] = {{"ASC", Ascending}, {"DESC", Descending}};
};
template <>
struct base::Names<sdk::GuildResultFormat> {
  using enum sdk::GuildResultFormat;
  static constexpr EnumName list[] = {{"GUILD", Guild}, {"MEMBERS", Members}, {"FULL", Full}};
};
template <>
struct base::Names<sdk::RequestJoinGuildResponseCode> {
  using enum sdk::RequestJoinGuildResponseCode;
  static constexpr EnumName list[] = {{"REQUEST_JOIN_CLOSED_GUILD_CREATED", RequestJoinClosedGuildCreated},
                                      {"REQUEST_JOIN_OPEN_GUILD_CREATED", RequestJoinOpenGuildCreated},
                                      {"REQUEST_JOIN_INVITE_ACCEPT_SUCCEEDED", RequestJoinInviteAcceptSucceeded}};
};
