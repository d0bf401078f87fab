// Records what a rehearsal's player would hear: mixes the voices of each frame like a sound card, into a WAV file.
#pragma once

#include <fstream>
#include <map>
#include <memory>
#include <string>

#include "engine/sound/audio_source.h"

namespace app {

class Tape final : public engine::SoundOutput {
 public:
  // Replaces the game's sound output. An hour takes 635 MB, so only the first `seconds` are written; all are measured.
  Tape(std::string file, double seconds);
  ~Tape() override;
  Tape(const Tape&) = delete;

  void play(std::span<const engine::VoiceState> voices) override;
  void pause(bool paused) override { paused_ = paused; }
  void passes(double seconds);  // continues the voices of the last `play` for this long

  // Highest sample so far, in decibels below the limit of a sound card; above 0 it distorts.
  double peak() const;

 private:
  struct Voice {
    engine::VoiceState state;
    std::unique_ptr<engine::SoundDecoder> decoder = nullptr;
    std::vector<int16_t> samples = {};  // the current piece
    int64_t from = 0;                   // its first frame
    double at = 0;                      // frames into the clip
    float gain = 0;
    bool ends = false, over = false;
  };
  void mix(Voice& voice, std::vector<float>& into) const;

  std::ofstream file_;
  size_t left_;  // frames that still fit
  std::map<uint64_t, Voice> voices_;
  std::vector<Voice> ending_;
  double owed_ = 0;  // part of a sample
  float peak_ = 0;
  bool paused_ = false;
};

}  // namespace app
