/*
 * Turns the state of the build mode into values that templates can show: text keys, the cost, a
 * changed flag and a pulsing light. attach() connects the view model to the plan, whose events
 * then refresh the stored cost and announce the properties that depend on it. Before attach() the
 * getters fall back to neutral values such as NONE, EMPTY or an empty key.
 */
#include "game/play/tools/planning_view_model.h"

#include <cmath>

#include "engine/scene/frame_time.h"
#include "game/city/city_systems.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/building.h"

namespace game {

std::string ZoneTextName(std::string_view name) {
  std::string text(name);
  // Starts at the second letter, so the first keeps its case and an empty name stays empty. The
  // cast is needed because tolower() is undefined for negative char values.
  for (size_t i = 1; i < text.size(); ++i)
    text[i] = static_cast<char>(std::tolower(static_cast<unsigned char>(text[i])));
  return text;
}

std::string ToolTextKey(const BuildModeModel& plan, std::string_view prefix) {
  const ZoneType zone = plan.BuildZone.Value();
  switch (plan.BuildMode.Value()) {
    case BuildModeType::ROAD:
    case BuildModeType::ERASE:
    case BuildModeType::STORAGE:
      return std::string(prefix) + ZoneTextName(base::nameOf(plan.BuildMode.Value()));
    case BuildModeType::ZONE:
      return IsHomeOrWorkplace(zone) ? std::string(prefix) + ZoneTextName(base::nameOf(zone)) : "";
    default:
      return "";
  }
}

float GlowAt(double seconds, float frequency) {
  // The remainder is taken in double, so a large clock value keeps its fraction. At 2.25 seconds
  // and frequency 1 the share is 0.25 and the result 4 * 0.25 * 0.75 = 0.75; it peaks at 1 for a
  // share of 0.5 and meets the next pulse at 0.
  const auto share = static_cast<float>(std::fmod(seconds * frequency, 1.0));
  return 4 * share * (1 - share);
}

void PlanningViewModel::attach(const CitySystems& systems) {
  // Set before anything else, because changed() uses the pointer without a check. Only the address
  // is kept, so the systems must outlive their use here.
  systems_ = &systems;
  BuildModeModel& plan = *systems.BuildModeModel;
  listen(plan.TilesChanged, [this] { changed(); });
  listen(plan.AnyPlanning.Changed, [this] { changed(); });
  listen(plan.BuildMode.Changed, [this] { NotifyAllPropertiesChanged(); });
  listen(plan.BuildZone.Changed, [this] { NotifyAllPropertiesChanged(); });
  listen(Frosting.Changed, [this] { NotifyPropertiesChanged({"IsFrosting", "GetState"}); });
  Initialize();
  changed();
  NotifyAllPropertiesChanged();
}

void PlanningViewModel::changed() {
  // Stored before the notification, since GetCost() reads this value and not the plan.
  PlanningCost.SetValue(systems_->BuildModeModel->GetPlanningCost());
  NotifyPropertiesChanged({"GetState", "GetCost"});
}

PlanningViewModel::State PlanningViewModel::GetState() const {
  // A held building hides the changes: the state reads UNCHANGED until Frosting ends, even if
  // tiles are already planned.
  return systems_ && !IsFrosting() && systems_->BuildModeModel->AnyPlanningChanges() ? State::CHANGES
                                                                                     : State::UNCHANGED;
}

BuildModeType PlanningViewModel::GetSelectedTool() const {
  return systems_ ? systems_->BuildModeModel->BuildMode.Value() : BuildModeType::NONE;
}
ZoneType PlanningViewModel::GetSelectedZone() const {
  return systems_ ? systems_->BuildModeModel->BuildZone.Value() : ZoneType::EMPTY;
}

std::string PlanningViewModel::GetSelectedModeTitleLocKey() const {
  const bool isZoneTool = GetSelectedTool() == BuildModeType::ZONE;
  return "BuildModeTitle" +
         ZoneTextName(isZoneTool ? base::nameOf(GetSelectedZone()) : base::nameOf(GetSelectedTool()));
}
std::string PlanningViewModel::GetToolNameKey() const {
  return systems_ ? ToolTextKey(*systems_->BuildModeModel, "BuildModeTool") : "";
}

std::string PlanningViewModel::GetToolTipKey() const {
  if (GetSelectedTool() != BuildModeType::MERGE)
    return systems_ ? ToolTextKey(*systems_->BuildModeModel, "BuildModeTip") : "";
  // With no last target, or one without ZoneData, the storage tip is used.
  const ProtoBuilding* target = LastTargetProtoData();
  return target && target->ZoneData ? "BuildModeTipMerge" : "BuildModeTipStorage";
}

const ProtoBuilding* PlanningViewModel::LastTargetProtoData() const {
  const std::string id = systems_ ? systems_->BuildModeModel->LastTargetBuildingId : "";
  return id.empty() ? nullptr : &ProtoBuilding::Find(systems_->Session.ProtoDB, id);
}

float PlanningViewModel::GetGlow() const { return GlowAt(engine::frameTime().now, GlowFrequency); }

}  // namespace game
