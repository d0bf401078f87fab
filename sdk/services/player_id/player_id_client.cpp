/*
 * Asks the player id service for the players behind accounts, and for the accounts behind social
 * network users. Each request goes through a ServiceOperation, and its JSON answer is read into an
 * ordered map. Required fields are fetched with member, which throws if one is absent. The account
 * lookup catches base::Error itself and turns it into a result, while the network lookup leaves
 * its reading callback to ServiceOperation::Read.
 */
#include "sdk/services/player_id/player_id_client.h"

namespace sdk {

using base::Value;

namespace {

// The reference points into object, so object must outlive it.
const Value& member(const Value& object, std::string_view name) {
  if (const Value* found = object.find(name)) return *found;
  throw base::NotFound("The response has no \"" + std::string(name) + "\".");
}

// Walks list, then playerIds, then the entry for app, whose keys are the qids and whose values
// hold snId and playerId. Elements of the wrong kind are skipped, but an absent field throws and
// discards what was collected.
PlayerIdService::Mappings playersIn(const Value& response, const std::string& app) {
  PlayerIdService::Mappings mappings;
  for (const Value& item : member(response, "list").asList()) {
    if (!item.isMap()) continue;
    for (const auto& [qid, player] : member(member(item, "playerIds"), app).asMap()) {
      if (!player.isMap()) continue;
      mappings.set(Qid(std::string_view(qid)), PidInfo{static_cast<Snid>(member(player, "snId").asInt()),
                                                       Pid(member(player, "playerId").asText())});
    }
  }
  return mappings;
}

}  // namespace

Task<Result<PlayerIdService::Mappings, TransportError>> PlayerIdService::GetPidsForPrimaryQids(std::vector<Qid> qids) {
  // The client is tested here because its session is read below. On failure the caller gets a
  // finished task with an error, not an exception.
  if (!Preconditions::True(client_ && client_->HasUserAuth(), "No user session set for service calls.")) {
    return base::finished(
        Result<Mappings, TransportError>::Error(TransportError::PreconditionFailed, "Precondition failed"));
  }
  return GetPidsForPrimaryQids(client_->Session(), std::move(qids));
}

Task<Result<PlayerIdService::Mappings, TransportError>> PlayerIdService::GetPidsForPrimaryQids(
    ServiceSessionPtr overrideSession, std::vector<Qid> qids) {
  using R = Result<Mappings, TransportError>;
  // This overload can be called directly, so it has to cope with a missing client or settings
  // itself.
  const auto settings = client_ ? client_->Settings() : nullptr;
  // Kept in one variable because the same id is sent in appIds and later used as the key to find
  // the players in the answer.
  const std::string app = settings ? settings->QorvaneAppId.value_or("") : "";
  const auto request = ServiceOperation<TransportError>(client_, WebMethod::Post, "playerId/get")
                           .Needs(!qids.empty(), "Must have at least one qid to get player IDs for.")
                           .Needs(overrideSession, "A session must be specified if this overload is to be used.")
                           .WithSession(overrideSession)
                           .With("appIds", std::vector{app})
                           .With("networkIds", qids);
  // Returns before SendJson, so an empty qid list or a missing session causes no request.
  if (!request.IsAllowed()) co_return R::Error(TransportError::PreconditionFailed, "Precondition failed");
  Log<PlayerIdService>::Trace("PlayerIdService.GetPidsForPrimaryQids called.");
  const auto sendTask = request.SendJson();
  const JsonResult response = co_await sendTask.inlined();
  if (!response.IsSuccessful())
    co_return R::Error(response.ErrorInfo()->Error.ErrorType, response.ErrorInfo()->Message, response.ErrorInfo());
  // Only the reading of the answer is inside the try block. Transport failures have already been
  // returned above with their own error type.
  try {
    co_return R::Success(playersIn(response.ResponseValue, app));
  } catch (const base::Error&) {
    // The exception is captured inside the handler, where it is still current, so the cause is
    // kept with the result.
    co_return R::Error(TransportError::CouldNotDeserializeResponse, "Unexpected response.", nullptr,
                       std::current_exception());
  }
}

Task<Result<QidsService::Mappings, MapQidsError>> QidsService::MapSnuidsToQids(Snid fromNetwork,
                                                                               std::vector<Snuid> snuids) {
  Log<QidsService>::Trace("QidsService.MapSnuidsToQids called.");
  return ServiceOperation<MapQidsError>(client_, WebMethod::Post, "qids/map")
      .With("fromNetwork", static_cast<int32_t>(fromNetwork))
      .With("uids", snuids)
      .With("includeCreated", true)
      .Read([](const Value& response) {
        // The answer names networks by number, so the enum value is turned into a text key, once
        // for all calls.
        static const std::string network = std::to_string(static_cast<int32_t>(Snid::QorvaneNetwork));
        Mappings mappings;
        for (const auto& [uid, entry] : response.asMap()) {
          const Snuid snuid{std::string(std::string_view(uid))};
          // A null value counts as not created; asBool is reached only for other values.
          const Value& created = entry["created"];
          // The account id is required: if the entry has none for this network, member throws out
          // of the callback.
          mappings.set(snuid, QidMappingData{snuid, Qid(member(entry, network).asText()),
                                             !created.isNull() && created.asBool()});
        }
        return mappings;
      });
}

}  // namespace sdk
