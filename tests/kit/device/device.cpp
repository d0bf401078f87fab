#include "tests/kit/device/device.h"

#include "game/transactions/saving/flushed_copy.h"
#include "sdk/tasks/logging/config.h"

namespace kit {

using sdk::StorageError;

namespace {
// Successful steps are not logged in tests.
void onlyTrouble() {
  using Rule = sdk::Config::LogConfig;
  static const auto config = std::make_shared<sdk::Config>(std::vector<sdk::Config::Rule>{
      std::make_shared<Rule>(true, sdk::LogLevel::Error, ".*", std::set<std::string>{"console"})});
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

bool ShakyFiles::Write(const std::string& path, std::string_view bytes, size_t start) {
  if (Full) throw base::IoError(base::IoKind::NoSpace, "no space");
  const bool spoils = Left == 0 && !dead_;
  if (spoils) SaveFiles::Write(path, bytes.substr(0, bytes.size() / 2), start);
  step();
  return spoils ? SaveFiles::Read(path).substr(start) == bytes : SaveFiles::Write(path, bytes, start);
}

void ShakyFiles::step() {
  if (dead_) throw base::Error("gone");
  if (Left < 0 || Left-- > 0 || Lies) return;
  dead_ = Dies;
  throw base::IoError(base::IoKind::NoSpace, "no space");
}

Device::Device(game::IEndpointCaller& server, const game::IProtoDatabase& definitions, sdk::Pid player, int64_t id)
    : Player(player), Id(id), server_(server), definitions_(definitions) {
  onlyTrouble();
}

Device::Session::Session(Device& device)
    : context({.ClientServer = game::ClientServerType::Client,
               .AppId = "1",
               .PrimaryPid = &device.Player,
               .DeviceId = &device.Id,
               .ProtoDB = &device.definitions_,
               .Patcher = std::make_shared<game::CompositePatcher>(),
               .ExpressionContext = device.Expressions,
               .ServiceLocator = device.Services.get()}),
      blob(device.Player.Value(), &device.definitions_, context.Patcher()),
      save(blob, device.Folder.path(), device.Files,
           device.CopiesToDisk ? game::FlushedCopy::In(device.Folder.path(), game::PlayerSave::FileNames(),
                                                       std::to_string(device.powerOns_))
                               : nullptr),
      processor(context, device.server_, blob, save, "") {}

void Device::LosePower() {
  const std::string copy = Folder.file(game::FlushedCopy::kFileName);
  const base::OptText onDisk = base::fileExists(copy) ? base::OptText(base::readFile(copy)) : std::nullopt;
  Kill();
  if (onDisk)
    base::writeFile(copy, *onDisk);
  else
    base::removeFile(copy);
  for (const std::string& name : game::PlayerSave::FileNames()) {
    if (base::fileExists(Folder.file(name))) base::writeFile(Folder.file(name), "");
  }
  ++powerOns_;
}

bool Device::Start() {
  session_ = std::make_unique<Session>(*this);
  while (!session_->processor.ReadFiles()) {
  }
  session_->save.Blob.TryLoad();
  session_->processor.GiveWayTo(Player.Value());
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
