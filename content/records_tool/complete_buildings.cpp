/*
 * Goes over the records once, linking each upgrade back to its previous level and giving buildings
 * a default look, then reports looks that are not listed.
 */
#include "content/records_tool/complete_buildings.h"

#include "game/data/records/building.h"

namespace content {

using namespace game;

static bool needsLook(const ProtoBuilding& building) {
  // A building without zone data counts as FROSTING, and so needs a look.
  const ZoneType zone = building.ZoneData ? building.ZoneData->Type : ZoneType::FROSTING;
  return zone != ZoneType::EMPTY && zone != ZoneType::HOLE && zone != ZoneType::ROAD;
}

void completeBuildings(RecordMap& records, const std::set<std::string>& looks, Faults& faults) {
  const std::string folder = "Buildings/";
  for (const auto& [id, record] : records) {
    auto* building = dynamic_cast<ProtoBuilding*>(record.get());
    if (!building) continue;
    const auto* upgrade = records.find(building->ConstructionData.UpgradeTo);
    auto* next = upgrade ? dynamic_cast<ProtoBuilding*>(upgrade->get()) : nullptr;
    // A value that is already there stays.
    if (next && next->ConstructionData.UpgradeFrom.empty()) next->ConstructionData.UpgradeFrom = id;

    std::string& path = building->ConstructionData.BuildingAssetPath;
    // "bakery" gets "Buildings/bakery", and the next line then searches `looks` for "bakery".
    if (path.empty() && needsLook(*building)) path = folder + id;
    if (path.empty() || (path.starts_with(folder) && looks.contains(path.substr(folder.size())))) continue;
    faults.add(id, "", "there is no look \"" + path + "\": content/looks/buildings.json must list one");
  }
}

}  // namespace content
