/*
 * Tracks how far each source has played and hands the output all current voices at once. `play`
 * only marks and lists a source; `playSounds` advances it, and drops it once it has ended or was
 * disabled. This goes on without an output too.
 */
#include "engine/sound/audio_source.h"

#include <algorithm>
#include <cmath>

namespace engine {

static ActiveList<AudioSource>& sources() {
  static ActiveList<AudioSource> active;
  return active;
}
static SoundOutput* output = nullptr;

void setSoundOutput(SoundOutput* to) { output = to; }

void AudioSource::play() {
  if (!clip || !active()) return;
  isPlaying_ = hasJustStarted_ = true;
  playedSeconds_ = 0;
  // A new number tells the output to start the sound again rather than continue the old voice.
  ++playId_;
  sources().add(*this);
}

void AudioSource::onEnabled() {
  if (playAutomatically) play();
}

void AudioSource::onDisabled() { isPlaying_ = false; }

void AudioSource::onDestroyed() { sources().remove(*this); }

void AudioSource::advance(float seconds) {
  if (!clip) isPlaying_ = false;
  // The first call after `play` adds no time, so the output gets position 0.
  if (!isPlaying_ || std::exchange(hasJustStarted_, false)) return;
  playedSeconds_ += seconds * std::max(pitch, 0.0f);
  const float length = clip->length();
  if (playedSeconds_ < length) return;
  if (loop && length > 0) {
    // Keeps the overshoot: 2.3 seconds into a clip of 2 become 0.3.
    playedSeconds_ = std::fmod(playedSeconds_, length);
  } else {
    isPlaying_ = false;
    playedSeconds_ = 0;
  }
}

void playSounds(float seconds) {
  // Mixers go first, so the gains below include this step of a fade.
  AudioMixer::advanceAll(seconds);
  static std::vector<VoiceState> voices;
  voices.clear();
  sources().walk([&](AudioSource& source) {
    source.advance(seconds);
    if (!source.isPlaying_) return sources().remove(source);
    const float gain = source.mute ? 0 : std::clamp(source.volume, 0.0f, 1.0f) * source.outlet.gain();
    voices.push_back(
        {source.id(), source.playId_, source.clip.get(), source.playedSeconds_, gain, source.pitch, source.loop});
  });
  if (output) output->play(voices);
}

void setSoundsPaused(bool paused) {
  if (output) output->setPaused(paused);
}

}  // namespace engine

CITY_TABLE_OF(engine, AudioSource, field<&T::clip>("clip"), field<&T::volume>("volume"), field<&T::pitch>("pitch"),
              field<&T::loop>("loop"), field<&T::mute>("mute"), field<&T::playAutomatically>("playAutomatically"),
              call<&T::play>("Play"), call<&T::stop>("Stop"));
