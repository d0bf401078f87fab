// Promised names for operations around the player's actions.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "base/error/error.h"
#include "game/data/expressions/eval_context.h"
#include "game/data/records/loot.h"
#include "game/data/save/player_blob.h"
#include "game/transactions/processor/client_transaction_processor.h"

namespace game {

// Reads stored data separately from an operation's own fetch.
struct FetchUtil {
  using Blobs = base::OrderedMap<sdk::BlobId, std::shared_ptr<IRegularBlob>>;
  // Reads all blobs of the context's side in one request. Null if there is nothing to read.
  static base::Task<std::optional<sdk::MultiBlobDataResult>> ReadMulti(sdk::IStorageService& service,
                                                                       OperationContext& operationContext,
                                                                       Blobs blobsToFill);
};

// Sets the player and the definitions in the session's expressions, unless they are set.
void RequestProtoExpressions(OperationContext& operationContext);

// Discards unsent actions: the server's save replaces this one. Changes that are only tried out stay.
base::Task<PullResult> DiscardLocalChanges(ClientTransactionProcessor& processor);

struct BlobRecoveryHelper {
  static base::Task<BlobRecoveryResultType> RecoverBlobIfCorruptAsync(ClientTransactionProcessor& processor) {
    return processor.RecoverBlobIfCorruptAsync();
  }
};

class ResultCodeException : public base::Error {
 public:
  ResultCodeException(int32_t statusCode, const std::string& message) : Error(message), StatusCode(statusCode) {}
  std::string_view name() const noexcept override { return "ResultCodeException"; }
  const int32_t StatusCode;
};

inline std::string LevelUpLocKey(const ProtoInventoryItem& item) { return item.NameLocKey() + "_levelup"; }

// Empty steps: this game needs no further work for store goods, other chests or item names in statistics, and its
// actions have no side effects to undo.
struct Processing {
  static base::Task<> UndoSideEffects(Transaction&, OperationContext&) { return base::finished(); }
  static void ProcessIapChests(PlayerBlob&) {}
  static void ProcessOtherChests(PlayerBlob&) {}
  static void SetInventoryItemEconStatFields(const IProtoDatabase&, const std::string&, std::string& /*currency*/,
                                             std::string& /*clazz*/) {}
};

}  // namespace game
