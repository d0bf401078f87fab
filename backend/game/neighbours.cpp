/*
 * Keeps the computer-controlled players in the game with a city, a score and likes for others. A
 * letter plan becomes tiles, which go to the game server in a batch as a player's actions would;
 * an edit then adds what no action sets. `updateNeighbours` founds or rebuilds a city before it
 * raises the points, because both live in the same save. Likes take another path: they are
 * appended to a text kept for the liked player and the week.
 */
#include "backend/game/neighbours.h"

#include <map>

#include "backend/front/report.h"
#include "backend/game/game_server.h"
#include "backend/game/town_plans.h"
#include "base/tasks/clock.h"
#include "game/data/records/building.h"
#include "game/data/records/city.h"
#include "game/data/save/player_blob.h"
#include "game/transactions/actions/acknowledge_contest.h"
#include "game/transactions/actions/change_player_name.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/actions/new_city.h"
#include "game/transactions/actions/new_player.h"
#include "game/transactions/actions/visit_city.h"
#include "game/transactions/actions/visit_text.h"

namespace backend {

namespace {

// The first invites newcomers to a visit, so its town is the smallest. Neighbours with a stadium offer one of two
// games, depending on their id and the day. With these three, both games are offered every day.
constexpr Neighbour kNeighbours[] = {
    {30000000001, "Ines", 40, false, kInesTown},      {30000000002, "Jonas", 52, true, kJonasTown},
    {30000000003, "Selma", 85, true, kSelmasTown},    {30000000004, "Tariq", 66, false, kTariqsTown},
    {30000000005, "Aunt Vera", 31, true, kVerasTown}, {30000000006, "Noor", 46, false, kNoorsTown},
    {30000000007, "Theo", 12, false, kTheosTown}};

constexpr int32_t kCoinsOfACar = 6;
constexpr int32_t kPeoplePerHome = 4;  // in a home of the lowest level
// Holds the version of the plans that the city was built from; any other value leads to a rebuild.
constexpr const char* kPlansFlag = "town_plans";

base::OffsetDate now() { return base::offsetNow(); }

struct BuildingKind {
  char letter;
  std::string_view building;  // with levels: without the number
  int32_t levels = 0;
};
// `tile` relies on finding an entry, so each letter that `letter` can return needs one here. The
// 'o' has none because it is replaced before the search.
constexpr BuildingKind kBuildingKinds[] = {
    {'#', "BuildingRoad_", 1},      {'H', "BuildingHomeBasic_", 6}, {'S', "BuildingShop_", 5},
    {'O', "BuildingOffice_", 5},    {'F', "BuildingFactory_", 5},   {'P', "BuildingPark_", 3},
    {'T', "BuildingStadiumSoccer"}, {'Q', "BuildingTownSquare"},    {'L', "BuildingLibrary"},
    {'C', "BuildingSchoolyard"},    {'M', "BuildingPostOffice"},    {'I', "BuildingFireStation"},
    {'X', "BuildingHospital"},      {'V', "BuildingPoliceStation"}, {'W', "BuildingWaterTower"},
    {'N', "BuildingWindTurbine"},   {'R', "BuildingHighrise"},      {' ', game::TileData::kEmptyPlotId}};

// Reads the plan once into a map, then works out each tile from its letter and those around it.
// The plan must outlive it.
class PlannedTown {
 public:
  explicit PlannedTown(const TownPlan& plan) : plan_(plan) {
    int32_t x = plan.west, z = plan.north;
    // The text starts with a line break, which is skipped, or the town would lie one tile too far
    // south. Rows run southwards, so z falls: with `north` at 4, the second row has z = 3.
    for (const char letter : plan.rows.substr(1)) {
      const game::TileCoordinates coordinates(x++, z);
      if (letter == '\n') {
        x = plan.west;
        --z;
      } else {
        letters_[coordinates.index] = letter;
      }
      if (letter == 'Q') square_ = coordinates;
    }
  }

