// Records what a rehearsal's player would hear, into a WAV file.
#pragma once

#include <fstream>
#include <string>

#include "engine/sound/mixdown.h"

namespace app {

class WavRecorder final : public engine::SoundOutput {
 public:
  // Replaces the game's sound output. An hour takes 635 MB, so only the first `seconds` are written; all are measured.
  WavRecorder(std::string file, double seconds);
  ~WavRecorder() override;
  WavRecorder(const WavRecorder&) = delete;

  void play(std::span<const engine::VoiceState> voices) override { mixdown_.play(voices); }
  void setPaused(bool paused) override { isPaused_ = paused; }
  void advance(double seconds);  // continues the voices of the last `play` for this long

  // The highest sample so far, and by how much the highest peak had to be lowered. Both in decibels.
  double peak() const;
  double lowered() const;

 private:
  engine::Mixdown mixdown_;
  std::ofstream file_;
  size_t samplesLeft_;     // samples that still fit
  double dueSamples_ = 0;  // part of a sample
  float peak_ = 0;
  bool isPaused_ = false;
};

}  // namespace app
