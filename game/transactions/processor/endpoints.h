// The calls to the game server: "/init" returns the player's state on the server, "/batch" sends a batch of pending
// actions and returns a result for each, and "/giveback" sends a whole save that the server has lost.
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
  base::OrderedSet<std::string> SetOfActiveVariantHashes;  // those for which the device has pending actions
  std::optional<sdk::Cas> Cas;                             // version of the state that both sides last agreed on
  int64_t DeviceId = 0;
};

struct BatchResult {
  BatchResultType ResultType = BatchResultType::Success;
  base::OptText Exception;
  std::vector<TransactionResultPtr> TransactionResults;  // in the batch's order, maybe fewer
  std::optional<sdk::Cas> Cas;                           // the new version
};

struct InitResult {
  base::OptText Blob;  // the save as text; null for an unknown player
  std::optional<sdk::Cas> Cas;
  base::OptText Variants, VariantHash;
  base::OptText Version;       // for later batches; empty or with "$" if unchanged
  std::optional<int32_t> TTL;  // seconds until the next pull
};

// What a device sends to a server that has lost the save or has an older one.
struct SaveGivenBack {
  base::OptText Blob;
  std::optional<sdk::Cas> Cas;
  // The bare ids of the last batches that the server had settled, the newest last. They must not count twice if an
  // older copy of the device's files brings them again.
  std::vector<uint8_t> Settled;

  static constexpr size_t kMaxSettledBytes = 1000 * sizeof(base::Guid);
};

struct InitEndpointResponse {
  std::optional<int32_t> StatusCode;
  std::shared_ptr<game::InitResult> InitResult;
  base::OrderedSet<std::string> Settled;  // batches the server has processed, although the answer may have been lost
  std::optional<base::Date> ServerTime = {};
  bool IsDamaged = false;  // the server has a save of this player but cannot read it
};

struct BatchEndpointResponse {
  std::optional<int32_t> StatusCode;
  std::shared_ptr<game::BatchResult> BatchResult;
};

class IEndpointCaller {
 public:
  virtual ~IEndpointCaller() = default;
  // Fails when there is no answer.
  virtual base::Task<InitEndpointResponse> CallInitEndpointAsync(base::OptText initLabel) = 0;
  // A missing answer is not a failure.
  virtual base::Task<BatchEndpointResponse> CallBatchEndpointAsync(BatchEndpointArgs args) = 0;
  // True: the server has this save now, or a newer one.
  virtual base::Task<bool> CallGiveBackEndpointAsync(SaveGivenBack) { return base::finished(false); }
};

// Parses replies. A reply names the request it answers: for a batch, by its Guid. A reply to another request throws, so
// that a late or repeated answer changes nothing. Older servers send no name.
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