  std::shared_ptr<game::TileData> tile(game::TileCoordinates coordinates) const {
    const BuildingKind& kind = *std::ranges::find(kBuildingKinds, letter(coordinates), &BuildingKind::letter);
    std::string id(kind.building);
    // Near the square of a town whose highest level is 5, homes reach level 5, but shops stop at
    // 4, as they have five levels. Parks vary by place instead. For kinds without levels the
    // result is -1 and stays unused.
    const int32_t level = std::min(kind.letter == 'P' ? coordinates.index % 3 : levelAt(coordinates), kind.levels - 1);
    if (kind.levels > 0) id += std::to_string(level);
    if (kind.letter == 'T') {
      // Bit 0 means more stadium to the west, bit 1 to the south. The south-west tile gets 0 and
      // carries the building; the others refer to it, as 1 (east), 2 (north) or 3 (diagonal). Two
      // stadiums in a plan must therefore not touch.
      const int32_t part = isStadium(coordinates, -1, 0) | isStadium(coordinates, 0, -1) << 1;
      if (part > 0) return std::make_shared<game::TileData>(id, static_cast<game::TileReference>(part));
    }
    const auto tileData = std::make_shared<game::TileData>(id, coordinates.index);
    if (kind.letter == 'H') tileData->Population = kPeoplePerHome << level;  // a merged home keeps the people of both
    // Tries one turn after another until one suits the streets beside the tile; if none does, it
    // ends at 3.
    while (tileData->Rotation < 3 && game::TileData::PickRotation(streets(coordinates), tileData->Rotation) < 0)
      ++tileData->Rotation;
    return tileData;
  }

 private:
  char planned(game::TileCoordinates coordinates) const {
    const auto found = letters_.find(coordinates.index);
    return found == letters_.end() ? ' ' : found->second;
  }
  char letter(game::TileCoordinates coordinates) const {
    constexpr std::string_view kMixOfZones = "HHSHOHHSHHOHS";
    const char letter = planned(coordinates);
    if (letter != 'o') return letter;
    // Depends on the plan and the tile alone, so a rebuilt town gets the same mix. Index 15 gives
    // 15 % 13 = 2, a shop. The cast keeps the position within the text even for a negative index.
    return streets(coordinates) == 0 ? 'P' : kMixOfZones[static_cast<size_t>(coordinates.index) % kMixOfZones.size()];
  }
  bool isStadium(game::TileCoordinates coordinates, int32_t x, int32_t z) const {
    return planned(coordinates + game::TileCoordinates(x, z)) == 'T';
  }
  int32_t streets(game::TileCoordinates coordinates) const {  // the directions that lead to one, as bits
    int32_t roads = 0;
    // Bit i belongs to direction i: streets in directions 0 and 2 give 1 + 4 = 5. Diagonals do not
    // count.
    for (size_t i = 0; i < 4; ++i)
      roads |= (planned(coordinates + game::TileCoordinates::CardinalNeighbors[i]) == '#') << i;
    return roads;
  }
  // Some buildings are lower than those around them.
  int32_t levelAt(game::TileCoordinates coordinates) const {
    // With 5 as the highest level and a slope of 9, a tile 20 away loses 2 levels and gets 3.
    // Where the index is a multiple of 7, it loses one more.
    const auto lower =
        static_cast<int32_t>((coordinates - square_).magnitude() / plan_.slope) + (coordinates.index % 7 == 0);
    return std::max(plan_.highest - lower, 0);
  }

