#include "backend/game/neighbours.h"

#include "backend/game/game_server.h"
#include "base/tasks/clock.h"
#include "game/transactions/actions/acknowledge_contest.h"
#include "game/transactions/actions/change_player_name.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/actions/new_city.h"
#include "game/transactions/actions/new_player.h"
#include "game/transactions/actions/visit_city.h"
#include "game/transactions/actions/visit_text.h"

namespace backend {

namespace {

// Neighbours with a stadium offer one of two games, depending on their id and the day. With these three, both games are
// offered every day.
constexpr Neighbour kNeighbours[] = {{30000000001, "Ines", 0, 40, false},     {30000000002, "Jonas", 1, 52, true},
                                     {30000000003, "Selma", 2, 84, true},     {30000000004, "Tariq", 1, 66, false},
                                     {30000000005, "Aunt Vera", 2, 31, true}, {30000000006, "Noor", 1, 46, false},
                                     {30000000007, "Theo", 0, 12, false}};

constexpr int32_t kCoinsOfAShop = 940;  // per hour

base::OffsetDate now() { return base::offsetNow(); }

// The town plan, from the north and from x = -9. The two lower streets exist in every new city.
constexpr int32_t kWest = -9, kNorth = 7;
constexpr std::string_view kTown[] = {
    "HSPHHSHOHPHSHHOPS", "PHHSHPHHSHOHHSHHP", "#################", "HHSHPHOH#SHPHHSOH", "SHHOHHPH#HHSHPHHS",
    "HHSPHSHH#HOHSHPHS", "#################", "H#HSHOPHHSHPHOHSH", "P#..HPSHPHHOHPHHS", "SHT.SHHOHSHPHHSHP"};
struct Size {
  int32_t west, east, north, south;
};
constexpr Size kSizes[] = {{-7, 2, 2, 0}, {-9, 3, 7, -2}, {-9, 7, 7, -2}};  // by the neighbour's level

char planned(int32_t x, int32_t z) {
  const int32_t row = kNorth - z, column = x - kWest;
  const bool inside = row >= 0 && row < std::ssize(kTown) && column >= 0 && column < std::ssize(kTown[0]);
  return inside ? kTown[static_cast<size_t>(row)][static_cast<size_t>(column)] : '.';
}

// The streets are the same in every town, but each neighbour arranges the buildings differently.
char arranged(int32_t x, int32_t z, const Neighbour& neighbour) {
  constexpr std::string_view kMix = kTown[0], kFixed = "#.T";
  const char letter = planned(x, z);
  const int64_t drawn = x - kWest + 5 * (kNorth - z) + 3 * neighbour.player;
  return kFixed.find(letter) != kFixed.npos ? letter : kMix[static_cast<size_t>(drawn) % kMix.size()];
}

std::string kindOf(char letter, const Neighbour& neighbour) {
  if (letter == 'T') return neighbour.stadium ? "BuildingStadiumSoccer" : "";
  const char* kind = letter == '#'   ? "BuildingRoad_"
                     : letter == 'H' ? "BuildingHomeBasic_"
                     : letter == 'S' ? "BuildingShop_"
                     : letter == 'O' ? "BuildingOffice_"
                     : letter == 'P' ? "BuildingPark_"
                                     : nullptr;
  return kind ? kind + std::to_string(letter == '#' ? 0 : neighbour.level) : "";
}

std::shared_ptr<game::ModifyCity> buildingsOf(const Neighbour& neighbour) {
  std::vector<game::ModifyCityAction> tiles;
  const Size& size = kSizes[neighbour.level];
  for (int32_t z = size.south; z <= size.north; ++z) {
    for (int32_t x = size.west; x <= size.east; ++x) {
      const game::TileCoordinates at(x, z);
      const std::string id = kindOf(arranged(x, z, neighbour), neighbour);
      if (id.empty()) continue;
      const auto tile = std::make_shared<game::TileData>(id, at.index);
      int32_t roads = 0;
      for (size_t i = 0; i < 4; ++i) {
        const game::TileCoordinates beside = at + game::TileCoordinates::CardinalNeighbors[i];
        if (planned(beside.x, beside.y) == '#') roads |= 1 << i;
      }
      while (tile->Rotation < 3 && game::TileData::PickRotation(roads, tile->Rotation) < 0) ++tile->Rotation;
      tiles.push_back({x, z, tile});
      for (int32_t part = 1; planned(x, z) == 'T' && part < 4; ++part) {  // T covers 2 x 2 tiles
        tiles.push_back(
            {x + part % 2, z + part / 2, std::make_shared<game::TileData>(id, static_cast<game::TileReference>(part))});
      }
    }
  }
  return std::make_shared<game::ModifyCity>("0", std::move(tiles));
}

void moveIn(const Neighbour& neighbour, GameServer& server) {
  game::BatchEndpointArgs args;
  args.DeviceId = 1;
  args.Batch = std::make_shared<game::TransactionBatch>();
  args.Batch->Guid = base::Guid::random();
  args.Batch->Transactions = {std::make_shared<game::NewPlayer>(true), std::make_shared<game::NewCity>("0", now()),
                              std::make_shared<game::ChangePlayerName>(neighbour.name, "en"), buildingsOf(neighbour)};
  server.Batch(sdk::Pid(neighbour.player), args);
  server.Edit(sdk::Pid(neighbour.player), [&](game::PlayerBlob& blob) {
    for (const char* flag : {"cars", "work"}) blob.SetFlag(flag, 1);  // unlocks cars and jobs
    // Their shops' income is set here, as no device computes it.
    game::CityData& city = *blob.Cities["0"];
    int32_t shops = 0;
    for (const auto& [index, tile] : city.TileDict) shops += tile->Id && tile->Id->starts_with("BuildingShop");
    city.AverageCurrencyPerHour.Set("Coin", shops * kCoinsOfAShop);
    auto& land = city.UnlockedSubdivisions;
    if (neighbour.level > 0) land.Add("meadow");
    if (neighbour.level > 1) land.Add("riverside");
  });
}

}  // namespace

std::span<const Neighbour> neighbours() { return kNeighbours; }
bool isNeighbour(std::string_view player) {
  return std::ranges::any_of(kNeighbours, [&](const Neighbour& one) { return std::to_string(one.player) == player; });
}

// Points in proportion to the contest's elapsed time. Each has better and worse contests, so others win, too.
static int32_t pointsOf(const Neighbour& neighbour, int32_t contest, double share) {
  const int64_t missed = neighbour.player * contest % 43;
  return std::max(1, static_cast<int32_t>(static_cast<double>(neighbour.points - missed) * share));
}

static bool settle(const Neighbour& neighbour, Players& players, GameServer& server) {
  constexpr double kDuration = 259'200;
  const int32_t contest = game::AcknowledgeContest::GetContestNum(now());
  const double share = 1 - game::AcknowledgeContest::GetSecondsRemaining(now()) / kDuration;
  const sdk::Pid player(neighbour.player);
  game::PlayerBlob held;
  try {
    if (!players.save(player).User) moveIn(neighbour, server);
    held.Deserialize(players.save(player).User, true);
  } catch (const base::Error& error) {  // a neighbour's city can simply be built again
    std::fprintf(stderr, "backend: %s moves in again: %s\n", neighbour.name, error.what());
    players.forget(player);
    moveIn(neighbour, server);
    held.Deserialize(players.save(player).User, true);
  }
  const int32_t points = pointsOf(neighbour, contest, share);
  if (held.Rep[contest] >= points && held.Rep.ContainsKey(contest - 1)) return false;
  server.Edit(player, [&](game::PlayerBlob& blob) {
    blob.Rep.Set(contest - 1, pointsOf(neighbour, contest - 1, 1));
    blob.Rep.Set(contest, points);
  });
  return true;
}

std::vector<const Neighbour*> settleNeighbours(Players& players, GameServer& server) {
  std::vector<const Neighbour*> ahead;
  for (const Neighbour& neighbour : kNeighbours) {
    try {
      if (settle(neighbour, players, server)) ahead.push_back(&neighbour);
    } catch (const base::Error& error) {
      std::fprintf(stderr, "backend: %s cannot move in: %s\n", neighbour.name, error.what());
    }
  }
  return ahead;
}

void welcome(Players& players, sdk::Pid founder, const game::PlayerBlob& blob) {
  const game::CityData& city = *blob.Cities["0"];
  const int64_t visitor = kNeighbours[founder.Value() == kNeighbours[0].player ? 1 : 0].player;
  for (const auto& [index, tile] : city.TileDict) {
    if (!tile->Id || !tile->Id->starts_with("BuildingHome")) continue;
    const game::TileCoordinates at(index);
    const std::string entry =
        game::VisitText::Entry(city.Salt, 1, visitor, {game::VisitCityAction{at.x, at.y, "like"}});
    const StoredBlob visits{game::VisitText::BlobName("0", game::VisitText::Week(now())), entry, 1,
                            static_cast<int64_t>(now().unixSeconds()) + game::VisitText::kLifetime};
    // Not flushed, as hundreds of cities may be founded at the same time.
    if (players.hasRoomForText(entry.size())) players.keep(founder, sdk::BlobType::Append, visits, base::Flush::Never);
    return;
  }
}

}  // namespace backend
