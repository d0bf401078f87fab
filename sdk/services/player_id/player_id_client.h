// Converts between the publisher's accounts, the players of this game and the users of social networks.
#pragma once

#include "sdk/services/call.h"

namespace sdk {

// These values are chosen through ServiceErrors at the end of this header.
enum class MapQidsError : int32_t { Unknown = -1, InternalError = -2, InvalidSnuids = -3 };

class PlayerIdService {
 public:
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.PlayerId.PlayerIdService";
  explicit PlayerIdService(ServiceClientPtr client) : client_(std::move(client)) {}
  // The players of this game, by account.
  using Mappings = base::OrderedMap<Qid, PidInfo>;
  // Uses the session of the client and fails with PreconditionFailed if no user is logged in.
  Task<Result<Mappings, TransportError>> GetPidsForPrimaryQids(std::vector<Qid> qids);
  // Uses the given session instead, which must not be null. Here too, qids must not be empty.
  Task<Result<Mappings, TransportError>> GetPidsForPrimaryQids(ServiceSessionPtr overrideSession,
                                                               std::vector<Qid> qids);

 private:
  const ServiceClientPtr client_;
};

// The members share their names with their types, so the types need the sdk:: prefix.
struct QidMappingData {
  sdk::Snuid Snuid;
  sdk::Qid Qid;
  bool IsCreated = false;  // created by this request
};

// Answers are keyed by the social network user, the reverse direction of a lookup by account.
class QidsService {
 public:
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.PlayerId.QidsService";
  explicit QidsService(ServiceClientPtr client) : client_(std::move(client)) {}
  using Mappings = base::OrderedMap<Snuid, QidMappingData>;
  Task<Result<Mappings, MapQidsError>> MapSnuidsToQids(Snid fromNetwork, std::vector<Snuid> snuids);

 private:
  const ServiceClientPtr client_;
};

}  // namespace sdk

// A refused call and the listed service error both end as InvalidSnuids, so callers treat bad
// input alike wherever it was noticed.
template <>
struct sdk::ServiceErrors<sdk::MapQidsError> {
  static constexpr MapQidsError unknown = MapQidsError::Unknown, internal = MapQidsError::InternalError,
                                refused = MapQidsError::InvalidSnuids;
  static constexpr ServiceError<MapQidsError> table[] = {
      {"plugin.argumentException|Invalid input for mapping", MapQidsError::InvalidSnuids}};
};
