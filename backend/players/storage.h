// Server storage for the code shared with the game, without a network. The player's save and its summary can be read
// like other blobs; only the game server writes them.
#pragma once

#include "backend/players/players.h"

namespace backend {

// Offers storage in two forms: the overrides answer the shared code as tasks, while read, write,
// append and erase return their results directly. It has no data of its own, just a reference to
// Players, so it must not be used after that object is gone.
class Storage : public sdk::IStorageService {
 public:
  explicit Storage(Players& players) : players_(players) {}

  sdk::BlobDataResult read(const sdk::BlobId& id, sdk::BlobType type) const;
  // An enum class does not convert to a number, so a caller cannot mix it up with the ttl that
  // stands before it, as could happen with a bool.
  enum class Missing : uint8_t { Refuse, Create };
  // The type and the ttl must be settled before this call: SaveBlob is given isPrivate and an
  // optional ttl instead.
  sdk::CasResult write(const sdk::BlobId& id, sdk::BlobType type, std::string text, std::optional<sdk::Cas> cas,
                       int64_t ttl, Missing missing);
  sdk::AppendResult append(const sdk::BlobId& id, const std::string& text, int64_t ttl);
  void forgetVisitor(sdk::Pid host, const std::string& visitor);
  sdk::Result<sdk::StorageError> erase(const sdk::BlobId& id, sdk::BlobType type, std::optional<sdk::Cas> cas);

  base::Task<sdk::MultiBlobDataResult> GetBlobs(std::vector<sdk::BlobId> blobIds, bool isAppend,
                                                bool deleteOnGet) override;
  base::Task<sdk::BlobDataResult> GetBlob(sdk::BlobId blobId, sdk::BlobType type,
                                          std::optional<sdk::Cas> ifCasDiffer) override;
  base::Task<sdk::CasResult> SaveBlob(sdk::BlobId blobId, std::string blobData, std::optional<sdk::Cas> cas,
                                      bool isPrivate, std::optional<int64_t> ttl, bool createOnNull) override;
  base::Task<sdk::AppendResult> AppendToBlob(sdk::BlobId blobId, std::string text, std::optional<int64_t> ttl) override;
  base::Task<sdk::Result<sdk::StorageError>> DeleteBlob(sdk::BlobId blobId, sdk::BlobType type,
                                                        std::optional<sdk::Cas> cas) override;

 private:
  bool isReadByHost(const sdk::BlobId& list) const;
  void dropOldVisits(const sdk::BlobId& list);
  Players& players_;
};

}  // namespace backend
