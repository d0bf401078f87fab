// Server storage: texts by player and name. A token changes with every write, so that no client overwrites a version
// that it has not read.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "base/data/names.h"
#include "base/data/ordered.h"
#include "base/data/type.h"
#include "base/tasks/task.h"
#include "sdk/core/result.h"
#include "sdk/net/player_ids.h"

namespace sdk {

struct BlobId {
  Pid UserId;
  std::string BlobName;

  BlobId() = default;
  BlobId(Pid userId, std::string blobName) : UserId(userId), BlobName(std::move(blobName)) {}
  std::string ToString() const { return "[BlobId: UserId=" + UserId.ToString() + ", BlobName=" + BlobName + "]"; }
  friend bool operator==(const BlobId&, const BlobId&) = default;
};
inline std::string toText(const BlobId& id) { return id.ToString(); }

// The token of one stored version.
struct Cas {
  int64_t Value = 0;
  int64_t ToLong() const { return Value; }
  friend auto operator<=>(const Cas&, const Cas&) = default;
};
inline std::string toText(Cas cas) { return std::to_string(cas.Value); }

enum class StorageError : int32_t {
  Unknown = -1,
  InternalError = -2,
  AlreadyExists = -3,
  DoesNotExist = -4,  // never stored
  CasMismatch = -5,   // the token belongs to another version
  NegativeInitialValue = -6
};

enum class BlobType : int32_t { Regular, Append, Private, Increment, PrivateIncrement };

struct BlobData {
  base::OptText Blob;
  std::optional<sdk::Cas> Cas;
  bool IsBlobChanged = true;
};

using BlobDataResult = Result<BlobData, StorageError>;
using BlobDataResults = base::OrderedMap<BlobId, BlobDataResult>;  // one entry per requested blob
using MultiBlobDataResult = Result<BlobDataResults, StorageError>;
using CasResult = Result<Cas, StorageError>;
using AppendResult = Result<int64_t, StorageError>;  // the new length

class IStorageService {
 public:
  virtual ~IStorageService() = default;
  virtual base::Task<MultiBlobDataResult> GetBlobs(std::vector<BlobId> blobIds, bool isAppend = false,
                                                   bool deleteOnGet = false) = 0;
  virtual base::Task<BlobDataResult> GetBlob(BlobId blobId, BlobType type, std::optional<Cas> ifCasDiffer = {}) = 0;
  // With `cas`, the blob is only replaced if nobody has changed it since it was read. `createOnNull`: a missing one is
  // created.
  virtual base::Task<CasResult> SaveBlob(BlobId blobId, std::string blobData, std::optional<Cas> cas, bool isPrivate,
                                         std::optional<int64_t> ttl, bool createOnNull = true) = 0;
  virtual base::Task<AppendResult> AppendToBlob(BlobId blobId, std::string text, std::optional<int64_t> ttl) = 0;
  virtual base::Task<Result<StorageError>> DeleteBlob(BlobId blobId, BlobType type, std::optional<Cas> cas) = 0;
};

}  // namespace sdk

template <>
struct base::Names<sdk::BlobType> {
  using enum sdk::BlobType;
  static constexpr EnumName list[] = {{"Regular", Regular},
                                      {"Append", Append},
                                      {"Private", Private},
                                      {"Increment", Increment},
                                      {"PrivateIncrement", PrivateIncrement}};
};
template <>
struct base::Fields<sdk::Cas> {
  static constexpr Entry list[] = {field<&sdk::Cas::Value>("Value").wire(1)};
};
template <>
struct std::hash<sdk::BlobId> {
  size_t operator()(const sdk::BlobId& id) const {
    return std::hash<sdk::Pid>()(id.UserId) * 31 + std::hash<std::string>()(id.BlobName);
  }
};
