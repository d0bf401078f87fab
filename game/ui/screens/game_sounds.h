// The sounds of the interface, and the player's two switches: music, and everything else.
#pragma once

#include "base/data/event.h"
#include "base/data/hold.h"
#include "game/ui/screens/back_button.h"
#include "game/ui/screens/loading_transitions.h"
#include "game/view/audio/sound_system.h"

namespace game {

class GameSounds {
 public:
  GameSounds(SoundSystem& sounds, BackButtonStack& backButton, LoadingScreenSystem& loading);

  // As the player left them; on by default.
  bool MusicOn() const;
  bool EffectsOn() const;
  void SetMusicMuted(bool isMuted, const std::string& dialogName);
  void SetSFXMuted(bool isMuted, const std::string& dialogName);
  void OnGameReady();        // the game is ready: effects may sound
  void ApplySwitches();      // after the switches may have changed
  void SetZoom(float zoom);  // 0: above the whole city; 1: in a street, with steps and cups

  // For screens behind which the city changes: effects stop, and the waiting music plays unless `keepMusic` is set.
  // When the last hold is gone, everything returns.
  [[nodiscard]] base::Hold PlayWaitingMusic(bool keepMusic = false);

 private:
  const char* ambience() const { return isInStreet_ ? "AmbienceNear" : "AmbienceFar"; }
  void onWaitingChanged(bool isWaiting);
  bool isGameReady_ = false, isInStreet_ = false;
  SoundSystem& sounds_;
  std::string interruptedSong_;  // the song that the waiting has interrupted
  base::HoldCounter waitingMusicHolds_{[this](bool isHeld) { onWaitingChanged(isHeld); }};
  base::Hold loadingMusicHold_;
  base::Subscriptions subscriptions_;
};

}  // namespace game
