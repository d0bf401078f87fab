/*
 * Turns the start and end of fanfares, speech and music into volume factors, and moves each sound
 * group's volume towards the product of its factors. The events go through duck() and restore() to
 * setFactor(), which notes the factor under the requesting group and restarts the fade. Nothing is
 * heard until UpdateDucking() runs: it writes the volumes step by step and calls back when a
 * fade-out is complete, so it must be called regularly.
 */
#include "game/view/audio/ducking.h"

#include "engine/scene/faults.h"

namespace game {

namespace {
constexpr float kUsualFadeSeconds = 0.1f;
// Must be above 0, because a fadeSeconds of 0 means that no change is in progress.
constexpr float kNoFadeSeconds = 1e-6f;
size_t indexOf(ProtoSoundGroup group) { return static_cast<size_t>(group); }
}  // namespace

float SoundDuckHelper::DuckInfo::Target() const {
  float volume = 1;
  for (const auto& factor : factors) volume *= factor.value_or(1);
  return volume;
}

// Keeps the lowest factor requested by each group until it is reset.
void SoundDuckHelper::setFactor(Group group, Group cause, float factor, float seconds, std::function<void()> onDone) {
  DuckInfo& info = infos_[indexOf(group)];
  std::optional<float>& lowest = info.factors[indexOf(cause)];
  // A factor of 1 or more withdraws the request. With 0.5 noted, a later 0.7 changes nothing,
  // while 0.3 replaces it.
  if (factor >= 1) {
    lowest.reset();
  } else if (!lowest || factor < *lowest) {
    lowest = factor;
  }
  info.fadeSeconds = seconds;
  info.passedSeconds = 0;
  if (cause == group) info.done = std::move(onDone);  // only new music cancels a fade-out
}

void SoundDuckHelper::duck(Group group, Group cause, const std::string& factor, float seconds) {
  if (factor.empty()) return;
  float share = 1;
  if (base::parse(factor, share) != base::Parse::Ok) {
    engine::reportWarning("\"" + factor + "\" is not a valid volume for other sounds.");
    return;
  }
  // Relative to the volume without this group's own factor, so that a second fanfare does not lower the music further.
  for (const Group other : {Group::fanfare, Group::vo}) {
    // If speech holds the music at 0.5 and a fanfare asks for 0.4, the share is 0.2 and the
    // music's target 0.5 * 0.2 = 0.1.
    if (other != cause) share *= infos_[indexOf(Group::music)].factors[indexOf(other)].value_or(1);
  }
  setFactor(group, cause, std::min(1.0f, share), seconds > 0 ? seconds : kNoFadeSeconds);
}

void SoundDuckHelper::restore(Group group, Group cause, float seconds) {
  setFactor(group, cause, 1, seconds > 0 ? seconds : kUsualFadeSeconds);
}

void SoundDuckHelper::FanfareStarted(const ProtoSound& sound) {
  restore(Group::fanfare, Group::fanfare, kUsualFadeSeconds);
  duck(Group::music, Group::fanfare, sound.MusicDuckingVolume, sound.TimeToDuckingVolume);
  duck(Group::fx, Group::fanfare, sound.FXDuckingVolume, sound.TimeToDuckingVolume);
}

void SoundDuckHelper::FanfareEnded(const ProtoSound& sound) {
  restore(Group::music, Group::fanfare, sound.restoretime);
  restore(Group::fx, Group::fanfare, kNoFadeSeconds);
}

void SoundDuckHelper::VOStarted(const ProtoSound& sound) {
  restore(Group::vo, Group::vo, kNoFadeSeconds);
  duck(Group::music, Group::vo, sound.MusicDuckingVolume, sound.TimeToDuckingVolume);
  duck(Group::fanfare, Group::vo, sound.FanfareDuckingVolume, sound.TimeToDuckingVolume);
  duck(Group::fx, Group::vo, sound.FXDuckingVolume, sound.TimeToDuckingVolume);
}

void SoundDuckHelper::VOEnded(const ProtoSound& sound) {
  for (const Group group : {Group::music, Group::fanfare, Group::fx}) restore(group, Group::vo, sound.restoretime);
}

// The factor 0 stays in the music's own slot after the fade, so the group remains silent until
// MusicStarted() withdraws it.
void SoundDuckHelper::FadeOutMusic(float seconds, std::function<void()> onDone) {
  setFactor(Group::music, Group::music, 0, std::max(seconds, kNoFadeSeconds), std::move(onDone));
}

void SoundDuckHelper::MusicStarted() { restore(Group::music, Group::music, kUsualFadeSeconds); }

float SoundDuckHelper::GetDuckedVolumeForGroup(Group group) const {
  const DuckInfo& info = infos_[indexOf(group)];
  return info.fadeSeconds > 0 ? info.Target() : std::min(groups_[indexOf(group)]->Volume(), 1.0f);
}

void SoundDuckHelper::UpdateDucking(float seconds) {
  for (size_t i = 0; i < infos_.size(); ++i) {
    DuckInfo& info = infos_[i];
    if (info.fadeSeconds <= 0) continue;
    info.passedSeconds += seconds;
    const float share = std::clamp(info.passedSeconds / info.fadeSeconds, 0.0f, 1.0f), now = groups_[i]->Volume();
    // Each step starts from the current volume, so the change is not linear: from 1 to 0 in 0.4 s
    // with steps of 0.1 s, it passes 0.75, 0.375 and about 0.09. The last step has a share of 1
    // and lands on the target.
    groups_[i]->SetVolume(now + (info.Target() - now) * share);
    if (share < 1) continue;
    info.fadeSeconds = 0;
    // Taken out before the call, so that the callback can request a new fade without losing it.
    if (const auto onDone = std::exchange(info.done, nullptr)) onDone();
  }
}

}  // namespace game
