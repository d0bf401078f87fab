// The client of the server storage. Every call is a single request, without caching, retries or splitting.
//
//   const auto reading = storage->GetBlob({player, "user"}, BlobType::Regular, {});
//   const BlobDataResult save = co_await reading;      // a blob that was never stored: DoesNotExist
//
// A call for many blobs may succeed as a whole and still have a separate result for each.
#pragma once

#include "sdk/services/call.h"
#include "sdk/services/package.h"
#include "sdk/services/storage/storage_service.h"

namespace sdk {

struct StorageStatusCode {
  static constexpr std::string_view NotModified = "1.1";  // unchanged since the given version
};

using IncrementResult = Result<std::optional<int64_t>, StorageError>;  // the new value
using MultiCasResult = Result<base::OrderedMap<BlobId, CasResult>, StorageError>;
using MultiAppendResult = Result<base::OrderedMap<BlobId, AppendResult>, StorageError>;
using MultiIncrementResult = Result<base::OrderedMap<BlobId, IncrementResult>, StorageError>;

class StorageServiceBase : public IStorageService {
 public:
  using Ttl = std::optional<int64_t>;  // in seconds; empty: unlimited
  using Pids = std::vector<Pid>;
  using IStorageService::GetBlobs;

  virtual Task<CasResult> CreateBlob(BlobId blobId, BlobType type, std::string blobData, Ttl ttl) = 0;
  virtual Task<CasResult> GetBlobCas(BlobId blobId, BlobType type) = 0;
  virtual Task<MultiCasResult> GetBlobsCas(std::vector<BlobId> blobIds, bool isAppend) = 0;

  // These read the blob of this name for many players.
  virtual Task<MultiBlobDataResult> GetBlobs(Pids pids, std::string blobName, bool isAppend,
                                             bool deleteOnGet = false) = 0;
  virtual Task<MultiCasResult> GetBlobsCas(Pids pids, std::string blobName, bool isAppend) = 0;
  // Appends the same text for all, or one for each.
  virtual Task<MultiAppendResult> AppendToBlobs(std::string blobName, Pids pids, std::vector<std::string> blobData,
                                                bool deleteOnGet = false) = 0;

  // Counters on the server.
  virtual Task<Result<StorageError>> CreateIncrementBlob(BlobId blobId, int32_t value, Ttl ttl) = 0;
  virtual Task<IncrementResult> IncrementBlob(BlobId blobId, int32_t value, bool returnNewValue, Ttl ttl,
                                              bool createOnNull = true) = 0;
  virtual Task<MultiIncrementResult> IncrementBlobs(Pids pids, std::string blobName, std::vector<int32_t> values) = 0;
  virtual Task<MultiIncrementResult> GetIncrementBlobs(Pids pids, std::string blobName) = 0;
  virtual Task<MultiIncrementResult> GetIncrementBlobs(std::vector<BlobId> blobIds) = 0;
};

class StorageService final : public StorageServiceBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.Storage.StorageService";
  explicit StorageService(ServiceClientPtr client) : client_(std::move(client)) {}

  Task<BlobDataResult> GetBlob(BlobId blobId, BlobType type, std::optional<Cas> ifCasDiffer) override;
  Task<CasResult> SaveBlob(BlobId blobId, std::string blobData, std::optional<Cas> cas, bool isPrivate, Ttl ttl,
                           bool createOnNull) override;
  Task<AppendResult> AppendToBlob(BlobId blobId, std::string text, Ttl ttl) override;
  Task<Result<StorageError>> DeleteBlob(BlobId blobId, BlobType type, std::optional<Cas> cas) override;
  Task<MultiBlobDataResult> GetBlobs(std::vector<BlobId> blobIds, bool isAppend, bool deleteOnGet) override;
  Task<CasResult> CreateBlob(BlobId blobId, BlobType type, std::string blobData, Ttl ttl) override;
  Task<CasResult> GetBlobCas(BlobId blobId, BlobType type) override;
  Task<MultiCasResult> GetBlobsCas(std::vector<BlobId> blobIds, bool isAppend) override;
  Task<MultiBlobDataResult> GetBlobs(Pids pids, std::string blobName, bool isAppend, bool deleteOnGet) override;
  Task<MultiCasResult> GetBlobsCas(Pids pids, std::string blobName, bool isAppend) override;
  Task<MultiAppendResult> AppendToBlobs(std::string blobName, Pids pids, std::vector<std::string> blobData,
                                        bool deleteOnGet) override;
  Task<Result<StorageError>> CreateIncrementBlob(BlobId blobId, int32_t value, Ttl ttl) override;
  Task<IncrementResult> IncrementBlob(BlobId blobId, int32_t value, bool returnNewValue, Ttl ttl,
                                      bool createOnNull) override;
  Task<MultiIncrementResult> IncrementBlobs(Pids pids, std::string blobName, std::vector<int32_t> values) override;
  Task<MultiIncrementResult> GetIncrementBlobs(Pids pids, std::string blobName) override;
  Task<MultiIncrementResult> GetIncrementBlobs(std::vector<BlobId> blobIds) override;

 private:
  template <class T>
  using ReadEntry = std::function<T(const base::Value& entry)>;  // throws if the entry is incomplete
  using Request = ServiceOperation<StorageError>;
  Request newRequest(WebMethod method, const BlobId& blobId, BlobType type) const;
  Request newBatchRequest(bool isAppend) const;  // blobs with different names
  Request newBatchRequest(const char* kind, const std::string& blobName,
                          const char* operation) const;  // one name, many players
  template <class T>
  Task<Result<T, StorageError>> sendOne(BlobId blobId, StorageError otherwise, const Request& request,
                                        ReadEntry<T> read);
  template <class T>
  Task<Result<base::OrderedMap<BlobId, Result<T, StorageError>>, StorageError>> sendMany(std::vector<BlobId> blobIds,
                                                                                         const Request& request,
                                                                                         ReadEntry<T> read);

  const ServiceClientPtr client_;
};

using StoragePackageBase = ServicePackageBase<StorageServiceBase>;
using StoragePackage = ServicePackage<StorageServiceBase, StorageService>;

}  // namespace sdk
