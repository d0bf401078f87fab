// The client of the service for teams.
#pragma once

#include <set>

#include "base/tasks/life.h"
#include "sdk/services/call.h"
#include "sdk/services/guilds/guilds_notifier.h"
#include "sdk/services/guilds/guilds_service.h"
#include "sdk/services/package.h"

namespace sdk {

class GuildsService final : public GuildsServiceBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.Guilds.GuildsService";
  explicit GuildsService(ServiceClientPtr serviceClient);
  using GuildsServiceBase::GuildMembers;
  using GuildsServiceBase::MemberRoleAdd;
  using GuildsServiceBase::MemberRoleRemove;

  ResultTask<GuildSessionStart> PlayerStart(Pid playerId) override;
  ResultTask<GuildPlayerBlob> PlayerGet(Pid playerId, bool addPresence) override;
  ResultTask<Map<Pid, GuildPlayerBlob>> PlayerGet(std::vector<Pid> playerIds, bool addPresence) override;
  ResultTask<GuildId> PlayerGuildId(Pid playerId) override;
  ResultTask<Map<Pid, std::vector<GuildId>>> GetGuildIds(std::vector<Pid> playerIds) override;
  ResultTask<RequestJoinGuildResponseCode> PlayerRequestGuild(Pid playerId, GuildId guildId) override;
  Done PlayerRequestGuildCancel(Pid playerId, GuildId guildId) override;
  ResultTask<std::vector<GuildId>> PlayerRequestsSent(Pid playerId) override;
  ResultTask<std::vector<GuildId>> PlayerInvitesRecieved(Pid playerId) override;
  Done PlayerInviteRespond(Pid playerId, GuildId guildId, bool accept) override;
  ResultTask<Amounts> PlayerCurrenciesGet(Pid playerId, MaybeNames currencies) override;
  ResultTask<GuildPlayerBlob> PlayerCurrenciesUpdate(Pid playerId, Amounts currencyValues) override;
  ResultTask<GuildPlayerBlob> PlayerCurrenciesDelete(Pid playerId, Names currencies) override;
  ResultTask<GuildPlayerBlob> PlayerCurrenciesTransaction(Pid playerId, Transactions transactions) override;
  ResultTask<Values> PlayerMetaGet(Pid playerId, MaybeNames metaNames) override;
  ResultTask<GuildPlayerBlob> PlayerMetaUpdate(Pid playerId, Values metas) override;
  ResultTask<GuildPlayerBlob> PlayerMetaDelete(Pid playerId, Names metaNames) override;

  ResultTask<GuildId> GuildCreate(GuildCreateParameters parameters) override;
  ResultTask<GuildBlob> GuildGet(GuildId guildId) override;
  ResultTask<GuildBlobFull> GuildGetFull(GuildId guildId, bool addPresence, bool addMemberMeta) override;
  ResultTask<Map<GuildId, GuildBlobFull>> GuildGetFull(std::vector<GuildId> guildIds, bool addPresence,
                                                       bool addMemberMeta) override;
  Done GuildDelete(GuildId guildId) override;
  ResultTask<GuildBlob> GuildUpdate(GuildId guildId, GuildUpdateParameters parameters) override;
  ResultTask<Members> GuildMembers(GuildId guildId, Names roles, bool addPresence, bool addMemberMeta) override;
  ResultTask<Map<GuildId, Members>> GuildMembers(std::vector<GuildId> guildIds, bool addPresence) override;
  Done GuildInvitePlayer(GuildId guildId, Pid playerId) override;
  Done GuildInvitePlayerCancel(GuildId guildId, Pid playerId) override;
  ResultTask<std::vector<Pid>> GuildInvitesSent(GuildId guildId) override;
  ResultTask<std::vector<Pid>> GuildRequestsReceived(GuildId guildId) override;
  Done GuildRequestRespond(GuildId guildId, Pid playerId, bool accept) override;
  ResultTask<GuildAttributes> GuildAttributesGet(GuildId guildId) override;
  ResultTask<Values> GuildAttributesGet(GuildId guildId, Names attributes) override;
  ResultTask<GuildBlob> GuildAttributesUpdate(GuildId guildId, Values attributeValues) override;
  ResultTask<GuildBlob> GuildAttributesUpdate(GuildId guildId,
                                              GuildAttributesUpdateParameters attributeValues) override;
  ResultTask<Amounts> GuildCurrenciesGet(GuildId guildId, MaybeNames currencies) override;
  ResultTask<GuildBlob> GuildCurrenciesUpdate(GuildId guildId, Amounts currencyValues) override;
  ResultTask<std::vector<GuildCurrencyTransactionResult>> GuildCurrenciesTransaction(
      GuildId guildId, Transactions transactions) override;
  ResultTask<Values> GuildMetaGet(GuildId guildId, MaybeNames metaNames) override;
  ResultTask<Map<GuildId, Values>> GuildMetaGet(std::vector<GuildId> guildIds) override;
  ResultTask<Values> GuildMetaGroupGet(GuildId guildId, std::string metaGroup, Names metaNames) override;
  ResultTask<GuildBlob> GuildMetaUpdate(GuildId guildId, Values metas) override;
  ResultTask<GuildBlob> GuildMetaDelete(GuildId guildId, Names metaNames) override;
  ResultTask<GuildBlob> GuildMetaPatch(GuildId guildId, std::vector<JsonPatchOperation> operations) override;

