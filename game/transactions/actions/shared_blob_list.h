// The names of the saves that developers have stored on the server.
#pragma once

#include <algorithm>

#include "game/data/wire/message.h"
#include "game/transactions/actions/action.h"
#include "game/transactions/processor/stored_blobs.h"

namespace game {

struct SharedBlobInfo {
  base::OptText BlobName;
};

struct SharedBlobList {
  std::vector<SharedBlobInfo> Blobs;

  std::string ToString() const;
  auto find(const std::string& name) const {
    return std::find_if(Blobs.begin(), Blobs.end(), [&](const SharedBlobInfo& blob) { return blob.BlobName == name; });
  }
};

struct GetSharedBlobListTransactionResult final : TransactionResult {
  std::optional<game::SharedBlobList> SharedBlobList;

  using TransactionResult::TransactionResult;
  std::string ToString() const override;
};

using SharedBlobListBlob = ProtobufRegularBlob<SharedBlobList>;

struct SharedBlobHelpers {
  static constexpr std::string_view IllegalCharacters = "/";
  static inline const sdk::Pid SharedPid{int64_t{1}};  // owner of the shared saves
  static sdk::BlobId ListBlobId();
  static sdk::BlobId BlobId(const std::string& blobName);
  // A name becomes part of a path on the server.
  static bool IsLegalName(const std::string& blobName);
  static std::string AssertNoIllegalCharacters(std::string blobName);  // returns the name or throws BadArgument
};

}  // namespace game

CITY_FIELDS(SharedBlobInfo);
CITY_FIELDS(SharedBlobList);
CITY_FIELDS_DERIVED(GetSharedBlobListTransactionResult, TransactionResult, 110);
