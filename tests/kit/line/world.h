// A game server and two devices of one player, on a clock that the test moves.
#pragma once

#include "backend/game/game_server.h"
#include "base/tasks/clock.h"
#include "tests/kit/device/device.h"
#include "tests/kit/line/line.h"

namespace kit {

class World {
 public:
  explicit World(backend::GameServerOptions options = {});

  void Begin(Device& device);  // as the game does for a new player
  void Settle(sdk::Pid other) { Players.keep(other, {.User = R"({"Cities":{"0":{}}})", .Cas = 1}); }  // can be visited
  // Adds one to an item that nothing else changes, by an action that is never refused.
  void Mark(Device& device);
  int32_t MarksOf(Device& device) { return device.Blob().GetInventoryAmount("Marker"); }
  base::OffsetDate Now() const { return base::offsetNow(); }
  int32_t StoredChecksum();  // checksum of the server's copy

  const std::shared_ptr<base::ManualClock> Clock = std::make_shared<base::ManualClock>();
  const base::Hold UsesClock = base::useClock(Clock);
  const sdk::Pid Player{20000000001};
  base::TempFolder Folder;
  backend::Players Players{Folder.path(), base::Flush::Never};
  backend::DefinitionsShelf Shelf{Folder.path(), shippedDefinitions()};
  backend::GameServer Server;
  kit::Line Line{Server, Player};
  game::ProtoExpressionBaseEvalContext Expressions;
  Device Phone{Line, *Shelf.Get({}, {}), Player, 1001}, Tablet{Line, *Shelf.Get({}, {}), Player, 1002};
};

}  // namespace kit
