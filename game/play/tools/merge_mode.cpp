/*
 * Lists the buildings the player owns but has not placed, and passes the tray's buttons on to the
 * merge screen. Initialize stores the screen and attaches the city systems; before that, a refresh
 * does nothing. The list is rebuilt as a whole on each refresh, also when frosting starts or
 * stops, and then all bindings are notified. The screen is held weakly, so a button pressed after
 * it has gone has no effect.
 */
#include "game/play/tools/merge_mode.h"

#include "base/data/random.h"
#include "game/city/city_systems.h"
#include "game/city/planning/tool_box.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/building.h"
#include "game/data/save/player_blob.h"
#include "game/play/tools/merge_controller.h"
#include "game/play/tools/merge_handle.h"

namespace game {

base::OptText HeldNewBuildingId() {
  const MergeHandleViewModel* handle = MergeHandleViewModel::Active();
  return handle && !handle->IsMerging() && handle->Held().IsNew() ? handle->Held().Data().Id : base::OptText();
}

std::vector<StorageModel> StoredBuildings(const CitySystems& systems) {
  std::vector<StorageModel> buildings;
  for (const auto& [id, owned] : systems.Session.LocalBlob.Storage.Items()) {
    const int32_t placed = systems.ToolBox->Placed(id);
    const bool isKnown =
        systems.Session.ProtoDB.GetDataByTypeAndId<ProtoBuilding>(id);  // others come from newer content
    // With 3 owned and 2 placed there is an entry; with 3 placed there is none.
    if (placed >= owned || !isKnown) continue;
    // The seed is drawn anew on each refresh. StorageModel compares only the id and the counts, so
    // a different seed alone does not make an entry unequal.
    const auto data = std::make_shared<TileData>(id, base::random().between(0, TileData::kSeedLimit));
    data->Rotation = 1;
    buildings.push_back({data, placed, owned});
  }
  return buildings;
}

void MergeModeViewModel::Initialize(MergeController& screen, const CitySystems& systems) {
  screen_ = screen.weak_from_this();
  attach(systems);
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

// The cast holds because Initialize stores a MergeController. The returned pointer does not keep
// the screen alive, so fetch it for each use.
MergeController* MergeModeViewModel::Screen() const { return static_cast<MergeController*>(screen_.lock().get()); }

bool MergeModeViewModel::ShowsStorage() const {
  return systems_ && HasStorage() && systems_->BuildModeModel->BuildMode.Value() == BuildModeType::STORAGE;
}

void MergeModeViewModel::RefreshStorage() {
  if (!systems_) return;
  inventory_ = StoredBuildings(*systems_);
  NotifyAllPropertiesChanged();
}

void MergeModeViewModel::OnApplyButton() {
  if (auto* screen = Screen()) screen->TryApply();
}
void MergeModeViewModel::OnApplySwap() {
  if (auto* screen = Screen()) screen->TryApply(true);
}
void MergeModeViewModel::OnCloseButton() {
  if (auto* screen = Screen()) screen->TryClose();
}

}  // namespace game
