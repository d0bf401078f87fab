// One voice. Where it is and when it ends follows from the time of the frames, so it is the same without a sound card.
#pragma once

#include <span>

#include "base/data/field_table.h"
#include "engine/scene/active.h"
#include "engine/scene/component.h"
#include "engine/sound/audio_clip.h"
#include "engine/sound/audio_mixer.h"

namespace engine {

class AudioSource : public Component {
 public:
  // May all change while it plays.
  Ref<AudioClip> clip;
  float volume = 1, pitch = 1;
  bool loop = false, mute = false, playAutomatically = false;
  AudioOutlet outlet;

  void play();  // from the beginning
  void stop() { isPlaying_ = false; }
  bool playing() const { return isPlaying_ && clip; }
  float time() const { return playedSeconds_; }

  void onEnabled() override;
  void onDisabled() override;
  void onDestroyed() override;

 private:
  friend void playSounds(float seconds);
  void advance(float seconds);
  friend ActiveList<AudioSource>;
  int activeIndex_ = -1;  // index among the playing ones
  bool isPlaying_ = false, hasJustStarted_ = false;
  float playedSeconds_ = 0;
  uint32_t playId_ = 0;
};

// What a voice plays in a frame, for the sound output.
struct VoiceState {
  uint64_t id;      // of the source
  uint32_t playId;  // changes with each start
  const AudioClip* clip;
  float time, gain, pitch;
  bool loop;
};

class SoundOutput {
 public:
  virtual ~SoundOutput() = default;
  virtual void play(std::span<const VoiceState> voices) = 0;  // called once a frame; voices no longer listed stop
  virtual void setPaused(bool paused) = 0;
};
void setSoundOutput(SoundOutput* output);  // null: silence

// Moves all voices on and hands them to the output. Real time: a stopped game still has its music.
void playSounds(float seconds);
void setSoundsPaused(bool paused);

}  // namespace engine

CITY_FIELDS_OF(engine, AudioSource);
