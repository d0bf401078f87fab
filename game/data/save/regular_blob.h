// Something kept in server storage that an operation reads, changes and writes back.
#pragma once

#include "sdk/services/storage/storage_service.h"

namespace game {

class PlayerBlob;
class Transaction;

// On which side the shared code runs.
enum class ClientServerType : int32_t { Client, Server };

class IRegularBlob {
 public:
  virtual ~IRegularBlob() = default;
  virtual bool Changed() const = 0;  // since it was read or written
  virtual void SetChanged(bool changed) = 0;
  virtual std::optional<sdk::Cas> Cas() const = 0;  // version of the stored object it was read from
  virtual void SetCas(std::optional<sdk::Cas> cas) = 0;
  // `primary`: the player who runs the operation; the device never fetches that one.
  virtual bool ShouldFetch(ClientServerType side, const PlayerBlob* primary) const = 0;
  virtual void HandleFetchResult(const sdk::BlobDataResult& result) = 0;
  virtual base::Task<sdk::CasResult> WriteToStorage(sdk::BlobId blobId, sdk::IStorageService& service) = 0;
};

// Upgrades stored data of older versions while it is loaded.
class IPatcher {
 public:
  virtual ~IPatcher() = default;
  virtual void PatchBlob(PlayerBlob& blob) const = 0;
  virtual void PatchTransaction(Transaction& transaction) const = 0;
};

class CompositePatcher final : public IPatcher {
 public:
  std::vector<std::shared_ptr<const IPatcher>> Patchers;
  void PatchBlob(PlayerBlob& blob) const override {
    for (const auto& patcher : Patchers) patcher->PatchBlob(blob);
  }
  void PatchTransaction(Transaction& transaction) const override {
    for (const auto& patcher : Patchers) patcher->PatchTransaction(transaction);
  }
};

}  // namespace game
