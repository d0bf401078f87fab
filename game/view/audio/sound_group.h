// The voices of one kind of sounds. A new sound gets a free voice, else that of a less important one. What is heard of
// a voice is its own volume times that of the group times its fade, so they never get into each other's way.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/scene/object.h"
#include "engine/sound/audio_source.h"
#include "game/data/records/sound.h"
#include "game/shell/asset_manager.h"

namespace game {

engine::Ref<engine::AudioClip> GetAudioClip(const std::string& file,
                                            CachePolicy policy = CachePolicy::EvictOnLevelEntryAndExit);

class SoundGroup {
 public:
  using Callback = std::function<void()>;
  struct Voice {
    engine::Ref<engine::AudioSource> source;
    const ProtoSound* sound = nullptr;  // the last it was given, also after its end
    int64_t started = -1;               // the frame
    float own = 1;                      // drawn at its start
    float level = 1, from = 1, to = 1;  // of its fade
    float fadeTime = 0, fadePassed = 0;
    Callback faded;
    bool ending = false;  // fades out to stop
    bool playing() const { return source && source->playing(); }
  };
  struct Play {
    float fadeIn = 0, pitch = 1;
    engine::AudioOutlet outlet;
    bool loops = true;    // false: not even if its record says so
    float volume = -1;    // below 0: drawn, as its record says
    bool anyFile = true;  // false: the first
  };

  SoundGroup(engine::SceneObject& object, int voices);

  // Whether another one of this sound may begin; one of too many ends for it.
  bool MakeRoom(const ProtoSound& sound);
  Voice* Choose(const ProtoSound& sound);  // none: all others are at least as important
  // None when it does not play after all: by chance, or because its file is missing.
  Voice* Start(Voice& voice, const ProtoSound& sound, const Play& how);
  static void Fade(Voice& voice, float level, float seconds, Callback done = {});
  static void Stop(Voice& voice, float fadeSeconds = 0);
  bool Stop(const ProtoSound& sound, float fadeSeconds);  // one voice that plays a file of it

  void SetVolume(float volume);
  float Volume() const { return volume_; }
  void SetMute(bool mute);
  bool Mute() const { return mute_; }
  void Update(float seconds);

  std::vector<Voice>& Voices() { return voices_; }
  bool IsPlaying() const;
  bool IsPlaying(std::string_view id, bool evenIfEnding = true) const;

 private:
  void apply(Voice& voice) const;
  const std::string& draw(const ProtoSound& sound);
  std::vector<Voice> voices_;
  std::string piece_;  // of music, the last
  float volume_ = 1;
  bool mute_ = false;
};

}  // namespace game
