/*
 * The view models behind the labels and buttons around the active tool. Each gets its sources in
 * Initialize, keeps references to them and subscribes to their changes; the getters then work out
 * their values afresh whenever a binding reads them. Button presses go the other way, on to the
 * sheet or the merge handle, which do the work. The handle may be gone at any time, so it is
 * tested before use.
 */
#include "game/play/tools/tool_callouts.h"

#include <cmath>

#include "engine/scene/safely.h"
#include "game/city/city_systems.h"
#include "game/city/complaints/complaint_system.h"
#include "game/city/tools/merge_gain.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/building.h"
#include "game/play/tools/build_mode_view_model.h"
#include "game/play/tools/merge_handle.h"
#include "game/shell/short_number.h"
#include "game/shell/translate.h"
#include "game/transactions/actions/merge_tiles.h"
#include "game/view/colors/shown_palette.h"

namespace game {

// ---- remaining number

void ZoningToolViewModel::Initialize(const CitySystems& systems) {
  systems_ = &systems;
  ViewModelBase::Initialize();
}

void ZoningToolViewModel::SetState(bool isShown) {
  isShown_ = isShown;
  NotifyPropertyChanged("GetState");
  if (GetState() == State::MORE) NotifyPropertyChanged("GetAmountLeft");  // else the last number stays while it leaves
}

// This getter and the two below use the systems unchecked, so Initialize has to come first.
bool ZoningToolViewModel::ShowZoneLimits() const {
  return systems_->BuildModeModel->BuildMode.Value() == BuildModeType::ZONE;
}
int32_t ZoningToolViewModel::GetZoneCount() const {
  const BuildModeModel& plan = *systems_->BuildModeModel;
  // Count and limit both refer to the zone type chosen at the moment, so they change together with
  // the choice.
  return plan.GetZoneCount(plan.BuildZone.Value());
}
int32_t ZoningToolViewModel::GetZoneLimit() const {
  return systems_->GameboardModel->GetZoneLimit(systems_->BuildModeModel->BuildZone.Value());
}

// ---- cost of the plan

void CakeToolViewModel::Initialize(BuildModeViewModel* sheet, const IObservable<bool>* canConfirm) {
  sheet_ = engine::Ref<BuildModeViewModel>(sheet);
  canConfirm_ = canConfirm;
  // Points into the sheet, so it is valid no longer than the sheet is.
  planningCost_ = sheet ? &sheet->PlanningCost : nullptr;
  ViewModelBase::Initialize();
  // Initialize may run again with another sheet; without this, the old sources would go on
  // notifying. Either source may be null and is then left out.
  subscriptions_.end();
  if (canConfirm_)
    subscriptions_ += canConfirm_->Changed.on(engine::safely([this] { NotifyPropertyChanged("CanConfirm"); }));
  if (planningCost_)
    subscriptions_ += planningCost_->Changed.on(engine::safely([this] {
      NotifyPropertiesChanged({"GetCost", "HasCost"});
    }));
  NotifyAllPropertiesChanged();
}

void CakeToolViewModel::ConfirmButton() {
  if (sheet_) sheet_->OnApplyButton();
}

void CakeToolViewModel::onDestroyed() {
  // The handlers capture this, and what they listen to may live longer, so they have to go before
  // the object does.
  subscriptions_.end();
  ViewModelBase::onDestroyed();
}

// ---- the buttons ----------------------------------------------------------------------------------------------------

void FrostingToolViewModel::Initialize(MergeHandleViewModel& handle) {
  handle_ = handle;
  // Any of these can change several buttons and the icon, so one shared handler refreshes
  // everything.
  for (auto* ability : {&handle.canConfirm, &handle.canSwap, &handle.canRotate, &handle.canAfford, &handle.canStore,
                        &handle.canCancel, &handle.isResting})
    listen(ability->Changed, [this] { NotifyAllPropertiesChanged(); });
  ViewModelBase::Initialize();
  NotifyAllPropertiesChanged();
}

// Without a handle this and the getters below are false.
bool FrostingToolViewModel::CanConfirm() const { return handle_ && handle_->canConfirm.Value(); }
bool FrostingToolViewModel::CanSwap() const { return handle_ && handle_->canSwap.Value(); }
bool FrostingToolViewModel::CanRotate() const { return handle_ && handle_->canRotate.Value(); }
bool FrostingToolViewModel::CanAfford() const { return handle_ && handle_->canAfford.Value(); }
bool FrostingToolViewModel::CanStore() const { return handle_ && handle_->canStore.Value(); }
bool FrostingToolViewModel::CanCancel() const { return handle_ && handle_->canCancel.Value(); }

// A swap has priority. Otherwise the bulldozer warns that confirming clears what stands there.
// Held() is asked just after IsMerging() has been ruled out.
std::string FrostingToolViewModel::ConfirmIcon() const {
  if (CanSwap()) return "swap";
  return handle_ && !handle_->IsMerging() && !handle_->Held().Replaced().empty() ? "bulldozer" : "check";
}

void FrostingToolViewModel::RotateButton() {
  if (handle_) handle_->RotateButton();
}
void FrostingToolViewModel::CancelButton() {
  if (handle_) handle_->CancelButton();
}
void FrostingToolViewModel::StoreButton() {
  if (handle_) handle_->StoreButton();
}
void FrostingToolViewModel::ConfirmButton() {
  if (handle_) handle_->ConfirmButton();
}

// ---- result of a merge

void MergingToolViewModel::Initialize(const CitySystems& systems, MergeHandleViewModel& handle) {
  systems_ = &systems;
  handle_ = handle;
  const auto refresh = [this] { NotifyAllPropertiesChanged(); };
  listen(handle.numMergeTargets.Changed, refresh);
  listen(handle.isHoveringAndCanMerge.Changed, refresh);
  ViewModelBase::Initialize();
  NotifyAllPropertiesChanged();
}

int32_t MergingToolViewModel::GetNumTargets() const { return handle_ ? handle_->numMergeTargets.Value() : 0; }

MergingToolViewModel::CanAffordState MergingToolViewModel::GetCanAffordState() const {
  const int32_t targets = GetNumTargets();
  // One or two targets count as ONE, three or more as MANY.
  return targets < 1 ? CanAffordState::NONE : targets < 3 ? CanAffordState::ONE : CanAffordState::MANY;
}

// The gate for the getters below: while a merge is running or the handle is gone there is no held
// building to ask, and they fall back to empty values.
const ProtoBuilding* MergingToolViewModel::heldBuilding() const {
  if (!handle_ || handle_->IsMerging()) return nullptr;
  return &handle_->Held().Data().Building(systems_->Session.ProtoDB);
}

int32_t MergingToolViewModel::GetUpgradeCost() const {
  const ProtoBuilding* building = heldBuilding();
  if (!building) return 0;
  // With nothing to merge with, the price is that of upgrading the building by itself; with
  // targets it is that of the merge.
  return GetNumTargets() < 1 ? building->GetUpgradeCost(systems_->Session.ProtoDB, systems_->Session.LocalBlob)
                             : handle_->Held().MergeCost();
}

std::string MergingToolViewModel::GetBuilding() const {
  const ProtoBuilding* building = heldBuilding();
  return building ? building->id : "";
}

std::string MergingToolViewModel::GetBetter() const {
  const ProtoBuilding* building = heldBuilding();
  return building ? building->ConstructionData.UpgradeTo : "";
}

std::string MergingToolViewModel::GetPalette() const {
  // A new building has no tile of origin whose palette could be looked up.
  if (!heldBuilding() || handle_->Held().IsNew()) return "";
  return ShownPaletteId(systems_->Session.ProtoDB, *systems_->GameboardModel, *systems_->BuildModeModel,
                        handle_->Held().Origin());
}

int32_t MergingToolViewModel::GetSeed() const { return heldBuilding() ? handle_->Held().Data().Seed : 0; }

// Taken from the tile at the target, not from the held building, as is the palette below. An empty
// tile gives 0.
int32_t MergingToolViewModel::GetBetterSeed() const {
  if (!heldBuilding()) return 0;
  const TilePtr tileData = systems_->GameboardModel->Get(handle_->Held().Target());
  return tileData ? tileData->Seed : 0;
}

std::string MergingToolViewModel::GetBetterPalette() const {
  if (!heldBuilding()) return "";
  const TilePtr tileData = systems_->GameboardModel->Get(handle_->Held().Target());
  return tileData ? tileData->PaletteId.value_or("") : "";
}

// Tells whether the number of results is worth showing; GetResult writes it, such as ×2.
bool MergingToolViewModel::MakesMany() const { return MergeYield::Of(GetNumTargets()).results > 1; }

std::string MergingToolViewModel::GetResult() const {
  return "×" + std::to_string(MergeYield::Of(GetNumTargets()).results);
}

// ---- the building below

void MergePanelViewModel::Initialize(const CitySystems& systems, MergeHandleViewModel& handle, TileCoordinates tile) {
  systems_ = &systems;
  mergeHandle_ = handle;
  mergeCoords_ = tile;
  // Of the values here, the promise depends on the number of targets; the others follow from the
  // tile, which stays the same.
  listen(handle.numMergeTargets.Changed, [this] { NotifyPropertyChanged("GetPromise"); });
  ViewModelBase::Initialize();
  NotifyAllPropertiesChanged();
}

TilePtr MergePanelViewModel::GetMergeData() const {
  return systems_ ? systems_->GameboardModel->Get(mergeCoords_) : nullptr;
}
// Looked up again on each call, so if the tile is cleared meanwhile, the getters below give their
// fallbacks instead of using old data.
const ProtoBuilding* MergePanelViewModel::building() const {
  const TilePtr tileData = GetMergeData();
  return tileData ? &tileData->Building(systems_->Session.ProtoDB) : nullptr;
}
std::string MergePanelViewModel::GetTypeName() const {
  return building() ? Capitalized(T("Dialogs", building()->id + "_name")) : "";
}
std::string MergePanelViewModel::GetNextName() const {
  const ProtoBuilding* next = building() ? building()->GetUpgradeTo(systems_->Session.ProtoDB) : nullptr;
  // A building with nothing to upgrade to shows its own name.
  return next ? Capitalized(T("Dialogs", next->id + "_name")) : GetTypeName();
}
int32_t MergePanelViewModel::GetDensity() const {
  // Counted from 1 for the player: level 0 is shown as 1, which is also the answer without a
  // building.
  return building() ? building()->Level(systems_->Session.ProtoDB) + 1 : 1;
}
int32_t MergePanelViewModel::GetUpgradeCost() const {
  return building() ? building()->GetUpgradeCost(systems_->Session.ProtoDB, *systems_->GameboardModel->Blob()) : 0;
}

// Picks the sentence by urgency: a missing road first, then what the merge gains or loses, and the
// plain text if there is nothing to tell or no held building.
std::string MergePanelViewModel::GetPromise() const {
  const auto level = std::pair("next", base::Any(static_cast<double>(GetNextDensity())));
  if (mergeHandle_ && !mergeHandle_->IsMerging() && building()) {
    std::vector<int32_t> group = mergeHandle_->Held().MergeTargets();
    if (group.empty())
      group = {mergeCoords_.index, mergeHandle_->Held().Origin().index};  // while the player cannot pay
    const IProtoDatabase& db = systems_->Session.ProtoDB;
    const MergeAdvice advice = AdviseMerge(db, *systems_->GameboardModel, *systems_->CitySimFast, group);
    // A carried twin skips the warning about the road.
    if (!advice.carriesTwin && IsCutOff(db, *systems_->GameboardModel, mergeCoords_))
      return T("Dialogs", "MergePanelNoRoad", {level});
    // No forecast and a gain of 0 are treated alike: both lead to the plain text.
    if (advice.gain.value_or(0) != 0) {
      const MergeYield yield = MergeYield::Of(static_cast<int32_t>(group.size()));
      // Plots that become empty: three buildings merged into one free 2 and get the plural text,
      // two merged into one free 1 and get the singular.
      const int32_t freed = yield.merged - yield.results;
      // The order matters: a twin comes before a loss, and a loss before the freed plots.
      const char* key = advice.carriesTwin ? "MergePanelTwin"
                        : *advice.gain < 0 ? "MergePanelLoss"
                        : freed > 1        ? "MergePanelPlots"
                                           : "MergePanelPlot";
      // The sign is dropped because a loss has a sentence of its own.
      const std::string sum = base::toText(RoundNumber(std::abs(*advice.gain)), "N0", PlayersCulture());
      return T("Dialogs", key, {level, {"gain", base::Any(sum)}, {"plots", base::Any(freed)}});
    }
  }
  return T("Dialogs", "MergePanel", {{"name", base::Any(GetNextName())}, level});
}

void MergePanelViewModel::OnUpgradButtonPressed() {
  // While the handle should carry the twin, a press does nothing here.
  if (mergeHandle_ && !mergeHandle_->ShouldCarryTwin()) mergeHandle_->MergeButton();
}

}  // namespace game
