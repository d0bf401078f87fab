/*
 * Gives access to single voices of a sound group by index or by sound id, and turns dictionaries
 * into sound requests. The wrapper keeps no state: each call works on the voices of the group it
 * refers to. A voice keeps its sound record after it falls silent, and the queries for finished
 * sounds depend on that. Starting, stopping and fading are left to the underlying group, so both
 * views stay consistent.
 */
#include "game/forms/sound_forms.h"

#include "engine/scene/frame_time.h"
#include "game/shell/model_root.h"
#include "game/ui/screens/game_sounds.h"
#include "game/view/audio/game_audio_settings.h"
#include "sdk/core/collections_util.h"
#include "sdk/core/qorvane_util.h"

namespace game::forms {

using engine::AudioSource;
using Voice = game::SoundGroup::Voice;

// A voice that has not been given a sound has a null record, so that is tested before the id.
static bool carries(const Voice& voice, std::string_view id) { return voice.sound && voice.sound->id == id; }

int32_t SoundGroup::GetSoundInstanceCount(std::string_view soundId) const {
  const auto sounds = [&](const Voice& voice) { return voice.IsPlaying() && carries(voice, soundId); };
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
  // Silent and one-shot voices add null instead of being skipped, so an index in the result is
  // also the voice's index and fits `StopSounds`.
  for (const Voice& voice : group_.Voices())
    looping.push_back(voice.IsPlaying() && voice.source->loop ? voice.sound : nullptr);
  return looping;
}

AudioSource* SoundGroup::GetFreeAudioSource() const {
  // Only playback counts: a voice that still remembers a finished sound is free.
  const auto free = std::ranges::find_if(group_.Voices(), [](const Voice& voice) { return !voice.IsPlaying(); });
  return free == group_.Voices().end() ? nullptr : free->source.get();
}

std::set<const engine::AudioClip*> SoundGroup::GetPlayingClips() const {
  std::set<const engine::AudioClip*> clips;
  for (const Voice& voice : group_.Voices()) {
    // Two voices that play the same clip give one entry.
    if (voice.IsPlaying()) clips.insert(voice.source->clip.get());
  }
  return clips;
}

void SoundGroup::StopSounds(const std::vector<int32_t>& voices) {
  for (const int32_t index : voices) {
    // Indexes that do not exist are skipped, and the remaining ones are still stopped.
    if (index >= 0 && std::cmp_less(index, group_.Voices().size()))
      game::SoundGroup::Stop(group_.Voices()[static_cast<size_t>(index)]);
  }
}

bool SoundGroup::PlaySoundFile(const ProtoSound& sound, float customVolume, float fadeIn, float pitch) {
  // No voice may be available for the sound; then nothing starts and the result is false.
  Voice* voice = group_.ChooseVoice(sound);
  return voice && group_.Start(*voice, sound, {.fadeIn = fadeIn, .pitch = pitch, .volume = customVolume});
}

int32_t SoundGroup::SetSlot(int32_t voice, const ProtoSound& sound) {
  if (!at(voice)) return -1;
  // Stores only the address, so the record must outlive its use by the voice. Nothing is started
  // or stopped here; `PlaySoundSlot` does the starting.
  at(voice)->sound = &sound;
  return voice;
}

AudioSource* SoundGroup::PlaySoundSlot(int32_t voice, float customVolume, bool playVariations, float fadeIn,
                                       float pitch) {
  // Null if the index does not exist or the voice has no sound yet.
  if (!at(voice) || !at(voice)->sound) return nullptr;
  const Voice* started =
      group_.Start(*at(voice), *at(voice)->sound,
                   {.fadeIn = fadeIn, .pitch = pitch, .volume = customVolume, .usesAnyFile = playVariations});
  return started ? started->source.get() : nullptr;
}

// ---- voices by index -----------------------------------------------------------------------------------------------

template <class Is>
static int32_t placeOf(std::vector<Voice>& voices, Is is) {
  const auto found = std::ranges::find_if(voices, is);
  // The distance from the beginning is the index: if the first two voices play and the third is
  // silent, the first free one is 2.
  return found == voices.end() ? -1 : static_cast<int32_t>(found - voices.begin());
}

int32_t SoundGroup::GetFreeSlot() const {
  return placeOf(group_.Voices(), [](const Voice& voice) { return !voice.IsPlaying(); });
}
int32_t SoundGroup::GetPlayingSoundSlot() const {
  return placeOf(group_.Voices(), [](const Voice& voice) { return voice.IsPlaying(); });
}

// The bounds check for the functions that take an index. It can return a changeable voice from a
// const method because the group is held by reference.
Voice* SoundGroup::at(int32_t voice) const {
  const bool exists = voice >= 0 && std::cmp_less(voice, group_.Voices().size());
  return exists ? &group_.Voices()[static_cast<size_t>(voice)] : nullptr;
}

bool SoundGroup::IsSlotPlaying(int32_t voice) const { return at(voice) && at(voice)->IsPlaying(); }

void SoundGroup::StopSoundInSlot(int32_t voice, float fadeOutTime, std::function<void()> callback) {
  Voice* voiceInSlot = at(voice);
  // For an index that does not exist, the callback is not called.
  if (!voiceInSlot) return;
  if (fadeOutTime > 0 && voiceInSlot->IsPlaying()) {
    // Marks the voice as fading out to stop; `FadeSound` clears the mark if the sound is to
    // continue.
    voiceInSlot->isEnding = true;
    // The fade keeps a pointer to the voice, so the group's voices must not move in memory while
    // it runs. The callback comes after the stop, so it may use the voice again at once.
    return game::SoundGroup::Fade(*voiceInSlot, 0, fadeOutTime, [voiceInSlot, callback = std::move(callback)] {
      game::SoundGroup::Stop(*voiceInSlot);
      if (callback) callback();
    });
  }
  // Without a fade time, or if the voice is already silent, the stop and the callback happen
  // before this call returns.
  game::SoundGroup::Stop(*voiceInSlot);
  if (callback) callback();
}

void SoundGroup::UpdateFades() { group_.Update(engine::frameSeconds()); }

void SoundGroup::StopAllSounds() {
  for (Voice& voice : group_.Voices()) game::SoundGroup::Stop(voice);
}

void SoundGroup::StopAllLoopingSounds() {
  for (Voice& voice : group_.Voices())
    if (voice.IsPlaying() && voice.source->loop) game::SoundGroup::Stop(voice);
}

bool SoundGroup::IsSoundEventFinished(std::string_view soundId) const {
  // One silent voice with this sound is enough, even if another voice is still playing it. After
  // `FreeFinishedSoundSlot` such voices no longer count.
  return std::ranges::any_of(group_.Voices(),
                             [&](const Voice& voice) { return carries(voice, soundId) && !voice.IsPlaying(); });
}

void SoundGroup::FreeFinishedSoundSlot(std::string_view soundId) {
  for (Voice& voice : group_.Voices()) {
    // Resets every field to its default except the source, which the voice needs to play again.
    if (carries(voice, soundId) && !voice.IsPlaying()) voice = {.source = voice.source};
  }
}

void SoundGroup::FadeSound(std::string_view soundId, float targetVolume, float time, std::function<void()> callback) {
  // Takes the first voice with this sound, playing or not; further instances keep their volume. If
  // there is none, the callback is not called.
  const auto found = std::ranges::find_if(group_.Voices(), [&](const Voice& voice) { return carries(voice, soundId); });
  if (found == group_.Voices().end()) return;
  // The fade level is a factor on the voice's own volume: a target of 0.3 with an own volume of
  // 0.6 gives 0.5. An own volume of 0 would divide by zero, so the target is then used directly.
  const float level = found->ownVolume > 0 ? targetVolume / found->ownVolume : targetVolume;
  found->isEnding = false;  // a sound that was fading out to stop continues
  game::SoundGroup::Fade(*found, level, time, std::move(callback));
}

void SoundSystem::PreCacheAllLevelMusic(const IProtoDatabase& db, const std::vector<std::string>& songs) {
  for (const std::string& id : songs) {
    const auto* song = db.GetDataByTypeAndId<ProtoSound>(id);
    // Unknown ids are skipped so that the other songs still load.
    if (!song) continue;
    for (const std::string& file : song->soundFiles) GetAudioClip(file);
  }
}

// ---- interface sounds, and requests from a dictionary --------------------------------------------------------------

void GameSounds::HandleGamePause(bool pause) {
  const ModelRoot* root = ModelRoot::Current();
  // Pausing does nothing here, and neither does resuming without a session or its sounds.
  if (!pause && root && root->GameSounds) root->GameSounds->ApplySwitches();
}
void GameSounds::OnUIButtonPress() { RaiseAudio(GameAudioSettings::GetSettings().buttonClick); }

AdvancedAudioEventSettings AdvancedAudioEventFrom(const base::Value& dictionary) {
  AdvancedAudioEventSettings settings;
  settings.soundId = sdk::QorvaneUtil::GetOrDefaultString(dictionary, "soundId");
  settings.fadeTime = sdk::CollectionsUtil::GetFloat(dictionary, "fadeOutTime");
  // Any other event type keeps the default of the settings, and "queueAfterSoundId" is then not
  // read.
  if (sdk::CollectionsUtil::GetString(dictionary, "eventType") == "queueSound") {
    settings.eventType = AdvancedAudioEventType::QueueSound;
    settings.queueAfterSoundId = sdk::CollectionsUtil::GetString(dictionary, "queueAfterSoundId");
  }
  return settings;
}

}  // namespace game::forms
