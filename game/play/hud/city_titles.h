// The titles that a city earns as its population grows.
#pragma once

namespace game {

class IProtoDatabase;
class PlayerBlob;
struct ProtoPopulationMilestoneData;

struct CityTitles {
  const ProtoPopulationMilestoneData* current = nullptr;
  const ProtoPopulationMilestoneData* next = nullptr;  // null after the last
};
CityTitles CityTitlesOf(const IProtoDatabase& db, const PlayerBlob& blob);

}  // namespace game
