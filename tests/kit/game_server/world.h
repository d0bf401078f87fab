// A game server and two devices of one player, on a clock that the test moves.
#pragma once

#include "backend/game/game_server.h"
#include "base/tasks/clock.h"
#include "game/data/expressions/eval_context.h"
#include "tests/kit/device/device.h"
#include "tests/kit/game_server/link.h"

namespace kit {

class World {
 public:
  explicit World(backend::GameServerOptions options = {});

  void createPlayer(Device& device);  // as the game does for a new player
  // Gives another player a city that can be visited.
  void addCityFor(sdk::Pid other) { players.writeSave(other, {.BlobText = R"({"Cities":{"0":{}}})", .Cas = 1}); }
  // Adds one to an item that nothing else changes, by an action that is never refused.
  void addMarker(Device& device);
  int32_t markersOf(Device& device) { return device.blob().GetInventoryAmount("Marker"); }
  base::OffsetDate now() const { return base::offsetNow(); }
  void syncBoth();  // until both devices have everything
  // The player sets the clock of both devices and starts their games again.
  void moveClock(base::TimeSpan offset);
  int32_t storedChecksum();  // checksum of the server's copy

  const std::shared_ptr<base::ManualClock> clock = std::make_shared<base::ManualClock>();
  const base::Hold usesClock = base::useClock(clock);
  const sdk::Pid player{20000000001};
  base::TempFolder folder;
  backend::Players players{folder.path(), base::Flush::Never};
  backend::DefinitionsArchive definitions{folder.path(), shippedDefinitions()};
  backend::GameServer server;
  kit::Link link{server, player};
  game::ProtoExpressionBaseEvalContext expressions;
  Device phone{link, *definitions.get({}, {}), player, 1001}, tablet{link, *definitions.get({}, {}), player, 1002};
};

}  // namespace kit
