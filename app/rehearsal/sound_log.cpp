/*
 * Counts which sounds are requested and which really begin, and turns both into checks and a
 * report. Requests arrive through a subscription, while starts are found by polling the voices in
 * listen; the two counts meet in one map, by sound id. The check for silent touches depends on
 * order: take count() first, then touch, let listen run, and call touched last.
 */
#include "app/rehearsal/sound_log.h"

#include <cmath>
#include <cstdio>
#include <fstream>
#include <iostream>

#include "base/error/error.h"
#include "base/io/files.h"
#include "base/text/date.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/view/audio/sound_system.h"

namespace app {

using Group = game::ProtoSoundGroup;

// Voices without a sound are skipped, so callbacks may dereference voice.sound. Without a model
// root or sound system nothing is visited, and expectSilence then passes.
template <class F>
static void eachVoice(F&& call) {
  const game::ModelRoot* root = game::ModelRoot::Current();
  if (!root || !root->SoundSystem) return;
  for (const Group group : {Group::music, Group::fx, Group::fanfare, Group::vo}) {
    for (const auto& voice : root->SoundSystem->GetSoundGroup(group).Voices()) {
      if (voice.sound) call(voice);
    }
  }
}

SoundLog::SoundLog() {
  raisedSubscription_ = game::AudioRaised().on([this](const game::AudioRequest& sound) {
    // The first request creates the entry with heard at 0, which is how writeReport finds sounds
    // that were raised but did not begin.
    if (!sound.stop) ++sounds_[std::string(sound.id)].raised;
  });
}

void SoundLog::listen(int64_t clock) {
  eachVoice([&](const game::SoundGroup::Voice& voice) {
    int64_t& lastStartFrame = voiceStartFrames_.try_emplace(&voice, -1).first->second;
    // The exchange stores the new frame before the voice is known to be playing. With 120 stored,
    // a start in frame 120 is old and one in frame 150 is new; if that voice is not playing now,
    // its start is not counted later either.
    if (std::exchange(lastStartFrame, voice.startedInFrame) == voice.startedInFrame || !voice.IsPlaying()) return;
    ++sounds_[voice.sound->id].heard;
    startedSounds_.push_back({clock, voice.sound->id});
  });
  const game::ModelRoot* root = game::ModelRoot::Current();
  if (root && root->SoundSystem)
    lowestMusicVolume_ = std::min(lowestMusicVolume_, root->SoundSystem->GetSoundGroup(Group::music).Volume());
}

bool SoundLog::heard(const std::string& sound) const {
  const auto found = sounds_.find(sound);
  return found != sounds_.end() && found->second.heard > 0;
}

void SoundLog::touched(const std::string& target, size_t countBefore) {
  const game::ModelRoot* root = game::ModelRoot::Current();
  const bool isAudible = root && root->SoundSystem && !root->SoundSystem->GetGroupMute(Group::fx);
  // Any start since countBefore is an answer, even one from another group: with countBefore 7, a
  // size of 7 means silence and 8 does not.
  if (isAudible && startedSounds_.size() == countBefore) ++silentTouches_[target];
}

void SoundLog::expectAnswers() const {
  if (!silentTouches_.empty()) throw base::BadOperation("touched without a sound:" + describeSilentTouches());
}

std::string SoundLog::describeSilentTouches() const {
  std::string names;
  for (const auto& [target, times] : silentTouches_) names += " " + target + " " + std::to_string(times);
  return names;
}

void SoundLog::expectSilence() const {
  eachVoice([](const game::SoundGroup::Voice& voice) {
    if (voice.IsPlaying() && !voice.source->mute) throw base::BadOperation(voice.sound->id + " is playing");
  });
}

void SoundLog::writeReport(const std::string& folder) const {
  std::string heardSounds, unheardSounds;
  for (const auto& [id, sound] : sounds_) {
    heardSounds += sound.heard ? " " + id + " " + std::to_string(sound.heard) : "";
    unheardSounds += sound.heard ? "" : " " + id + " " + std::to_string(sound.raised);
  }
  const auto say = [](const char* label, const std::string& names) {
    if (!names.empty()) std::cout << label << names << std::endl;
  };
  say("Sounds heard:", heardSounds);
  say("Raised, but never heard:", unheardSounds);
  say("Touched without a sound:", describeSilentTouches());
  if (lowestMusicVolume_ < 1) std::cout << "The music was pushed back to " << lowestMusicVolume_ << std::endl;
  // Appends, so lists from earlier runs in the same folder stay.
  std::ofstream list(base::joinPath(folder, "sounds.txt"), std::ios::app);
  for (const auto& [clock, sound] : startedSounds_) {
    char when[32];
    const double seconds = static_cast<double>(clock) / base::TimeSpan::kSecond;
    // 83.5 seconds become 1:23.50. Minutes are not split into hours, so 3700 seconds become
    // 61:40.00.
    std::snprintf(when, sizeof when, "%4d:%05.2f ", static_cast<int>(seconds) / 60, std::fmod(seconds, 60));
    list << when << sound << "\n";
  }
}

}  // namespace app
