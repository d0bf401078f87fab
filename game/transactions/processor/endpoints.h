// The calls that the game server knows: "/init" gives the player's state as the server holds it, "/batch" takes a batch
// of pending actions and judges each, and "/giveback" takes a whole save where the server has lost it.
#pragma once

#include <optional>

#include "base/data/ordered.h"
#include "game/transactions/processor/transaction_batch.h"
#include "sdk/services/storage/storage_service.h"

namespace game {

enum class BatchResultType : int32_t {
  Success,
  Timeout,
  Exception,
  TransactionFailure,
  UnknownVariantBlob,
  RemoteBlobRequiresClientUpgrade,
  ChecksumMismatch,
  HandledCasMismatch
};

struct BatchEndpointArgs {
  TransactionBatchPtr Batch;
  base::OrderedSet<std::string> SetOfActiveVariantHashes;  // for which the device still holds work
  std::optional<sdk::Cas> Cas;                             // of the state that both sides last agreed on
  int64_t DeviceId = 0;
};

struct BatchResult {
  BatchResultType ResultType = BatchResultType::Success;
  base::OptText Exception;
  std::vector<TransactionResultPtr> TransactionResults;  // in the batch's order, maybe fewer
  std::optional<sdk::Cas> Cas;                           // the new one
};

struct InitResult {
  base::OptText Blob;  // the save as text; none for an unknown player
  std::optional<sdk::Cas> Cas;
  base::OptText Variants, VariantHash;
  base::OptText Version;       // for later batches; empty or with "$" when it stays as it was
  std::optional<int32_t> TTL;  // seconds until the next pull
};

// What a device gives a server that has lost the save, or holds an older one.
struct SaveGivenBack {
  base::OptText Blob;
  std::optional<sdk::Cas> Cas;
};

struct InitEndpointResponse {
  std::optional<int32_t> StatusCode;
  std::shared_ptr<game::InitResult> InitResult;
  base::OrderedSet<std::string> Settled;  // batches whose answers may have been lost
  std::optional<base::Date> ServerTime = {};
  bool IsDamaged = false;  // the server has a save of this player, and cannot read it any more
};

struct BatchEndpointResponse {
  std::optional<int32_t> StatusCode;
  std::shared_ptr<game::BatchResult> BatchResult;
  std::optional<base::Date> ServerTime = {};
};

class IEndpointCaller {
 public:
  virtual ~IEndpointCaller() = default;
  virtual base::Task<InitEndpointResponse> CallInitEndpointAsync(
      base::OptText initLabel) = 0;  // fails when there is no answer
  virtual base::Task<BatchEndpointResponse> CallBatchEndpointAsync(
      BatchEndpointArgs args) = 0;  // never fails for want of one
  // True: the server has this save now, or a newer one.
  virtual base::Task<bool> CallGiveBackEndpointAsync(SaveGivenBack) { return base::finished(false); }
};

// From the text of a reply to what it says. A reply names the question that it answers: for a batch that is its Guid.
// One for another question throws, so that an answer that comes late or twice settles nothing. Older servers name none.
struct EndpointResultParser {
  static InitEndpointResponse ParseInitResponse(std::optional<int32_t> statusCode, const base::Value& reply,
                                                std::string_view question = {});
  static BatchEndpointResponse ParseBatchResponse(std::optional<int32_t> statusCode, const base::Value& reply,
                                                  std::string_view question = {});
};

}  // namespace game

template <>
struct base::Names<game::BatchResultType> {
  using enum game::BatchResultType;
  static constexpr EnumName list[] = {{"Success", Success},
                                      {"Timeout", Timeout},
                                      {"Exception", Exception},
                                      {"TransactionFailure", TransactionFailure},
                                      {"UnknownVariantBlob", UnknownVariantBlob},
                                      {"RemoteBlobRequiresClientUpgrade", RemoteBlobRequiresClientUpgrade},
                                      {"ChecksumMismatch", ChecksumMismatch},
                                      {"HandledCasMismatch", HandledCasMismatch}};
};
CITY_FIELDS(BatchEndpointArgs);
CITY_FIELDS(BatchResult);
CITY_FIELDS(InitResult);
CITY_FIELDS(SaveGivenBack);
