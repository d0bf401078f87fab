// The land of a city, and its population milestones.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "game/data/records/proto_data.h"
#include "game/data/records/tile_coordinates.h"

namespace game {

class IProtoDatabase;

enum class SubdivisionType : int32_t { LockedFTUE, LockedCityScore, Premium };

struct ProtoStartingBuilding {
  std::string BuildingId;                   // id of the ProtoBuilding placed
  std::optional<ProtoTileCoordinate> Tile;  // where it is placed
};

struct ProtoSubdivision {
  std::string SubdivisionId;  // the subdivision's own id within the city
  int32_t UnlockAmount = 0;   // city score needed to unlock it
  SubdivisionType LandType = SubdivisionType::LockedFTUE;
  std::vector<ProtoTileCoordinate> Tiles;             // the tiles it covers
  std::optional<ProtoTileCoordinate> SignCoordinate;  // tile of its sign
  std::string BuildingAssetPath;                      // asset path of the look of its locked land
};

// The first and last tiles of a city. Its width runs along z; an even size has one more tile on the negative side.
struct CityDimensions {
  constexpr CityDimensions(int32_t width, int32_t height)
      : MinZ(-(width >> 1)), MaxZ((width - 1) >> 1), MinX(-(height >> 1)), MaxX((height - 1) >> 1) {}
  int32_t MinZ, MaxZ, MinX, MaxX;
};

struct ProtoCity : ProtoData {
  int32_t Width = 0;
  int32_t Height = 0;                                    // extent of the city along x, in tiles
  std::vector<ProtoStartingBuilding> StartingBuildings;  // buildings placed when a new city is created
  std::vector<ProtoSubdivision> Subdivisions;            // the city's land

  game::CityDimensions GetDimensions() const { return {Width, Height}; }
};

struct ProtoNamedCoordinate : ProtoData {
  std::optional<ProtoTileCoordinate> TileCoordinate;
};
inline constexpr const char* kTownCentre = "NewCityStartingCameraFocus";
// The tile of the ProtoNamedCoordinate with this id, such as `kTownCentre`.
std::optional<TileCoordinates> FindNamedTile(const IProtoDatabase& db, std::string_view id);

struct ProtoPopulationMilestoneData {
  int32_t Population = 0;  // population at which the milestone is reached
  std::string LocId;       // base of the milestone's text keys
  std::string Icon;
  std::string LootPackReward;
  std::string BuildingReward;  // id of a ProtoBuilding granted
  int32_t GoldReward = 0;

  std::string CityTitleLocKey() const { return LocId + "_title"; }
};

struct ProtoPopulationMilestones : ProtoData {
  std::vector<ProtoPopulationMilestoneData> Milestones;  // a save has the index of the one last reached

  // The one that needs the next higher population; null after the last.
  const ProtoPopulationMilestoneData* After(int32_t index) const;
};

}  // namespace game

CITY_FIELDS(ProtoStartingBuilding);
CITY_FIELDS(ProtoSubdivision);
CITY_FIELDS_DERIVED(ProtoCity, ProtoData, 390);
CITY_FIELDS_DERIVED(ProtoNamedCoordinate, ProtoData, 393);
CITY_FIELDS(ProtoPopulationMilestoneData);
CITY_FIELDS_DERIVED(ProtoPopulationMilestones, ProtoData, 395);

template <>
struct base::Names<game::SubdivisionType> {
  using enum game::SubdivisionType;
  static constexpr EnumName list[] = {
      {"LockedFTUE", LockedFTUE}, {"LockedCityScore", LockedCityScore}, {"Premium", Premium}};
};
