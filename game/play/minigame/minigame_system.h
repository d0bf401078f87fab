// Tells when the player's minigames can be played again. It polls the clock, so a suspended device or a changed record
// needs no special handling.
#pragma once

#include <set>

#include "game/city/board/gameboard_model.h"

namespace game {

class PlayerBlob;

class MinigameSystem {
 public:
  MinigameSystem(const IProtoDatabase& db, const PlayerBlob& blob, GameboardModel& board);
  static MinigameSystem& Instance();

  base::Event<> OnMinigameRollOver;                  // a new day: neighbours offer other games
  base::Event<const std::string&> OnMinigameReady;   // its cooldown is over
  base::Event<const std::string&> OnMinigamePlayed;  // its winnings have been collected

  float GetCooldownSeconds(std::string_view minigame) const;  // not positive: it can be played
  void CheckMinigames();                                      // reports each game again when it is ready
  void MinigamePlayed(const std::string& minigame);
  void Update();  // each frame

 private:
  const IProtoDatabase& db_;
  const PlayerBlob& blob_;
  std::set<std::string> unreportedGames_;
  double nextCheckAt_ = 0;
  int32_t day_;
  base::Subscription boardSubscription_;
};

}  // namespace game
