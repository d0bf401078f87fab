#include "game/shell/model_root.h"

#include "base/data/json.h"
#include "game/data/expressions/simple_functions.h"
#include "sdk/tasks/logging/log.h"

namespace game {

using Log = sdk::Log<ModelRoot>;

ModelRoot::ModelRoot(ProtoDatabase& protoDB, ClientPackages& packages, engine::SceneObject& host,
                     const std::string& folder)
    : ProtoDB(protoDB),
      Blob(sdk::Pid(), &protoDB, nullptr),
      packages_(packages),
      host_(host),
      patcher_(std::make_shared<CompositePatcher>()),
      context_({.ClientServer = ClientServerType::Client,
                .AppId = ClientPackages::AppId,
                .PrimaryPid = &packages.Pid,
                .DeviceId = &packages.AuthCredentialsDeviceId,
                .ProtoDB = &protoDB,
                .Patcher = patcher_,
                .ExpressionContext = &expressions_,
                .ServiceLocator = &packages}),
      flushed_(FlushedCopy::In(folder, PlayerSave::FileNames())),
      save_(Blob, folder, std::make_shared<SaveFiles>(), flushed_),
      server_(packages.Client(), ClientPackages::BaseEndpointURL),
      Processor(context_, server_, Blob, save_, ""),
      GameboardModel(protoDB, *this),
      BuildModeModel(protoDB, GameboardModel, *this),
      RoutingSystem(protoDB, GameboardModel, *this),
      HappinessSystem(protoDB, GameboardModel, *this),
      LandSubdivisionSystem(protoDB, GameboardModel, *this),
      CitySimFast(protoDB, GameboardModel, RoutingSystem, HappinessSystem, *this),
      CitySim(protoDB, GameboardModel, RoutingSystem, CitySimFast, *this) {
  TransactionExpressionFunctionRegistry::RegisterFunctions(*expressions_.FunctionTable);
  variants_ = Processor.Variants.Changed.on([this] { applyVariants(); });
  applyVariants();
}

ModelRoot::~ModelRoot() = default;

void ModelRoot::Update(float seconds) {
  RealtimeScheduler.Update();
  CitySim.Update(seconds);
  CitySimFast.Update();
}

void ModelRoot::OnPaused(bool paused) {
  if (paused) return flushed_->Flush();
  if (GameboardModel.City()) GameboardModel.BankGoldOffline();
}

// The server chooses the player's experiments; they change the definitions.
void ModelRoot::applyVariants() {
  const base::OptText& variants = Processor.Variants.Value();
  Log::Info("Applying experiments: {0}", variants.value_or(""));
  if (!variants || variants->empty()) return ProtoDB.RestoreOriginalOverrideValues();
  try {
    const base::Value chosen = base::parseJson(*variants);
    if (!chosen.isMap()) throw base::BadFormat("The variants are no JSON object.");
    ProtoDB.ApplyOverrides(chosen);
  } catch (const base::Error& error) {
    Log::Error("Failed to apply experiment variants: {0}", error.message());
  }
}

}  // namespace game
