/*
 * Feeds the toolbox sheet and its tool cells with texts, counts and states, and passes their taps
 * on. The sheet recomputes its values from the city's models whenever coins, quest limits or the
 * plan change, and its buttons reach the controller through screen(), which may refuse. Once a
 * plan is paid, the sheet's state is frozen and refreshes stop. The cells work apart from the
 * sheet: they listen to the models themselves and choose a tool through the HUD.
 */
#include "game/play/tools/build_mode_view_model.h"

#include "base/text/format.h"
#include "engine/scene/object.h"
#include "game/city/city_systems.h"
#include "game/city/planning/tool_box.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/building.h"
#include "game/data/save/player_blob.h"
#include "game/play/hud/hud_root.h"
#include "game/play/quests/quest_hints.h"
#include "game/play/tools/build_all_controller.h"
#include "game/play/tools/build_tip.h"
#include "game/play/tools/planning_view_model.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/shell/translate.h"
#include "game/ui/binding/binder.h"
#include "game/ui/motion/motions.h"
#include "game/ui/widgets/tooltip.h"

namespace game {

namespace {
// Serves twice: GetToolIcon looks up icons here, and GetPlanned lists zones in this order. A zone
// without an entry gets no icon and no mention in the plan.
constexpr std::pair<ZoneType, const char*> kIcons[] = {{ZoneType::ROAD, "road"},
                                                       {ZoneType::HOME, "home"},
                                                       {ZoneType::SHOP, "shop"},
                                                       {ZoneType::OFFICE, "office"},
                                                       {ZoneType::FACTORY, "factory"}};
}  // namespace

// Null while a question covers the tools: their buttons that work in every lesson would answer behind it, too.
BuildAllController* BuildModeViewModel::screen() const {
  // The cast holds because Initialize, the one place that sets screen_, takes a
  // BuildAllController. If the controller is gone, lock() gives null and so does this.
  const auto controller = screen_.lock();
  return controller.get() == ToDoList::Instance().Controller() ? static_cast<BuildAllController*>(controller.get())
                                                               : nullptr;
}

void BuildModeViewModel::Initialize(BuildAllController& screen, const CitySystems& systems) {
  // Held weakly, so the sheet does not keep its controller alive.
  screen_ = screen.weak_from_this();
  listen(systems.GameboardModel->GetInventoryObservable(kCoin).Changed, [this] { changed(); });
  if (QuestHints* hints = QuestHints::Instance()) listen(hints->LimitChanged, [this] { changed(); });
  attach(systems);
}

// GetState runs before the assignment, so it reads the live state the first time; a second call
// with true keeps the state already frozen. False returns to live values.
void BuildModeViewModel::ShowPaidPlan(bool on) { stateWhenPaid_ = on ? std::optional(GetState()) : std::nullopt; }

void BuildModeViewModel::changed() {
  // After payment, a change of coins or limits must not redraw the plan that was just paid.
  if (IsPaid()) return;
  PlanningViewModel::changed();
  NotifyPropertiesChanged({"GetZoneCount", "GetZoneLimit", "AtZoneLimit", "GetPlanned", "GetMissing", "CannotAfford"});
}

BuildModeViewModel::Page BuildModeViewModel::GetPage() const {
  return GetSelectedTool() == BuildModeType::NONE ? Page::TOOLS : Page::PLAN;
}

// The frozen state wins over everything, even over a waiting quest. Otherwise such a quest makes
// the plan count as UNCHANGED, whatever is on the board.
PlanningViewModel::State BuildModeViewModel::GetState() const {
  if (stateWhenPaid_) return *stateWhenPaid_;
  const QuestHints* hints = QuestHints::Instance();  // if a quest asked for the plan, only the complete plan counts
  return hints && hints->EnabledUI() && hints->IsQuestWaitingForGameboardInteraction() ? State::UNCHANGED
                                                                                       : PlanningViewModel::GetState();
}

int32_t BuildModeViewModel::GetZoneCost() const {
  return systems_ ? systems_->ToolBox->CakeCost(GetSelectedZone()) : 0;
}

int32_t BuildModeViewModel::GetMissing() const {
  if (!systems_) return 0;
  // A cost of 120 with 100 coins gives 20; with 150 coins the difference is -30 and becomes 0,
  // which CannotAfford reads as affordable.
  return std::max(0, GetCost() - systems_->GameboardModel->GetInventoryObservable(kCoin).Value());
}

std::string BuildModeViewModel::GetSelectedModeColor() const {
  const auto color = [this]() -> engine::Color32 {
    if (GetSelectedTool() == BuildModeType::ERASE) return EraseModeColor;
    if (GetSelectedTool() == BuildModeType::ROAD) return RoadModeColor;
    if (GetSelectedTool() != BuildModeType::ZONE) return {0, 0, 0, 255};
    switch (GetSelectedZone()) {
      case ZoneType::HOME:
        return HomeModeColor;
      case ZoneType::SHOP:
        return ShopModeColor;
      case ZoneType::OFFICE:
        return OfficeModeColor;
      case ZoneType::FACTORY:
        return FactoryModeColor;
      default:
        return {0, 0, 0, 255};
    }
  }();
  // Six hex digits and the closing zero fill the 7 bytes exactly. Alpha is left out: 242, 105, 79
  // becomes "F2694F".
  char text[7];
  std::snprintf(text, sizeof text, "%02X%02X%02X", color.r, color.g, color.b);
  return text;
}

// Erasing and roads are settled by the tool, since the selected zone says nothing about them;
// other tools go by the zone.
std::string BuildModeViewModel::GetToolIcon() const {
  if (GetSelectedTool() == BuildModeType::ERASE) return "bulldozer";
  const ZoneType zone = GetSelectedTool() == BuildModeType::ROAD ? ZoneType::ROAD : GetSelectedZone();
  for (const auto& [type, icon] : kIcons) {
    if (type == zone) return icon;
  }
  return "";
}

// Asks the plan's model, whereas BuildToolCell::GetCount asks the gameboard, so the two need not
// agree while a plan is open.
int32_t BuildModeViewModel::GetZoneCount() const {
  return systems_ ? systems_->BuildModeModel->GetZoneCount(GetSelectedZone()) : 0;
}
int32_t BuildModeViewModel::GetZoneLimit() const {
  return systems_ ? systems_->GameboardModel->GetZoneLimit(GetSelectedZone()) : 0;
}

std::string BuildModeViewModel::GetPlanned() const {
  std::string text;
  if (!systems_) return text;
  // Zero counts add nothing, not even a comma, so callers can pass every kind unchecked.
  const auto add = [&](int32_t count, const std::string& kind) {
    if (count == 0) return;
    if (!text.empty()) text += ", ";
    text += T("Dialogs", "BuildModePlanned",
              {{"num", base::Any(count)}, {"things", base::Any(TK("Dialogs", "BuildModePlanned" + kind, count))}});
  };
  int32_t cleared = 0, stored = 0;
  std::unordered_map<ZoneType, int32_t> counts;
  for (const auto& [tileIndex, tileData] : systems_->BuildModeModel->Planned()) {
    const TilePtr before = systems_->GameboardModel->Get(tileIndex);
    // Only the tile with Offset O speaks for a building, so a home on four tiles counts once.
    // Tiles planned just as they already stand are no change and are skipped.
    if (tileData->Offset != TileReference::O || BuildModeModel::AreTilesEqual(*tileData, before.get())) continue;
    const ZoneType zone = tileData->ZoneType(systems_->Session.ProtoDB);
    if (zone != ZoneType::EMPTY)
      ++counts[zone];
    else if (before && before->ZoneType(systems_->Session.ProtoDB) == ZoneType::FROSTING)
      stored += before->Offset == TileReference::O;  // one building, however many plots it covers
    else
      ++cleared;
  }
  // The table sets the order, not the board: 5 homes and 2 roads are listed with the roads first.
  // Cleared and stored things follow at the end.
  for (const auto& [zone, icon] : kIcons) add(counts[zone], ZoneTextName(base::nameOf(zone)));
  add(cleared, "Erase");
  add(stored, "Stored");
  return text;
}

void BuildModeViewModel::ShowCannotAfford() {
  RaiseAudio("No");
  // The sheet must contain an object named "Missing"; the Swells on it is optional.
  if (auto* label = object().find("Missing")->get<Swells>()) label->Swell();
}

void BuildModeViewModel::OnApplyButton() {
  // The check for payment keeps a second tap from applying the plan again while the paid sheet is
  // still shown.
  if (auto* controller = screen(); controller && !IsPaid()) controller->Apply();
}
void BuildModeViewModel::OnApplySwap() {
  if (auto* controller = screen(); controller && !IsPaid()) controller->Apply(true);
}
// Never reaches the controller: it only answers with a sound and points to the tip.
void BuildModeViewModel::OnNothingPlanned() {
  RaiseAudio("No");
  BuildTipViewModel::Highlight();
}
void BuildModeViewModel::OnCloseButton() {
  if (auto* controller = screen()) controller->TryClose();
}
void BuildModeViewModel::OnUndoButton() {
  if (auto* controller = screen()) controller->Undo();
}
void BuildModeViewModel::OnToolsButton() {
  if (auto* controller = screen()) controller->TrySwitchTools(std::nullopt);
}

// ---- the tools

void BuildToolCell::onStarted() {
  // Set first, because the listeners below and all getters depend on it. Without a root the cell
  // still starts, with fallback values such as an empty count and a cost of 0.
  root_ = ModelRoot::Current();
  Initialize();
  if (root_ && root_->Systems) {
    listen(root_->BuildModeModel->BuildMode.Changed, [this] { NotifyAllPropertiesChanged(); });
    // Quests and lessons may change limits and tools while the box is open.
    listen(root_->ToolBox->ZonesChanged, [this] { NotifyAllPropertiesChanged(); });
  }
  if (mode == BuildModeType::STORAGE && root_) {
    listen(root_->LocalPlayerInfo->Blob.Storage.CollectionModified, [this](const auto&...) {
      NotifyAllPropertiesChanged();
      // Hides the tooltip only if it belongs to this cell, so one opened elsewhere stays.
      const auto* tip = Tooltip::Shown() ? Tooltip::Shown()->get<TooltipViewModel>() : nullptr;
      if (tip && tip->Target() == &object() && HasStored()) Tooltip::Hide();  // it says that the storage is empty
    });
  }
  if (ToolShake* shake = ToolShake::Instance()) listen(shake->Changed, [this] { NotifyPropertyChanged("GetShake"); });
  NotifyAllPropertiesChanged();
}

// Without a city, and for tools other than zones and storage, the cell is Active. Storage depends
// on its building, not on its contents.
BuildToolCell::State BuildToolCell::GetState() const {
  if (!root_ || !root_->Systems) return State::Active;
  if (mode == BuildModeType::STORAGE) return root_->ToolBox->HasStorageBuilding() ? State::Active : State::Locked;
  if (mode != BuildModeType::ZONE) return State::Active;
  switch (root_->ToolBox->GetZoneStatus(zone)) {
    case ToolBox::Status::Locked:
      return State::Locked;
    case ToolBox::Status::New:  // stays so until the tool is chosen, even if a building stands by then
      // A new zone with no room left shows Max: the limit matters more than the novelty.
      return root_->ToolBox->ZoneCountRemaining(zone) > 0 ? State::New : State::Max;
    case ToolBox::Status::Max:
      return State::Max;
    default:
      return State::Active;
  }
}

// The zone names the cell only for the zone tool; for roads, erasing or storage the mode does.
std::string BuildToolCell::GetNameKey() const {
  const bool isZoneTool = mode == BuildModeType::ZONE;
  return "BuildModeTool" + ZoneTextName(isZoneTool ? base::nameOf(zone) : base::nameOf(mode));
}

std::string BuildToolCell::GetModel() const {
  const ProtoBuilding* firstLevel = root_ ? ProtoBuilding::GetCakeRandom(*root_->ProtoDB, zone, 0, 0) : nullptr;
  return firstLevel ? firstLevel->id : "";
}

int32_t BuildToolCell::GetCost() const { return root_ && root_->Systems ? root_->ToolBox->CakeCost(zone) : 0; }

std::string BuildToolCell::GetCount() const {
  if (!root_) return "";
  return base::format("{0}/{1}", root_->GameboardModel->GetZoneCount(zone), root_->GameboardModel->GetZoneLimit(zone));
}

BuildToolShake BuildToolCell::GetShake() const {
  const ToolShake* shake = ToolShake::Instance();
  return shake ? shake->Of(zone) : BuildToolShake();
}

int32_t BuildToolCell::GetStored() const { return root_ && root_->Systems ? root_->ToolBox->NumBuildingsStored() : 0; }

// Only Locked refuses the tap. A cell at Max still goes on to the HUD, so the limit is not
// enforced here.
void BuildToolCell::Take() {
  if (IsLocked()) {
    RaiseAudio("No");
    constexpr float kAboveSheet = 174, kNextRow = 280;
    const bool isStorage = mode == BuildModeType::STORAGE;
    // A quest may keep the storage closed although it holds a gift.
    const bool isStorageEmpty = isStorage && !HasStored();
    // The storage cell's tooltip sits one row higher, at 174 + 280 = 454 instead of 174. Only an
    // empty storage is explained as such; a locked one that holds something gets the general
    // "ZoneLocked" text.
    return Tooltip::Show(object(), {0, kAboveSheet + (isStorage ? kNextRow : 0), 0}, "", "",
                         isStorageEmpty ? "StorageEmpty" : "ZoneLocked");
  }
  auto* hud = UIRootViewModel::Instance();
  if (!hud) return;
  if (mode == BuildModeType::STORAGE)
    hud->OnStorageButtonPressed();
  else
    hud->SelectTool(mode, zone);
}

}  // namespace game
