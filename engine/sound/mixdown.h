// Adds up the voices into what a sound card plays. It never exceeds -1 dBFS, however many sound at once.
#pragma once

#include <mutex>

#include "engine/sound/audio_source.h"
#include "engine/sound/music/limiter.h"

namespace engine {

class Mixdown {
 public:
  Mixdown();
  ~Mixdown();

  void play(std::span<const VoiceState> voices);  // once a frame; voices no longer listed stop

  // The next samples. May run on another thread, and continues all voices if the next frame is late.
  Stereo mix(size_t samples);
  void clear();  // forgets all voices; those that are listed again continue where they should be by then

  float lowestGain() const { return limiter_.lowestGain(); }  // how far peaks were lowered so far, as a factor

 private:
  class Voice;
  std::mutex mutex_;
  std::vector<std::unique_ptr<Voice>> voices_;
  Limiter limiter_;
};

}  // namespace engine