  ResultTask<GuildMemberBlob> MemberGet(GuildId guildId, Pid playerId, bool addPresence) override;
  ResultTask<Members> MemberAdd(GuildId guildId, Pid playerId) override;
  ResultTask<Members> MemberRemove(GuildId guildId, Pid playerId) override;
  ResultTask<std::vector<Pid>> MembersBanned(GuildId guildId) override;
  Done MemberBan(GuildId guildId, Pid playerId) override;
  ResultTask<std::vector<Pid>> MemberUnban(GuildId guildId, Pid playerId) override;
  Done MemberRoleAdd(GuildId guildId, Pid playerId, std::string role) override;
  Done MemberRoleRemove(GuildId guildId, Pid playerId, std::string role) override;
  ResultTask<Amounts> MemberCurrenciesGet(GuildId guildId, Pid playerId, MaybeNames currencies) override;
  ResultTask<GuildPlayerBlob> MemberCurrenciesUpdate(GuildId guildId, Pid playerId, Amounts currencyValues) override;
  ResultTask<GuildPlayerBlob> MemberCurrenciesDelete(GuildId guildId, Pid playerId, Names currencies) override;
  ResultTask<GuildPlayerBlob> MemberCurrenciesTransaction(GuildId guildId, Pid playerId,
                                                          Transactions transactions) override;
  ResultTask<Values> MemberMetaGet(GuildId guildId, Pid playerId, MaybeNames metaNames) override;
  ResultTask<GuildPlayerBlob> MemberMetaUpdate(GuildId guildId, Pid playerId, Values metas) override;
  ResultTask<GuildPlayerBlob> MemberMetaDelete(GuildId guildId, Pid playerId, Names metaNames) override;

  ResultTask<GuildSearch> Search(guilds::SearchParameters parameters) override;
  ResultTask<std::vector<GuildBlob>> RecommendedGuilds(std::optional<int32_t> limit, std::optional<int32_t> offset,
                                                       Values contextValues, std::optional<Pid> appAuthPid) override;

 private:
  // Raises `ActionAccepted` if the response is a success; `addData` adds data from the response.
  template <class R, class AddData = std::nullptr_t>
  Task<R> reportAction(Task<R> call, GuildAction action, AddData addData = {});
  // Remembers which teams the player leads, from a response about that player; `player` extracts the data.
  template <class R, class F>
  Task<R> rememberLedTeams(Task<R> call, F player);
  std::set<GuildId> ledTeams_;
  // Starts a request; each operation adds its own parameters.
  template <class... P>
  ServiceOperation<GuildError> newRequest(WebMethod method, std::string_view path, const P&... parts) const;
  const ServiceClientPtr client_;
  base::Life life_;
};

using GuildsPackage = NotifyingPackage<GuildsServiceBase, GuildsService, GuildsNotifierBase>;

}  // namespace sdk
