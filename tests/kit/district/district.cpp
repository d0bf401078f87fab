/*
 * Turns a drawing into a running city. The content is created and the device started while the
 * members are initialized, because the device needs the content and the systems need the running
 * session. Then the letters become tiles that are written straight into the save, and the board
 * reads it last. The district is its own game server: init fails as if offline, and a batch gets a
 * default response.
 */
#include "tests/kit/district/district.h"
#include "tests/kit/changed_save.h"

#include "game/data/records/building.h"
#include "game/data/records/setting.h"

namespace kit {

using game::ZoneType;

base::Task<game::InitEndpointResponse> District::CallInitEndpointAsync(base::OptText) {
  return base::faulted<game::InitEndpointResponse>(base::Error("offline"));
}
base::Task<game::BatchEndpointResponse> District::CallBatchEndpointAsync(game::BatchEndpointArgs) {
  return base::finished(game::BatchEndpointResponse());
}

std::string District::buildingOf(char letter) {
  switch (letter) {
    case '#':
      return "BuildingRoad";
    case 'H':
      return "BuildingHome";
    case 'S':
      return "BuildingShop";
    case 'P':
      return "BuildingPark";
    case 'F':
      return "BuildingFactory";
    case 'B':
      return "BuildingBlock";
    // Not only '.': a mistyped letter becomes open land too, without an error.
    default:
      return "BuildingEmpty";
  }
}

game::CitySession District::begin(const std::function<void(game::ContentMaker&)>& addContent) {
  game::loadMade(db, [&](game::ContentMaker& content) {
    const auto add = [&](const char* id, ZoneType zone) -> game::ProtoBuilding& {
      auto& building = content.add<game::ProtoBuilding>(id);
      building.ZoneData.emplace().Type = zone;
      return building;
    };
    add("BuildingEmpty", ZoneType::EMPTY);
    add("BuildingHole", ZoneType::HOLE);
    add("BuildingRoad", ZoneType::ROAD).ConstructionData.Cost = 10;
    auto& home = add("BuildingHome", ZoneType::HOME);
    home.HappinessBoost = 1, home.NumCars = 1, home.CityScore = 5, home.ConstructionData.ConstructionSeconds = 10;
    home.MyTags = static_cast<int32_t>(game::RoutingTag::HOME), home.ConstructionData.Cost = 50;
    auto& shop = add("BuildingShop", ZoneType::SHOP);
    shop.OutingData.OutingTarget = true, shop.MyTags = static_cast<int32_t>(game::RoutingTag::SHOP);
    shop.ConstructionData.ConstructionSeconds = 20;
    add("BuildingPark", ZoneType::FROSTING).HappinessRange = 3;
    add("BuildingFactory", ZoneType::FACTORY).HappinessRange = -2;
    auto& block = add("BuildingBlock", ZoneType::OFFICE);
    // This size must agree with the four tiles that the constructor lays for a 'B'.
    block.ConstructionData.X = block.ConstructionData.Z = 2, block.CityScore = 20,
    block.ConstructionData.ConstructionSeconds = 30;
    content.addSetting("happinessTilesPerSecond", "5");
    content.addSetting("happinessDelaySeconds", "1");
    if (addContent) addContent(content);
  });
  device.start();
  // The processor is passed as a pointer into the session that runs now, so the device must not be
  // killed or started again while the systems are in use.
  return {db, device.blob(), host, &device.processor()};
}

District::District(const Map& map, const std::function<void(game::ContentMaker&)>& addContent)
    : systems(begin(addContent)) {
  // Subscribed before the board is first read, so the counters may already be above 0 when the
  // constructor ends.
  subscriptions_ += board.RoadsChanged.on([this] { ++routeClears; });
  subscriptions_ += board.EconomyChanged.on([this](auto) { ++rateRuns; });
  subscriptions_ += board.PlotFilled.on([this](game::TileCoordinates) { ++filledPlots; });
  subscriptions_ += game::CountTracked().on([this](const game::CountStat& count) { counts.push_back(count); });
  const auto cityData = std::make_shared<game::CityData>();
  for (int32_t y = 0; y < static_cast<int32_t>(map.size()); ++y) {
    for (int32_t x = 0; x < static_cast<int32_t>(map[static_cast<size_t>(y)].size()); ++x) {
      const char letter = map[static_cast<size_t>(y)][static_cast<size_t>(x)];
      // A space leaves no tile at all, while '.' lays an empty building.
      if (letter == ' ') continue;
      const int32_t parts = letter == 'B' ? 4 : 1;
      for (int32_t part = 0; part < parts; ++part) {
        // A 'B' at (2, 1) fills (2, 1), (3, 1), (2, 2) and (3, 2) as parts 0 to 3, even beyond the
        // end of the drawing.
        const int32_t index = at(x + part % 2, y + part / 2);
        // Rows are read from the top, so a block has laid its tiles before the other letters under
        // it are reached. Only the first corner is checked; blocks must not be drawn so that they
        // overlap.
        if (part == 0 && cityData->TileDict.ContainsKey(index)) break;  // covered by a block
        const auto tile = std::make_shared<game::TileData>(buildingOf(letter), index);
        tile->Offset = static_cast<game::TileReference>(part);
        cityData->TileDict.Set(index, tile);
      }
    }
  }
  device.blob().Cities.Set("0", cityData);
  device.blob().Inventory.Set("Coin", 1000);
  kit::acceptSave(device.processor());
  reloadBoard();
}

void District::build(int32_t x, int32_t y, char letter) { device.place({x, y}, buildingOf(letter)); }

}  // namespace kit
