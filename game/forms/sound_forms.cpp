#include "game/forms/sound_forms.h"

#include "sdk/core/collections_util.h"
#include "sdk/core/qorvane_util.h"

namespace game::forms {

using engine::AudioSource;
using Voice = game::SoundGroup::Voice;

static bool carries(const Voice& voice, std::string_view id) { return voice.sound && voice.sound->id == id; }

int32_t SoundGroup::GetSoundInstanceCount(std::string_view soundId) const {
  const auto sounds = [&](const Voice& voice) { return voice.playing() && carries(voice, soundId); };
  return static_cast<int32_t>(std::ranges::count_if(group_.Voices(), sounds));
}

std::vector<AudioSource*> SoundGroup::GetAudioSourcesForSoundId(std::string_view soundId) const {
  std::vector<AudioSource*> sources;
  for (const Voice& voice : group_.Voices()) {
    if (carries(voice, soundId)) sources.push_back(voice.source.get());
  }
  return sources;
}

std::vector<const ProtoSound*> SoundGroup::GetLoopingSounds() const {
  std::vector<const ProtoSound*> looping;
  for (const Voice& voice : group_.Voices())
    looping.push_back(voice.playing() && voice.source->loop ? voice.sound : nullptr);
  return looping;
}

AudioSource* SoundGroup::GetFreeAudioSource() const {
  const auto free = std::ranges::find_if(group_.Voices(), [](const Voice& voice) { return !voice.playing(); });
  return free == group_.Voices().end() ? nullptr : free->source.get();
}

std::set<const engine::AudioClip*> SoundGroup::GetPlayingClips() const {
  std::set<const engine::AudioClip*> clips;
  for (const Voice& voice : group_.Voices()) {
    if (voice.playing()) clips.insert(voice.source->clip.get());
  }
  return clips;
}

void SoundGroup::StopSounds(const std::vector<int32_t>& voices) {
  for (const int32_t index : voices) {
    if (index >= 0 && std::cmp_less(index, group_.Voices().size()))
      game::SoundGroup::Stop(group_.Voices()[static_cast<size_t>(index)]);
  }
}

bool SoundGroup::PlaySoundFile(const ProtoSound& sound, float customVolume, float fadeIn, float pitch) {
  Voice* voice = group_.Choose(sound);
  return voice && group_.Start(*voice, sound, {.fadeIn = fadeIn, .pitch = pitch, .volume = customVolume});
}

AudioSource* SoundGroup::PlaySoundSlot(int32_t voice, const ProtoSound& sound, float customVolume, bool playVariations,
                                       float fadeIn, float pitch) {
  if (voice < 0 || std::cmp_greater_equal(voice, group_.Voices().size())) return nullptr;
  const Voice* started =
      group_.Start(group_.Voices()[static_cast<size_t>(voice)], sound,
                   {.fadeIn = fadeIn, .pitch = pitch, .volume = customVolume, .anyFile = playVariations});
  return started ? started->source.get() : nullptr;
}

int32_t MusicSoundGroup::GetPlayingSoundSlot() const {
  const auto playing = std::ranges::find_if(group_.Voices(), &Voice::playing);
  return playing == group_.Voices().end() ? -1 : static_cast<int32_t>(playing - group_.Voices().begin());
}

AdvancedAudioEventSettings AdvancedAudioEventFrom(const base::Value& dictionary) {
  AdvancedAudioEventSettings settings;
  settings.soundId = sdk::QorvaneUtil::GetOrDefaultString(dictionary, "soundId");
  settings.fadeTime = sdk::CollectionsUtil::GetFloat(dictionary, "fadeOutTime");
  if (sdk::CollectionsUtil::GetString(dictionary, "eventType") == "queueSound") {
    settings.eventType = AdvancedAudioEventType::QueueSound;
    settings.queueAfterSoundId = sdk::CollectionsUtil::GetString(dictionary, "queueAfterSoundId");
  }
  return settings;
}

}  // namespace game::forms
