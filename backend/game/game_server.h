// The game server without its network: it holds the authoritative state, and repeats every action of a device with the
// same code.
//
// It judges a batch the way a device replays its own work on the server's state: whatever checksums and tokens say, one
// response settles the whole batch, and no difference between the copies can lock a player out.
#pragma once

#include "backend/game/action_services.h"
#include "backend/game/definitions_archive.h"
#include "backend/players/players.h"
#include "game/transactions/processor/endpoints.h"

namespace game {
class PlayerBlob;
}

namespace backend {

class Judging;

struct GameServerOptions {
  bool seedCitizens = true;  // a new city gets its first citizens
  bool allowCheats = false;
  bool restored = false;  // the data is from a backup, or was lost: any device may hold a newer save
};

class GameServer {
 public:
  GameServer(Players& players, DefinitionsArchive& definitions, GameServerOptions options)
      : players_(players), definitions_(definitions), options_(options) {}

  game::InitEndpointResponse init(sdk::Pid player);
  // A device has a newer save than this server, which has lost its own or was reset to an older one: the device's save
  // becomes valid, and the one here is set aside. Rejected if ours is newer, or if this server knows of no loss: the
  // state follows from the player's actions, not from what a device claims.
  void restoreSave(sdk::Pid player, const game::SaveGivenBack& deviceSave);
  game::BatchResult batch(sdk::Pid player, const game::BatchEndpointArgs& args);

  base::OptText variantsOf(sdk::Pid player) const { return players_.readSave(player).Variants; }
  void setVariants(sdk::Pid player, const base::OptText& variants);  // the player's experiments from now on
  // Changes a save without an action of the player, as support does.
  void edit(sdk::Pid player, const std::function<void(game::PlayerBlob& blob)>& change);

  // Deletes the player's data, and leaves only a deletion mark for their devices.
  void forget(sdk::Pid player);
  // Removes a deleted player from the host's save: their marks in the cities, and when the host last visited them. The
  // host's device loads the save again.
  void forgetVisitor(sdk::Pid host, sdk::Pid visitor);

  std::function<bool(const std::string& text)> isProfane;  // null: every text is clean
  ActionServices::FindPurchase findPurchase;               // null: nothing was ever bought
  ActionServices::OpenAccount openAccount;                 // for developers; null: there are no accounts

 private:
  friend class Judging;
  game::PlayerBlob& loadBlob(std::optional<game::PlayerBlob>& blob, sdk::Pid player, const StoredSave& save);
  void storeBlob(sdk::Pid player, StoredSave& save, const game::PlayerBlob& blob);

  Players& players_;
  DefinitionsArchive& definitions_;
  const GameServerOptions options_;
};

}  // namespace backend
