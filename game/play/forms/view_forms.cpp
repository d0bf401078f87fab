/*
 * Answers what templates ask about the held building and about the panels for a tile, reading the
 * live models at each call instead of keeping results. The text methods join an id with a suffix
 * and still return a key when the tile or its record is missing. The panel's other questions fall
 * back to an empty zone, 0 or false in that case, while the bubble's methods rely on the building
 * that the bubble already has.
 */
#include "game/play/forms/view_forms.h"

#include "game/city/agents/car.h"
#include "game/city/city_systems.h"
#include "game/city/happiness/happiness_system.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/agents.h"
#include "game/play/inspect/inspect_screen.h"
#include "game/play/inspect/rotation.h"
#include "game/play/quests/interface_points.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/ui/context/ui_context.h"

namespace game::forms {

bool MergeHandleViewModel::CheckFootprints(bool checkForSwap, bool checkForMerge) const {
  const HeldBuilding& held = handle.Held();
  const auto& allowed = ModelRoot::Instance().BuildModeModel->EnabledTiles;  // a lesson restricts the tiles
  // Walks the footprint row by row: with a width of 2 and a depth of 3, i = 3 gives the offset (1,
  // 1). A single tile outside the allowed set refuses the whole place. Without a set the loop ends
  // at once.
  for (int32_t i = 0; allowed && i < held.Width() * held.Depth(); ++i) {
    if (!allowed->contains((held.Target() + TileCoordinates(i % held.Width(), i / held.Width())).index)) return false;
  }
  // Each flag adds a demand. With both false it is enough that the building fits; with both true
  // it must be able to swap and to merge.
  return held.Fits() && (!checkForSwap || held.CanSwap()) && (!checkForMerge || held.CanMerge());
}

void MergeHandleViewModel::AddChange() const {
  const HeldBuilding& held = handle.Held();
  // The changes go into a clone, so the held building's own record stays as it was.
  const auto building = held.Data().Clone();
  building->Rotation = held.Rotation();
  building->Moved = !held.IsNew();
  ModelRoot::Instance().BuildModeModel->Set(held.Target(), building);
}

std::array<MergeCompassViewModel::Bucket, 4> MergeCompassViewModel::BucketTargets(std::span<const glm::vec3> targets) {
  std::array<Bucket, 4> buckets;
  const auto& camera = UIContext::Instance().CityCamera;
  // Without a camera nothing can be projected, and all four buckets stay empty.
  if (!camera) return buckets;
  for (const glm::vec3& target : targets) {
    // The screen position only selects the edge; the averages stay in world space. Targets without
    // an edge are left out.
    const auto edge = game::MergeCompassViewModel::DirectionOf(glm::vec2(camera->worldToViewport(target)));
    if (!edge) continue;
    Bucket& bucket = buckets[static_cast<size_t>(*edge)];
    // A running mean, whose count rises before the division. For x values 2 and 6 it goes 0 + 2 /
    // 1 = 2, then 2 + 4 / 2 = 4.
    bucket.averageTarget += (target - bucket.averageTarget) / static_cast<float>(++bucket.numTargets);
  }
  return buckets;
}

void CloseInspection(std::string_view screen) {
  // Both the type and the name must match, so a late call from one inspection does not close
  // another screen that is now on top.
  auto* top = dynamic_cast<InspectScreen*>(ToDoList::Instance().Controller());
  if (top && top->Name() == screen) top->Close();
}

std::string InspectPanelViewModel::GetJobKey() const {
  const auto& car = panel.ShownCar();
  return car ? (panel.Tile() ? "Car_" : "") + car->CurrentJob().key : "";
}
std::string InspectPanelViewModel::GetNameKey() const {
  // A shown car takes precedence over the tile, whose building only supplies its car type.
  if (const auto& car = panel.ShownCar()) return car->Data().id + "_name";
  const TilePtr tile = panel.Tile();
  const auto* building =
      tile ? ModelRoot::Instance().ProtoDB->GetDataByTypeAndId<ProtoBuilding>(tile->Id.value_or("")) : nullptr;
  return (building ? building->CarType : "") + "_name";
}
std::string InspectPanelViewModel::GetDescKey() const {
  // The happiness page has one text for all buildings, so the tile's id is not used.
  if (panel.GetContent() == game::InspectPanelViewModel::Content::HAPPINESS) return "InspectAllHappiness_desc";
  const TilePtr tile = panel.Tile();
  return (tile ? tile->Id.value_or("") : "") + "_desc";
}
std::string InspectPanelViewModel::GetSubdivisionDescKey() const {
  const ProtoSubdivision* land = panel.Land();
  if (land && land->LandType == SubdivisionType::Premium) return "LockedPremiumSubdivision_desc";
  if (land && land->LandType == SubdivisionType::LockedCityScore) return "LockedSubdivision_desc";
  // Land of other types, or no land at all, is described like a building.
  return GetDescKey();
}
std::string InspectPanelViewModel::GetSubdivisionName() const {
  const ProtoSubdivision* land = panel.Land();
  return land ? T("Dialogs", land->SubdivisionId + "_name") : "";
}

// May return null, for want of a tile or of a record, so each caller tests the result before using
// it.
const ProtoBuilding* InspectPanelViewModel::building() const {
  const TilePtr tile = panel.Tile();
  return tile ? ModelRoot::Instance().ProtoDB->GetDataByTypeAndId<ProtoBuilding>(tile->Id.value_or("")) : nullptr;
}
ZoneType InspectPanelViewModel::GetZoneType() const {
  const TilePtr tile = panel.Tile();
  return tile ? tile->ZoneType(*ModelRoot::Instance().ProtoDB) : ZoneType::EMPTY;
}
int32_t InspectPanelViewModel::SubType() const {
  return building() && building()->ZoneData ? building()->ZoneData->SubType : 0;
}
bool InspectPanelViewModel::HasDeliveryRoute() const { return building() && building()->RoutingData; }
bool InspectPanelViewModel::IsPremium() const {
  return building() && building()->IsPremium(*ModelRoot::Instance().ProtoDB);
}
bool InspectPanelViewModel::PickersUnlocked() {
  const ModelRoot& root = ModelRoot::Instance();
  // The base is 0, so the pickers open once the PAINT buffs yield more than that.
  return BuffHelper::Apply(*root.ProtoDB, root.LocalPlayerInfo->Blob, BuffType::PAINT, 0) > 0;
}
// The shared condition of both pickers. On top of it, an ordinary shop gets colours and icons, a
// premium shop neither, and other zones colours only.
bool InspectPanelViewModel::maybePainted() const {
  return building() && GetZoneType() != ZoneType::FROSTING && PickersUnlocked() && !panel.IsLocked() &&
         !ModelRoot::Instance().GameboardModel->IsVisiting();
}

bool InspectPanelViewModel::ShouldShowFlavor() const {
  using Content = game::InspectPanelViewModel::Content;
  return (panel.GetContent() == Content::WORDS || panel.GetContent() == Content::HAPPINESS) && !panel.IsLocked() &&
         !panel.ShouldShowFollowCar() && !panel.ShouldShowFindCar() && !panel.ShouldNotShowFindCar();
}

bool InspectBuildingViewModel::ShowRotate() const { return !bubble.Systems().GameboardModel->IsVisiting(); }

void InspectBuildingViewModel::OnRotateButton() const {
  // Checked here as well as for showing the button, so that a press while visiting turns nothing.
  if (ShowRotate()) RotateBuilding(bubble.Systems(), bubble.Tile());
}

const ProtoCar* InspectBuildingViewModel::GetVehicleData() const {
  const IProtoDatabase& db = bubble.Systems().Session.ProtoDB;
  const std::string& own = bubble.Building().CarType;
  // A building that names no car type of its own borrows a car of type HOME.
  return own.empty() ? ProtoCar::GetRandomCar(db, CarType::HOME, 0) : db.GetDataByTypeAndId<ProtoCar>(own);
}
int32_t InspectBuildingViewModel::GetHappinessInternal() const {
  return bubble.Systems().HappinessSystem->GetHappiness(bubble.Tile().index);
}
glm::vec2 InspectBuildingViewModel::GetInspectPosition() const {
  // The rotation decides how the footprint lies, and so where its centre is. The position is that
  // centre, not the tile's corner.
  const Footprint ground(bubble.Building(), bubble.Data().Rotation);
  return glm::vec2(CityToInterface({static_cast<float>(bubble.Tile().x) + ground.CentreX(), 0,
                                    static_cast<float>(bubble.Tile().y) + ground.CentreZ()}));
}

int32_t InspectBuildingViewModel::GetCurrencyPerHour(const std::string& key, bool all) const {
  const Footprint ground(bubble.Building(), bubble.Data().Rotation);
  float sum = 0;
  // Without `all` only the first tile of the footprint is read. A tile that lacks the currency
  // adds 0, and rounding waits for the sum, so fractions from several tiles still add up.
  for (int32_t i = 0; i < (all ? ground.size() : 1); ++i)
    sum += bubble.Systems().CitySimFast->GetTileAcc((bubble.Tile() + ground.OffsetAt(i)).index).valueOr(key, 0.0f);
  return RoundRateForDisplay(sum);
}

std::string InspectRevenueTooltipViewModel::GetDescriptionKey() const {
  const auto& zone = bubble.Building().ZoneData;
  return std::string("InspectRevenueTooltipTipDescription") +
         (zone && zone->Type == ZoneType::FACTORY ? "Factory" : "");
}
const ProtoCityItem* InspectRevenueTooltipCellViewModel::item() const {
  return bubble.Systems().Session.ProtoDB.GetDataByTypeAndId<ProtoCityItem>(currencyId);
}

InspectHappinessViewModel::State InspectHappinessViewModel::GetState() const {
  // Extra cars and blight are independent, which makes four states: a blighted building with 1
  // extra car is BLIGHTED_EXTRA_CARS.
  const bool more = GetExtraCars() > 0;
  if (bubble.Systems().HappinessSystem->IsBlighted(bubble.Tile().index))
    return more ? State::BLIGHTED_EXTRA_CARS : State::BLIGHTED_NO_EXTRA_CARS;
  return more ? State::NORMAL_EXTRA_CARS : State::NORMAL_NO_EXTRA_CARS;
}
int32_t InspectHappinessViewModel::GetHappiness() const {
  return bubble.Systems().HappinessSystem->GetHappiness(bubble.Tile().index);
}

}  // namespace game::forms
