/*
 * Gives each voice one gain from nested groups and fades their volumes between snapshots. Loading
 * checks the order of the groups and sets up the volumes in use. A transition with a duration only
 * sets start and target; `playSounds` then moves the volumes through `advanceAll` before it reads
 * them through `gain`.
 */
#include "engine/sound/audio_mixer.h"

#include <algorithm>
#include <cmath>

#include "base/error/error.h"

namespace engine {

static ActiveList<AudioMixer>& mixers() {
  static ActiveList<AudioMixer> active;
  return active;
}

AudioMixer::~AudioMixer() { mixers().remove(*this); }

void AudioMixer::onLoaded() {
  for (size_t i = 0; i < groups.size(); ++i) {
    if (groups[i].in.empty()) continue;
    // An outer group must have a lower index, which rules out cycles, so the walk outwards in
    // `gain` ends.
    const int outer = findGroup(groups[i].in);
    if (outer < 0 || static_cast<size_t>(outer) >= i) {
      throw base::BadFormat(path() + ": the group \"" + groups[i].in + "\" must come before \"" + groups[i].name +
                            "\"");
    }
  }
  for (const Snapshot& snapshot : snapshots) {
    for (const auto& [name, volume] : snapshot.volumes) {
      if (findGroup(name) < 0) throw base::BadFormat(path() + ": there is no group \"" + name + "\"");
    }
  }
  for (const Group& group : groups) volumes_.push_back(group.volume);
  startVolumes_ = targetVolumes_ = volumes_;
  mixers().add(*this);
}

int AudioMixer::findGroup(std::string_view name) const {
  const auto found = std::find_if(groups.begin(), groups.end(), [&](const Group& group) { return group.name == name; });
  return found == groups.end() ? -1 : static_cast<int>(found - groups.begin());
}

void AudioMixer::transitionTo(std::string_view name, float seconds) {
  for (const Snapshot& snapshot : snapshots) {
    if (snapshot.name != name) continue;
    // Starts from the volumes of this moment, so interrupting another transition makes no jump.
    startVolumes_ = volumes_;
    for (size_t i = 0; i < groups.size(); ++i)
      targetVolumes_[i] = snapshot.volumes.valueOr(groups[i].name, groups[i].volume);
    fadedSeconds_ = 0;
    fadeSeconds_ = std::max(seconds, 0.0f);
    // `advance` returns at once when there is no time to fade, and would never reach the target.
    if (fadeSeconds_ == 0) volumes_ = targetVolumes_;
    return;
  }
}

void AudioMixer::advance(float seconds) {
  if (fadedSeconds_ >= fadeSeconds_) return;
  fadedSeconds_ = std::min(fadedSeconds_ + seconds, fadeSeconds_);
  // Linear in decibels: from 0 to -20 over 2 seconds, the volume is -5 after 0.5 seconds.
  const float share = fadedSeconds_ / fadeSeconds_;
  for (size_t i = 0; i < volumes_.size(); ++i)
    volumes_[i] = startVolumes_[i] + (targetVolumes_[i] - startVolumes_[i]) * share;
}

void AudioMixer::advanceAll(float seconds) {
  mixers().walk([seconds](AudioMixer& mixer) { mixer.advance(seconds); });
}

// Adding decibels multiplies factors: -6 within -6 gives -12, a factor of about 0.25. For group -1
// the loop is skipped and the gain is 1.
float AudioMixer::gain(int group) const {
  float decibels = 0;
  for (int index = group; index >= 0;
       index = groups[static_cast<size_t>(index)].in.empty() ? -1 : findGroup(groups[static_cast<size_t>(index)].in)) {
    decibels += volumes_[static_cast<size_t>(index)];
  }
  constexpr float kSilentDecibels = -80;
  return decibels <= kSilentDecibels ? 0 : std::pow(10.0f, decibels / 20);
}

}  // namespace engine

CITY_TABLE_OF(engine, AudioMixer::Group, field<&T::name>("name"), field<&T::in>("in"), field<&T::volume>("volume"));
CITY_TABLE_OF(engine, AudioMixer::Snapshot, field<&T::name>("name"), field<&T::volumes>("volumes"));
CITY_TABLE_OF(engine, AudioMixer, field<&T::groups>("groups"), field<&T::snapshots>("snapshots"));
