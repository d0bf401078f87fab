// The names under which developers have kept saves on the server.
#pragma once

#include <algorithm>

#include "game/data/save/regular_blob.h"
#include "game/data/wire/message.h"
#include "game/transactions/actions/action.h"

namespace game {

struct SharedBlobInfo {
  base::OptText BlobName;
};

struct SharedBlobList {
  std::vector<SharedBlobInfo> Blobs;

  std::string ToString() const;
  auto find(const std::string& name) const {
    return std::find_if(Blobs.begin(), Blobs.end(), [&](const SharedBlobInfo& one) { return one.BlobName == name; });
  }
};

struct GetSharedBlobListTransactionResult final : TransactionResult {
  std::optional<game::SharedBlobList> SharedBlobList;

  using TransactionResult::TransactionResult;
  std::string ToString() const override;
};

// The list as storage holds it, on the device too.
class SharedBlobListBlob final : public IRegularBlob {
 public:
  SharedBlobList Contents;

  bool Changed() const override { return changed_; }
  void SetChanged(bool changed) override { changed_ = changed; }
  std::optional<sdk::Cas> Cas() const override { return cas_; }
  void SetCas(std::optional<sdk::Cas> cas) override { cas_ = cas; }
  bool ShouldFetch(ClientServerType, const PlayerBlob*) const override { return true; }
  void HandleFetchResult(const sdk::BlobDataResult& result) override;
  base::Task<sdk::CasResult> WriteToStorage(sdk::BlobId blobId, sdk::IStorageService& service) override;

 private:
  std::optional<sdk::Cas> cas_;
  bool changed_ = false;
};

struct SharedBlobHelpers {
  static sdk::BlobId ListBlobId();
  static sdk::BlobId BlobId(const std::string& blobName);
  // A name becomes part of a path on the server.
  static bool IsLegalName(const std::string& blobName);
  static std::string AssertNoIllegalCharacters(std::string blobName);  // the name itself; throws BadArgument
};

}  // namespace game

CITY_FIELDS(SharedBlobInfo);
CITY_FIELDS(SharedBlobList);
CITY_FIELDS_BELOW(GetSharedBlobListTransactionResult, TransactionResult, 110);
