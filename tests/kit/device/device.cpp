#include "tests/kit/device/device.h"

namespace kit {

using sdk::StorageError;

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
                                                std::optional<int32_t>, bool) {
  return base::finished(sdk::CasResult::Error(StorageError::Unknown));
}
base::Task<sdk::AppendResult> NoServices::AppendToBlob(sdk::BlobId, std::string, std::optional<int32_t>) {
  return base::finished(sdk::AppendResult::Error(StorageError::Unknown));
}
base::Task<sdk::Result<StorageError>> NoServices::DeleteBlob(sdk::BlobId, sdk::BlobType, std::optional<sdk::Cas>) {
  return base::finished(sdk::Result<StorageError>::Error(StorageError::Unknown));
}

Device::Device(game::IEndpointCaller& server, const game::IProtoDatabase& definitions, sdk::Pid player, int64_t id)
    : Player(player), Id(id), server_(server), definitions_(definitions) {}

Device::Session::Session(Device& device)
    : context({.ClientServer = game::ClientServerType::Client,
               .AppId = "1",
               .PrimaryPid = &device.Player,
               .DeviceId = &device.Id,
               .ProtoDB = &device.definitions_,
               .Patcher = std::make_shared<game::CompositePatcher>(),
               .ExpressionContext = device.Expressions,
               .ServiceLocator = &device.Services}),
      blob(device.Player.Value(), &device.definitions_, context.Patcher()),
      save(blob, device.Folder.path(), device.Files),
      processor(context, device.server_, blob, save, "") {}

bool Device::Start() {
  session_ = std::make_unique<Session>(*this);
  session_->save.Blob.TryLoad();
  session_->processor.RecoverBlobIfCorruptAsync().value();
  try {
    session_->processor.InitializeLastProcessedChecksum();
    return true;
  } catch (const base::Error&) {
    return false;
  }
}

}  // namespace kit
