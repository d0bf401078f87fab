// Questions about single voices, and sounds asked for by a dictionary.
#pragma once

#include <set>

#include "base/data/value.h"
#include "game/view/audio/sound_system.h"

namespace game::forms {

// Over a group of the running system: `SoundGroup(sounds.GetSoundGroup(ProtoSoundGroup::fx)).GetPlayingClips()`.
class SoundGroup {
 public:
  explicit SoundGroup(game::SoundGroup& group) : group_(group) {}

  int32_t GetSoundInstanceCount(std::string_view soundId) const;                                // that can be heard
  std::vector<engine::AudioSource*> GetAudioSourcesForSoundId(std::string_view soundId) const;  // also silent ones
  std::vector<const ProtoSound*> GetLoopingSounds() const;  // for each voice; null where it does not loop
  const ProtoSound* GetFirstAudioItem() const { return group_.Voices().front().sound; }
  engine::AudioSource* GetFreeAudioSource() const;
  void ReturnAudioSource(const engine::AudioSource*) {}  // nobody keeps a voice that he does not use
  std::set<const engine::AudioClip*> GetPlayingClips() const;
  void StopSounds(const std::vector<int32_t>& voices);

  // A volume below 0 is drawn as the record says. True, or the voice, when it begins.
  bool PlaySoundFile(const ProtoSound& sound, float customVolume = -1, float fadeIn = 0, float pitch = 1);
  engine::AudioSource* PlaySoundSlot(int32_t voice, const ProtoSound& sound, float customVolume, bool playVariations,
                                     float fadeIn = 0, float pitch = 1);

 protected:
  game::SoundGroup& group_;
};

class MusicSoundGroup : public SoundGroup {
 public:
  using SoundGroup::SoundGroup;
  int32_t GetPlayingSoundSlot() const;  // the first that can be heard; -1: none
};
struct SoundQueueItemInfo {
  std::string soundId;
  float delayTimeSeconds = 0;  // after the sound that it waits for
};

struct SoundSystem {
  static float GetGroupVolume(game::SoundSystem& sounds, ProtoSoundGroup group) {
    return sounds.GetSoundGroup(group).Volume();
  }
  static void StopSounds(game::SoundSystem& sounds, ProtoSoundGroup group, const std::vector<int32_t>& voices) {
    SoundGroup(sounds.GetSoundGroup(group)).StopSounds(voices);
  }
  static std::vector<const ProtoSound*> GetLoopingSounds(game::SoundSystem& sounds, ProtoSoundGroup group) {
    return SoundGroup(sounds.GetSoundGroup(group)).GetLoopingSounds();
  }
};

// "soundId", "fadeOutTime", "eventType": "stopLooping" or "queueSound", and "queueAfterSoundId".
AdvancedAudioEventSettings AdvancedAudioEventFrom(const base::Value& dictionary);

}  // namespace game::forms
