// Records what a rehearsal plays: every sound that begins, whatever requested it and however long it was delayed.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "base/data/event.h"

namespace app {

class SoundLog {
 public:
  SoundLog();
  void listen(int64_t clock);  // after each frame, in ticks since the beginning
  bool heard(const std::string& sound) const;
  size_t count() const { return startedSounds_.size(); }
  void touched(const std::string& target, size_t countBefore);
  void expectAnswers() const;  // throws with the names of touched things that made no sound
  void expectSilence() const;  // throws with the name of a sound that is playing
  // How often each sound was heard since the program's start. The folder gets a list of all of them with their times.
  void writeReport(const std::string& folder) const;

 private:
  std::string describeSilentTouches() const;

  struct Sound {
    int raised = 0, heard = 0;
  };
  struct StartedSound {
    int64_t clock;
    std::string sound;
  };
  std::map<std::string, Sound> sounds_;
  std::vector<StartedSound> startedSounds_;
  std::map<std::string, int> silentTouches_;         // touches that made no sound
  std::map<const void*, int64_t> voiceStartFrames_;  // when each voice last began
  float lowestMusicVolume_ = 1;                      // lowest music volume while other sounds had priority
  base::Subscription raisedSubscription_;
};

}  // namespace app
