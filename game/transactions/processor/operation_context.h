// What the actions of one operation work with: its log, the session, and the stored data that they have asked for.
//
// Actions never read server storage themselves. Each first names what it needs (`Transaction::RequestData`), one fetch
// reads it all, and then they run. The same code serves the device, where the player's own save is at hand, and the
// server, where it is fetched like the rest.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "base/data/ordered.h"
#include "base/tasks/life.h"
#include "game/data/save/operation_log.h"
#include "game/transactions/processor/transaction_context.h"

namespace game {

class ConversationContext;
class PlayerBlob;

class BlobContext {
 public:
  // `primary`: the player's own save on the device; null on the server.
  BlobContext(const TransactionContext& context, OperationLog& log, PlayerBlob* primary)
      : context_(context), log_(log), localBlob_(primary) {}
  BlobContext(const BlobContext&) = delete;

  // ---- requests ----
  void RequestPrimaryPlayerBlob();
  void RequestOtherPlayerBlob(const sdk::BlobId& blobId);
  // `Helpful`: when it cannot be read, an action on the device does without it, and the server settles the rest.
  enum class Need { Strict, Helpful };
  void RequestAppendBlob(const sdk::BlobId& blobId, Need need = Need::Strict);
  // Returns the blob registered under the id, or a new one. Throws if it is registered with another type.
  template <class T, class F>
  std::shared_ptr<T> RequestRegularBlob(const sdk::BlobId& blobId, F&& createBlob) {
    if (const auto* found = regularBlobs_.find(blobId)) {
      if (auto blob = std::dynamic_pointer_cast<T>(*found)) return blob;
      throw OtherType(blobId, typeid(**found), typeid(T));
    }
    std::shared_ptr<T> blob = createBlob();
    regularBlobs_.set(blobId, blob);
    return blob;
  }

  static base::BadOperation OtherType(const sdk::BlobId& blobId, const std::type_info& was, const std::type_info& now);

  base::Task<> FetchRequestedData();  // everything requested since the last call

  // ---- results ----
  PlayerBlob* GetPrimaryPlayerBlobOrNull() const { return localBlob_ ? localBlob_ : fetchedBlob_.get(); }
  PlayerBlob& GetPrimaryPlayerBlobOrThrow() const;  // throws the result MissingPrimaryBlob
  template <class T>
  T& GetRegularBlobOrThrow(const sdk::BlobId& blobId) const {
    return dynamic_cast<T&>(*regularBlobs_.at(blobId));
  }
  // False if it was never requested; `text` stays null if the storage has none.
  bool TryGetAppendBlob(const sdk::BlobId& blobId, base::OptText& text) const;

  // ---- writing back ----
  //
  // `action` is called if saving the blob failed and it was read again: repeat the change there.
  void AddBlobRetryAction(std::shared_ptr<IRegularBlob> blob, std::function<void()> action);
  // Saves all changed blobs; if another writer was faster, reads the blob again and repeats. False if some could not be
  // saved.
  base::Task<bool> WriteOtherBlobs(sdk::IStorageService& storage);

 private:
  using Blobs = std::vector<std::pair<sdk::BlobId, std::shared_ptr<IRegularBlob>>>;
  base::Task<> fetchRegularBlobs();
  base::Task<> fetchAppendBlobs();

  const TransactionContext& context_;
  OperationLog& log_;
  PlayerBlob* localBlob_;
  std::shared_ptr<PlayerBlob> fetchedBlob_;
  base::OrderedMap<sdk::BlobId, std::shared_ptr<IRegularBlob>> regularBlobs_;
  base::OrderedMap<sdk::BlobId, base::OptText> appendTexts_;
  base::OrderedSet<sdk::BlobId> readRegularIds_, readAppendIds_;  // read only once per operation
  base::OrderedSet<sdk::BlobId> neededAppendIds_;                 // those without which the action cannot run
  std::vector<std::pair<std::shared_ptr<IRegularBlob>, std::function<void()>>> retries_;
  base::Life life_;
};

class OperationContext {
 public:
  // For the device.
  OperationContext(game::OperationLog& log, const game::TransactionContext& context, PlayerBlob& primary);
  // For the server.
  OperationContext(game::OperationLog& log, const game::TransactionContext& context);
  ~OperationContext();

  game::OperationLog& OperationLog() { return log_; }
  const game::TransactionContext& TransactionContext() const { return context_; }
  game::BlobContext& BlobContext() { return blobs_; }
  game::ConversationContext& ConversationContext() { return *conversations_; }
  base::Task<> FetchRequestedData();
  // For tasks an action waits for, as the operation may be gone before they end.
  base::LifeRef Life() const { return life_; }

 private:
  game::OperationLog& log_;
  const game::TransactionContext& context_;
  game::BlobContext blobs_;
  const std::unique_ptr<game::ConversationContext> conversations_;
  base::Life life_;
};

}  // namespace game
