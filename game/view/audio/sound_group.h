// The voices for one kind of sounds. A new sound gets a free voice, or else that of a less important sound. The audible
// volume is the product of the voice's own, the group's and the fade's, so these never interfere.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "engine/scene/object.h"
#include "engine/sound/audio_source.h"
#include "game/data/records/sound.h"
#include "game/shell/asset_manager.h"

namespace game {

engine::Ref<engine::AudioClip> GetAudioClip(const std::string& file,
                                            CachePolicy policy = CachePolicy::EvictOnLevelEntryAndExit);

// Ends the file names of fanfares in F major; all others are in C major.
constexpr const char* kFMajorSuffix = "InF";

class SoundGroup {
 public:
  using Callback = std::function<void()>;
  struct Voice {
    engine::Ref<engine::AudioSource> source;
    const ProtoSound* sound = nullptr;  // last sound, kept after its end
    int64_t startedInFrame = -1;
    float ownVolume = 1;  // volume chosen at the start
    float level = 1;      // of the fade
    float fadeFrom = 1, fadeTo = 1;
    float fadeSeconds = 0, fadedSeconds = 0;
    Callback onFaded;
    bool isEnding = false;  // fades out to stop
    bool IsPlaying() const { return source && source->playing(); }
  };
  struct PlayOptions {
    float fadeIn = 0, pitch = 1;
    engine::AudioOutlet outlet;
    bool loops = true;           // false: ignore the record's loop flag
    float volume = -1;           // negative: random, as set in the record
    bool usesAnyFile = true;     // false: use the first file
    bool prefersFMajor = false;  // use its version in F major, if there is one
  };

  SoundGroup(engine::SceneObject& object, int voices);

  // Ends a copy of the sound if too many of them play. False if the new one must not start.
  bool FreeVoiceFor(const ProtoSound& sound);
  Voice* ChooseVoice(const ProtoSound& sound);  // null if all voices play more important sounds
  // Null if it does not play: by chance, or because its file is missing.
  Voice* Start(Voice& voice, const ProtoSound& sound, const PlayOptions& options);
  static void Fade(Voice& voice, float level, float seconds, Callback onFaded = {});
  static void Stop(Voice& voice, float fadeSeconds = 0);
  bool Stop(const ProtoSound& sound, float fadeSeconds);  // stops one voice with this sound

  void SetVolume(float volume);
  float Volume() const { return volume_; }
  void SetMute(bool isMuted);
  bool Mute() const { return isMuted_; }
  void Update(float seconds);

  std::vector<Voice>& Voices() { return voices_; }
  bool IsPlaying() const;
  bool IsPlaying(std::string_view id, bool countsEnding = true) const;

 private:
  void apply(Voice& voice) const;
  const std::string& pickFile(const ProtoSound& sound);
  std::vector<Voice> voices_;
  struct Shuffle {
    std::vector<size_t> unplayed;  // files of this round
    size_t last = SIZE_MAX;
  };
  std::map<std::string, Shuffle> shuffles_;  // by sound id
  float volume_ = 1;
  bool isMuted_ = false;
};

}  // namespace game
