// A player's device: a folder of save files and the session that runs on it. `start` after `kill` is the next start of
// the game.
#pragma once

#include <map>
#include <optional>

#include "base/io/files.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/save/player_blob.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/transactions/processor/services.h"
#include "tests/kit/place.h"

namespace kit {

// Services that know nothing, for sessions that need none.
class NoServices : public game::IServiceLocator, public sdk::IStorageService {
 public:
  IStorageService& Storage() override { return *this; }
  base::Task<std::optional<bool>> ContainsProfanity(std::string, std::string) override {
    return base::finished(std::optional<bool>());
  }
  base::Task<std::optional<game::PurchaseRecord>> ValidateReceipt(sdk::Pid, std::string) override;
  base::Task<sdk::Result<std::string, std::string>> Impersonate(sdk::Pid) override;
  void Track(std::string event, std::string, base::Value) override { tracked.push_back(std::move(event)); }
  base::Task<sdk::MultiBlobDataResult> GetBlobs(std::vector<sdk::BlobId> blobIds, bool isAppend,
                                                bool deleteOnGet) override;
  base::Task<sdk::BlobDataResult> GetBlob(sdk::BlobId blobId, sdk::BlobType type,
                                          std::optional<sdk::Cas> ifCasDiffer) override;
  base::Task<sdk::CasResult> SaveBlob(sdk::BlobId blobId, std::string blobData, std::optional<sdk::Cas> cas,
                                      bool isPrivate, std::optional<int64_t> ttl, bool createOnNull) override;
  base::Task<sdk::AppendResult> AppendToBlob(sdk::BlobId blobId, std::string text, std::optional<int64_t> ttl) override;
  base::Task<sdk::Result<sdk::StorageError>> DeleteBlob(sdk::BlobId blobId, sdk::BlobType type,
                                                        std::optional<sdk::Cas> cas) override;

  std::vector<std::string> tracked;
};

// A disk that fails one call, or on which the program dies. A failed write leaves half of its bytes; with
// `reportsSuccess` that is not reported.
class FaultyFiles final : public game::SaveFiles {
 public:
  int callsUntilFailure = -1;    // until one fails; below 0: never
  bool diesWithFailure = false;  // and all later calls fail
  bool reportsSuccess = false;   // even after a failed write
  bool isFull = false;           // nothing can be written
  int failingReads = 0;          // number of reads that fail, as if the device had no file handles left
  bool isDead() const { return isDead_; }

  bool Exists(const std::string& path) override { return step(), SaveFiles::Exists(path); }
  std::string Read(const std::string& path) override {
    if (failingReads > 0 && failingReads--) throw base::IoError(base::IoKind::Other, "too many open files");
    return step(), SaveFiles::Read(path);
  }
  bool Write(const std::string& path, std::string_view bytes, size_t start) override;
  void Rename(const std::string& from, const std::string& to) override { step(), SaveFiles::Rename(from, to); }
  void Remove(const std::string& path) override { step(), SaveFiles::Remove(path); }

 private:
  void step();
  bool isDead_ = false;
};

// For long runs, as a disk would take most of the time.
class FilesInMemory final : public game::SaveFiles {
 public:
  bool Exists(const std::string& path) override { return files_.contains(path); }
  std::string Read(const std::string& path) override { return files_.at(path); }
  bool Write(const std::string& path, std::string_view bytes, size_t start) override {
    files_[path].replace(start, std::string::npos, bytes);
    return true;
  }
  void Rename(const std::string& from, const std::string& to) override { files_[to] = std::move(files_.at(from)); }
  void Remove(const std::string& path) override { files_.erase(path); }

 private:
  std::map<std::string, std::string> files_;
};

class Device {
 public:
  Device(game::IEndpointCaller& server, const game::IProtoDatabase& db, sdk::Pid player, int64_t id = 0);

  // Loads the save as the game does at its start. False if save and pending actions did not match.
  bool start();
  void kill() { session_.reset(); }
  // Loses everything that the system has not yet written to the disk.
  void losePower();

  game::PlayerBlob& blob() { return session_->blob; }
  game::ClientTransactionProcessor& processor() { return session_->processor; }
  template <class T, class... A>
  game::TransactionResultPtr run(A&&... arguments) {
    return processor().CommitAsync(std::make_shared<T>(std::forward<A>(arguments)...)).value();
  }
  void place(game::TileCoordinates tile, const std::string& building, std::optional<int> secondsToGo = {}) {
    kit::place(processor(), tile, building, secondsToGo);
  }

  game::Observable<sdk::Pid> player;
  game::Observable<int64_t> id;
  base::TempFolder folder;
  std::shared_ptr<game::SaveFiles> files = std::make_shared<game::SaveFiles>();
  bool copiesToDisk = false;
  std::shared_ptr<game::IServiceLocator> services = std::make_shared<NoServices>();
  game::ProtoExpressionBaseEvalContext* expressions = nullptr;

 private:
  struct Session {
    explicit Session(Device& device);
    game::TransactionContext context;
    game::PlayerBlob blob;
    game::PlayerSave save;
    game::ClientTransactionProcessor processor;
  };
  game::IEndpointCaller& server_;
  const game::IProtoDatabase& db_;
  int powerOns_ = 1;
  std::unique_ptr<Session> session_;
};

}  // namespace kit
