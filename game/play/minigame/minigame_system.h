// When the player's games can be played again. It looks at the clock each frame, so a night's sleep or a changed record
// needs no special care.
#pragma once

#include <set>

#include "game/city/board/gameboard_model.h"
#include "game/data/save/player_blob.h"

namespace game {

class MinigameSystem {
 public:
  MinigameSystem(const IProtoDatabase& db, const PlayerBlob& blob, GameboardModel& board);
  static MinigameSystem& Instance();

  base::Event<> OnMinigameRollOver;                  // neighbours offer other games now
  base::Event<const std::string&> OnMinigameReady;   // its rest is over
  base::Event<const std::string&> OnMinigamePlayed;  // its winnings have been collected

  float GetCooldownSeconds(std::string_view minigame) const;  // not positive: it can be played
  void CheckMinigames();                                      // all of them are waited for anew
  void MinigamePlayed(const std::string& minigame);
  void Update();  // each frame

 private:
  const IProtoDatabase& db_;
  const PlayerBlob& blob_;
  std::set<std::string> waiting_;
  double nextLook_ = 0;
  int32_t day_;
  base::Subscription initialized_;
};

}  // namespace game
