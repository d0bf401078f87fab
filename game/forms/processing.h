// Operations around the actions of a player that callers outside of the game know by name.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "base/error/error.h"
#include "game/data/records/loot.h"
#include "game/transactions/processor/client_transaction_processor.h"

namespace game {

// Reads stored data outside of an operation's own fetch.
struct FetchUtil {
  using Blobs = base::OrderedMap<sdk::BlobId, std::shared_ptr<IRegularBlob>>;
  // Every blob that the side of the context reads, in one request. None when there was nothing to read.
  static base::Task<std::optional<sdk::MultiBlobDataResult>> ReadMulti(sdk::IStorageService& service,
                                                                       OperationContext& operationContext,
                                                                       Blobs blobsToFill);
};

// Gives the session's expressions the player and the definitions, where they have none.
void RequestProtoExpressions(OperationContext& operationContext);

// Gives up what was not sent: the server's save takes the place of this one. What is only on trial stays.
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

// Goods of a store and other chests need no further work, nor do the texts under which an item is counted;
// an action has no effects beside the save that could be undone.
struct Processing {
  static base::Task<> UndoSideEffects(Transaction&, OperationContext&) { return base::finished(); }
  static void ProcessIapChests(PlayerBlob&) {}
  static void ProcessOtherChests(PlayerBlob&) {}
  static void SetInventoryItemEconStatFields(const IProtoDatabase&, const std::string&, std::string& /*currency*/,
                                             std::string& /*clazz*/) {}
};

}  // namespace game
