/*
 * Lets a test end a game session and start the next one on the files it left. What is in memory
 * goes with the session, while the folder, the player and the id belong to the device and carry
 * over. Faults come from the file layer, which counts its calls down to a failing one, and from a
 * power loss, which empties the save files between two sessions.
 */
#include "tests/kit/device/device.h"

#include "game/transactions/saving/flushed_copy.h"
#include "sdk/tasks/logging/config.h"

namespace kit {

using sdk::StorageError;

namespace {
// Successful steps are not logged in tests.
void logErrorsOnly() {
  using Rule = sdk::Config::LogConfig;
  static const auto config = std::make_shared<sdk::Config>(std::vector<sdk::Config::Rule>{
      std::make_shared<Rule>(true, sdk::LogLevel::Error, ".*", std::set<std::string>{"console"})});
  // Happens once in the program, so a configuration that a test sets after its first device is not
  // replaced by the next device.
  static const bool once = (sdk::Config::SetCurrent(config), true);
  static_cast<void>(once);
}
}  // namespace

base::Task<std::optional<game::PurchaseRecord>> NoServices::ValidateReceipt(sdk::Pid, std::string) {
  return base::finished(std::optional<game::PurchaseRecord>());
}
base::Task<sdk::Result<std::string, std::string>> NoServices::Impersonate(sdk::Pid) {
  return base::finished(sdk::Result<std::string, std::string>::Error("No service"));
}
base::Task<sdk::MultiBlobDataResult> NoServices::GetBlobs(std::vector<sdk::BlobId>, bool, bool) {
  return base::finished(sdk::MultiBlobDataResult::Error(StorageError::Unknown));
}
base::Task<sdk::BlobDataResult> NoServices::GetBlob(sdk::BlobId, sdk::BlobType, std::optional<sdk::Cas>) {
  return base::finished(sdk::BlobDataResult::Error(StorageError::Unknown));
}
base::Task<sdk::CasResult> NoServices::SaveBlob(sdk::BlobId, std::string, std::optional<sdk::Cas>, bool,
                                                std::optional<int64_t>, bool) {
  return base::finished(sdk::CasResult::Error(StorageError::Unknown));
}
base::Task<sdk::AppendResult> NoServices::AppendToBlob(sdk::BlobId, std::string, std::optional<int64_t>) {
  return base::finished(sdk::AppendResult::Error(StorageError::Unknown));
}
base::Task<sdk::Result<StorageError>> NoServices::DeleteBlob(sdk::BlobId, sdk::BlobType, std::optional<sdk::Cas>) {
  return base::finished(sdk::Result<StorageError>::Error(StorageError::Unknown));
}

bool FaultyFiles::Write(const std::string& path, std::string_view bytes, size_t start) {
  if (isFull) throw base::IoError(base::IoKind::NoSpace, "no space");
  // Decided before `step` changes the counter. The half is written before `step` throws, so it is
  // already in the file when the caller hears of the failure: of 10 bytes, 5 are left.
  const bool spoils = callsUntilFailure == 0 && !isDead_;
  if (spoils) SaveFiles::Write(path, bytes.substr(0, bytes.size() / 2), start);
  step();
  // A spoiled write gets here only with `reportsSuccess`; the result then tells whether the file
  // really holds the bytes.
  return spoils ? SaveFiles::Read(path).substr(start) == bytes : SaveFiles::Write(path, bytes, start);
}

void FaultyFiles::step() {
  if (isDead_) throw base::Error("gone");
  // With 2, two calls pass and the third fails, leaving -1, so that later calls pass again unless
  // the program has died.
  if (callsUntilFailure < 0 || callsUntilFailure-- > 0 || reportsSuccess) return;
  isDead_ = diesWithFailure;
  throw base::IoError(base::IoKind::NoSpace, "no space");
}

Device::Device(game::IEndpointCaller& server, const game::IProtoDatabase& db, sdk::Pid player, int64_t id)
    : player(player), id(id), server_(server), db_(db) {
  logErrorsOnly();
}

// The members are built in the order of their declaration, as each needs earlier ones. The context
// gets a plain pointer to the services, so they must outlive the session.
Device::Session::Session(Device& device)
    : context({.ClientServer = game::ClientServerType::Client,
               .AppId = "1",
               .PrimaryPid = &device.player,
               .DeviceId = &device.id,
               .ProtoDB = &device.db_,
               .Patcher = std::make_shared<game::CompositePatcher>(),
               .ExpressionContext = device.expressions,
               .ServiceLocator = device.services.get()}),
      blob(device.player.Value(), &device.db_, context.Patcher()),
      save(blob, device.folder.path(), device.files,
           device.copiesToDisk ? game::FlushedCopy::Open(device.folder.path(), game::PlayerSave::FileNames(),
                                                         std::to_string(device.powerOns_))
                               : nullptr),
      processor(context, device.server_, blob, save, "") {}

void Device::losePower() {
  // Read before the session ends and put back afterwards, so that nothing written to the copy in
  // between survives.
  const std::string copy = folder.file(game::FlushedCopy::kFileName);
  const base::OptText onDisk = base::fileExists(copy) ? base::OptText(base::readFile(copy)) : std::nullopt;
  kill();
  if (onDisk)
    base::writeFile(copy, *onDisk);
  else
    base::removeFile(copy);
  for (const std::string& name : game::PlayerSave::FileNames()) {
    if (base::fileExists(folder.file(name))) base::writeFile(folder.file(name), "");
  }
  ++powerOns_;
}

bool Device::start() {
  // The new session is built before an old one is destroyed, so without a `kill` both would use
  // the folder for a moment.
  session_ = std::make_unique<Session>(*this);
  while (!session_->processor.ReadFiles()) {
  }
  session_->save.Blob.TryLoad();
  session_->processor.ReplaceUnlessOwnedBy(player.Value());
  session_->processor.RecoverBlobIfCorruptAsync().value();
  try {
    session_->processor.InitializeLastProcessedChecksum();
    return true;
  } catch (const base::Error&) {
    session_->processor.LoadLastSyncedBlobAndRebaseAsync().value();
    return false;
  }
}

}  // namespace kit
