// The game server without its network: it holds the state that counts, and runs every action that a device has run once
// more by the same code.
//
// It judges a batch the way a device repeats its work on the server's state: whatever the sums and tokens say, one
// answer settles the whole batch, and no difference between the copies can shut a player out.
#pragma once

#include <set>

#include "backend/game/definitions_shelf.h"
#include "backend/game/services.h"
#include "backend/players/players.h"
#include "game/transactions/processor/endpoints.h"

namespace game {
class PlayerBlob;
}

namespace backend {

struct GameServerOptions {
  bool seedCitizens = true;  // a new city is not empty
  bool allowCheats = false;
  bool restored = false;  // from a backup, or lost as a whole: any device may hold a newer save than this server
};

class GameServer {
 public:
  GameServer(Players& players, DefinitionsShelf& definitions, GameServerOptions options)
      : players_(players), definitions_(definitions), options_(options) {}

  game::InitEndpointResponse Init(sdk::Pid player);
  // A device has a newer save than this server, which has lost its own or went back to an older one: it counts from now
  // on, and what was here is put aside. A newer one of ours stays; and where this server knows of no loss, it takes
  // nothing: a city is what the player has done, not what his device says.
  void TakeBack(sdk::Pid player, const game::SaveGivenBack& given);
  // All steps of `Judging` at once.
  game::BatchResult Batch(sdk::Pid player, const game::BatchEndpointArgs& args);

  base::OptText VariantsOf(sdk::Pid player) const { return players_.save(player).Variants; }
  void SetVariants(sdk::Pid player, const base::OptText& variants);  // the player's experiments from now on
  // Changes a save behind the player's back, as support does.
  void Edit(sdk::Pid player, const std::function<void(game::PlayerBlob& blob)>& change);

  // Nothing is left of him but the word for his devices.
  void Forget(sdk::Pid player);

  std::function<bool(const std::string& text)> Profane;  // none: every text is clean
  GameServices::FindPurchase FindPurchase;               // none: nothing was ever bought

 private:
  friend class Judging;
  game::PlayerBlob& read(std::optional<game::PlayerBlob>& blob, sdk::Pid player, const StoredSave& save);
  void store(sdk::Pid player, StoredSave& save, const game::PlayerBlob& blob);

  Players& players_;
  DefinitionsShelf& definitions_;
  const GameServerOptions options_;
  std::set<sdk::Pid> forgotten_;  // since the start: a batch of theirs may be in hand
};

}  // namespace backend
