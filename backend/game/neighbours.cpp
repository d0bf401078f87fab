#include "backend/game/neighbours.h"

#include "backend/game/game_server.h"
#include "backend/players/storage.h"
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

constexpr Neighbour kNeighbours[] = {{30000000001, "Ines", 0, 40, false},  {30000000002, "Jonas", 1, 52, true},
                                     {30000000003, "Selma", 2, 84, true},  {30000000004, "Tariq", 1, 66, false},
                                     {30000000005, "Aunt Vera", 2, 31, false}, {30000000006, "Noor", 1, 46, true},
                                     {30000000007, "Theo", 0, 12, false}};

base::OffsetDate now() { return base::OffsetDate::utc(base::utcNow()); }

// Both sides of the street that every city begins with.
std::shared_ptr<game::ModifyCity> buildingsOf(const Neighbour& neighbour) {
  static constexpr const char* kinds[] = {"BuildingHomeBasic_", "BuildingShop_",      "BuildingHomeBasic_",
                                          "BuildingPark_",      "BuildingHomeBasic_", "BuildingOffice_"};
  std::vector<game::ModifyCityAction> tiles;
  const auto build = [&](int32_t x, int32_t z, const std::string& id) {
    tiles.push_back({x, z, std::make_shared<game::TileData>(id, game::TileCoordinates::Index(x, z))});
  };
  for (int32_t x = -7; x <= 2; ++x) {
    const int32_t kind = x + 7 + neighbour.level;
    if (x != -1) build(x, 2, kinds[kind % 6] + std::to_string(neighbour.level));
    build(x, 0, kinds[(kind + 3) % 6] + std::to_string(neighbour.level));
  }
  if (neighbour.stadium) build(-5, -3, "BuildingStadiumSoccer");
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
}

}  // namespace

std::span<const Neighbour> neighbours() { return kNeighbours; }

// So much of it as the contest has run, and each contest goes a little differently.
static int32_t pointsOf(const Neighbour& neighbour, int32_t contest, double share) {
  const int64_t luck = (neighbour.player * 7 + contest * 13) % 11 - 5;
  return std::max(1, static_cast<int32_t>((neighbour.points + luck) * share));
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
  } catch (const base::Error& error) {  // nobody misses what he has built
    std::fprintf(stderr, "backend: %s moves in anew: %s\n", neighbour.name, error.what());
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
    const sdk::BlobId visits(founder, game::VisitText::BlobName("0", game::VisitText::Week(now())));
    sdk::ResultHelper::DropErrors(Storage(players).Append(visits, entry, game::VisitText::kLifetime));
    return;
  }
}

}  // namespace backend
