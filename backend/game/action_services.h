// The services that actions use when they run inside the backend.
#pragma once

#include <functional>
#include <vector>

#include "backend/players/storage.h"
#include "game/transactions/processor/services.h"

namespace backend {

// Delays appends until the batch is settled: one that is repeated or discarded must not reach other players.
class DelayedStorage final : public Storage {
 public:
  using Storage::Storage;
  void publish();
  void discard() { appends_.clear(); }
  base::Task<sdk::AppendResult> AppendToBlob(sdk::BlobId blobId, std::string text, std::optional<int64_t> ttl) override;

 private:
  struct Pending {
    sdk::BlobId id;
    std::string text;
    int64_t ttl;
  };
  std::vector<Pending> appends_;
};

class ActionServices final : public game::IServiceLocator {
 public:
  using FindPurchase = std::function<std::optional<game::PurchaseRecord>(const std::string& transactionId)>;
  using Account = sdk::Result<std::string, std::string>;  // as JSON, or why there is none
  using OpenAccount = std::function<Account(sdk::Pid player)>;
  // Each function may be null: see `GameServer`.
  ActionServices(Players& players, std::function<bool(const std::string& text)> isProfane,
                 FindPurchase findPurchase = nullptr, OpenAccount openAccount = nullptr)
      : storage_(players),
        isProfane_(std::move(isProfane)),
        findPurchase_(std::move(findPurchase)),
        openAccount_(std::move(openAccount)) {}

  DelayedStorage& Storage() override { return storage_; }
  base::Task<std::optional<bool>> ContainsProfanity(std::string text, std::string languageCode) override;
  base::Task<std::optional<game::PurchaseRecord>> ValidateReceipt(sdk::Pid playerId,
                                                                  std::string transactionId) override;
  base::Task<Account> Impersonate(sdk::Pid playerId) override;
  void Track(std::string, std::string, base::Value) override {}  // the device reports it

 private:
  DelayedStorage storage_;
  std::function<bool(const std::string& text)> isProfane_;
  FindPurchase findPurchase_;
  OpenAccount openAccount_;
};

}  // namespace backend
