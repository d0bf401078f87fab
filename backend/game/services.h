// What actions get from the maker's services when they run in the backend itself.
#pragma once

#include <functional>

#include "backend/players/storage.h"
#include "game/transactions/processor/services.h"

namespace backend {

// Reads at once. Appends wait for `Publish`: a batch that is tried again, or not kept, must leave no trace with others.
class GameServices final : public game::IServiceLocator, sdk::IStorageService {
 public:
  GameServices(Players& players, std::function<bool(const std::string& text)> profane)
      : storage_(players), profane_(std::move(profane)) {}

  void Publish();
  void Forget() { appends_.clear(); }

  IStorageService& Storage() override { return *this; }
  base::Task<std::optional<bool>> ContainsProfanity(std::string text, std::string languageCode) override;
  base::Task<std::optional<game::PurchaseRecord>> ValidateReceipt(sdk::Pid playerId,
                                                                  std::string transactionId) override;
  base::Task<sdk::Result<std::string, std::string>> Impersonate(sdk::Pid playerId) override;
  void Track(std::string, std::string, base::Value) override {}  // the device tells about it

 private:
  base::Task<sdk::MultiBlobDataResult> GetBlobs(std::vector<sdk::BlobId> blobIds, bool isAppend,
                                                bool deleteOnGet) override;
  base::Task<sdk::BlobDataResult> GetBlob(sdk::BlobId blobId, sdk::BlobType type,
                                          std::optional<sdk::Cas> ifCasDiffer) override;
  base::Task<sdk::CasResult> SaveBlob(sdk::BlobId blobId, std::string blobData, std::optional<sdk::Cas> cas,
                                      bool isPrivate, std::optional<int32_t> ttl, bool createOnNull) override;
  base::Task<sdk::AppendResult> AppendToBlob(sdk::BlobId blobId, std::string text, std::optional<int32_t> ttl) override;
  base::Task<sdk::Result<sdk::StorageError>> DeleteBlob(sdk::BlobId blobId, sdk::BlobType type,
                                                        std::optional<sdk::Cas> cas) override;

  struct Pending {
    sdk::BlobId id;
    std::string text;
    int32_t ttl;
  };
  backend::Storage storage_;
  std::function<bool(const std::string& text)> profane_;
  std::vector<Pending> appends_;
};

}  // namespace backend
