// What actions get from the maker's services when they run in the backend itself.
#pragma once

#include <deque>
#include <functional>

#include "backend/players/storage.h"
#include "game/transactions/processor/services.h"

namespace backend {

// Appends wait until the batch counts: one that is tried again, or not kept, must leave no trace with others.
class PatientStorage final : public Storage {
 public:
  using Storage::Storage;
  bool Publish();  // some milliseconds at a time; true after the last
  void Forget() { appends_.clear(); }
  base::Task<sdk::AppendResult> AppendToBlob(sdk::BlobId blobId, std::string text, std::optional<int64_t> ttl) override;

 private:
  struct Pending {
    sdk::BlobId id;
    std::string text;
    int64_t ttl;
  };
  std::deque<Pending> appends_;
};

class GameServices final : public game::IServiceLocator {
 public:
  using FindPurchase = std::function<std::optional<game::PurchaseRecord>(const std::string& transactionId)>;
  GameServices(Players& players, std::function<bool(const std::string& text)> profane, FindPurchase purchases = nullptr)
      : storage_(players), profane_(std::move(profane)), purchases_(std::move(purchases)) {}

  PatientStorage& Storage() override { return storage_; }
  base::Task<std::optional<bool>> ContainsProfanity(std::string text, std::string languageCode) override;
  base::Task<std::optional<game::PurchaseRecord>> ValidateReceipt(sdk::Pid playerId,
                                                                  std::string transactionId) override;
  base::Task<sdk::Result<std::string, std::string>> Impersonate(sdk::Pid playerId) override;
  void Track(std::string, std::string, base::Value) override {}  // the device tells about it

 private:
  PatientStorage storage_;
  std::function<bool(const std::string& text)> profane_;
  FindPurchase purchases_;
};

}  // namespace backend
