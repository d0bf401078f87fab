// The client of the service for teams.
#pragma once

#include <set>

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

  Answer<GuildSessionStart> PlayerStart(Pid playerId) override;
  Answer<GuildPlayerBlob> PlayerGet(Pid playerId, bool addPresence) override;
  Answer<Map<Pid, GuildPlayerBlob>> PlayerGet(std::vector<Pid> playerIds, bool addPresence) override;
  Answer<GuildId> PlayerGuildId(Pid playerId) override;
  Answer<Map<Pid, std::vector<GuildId>>> GetGuildIds(std::vector<Pid> playerIds) override;
  Answer<RequestJoinGuildResponseCode> PlayerRequestGuild(Pid playerId, GuildId guildId) override;
  Done PlayerRequestGuildCancel(Pid playerId, GuildId guildId) override;
  Answer<std::vector<GuildId>> PlayerRequestsSent(Pid playerId) override;
  Answer<std::vector<GuildId>> PlayerInvitesRecieved(Pid playerId) override;
  Done PlayerInviteRespond(Pid playerId, GuildId guildId, bool accept) override;
  Answer<Amounts> PlayerCurrenciesGet(Pid playerId, MaybeNames currencies) override;
  Answer<GuildPlayerBlob> PlayerCurrenciesUpdate(Pid playerId, Amounts currencyValues) override;
  Answer<GuildPlayerBlob> PlayerCurrenciesDelete(Pid playerId, Names currencies) override;
  Answer<GuildPlayerBlob> PlayerCurrenciesTransaction(Pid playerId, Transactions transactions) override;
  Answer<Values> PlayerMetaGet(Pid playerId, MaybeNames metaNames) override;
  Answer<GuildPlayerBlob> PlayerMetaUpdate(Pid playerId, Values metas) override;
  Answer<GuildPlayerBlob> PlayerMetaDelete(Pid playerId, Names metaNames) override;

  Answer<GuildId> GuildCreate(GuildCreateParameters parameters) override;
  Answer<GuildBlob> GuildGet(GuildId guildId) override;
  Answer<GuildBlobFull> GuildGetFull(GuildId guildId, bool addPresence, bool addMemberMeta) override;
  Answer<Map<GuildId, GuildBlobFull>> GuildGetFull(std::vector<GuildId> guildIds, bool addPresence,
                                                   bool addMemberMeta) override;
  Done GuildDelete(GuildId guildId) override;
  Answer<GuildBlob> GuildUpdate(GuildId guildId, GuildUpdateParameters parameters) override;
  Answer<Members> GuildMembers(GuildId guildId, Names roles, bool addPresence, bool addMemberMeta) override;
  Answer<Map<GuildId, Members>> GuildMembers(std::vector<GuildId> guildIds, bool addPresence) override;
  Done GuildInvitePlayer(GuildId guildId, Pid playerId) override;
  Done GuildInvitePlayerCancel(GuildId guildId, Pid playerId) override;
  Answer<std::vector<Pid>> GuildInvitesSent(GuildId guildId) override;
  Answer<std::vector<Pid>> GuildRequestsReceived(GuildId guildId) override;
  Done GuildRequestRespond(GuildId guildId, Pid playerId, bool accept) override;
  Answer<GuildAttributes> GuildAttributesGet(GuildId guildId) override;
  Answer<Values> GuildAttributesGet(GuildId guildId, Names attributes) override;
  Answer<GuildBlob> GuildAttributesUpdate(GuildId guildId, Values attributeValues) override;
  Answer<GuildBlob> GuildAttributesUpdate(GuildId guildId, GuildAttributesUpdateParameters attributeValues) override;
  Answer<Amounts> GuildCurrenciesGet(GuildId guildId, MaybeNames currencies) override;
  Answer<GuildBlob> GuildCurrenciesUpdate(GuildId guildId, Amounts currencyValues) override;
  Answer<std::vector<GuildCurrencyTransactionResult>> GuildCurrenciesTransaction(GuildId guildId,
                                                                                 Transactions transactions) override;
  Answer<Values> GuildMetaGet(GuildId guildId, MaybeNames metaNames) override;
  Answer<Map<GuildId, Values>> GuildMetaGet(std::vector<GuildId> guildIds) override;
  Answer<Values> GuildMetaGroupGet(GuildId guildId, std::string metaGroup, Names metaNames) override;
  Answer<GuildBlob> GuildMetaUpdate(GuildId guildId, Values metas) override;
  Answer<GuildBlob> GuildMetaDelete(GuildId guildId, Names metaNames) override;
  Answer<GuildBlob> GuildMetaPatch(GuildId guildId, std::vector<JsonPatchOperation> operations) override;

  Answer<GuildMemberBlob> MemberGet(GuildId guildId, Pid playerId, bool addPresence) override;
  Answer<Members> MemberAdd(GuildId guildId, Pid playerId) override;
  Answer<Members> MemberRemove(GuildId guildId, Pid playerId) override;
  Answer<std::vector<Pid>> MembersBanned(GuildId guildId) override;
  Done MemberBan(GuildId guildId, Pid playerId) override;
  Answer<std::vector<Pid>> MemberUnban(GuildId guildId, Pid playerId) override;
  Done MemberRoleAdd(GuildId guildId, Pid playerId, std::string role) override;
  Done MemberRoleRemove(GuildId guildId, Pid playerId, std::string role) override;
  Answer<Amounts> MemberCurrenciesGet(GuildId guildId, Pid playerId, MaybeNames currencies) override;
  Answer<GuildPlayerBlob> MemberCurrenciesUpdate(GuildId guildId, Pid playerId, Amounts currencyValues) override;
  Answer<GuildPlayerBlob> MemberCurrenciesDelete(GuildId guildId, Pid playerId, Names currencies) override;
  Answer<GuildPlayerBlob> MemberCurrenciesTransaction(GuildId guildId, Pid playerId,
                                                      Transactions transactions) override;
  Answer<Values> MemberMetaGet(GuildId guildId, Pid playerId, MaybeNames metaNames) override;
  Answer<GuildPlayerBlob> MemberMetaUpdate(GuildId guildId, Pid playerId, Values metas) override;
  Answer<GuildPlayerBlob> MemberMetaDelete(GuildId guildId, Pid playerId, Names metaNames) override;

  Answer<GuildSearch> Search(guilds::SearchParameters parameters) override;
  Answer<std::vector<GuildBlob>> RecommendedGuilds(std::optional<int32_t> limit, std::optional<int32_t> offset,
                                                   Values contextValues, std::optional<Pid> appAuthPid) override;

 private:
  // Raises `ActionAccepted` if the response is a success; `addData` adds data from the response.
  template <class R, class AddData = std::nullptr_t>
  Task<R> reportAction(Task<R> call, GuildAction action, AddData addData = {});
  // Remembers which teams the player leads, from a response about that player; `player` extracts the data.
  template <class R, class F>
  Task<R> rememberLedTeams(Task<R> call, F player);
  std::set<GuildId> ledTeams_;
  std::shared_ptr<bool> alive_ = std::make_shared<bool>(true);
  // Starts a request; each operation adds its own parameters.
  template <class... P>
  ServiceOperation<GuildError> newRequest(WebMethod method, std::string_view path, const P&... parts) const;
  const ServiceClientPtr client_;
};

using GuildsPackage = NotifyingPackage<GuildsServiceBase, GuildsService, GuildsNotifierBase>;

}  // namespace sdk
