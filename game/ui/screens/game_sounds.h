// What the interface sounds like, and the player's two switches: music, and everything else.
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

  // As he left them; unset ones are on.
  bool MusicOn() const;
  bool EffectsOn() const;
  void SetMusicMuted(bool mute, const std::string& where);
  void SetSFXMuted(bool mute, const std::string& where);
  void Begin();              // the game is ready to be heard
  void Apply();              // they may have changed; what has to be silent now stays so
  void StandAt(float zoom);  // 0: above the whole city; 1: in a street, where one hears steps and cups

  // For screens behind which the city changes: its noises end, and the music of waiting sounds unless the present one
  // shall go on. When the last hold has gone everything comes back.
  [[nodiscard]] base::Hold WhileWaiting(bool keepMusic = false);

 private:
  const char* air() const { return inStreet_ ? "AmbienceNear" : "AmbienceFar"; }
  void waits(bool waiting);
  bool begun_ = false, inStreet_ = false;
  SoundSystem& sounds_;
  std::string before_;  // the song that the waiting has interrupted
  base::HoldCounter waiting_{[this](bool held) { waits(held); }};
  base::Hold loading_;
  base::Subscriptions following_;
};

}  // namespace game
