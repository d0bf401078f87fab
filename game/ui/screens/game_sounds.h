// What the interface sounds like, and the player's two switches: music, and everything else.
#pragma once

#include "base/data/event.h"
#include "game/ui/screens/back_button.h"
#include "game/view/audio/sound_system.h"

namespace game {

class GameSounds {
 public:
  GameSounds(SoundSystem& sounds, BackButtonStack& backButton);

  // As he left them; unset ones are on.
  bool MusicOn() const;
  bool EffectsOn() const;
  void SetMusicMuted(bool mute, const std::string& where);
  void SetSFXMuted(bool mute, const std::string& where);
  void Apply();              // the game is ready to be heard
  void StandAt(float zoom);  // 0: above the whole city; 1: in a street, where one hears steps and cups

 private:
  void store(const char* key, bool mute);
  const char* air() const { return inStreet_ ? "AmbienceNear" : "AmbienceFar"; }
  bool inStreet_ = false;
  SoundSystem& sounds_;
  base::Subscriptions following_;
};

}  // namespace game
