// Sends the voices of each frame to the sound card. A machine without one is silent, and nothing else changes; cards
// may come and go, and a sound server that hangs does not stop the game.
#pragma once

#include <memory>

#include "engine/sound/audio_source.h"

namespace engine {

class Speakers final : public SoundOutput {
 public:
  Speakers();
  ~Speakers() override;
  bool silent() const;   // there is no sound card now
  bool opening() const;  // the sound server has not answered yet
  double lag() const;    // the most seconds between `play` and the card playing it

  void play(std::span<const VoiceState> voices) override;
  void setPaused(bool paused) override;

 private:
  struct Inner;
  std::shared_ptr<Inner> inner_;
};

}  // namespace engine
