/*
 * Repeats sounds on behalf of scene objects and carries out the other audio requests of templates.
 * Handle() sorts a request by its type: loops are started or stopped here, while queueing and
 * mixer changes go on to the sound system. Each loop is a routine that waits, raises an ordinary
 * audio event and waits again, so the sounds themselves play on the sound system's voices. Ending
 * a loop therefore takes two steps: stopping the routine, and ending voices that still repeat
 * their clip.
 */
#include "game/view/audio/looping_sounds.h"

#include "base/data/random.h"
#include "game/shell/model_root.h"
#include "game/view/audio/sound_system.h"
#include "sdk/tasks/logging/log.h"

namespace game {

using Log = sdk::Log<SoundSystem>;

void RaiseAdvancedAudio(const AdvancedAudioEventSettings& settings) {
  const ModelRoot* root = ModelRoot::Current();
  if (root && root->SoundSystem) root->SoundSystem->OnAdvancedAudioEvent(settings);
}

void LoopingSounds::Handle(const AdvancedAudioEventSettings& settings) {
  // These three types need no sound id of their own, so they are handled before the id is checked.
  switch (settings.eventType) {
    case AdvancedAudioEventType::StartTriggerSoundLoop:
      return start(settings.loopingSoundSettings);
    case AdvancedAudioEventType::StopTriggerSoundLoop:
      return stop(settings.loopingSoundSettings);
    case AdvancedAudioEventType::ChangeMixerSnapshot:
      return system_.ChangeMixerSnapshot(settings.snapshotName, settings.fadeTime);
    default:
      break;
  }
  if (settings.soundId.empty()) return Log::Error("Must pass a valid sound id through Advanced Audio Settings");
  switch (settings.eventType) {
    case AdvancedAudioEventType::StopLoopingSound:
      return endLoop(settings.soundId, settings.fadeTime);
    case AdvancedAudioEventType::QueueSound:
      return system_.QueueSound(settings.queueAfterSoundId, settings.soundId, settings.delayTime);
    default:  // a template may hold any number
      Log::Error("Unknown or empty event type sent to Advanced Audio Handler!");
  }
}

void LoopingSounds::Detach() {
  // Drops finished routines, so that the list does not grow with each call.
  std::erase_if(detached_, [](const engine::RoutineRef& routine) { return !routine.running(); });
  for (const auto& [source, routine] : loopRoutines_) detached_.push_back(routine);
  loopRoutines_.clear();
}

// Detach() first moves the loops of all objects to detached_, so that one pass stops these and the
// ones detached earlier.
void LoopingSounds::StopAll() {
  Detach();
  for (const engine::RoutineRef& routine : detached_) routine.stop();
  detached_.clear();
}

static float randomDelay(float fixed, bool isRandom, float minDelay, float maxDelay) {
  return isRandom ? base::random().between(minDelay, maxDelay) : std::max(fixed, 0.0f);
}

// Takes the settings by value, as the routine still reads them after its waits, when the caller's
// may be gone.
engine::Routine LoopingSounds::run(LoopingSoundSettings loopSettings) {
  const auto pick = [&loopSettings]() -> const std::string& {
    return loopSettings
        .soundIds[static_cast<size_t>(base::random().between(0, static_cast<int>(loopSettings.soundIds.size())))];
  };
  std::string id = pick();
  // Even without a delay in the settings, an id that is already playing makes the routine yield
  // once, for 0 seconds.
  if (system_.IsSoundEventPlaying(id) || loopSettings.playAfterDelay > 0 || loopSettings.randomizeStartDelay)
    co_yield engine::Seconds{randomDelay(loopSettings.playAfterDelay, loopSettings.randomizeStartDelay,
                                         loopSettings.minStartDelay, loopSettings.maxStartDelay)};
  for (int32_t repeats = 0;; ++repeats) {
    // The first round may be played for an object that is being removed.
    if (repeats > 0 && (!loopSettings.sourceObject || !loopSettings.sourceObject->active())) co_return;
    system_.OnAudioEvent({.id = id,
                          .fadeSeconds = loopSettings.fadeIn && repeats == 0 ? loopSettings.fadeInTime : 0,
                          .position = loopSettings.sourceObject.get()});
    // With a loopCount of 2, the sound plays at repeats 0, 1 and 2, so three times; with 0, it
    // plays once.
    if (!loopSettings.isLooping || (loopSettings.loopCount != -1 && repeats >= loopSettings.loopCount)) co_return;
    co_yield engine::Seconds{randomDelay(loopSettings.loopingDelay, loopSettings.randomizeLoopDelay,
                                         loopSettings.minLoopDelay, loopSettings.maxLoopDelay)};
    id = pick();
  }
}

void LoopingSounds::start(const LoopingSoundSettings& settings) {
  // run() picks an id right away, so the list must not be empty.
  if (settings.soundIds.empty()) return;
  // There is one loop for each source object: starting another replaces it.
  engine::RoutineRef& running = loopRoutines_[settings.sourceObject.id()];
  running.stop();
  running = system_.host_.start(run(settings));
}

void LoopingSounds::stop(const LoopingSoundSettings& settings) {
  if (const auto found = loopRoutines_.find(settings.sourceObject.id()); found != loopRoutines_.end()) {
    found->second.stop();
    loopRoutines_.erase(found);
  }
  // The routine is gone by now, so nothing new starts, but voices that are already playing go on.
  if (settings.playOnDestroy) return;
  for (const std::string& id : settings.soundIds) {
    const ProtoSound* sound = system_.find(id);
    // Only records that loop by themselves need this; other sounds end with their clip. Without
    // fadeOut the value is 0, which ends the repetition but keeps the volume.
    if (sound && sound->loop) endLoop(id, !settings.fadeOut ? 0 : settings.fadeOutTime > 0 ? settings.fadeOutTime : -1);
  }
}

void LoopingSounds::endLoop(const std::string& id, float fade) {
  const ProtoSound* sound = system_.find(id);
  if (!sound) return Log::Error("Could not find sound data for {0}", id);
  if (system_.playlist_ == std::vector{id}) system_.playlist_.clear();
  for (SoundGroup::Voice& voice : system_.groupOf(sound->group).Voices()) {
    if (!voice.IsPlaying() || !voice.sound || voice.sound->id != id) continue;
    voice.source->loop = false;  // play to the end once more
    const float left = voice.source->clip->length() - voice.source->time();
    // This lowers only the level. The voice is not stopped, but runs on silently to the end of its
    // clip if the fade is shorter.
    if (fade != 0) SoundGroup::Fade(voice, 0, fade < 0 ? left : fade);
  }
}

}  // namespace game
