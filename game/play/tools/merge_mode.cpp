#include "game/play/tools/merge_mode.h"

#include "base/data/random.h"
#include "engine/scene/world.h"
#include "game/city/city_systems.h"
#include "game/city/planning/tool_box.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/building.h"
#include "game/data/save/player_blob.h"
#include "game/play/tools/merge_controller.h"
#include "game/play/tools/merge_handle.h"
#include "game/play/tools/refusal.h"
#include "game/shell/model_root.h"

namespace game {

base::OptText HeldNewBuildingId() {
  const MergeHandleViewModel* handle = MergeHandleViewModel::Active();
  return handle && !handle->IsMerging() && handle->Held().IsNew() ? handle->Held().Data().Id : base::OptText();
}

std::vector<StorageModel> StoredBuildings(const CitySystems& city) {
  std::vector<StorageModel> buildings;
  for (const auto& [id, owned] : city.Session.LocalBlob.Storage.Items()) {
    const int32_t placed = city.ToolBox->Placed(id);
    const bool isKnown = city.Session.ProtoDB.GetDataByTypeAndId<ProtoBuilding>(id);  // others come from newer content
    if (placed >= owned || !isKnown) continue;
    const auto data = std::make_shared<TileData>(id, base::random().between(0, TileData::kSeedLimit));
    data->Rotation = 1;
    buildings.push_back({data, placed, owned});
  }
  return buildings;
}

void MergeModeViewModel::Initialize(MergeController& screen, const CitySystems& city) {
  screen_ = screen.weak_from_this();
  attach(city);
  RefreshStorage();
}

void MergeModeViewModel::StartFrosting() {
  PlanningViewModel::StartFrosting();
  RefreshStorage();
}
void MergeModeViewModel::StopFrosting() {
  PlanningViewModel::StopFrosting();
  RefreshStorage();
}

MergeController* MergeModeViewModel::Screen() const { return static_cast<MergeController*>(screen_.lock().get()); }

bool MergeModeViewModel::ShowsStorage() const {
  return city_ && HasStorage() && city_->BuildModeModel->BuildMode.Value() == BuildModeType::STORAGE;
}

void MergeModeViewModel::RefreshStorage() {
  if (!city_) return;
  inventory_ = StoredBuildings(*city_);
  NotifyAllPropertiesChanged();
}

enum class Sites : uint8_t { Restart, KeepProgress };

static void applyAndClose(MergeController* screen, const CitySystems& city, Sites sites) {
  if (!screen || screen->IsClosing()) return;
  const BuildModeModel& plan = *city.BuildModeModel;
  const int32_t coins = city.GameboardModel->GetInventoryObservable(kCoin).Value();
  if (plan.GetPlanningCost() > std::max(0, coins))
    return ShowRefusal(ModelRoot::Instance().ShownBoard, TileCoordinates(plan.Planned().begin()->first),
                       "NotEnoughCoinFlyoff");
  screen->Apply(sites == Sites::KeepProgress);
  // Otherwise, its buttons could still place it while the screen closes.
  if (MergeHandleViewModel* handle = MergeHandleViewModel::Active(); handle && !handle->IsMerging())
    engine::destroyNow(engine::Ref<engine::SceneObject>(handle->object()));
  screen->Close();
}

void MergeModeViewModel::OnApplyButton() {
  if (city_) applyAndClose(Screen(), *city_, Sites::Restart);
}
void MergeModeViewModel::OnApplySwap() {
  if (city_) applyAndClose(Screen(), *city_, Sites::KeepProgress);
}
void MergeModeViewModel::OnCloseButton() {
  if (auto* screen = Screen()) screen->TryClose();
}

}  // namespace game
