/*
 * Checks each building record against the others and the car records, and returns one sentence per
 * problem, so a building can appear several times. Nothing is changed or thrown here.
 */
#include "game/city/contradictions.h"

#include "game/data/records/agents.h"
#include "game/data/records/building.h"
#include "game/data/records/i_proto_database.h"

namespace game {

std::vector<std::string> FindContradictions(const IProtoDatabase& db) {
  std::vector<std::string> found;
  const auto buildings = db.GetDataByType<ProtoBuilding>();
  int32_t tags = 0;
  // Needs its own pass, as a building may deliver to one later in the list. Tags 1 and 4 combine
  // to 5: a target tag of 2 finds nothing, while 6 shares the 4.
  for (const ProtoBuilding& building : buildings) tags |= building.MyTags;
  for (const ProtoBuilding& building : buildings) {
    const auto report = [&](std::string_view problem) { found.push_back(building.id + " " + std::string(problem)); };
    const bool sendsCars = building.NumCars > 0 && building.CarsPerHour > 0;
    // An empty car type is not looked up and not reported.
    const auto* car = building.CarType.empty() ? nullptr : db.GetDataByTypeAndId<ProtoCar>(building.CarType);
    if (sendsCars && !building.CarType.empty() && (!car || car->Acceleration <= 0 || car->MaxSpeed <= 0))
      report("sends the car \"" + building.CarType + "\", which is unknown or cannot move.");
    if (const auto& routing = building.RoutingData) {
      if ((routing->TargetTag & tags) == 0) report("delivers to buildings that do not exist.");
      if (routing->MinTargets < 1) report("makes deliveries, but to no building.");
    }
    if (building.OutingData.OutingTarget && building.OutingData.MaxCrowd < 1)
      report("invites guests but lets none in.");
    if (building.Park && building.HappinessRange == 0) report("is a park but makes no residents happy.");
    const std::string& next = building.ConstructionData.UpgradeTo;
    // An empty id means that there is no upgrade.
    if (!next.empty() && !db.GetDataByTypeAndId<ProtoBuilding>(next))
      report("becomes \"" + next + "\", which is unknown.");
  }
  return found;
}

}  // namespace game
