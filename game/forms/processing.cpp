/*
 * Reads stored blobs in one request, replaces unsent actions by a pull, and supplies expressions
 * with their player and definitions. The functions do not call each other and keep nothing between
 * calls. They work on the context or processor that the caller passes.
 */
#include "game/forms/processing.h"

namespace game {

base::Task<std::optional<sdk::MultiBlobDataResult>> FetchUtil::ReadMulti(sdk::IStorageService& service,
                                                                         OperationContext& operationContext,
                                                                         Blobs blobsToFill) {
  const ClientServerType side = operationContext.TransactionContext().ClientServer();
  const PlayerBlob* primary = operationContext.BlobContext().GetPrimaryPlayerBlobOrNull();
  std::vector<sdk::BlobId> wanted;
  for (const auto& [id, blob] : blobsToFill)
    if (blob->ShouldFetch(side, primary)) wanted.push_back(id);
  if (wanted.empty()) co_return std::nullopt;
  // Taken before the wait, after which `operationContext` is not used again.
  const base::LifeRef life = operationContext.Life();
  const auto reading = service.GetBlobs(std::move(wanted));
  const sdk::MultiBlobDataResult read = co_await base::within(life, reading);
  // Thrown before the loop below, so after a failed read no blob has handled a result.
  if (!read.IsSuccessful()) throw base::Error("Failed to fetch blobs");
  for (const auto& [id, result] : read.SuccessValue())
    if (const auto* blob = blobsToFill.find(id)) (*blob)->HandleFetchResult(result);
  co_return read;
}

base::Task<PullResult> DiscardLocalChanges(ClientTransactionProcessor& processor) {
  // The callback refers to the processor, which must outlive the pull.
  return processor.PullAsync(true, [&processor] {
    sdk::Log<ClientTransactionProcessor>::Error("DiscardLocalChanges");
    processor.Batcher.Clear();
  });
}

void RequestProtoExpressions(OperationContext& operationContext) {
  const TransactionContext& context = operationContext.TransactionContext();
  ProtoExpressionBaseEvalContext& expressions = context.ExpressionContext();
  // If the player is still missing after the request, this throws before `ProtoDB` is set, and a
  // later call tries both again.
  if (!expressions.PlayerBlob) {
    operationContext.BlobContext().RequestPrimaryPlayerBlob();
    expressions.PlayerBlob = &operationContext.BlobContext().GetPrimaryPlayerBlobOrThrow();
  }
  if (!expressions.ProtoDB) expressions.ProtoDB = &context.ProtoDB();
}

}  // namespace game