  const TownPlan& plan_;
  std::map<int32_t, char> letters_;  // by packed tile
  game::TileCoordinates square_;
};

// Lists every tile of the land, with meadow as an empty plot, so that a rebuild also names the
// places where the old city had buildings. Letters outside the land do not become tiles.
std::shared_ptr<game::ModifyCity> buildingsOf(const Neighbour& neighbour) {
  constexpr game::CityDimensions land(24, 24);
  const PlannedTown town(neighbour.plan);
  std::vector<game::ModifyCityAction> tiles;
  for (int32_t x = land.MinX; x <= land.MaxX; ++x) {
    for (int32_t z = land.MinZ; z <= land.MaxZ; ++z) tiles.push_back({x, z, town.tile({x, z})});
  }
  return std::make_shared<game::ModifyCity>("0", std::move(tiles));
}

// What no device does for them: unlocks cars and jobs, sets the income, and opens the land that is built on.
void completeCity(game::PlayerBlob& blob) {
  const game::IProtoDatabase& db = *blob.ProtoDB();
  game::CityData& cityData = *blob.Cities["0"];
  for (const char* flag : {"cars", "work"}) blob.SetFlag(flag, 1);
  blob.SetFlag(kPlansFlag, kTownPlansVersion);
  int32_t cars = 0;
  for (const auto& [index, tileData] : cityData.TileDict) {
    const game::ProtoBuilding& building = tileData->Building(db);
    if (building.Home) cars += static_cast<int32_t>(building.CarsPerHour);
  }
  cityData.AverageCurrencyPerHour.Set("Coin", cars * kCoinsOfACar);
  // Emptied first, so that land which only an older plan used does not stay open. One built tile
  // is enough to open its whole area.
  cityData.UnlockedSubdivisions.Clear();
  const auto isBuiltOn = [&](const game::ProtoTileCoordinate& coordinates) {
    const auto* tileData = cityData.TileDict.TryGetValue(coordinates.GetIndex());
    return tileData && !(*tileData)->IsEmptyPlot();
  };
  for (const game::ProtoSubdivision& area : db.GetDataByTypeAndId<game::ProtoCity>("city_0")->Subdivisions) {
    if (std::ranges::any_of(area.Tiles, isBuiltOn)) cityData.UnlockedSubdivisions.Add(area.SubdivisionId);
  }
}

enum class City : uint8_t { New, Existing };

void buildCity(const Neighbour& neighbour, GameServer& server, City city) {
  game::BatchEndpointArgs args;
  args.DeviceId = 1;
  args.Batch = std::make_shared<game::TransactionBatch>();
  args.Batch->Guid = base::Guid::random();
  auto& actions = args.Batch->Transactions;
  // The city must exist before its tiles are changed, so the founding actions come first in the
  // batch.
  if (city == City::New)
    actions = {std::make_shared<game::NewPlayer>(true), std::make_shared<game::NewCity>("0", now()),
               std::make_shared<game::ChangePlayerName>(neighbour.name, "en")};
  actions.push_back(buildingsOf(neighbour));
  server.batch(sdk::Pid(neighbour.player), args);
  // Comes after the batch because it derives income and open land from the tiles laid there.
  server.edit(sdk::Pid(neighbour.player), completeCity);
}

}  // namespace

std::span<const Neighbour> neighbours() { return kNeighbours; }
bool isNeighbour(std::string_view player) {
  return std::ranges::any_of(kNeighbours,
                             [&](const Neighbour& neighbour) { return std::to_string(neighbour.player) == player; });
}

// Points in proportion to the contest's elapsed time. Each has better and worse contests, so others win, too.
static int32_t pointsOf(const Neighbour& neighbour, int32_t contest, double share) {
  // Neighbour 30000000001 misses 12 of 40 points in contest 10, and so has 14 at half time. For
  // the weakest, the miss can exceed the points, hence the minimum of 1.
  const int64_t missed = neighbour.player * contest % 43;
  return std::max(1, static_cast<int32_t>(static_cast<double>(neighbour.points - missed) * share));
}

static bool updateNeighbour(const Neighbour& neighbour, Players& players, GameServer& server) {
  const int32_t contest = game::AcknowledgeContest::GetContestNum(now());
  // The part of the contest that has passed: 0.75 when a quarter of the time is left.
  const double share = 1 - game::AcknowledgeContest::GetSecondsRemaining(now()) /
                               static_cast<double>(game::AcknowledgeContest::ContestSeconds);
  const sdk::Pid player(neighbour.player);
  game::PlayerBlob playerBlob;
  // The build changes the stored save, not the copy here, so the copy is read again.
  const auto buildAndRead = [&](City city) {
    buildCity(neighbour, server, city);
    playerBlob.Deserialize(players.readSave(player).BlobText);
  };
  try {
    if (const base::OptText saved = players.readSave(player).BlobText)
      playerBlob.Deserialize(saved);
    else
      buildAndRead(City::New);
    // A city just founded already has the current flag and is not built twice.
    if (playerBlob.GetFlag(kPlansFlag) != kTownPlansVersion) buildAndRead(City::Existing);
  } catch (const base::Error& error) {  // a neighbour's city can simply be built again
    report(std::string(neighbour.name) + " moves in again: " + error.what());
    // An action that begins a new save is refused while an initialized one exists, so the old save
    // must go first. If this attempt fails too, `updateNeighbours` reports it and goes on with the
    // next neighbour.
    players.removeSave(player);
    buildAndRead(City::New);
  }
  std::map<int32_t, int32_t> points{{contest, pointsOf(neighbour, contest, share)}};
  // Earlier ones may have ended while nobody was playing.
  for (int32_t ended = contest - game::AcknowledgeContest::OpenContests; ended < contest; ++ended)
    points[ended] = pointsOf(neighbour, ended, 1);
  // Keeps only scores that rise, so points are not lowered here, and without any the save is not
  // edited.
  std::erase_if(points, [&](const auto& entry) { return playerBlob.Rep[entry.first] >= entry.second; });
  if (points.empty()) return false;
  server.edit(player, [&](game::PlayerBlob& blob) {
    for (const auto& [number, score] : points) blob.Rep.Set(number, score);
  });
  return true;
}

std::vector<const Neighbour*> updateNeighbours(Players& players, GameServer& server) {
  const base::Hold noFlushing = players.withoutFlushing();  // the game starts after this
  std::vector<const Neighbour*> withNewPoints;
  for (const Neighbour& neighbour : kNeighbours) {
    try {
      if (updateNeighbour(neighbour, players, server)) withNewPoints.push_back(&neighbour);
    } catch (const base::Error& error) {
      report(std::string(neighbour.name) + " cannot move in: " + error.what());
    }
  }
  return withNewPoints;
}

// `number` tells the neighbour's likes of a week apart, and chooses the home.
static void likeHome(Storage& storage, sdk::Pid player, const game::PlayerBlob& blob, int64_t neighbour,
                     int32_t number) {
  const auto* cityData = blob.Cities.TryGetValue("0");
  if (!cityData) return;
  std::vector<game::TileCoordinates> homes;
  for (const auto& [index, tileData] : (*cityData)->TileDict) {
    if (tileData->Id && tileData->Id->starts_with("BuildingHome")) homes.emplace_back(index);
  }
  if (homes.empty()) return;
  // With 3 homes, number 4 picks the one at place 1.
  const game::TileCoordinates home = homes[static_cast<size_t>(number) % homes.size()];
  storage.AppendToBlob(
      sdk::BlobId(player, game::VisitText::BlobName("0", game::VisitText::Week(now()))),
      game::VisitText::Entry((*cityData)->Salt, number, neighbour, {game::VisitCityAction{home.x, home.y, "like"}}),
      game::VisitText::kLifetimeSeconds);
}

void likeNewCity(Storage& storage, sdk::Pid founder, const game::PlayerBlob& blob) {
  // The founder can be the first neighbour, who then gets the like from the second. Number 0
  // belongs to this like.
  likeHome(storage, founder, blob, kNeighbours[founder.Value() == kNeighbours[0].player ? 1 : 0].player, 0);
}

void returnLike(Storage& storage, sdk::Pid player, const game::PlayerBlob& blob, const game::VisitCity& visit) {
  // The visited neighbour likes a home of the visitor. Adding 1 keeps the first visits apart from
  // number 0, the like of a new city.
  if (!visit.Actions.empty() && isNeighbour(std::to_string(visit.HostPlayerId)))
    likeHome(storage, player, blob, visit.HostPlayerId, visit.VisitNum + 1);
}

}  // namespace backend
