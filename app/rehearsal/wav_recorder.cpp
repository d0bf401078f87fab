/*
 * Takes over the game's sound output and writes the mix as 16-bit stereo WAV, while measuring its
 * peak. The head is written twice: at first for the planned length, and on destruction for the
 * length that was reached. Between the two, advance appends samples for the time that passes,
 * until the planned length is full.
 */
#include "app/rehearsal/wav_recorder.h"

#include <algorithm>
#include <cmath>

#include "base/error/error.h"

namespace app {

namespace {
using engine::kSamplesPerSecond;
constexpr size_t kWavHeadBytes = 44;

template <class T>
void writeNumber(std::ofstream& file, T value) {
  // The type decides how many bytes a field takes, so callers must pass exact widths. Bytes go out
  // in memory order, which fits WAV on little-endian machines.
  file.write(reinterpret_cast<const char*>(&value), sizeof value);
}
void writeHead(std::ofstream& file, size_t size) {
  constexpr uint16_t kPlainSamples = 1, kChannels = 2, kFrameBytes = 4, kSampleBits = 16;
  file << "RIFF";
  // The first 8 bytes of the file do not count here: 4000 bytes of samples give 4036.
  writeNumber(file, static_cast<uint32_t>(kWavHeadBytes - 8 + size));
  file << "WAVEfmt ";
  writeNumber(file, uint32_t{16});  // bytes up to "data"
  writeNumber(file, kPlainSamples);
  writeNumber(file, kChannels);
  writeNumber(file, uint32_t{kSamplesPerSecond});
  writeNumber(file, uint32_t{kSamplesPerSecond * kFrameBytes});
  writeNumber(file, kFrameBytes);
  writeNumber(file, kSampleBits);
  file << "data";
  writeNumber(file, static_cast<uint32_t>(size));
}
}  // namespace

WavRecorder::WavRecorder(std::string file, double seconds)
    : file_(file, std::ios::binary), samplesLeft_(static_cast<size_t>(seconds * kSamplesPerSecond)) {
  if (!file_) throw base::IoError(base::IoKind::Other, "Cannot write " + file);
  writeHead(file_, 4 * samplesLeft_);  // remains if the script kills the game
  engine::setSoundOutput(this);
}

WavRecorder::~WavRecorder() {
  engine::setSoundOutput(nullptr);
  // The position is still at the end here, as samples are appended in sequence.
  const auto size = static_cast<size_t>(file_.tellp()) - kWavHeadBytes;
  file_.seekp(0);
  writeHead(file_, size);
}

// The lower bound avoids the logarithm of zero: silence gives -120 decibels.
double WavRecorder::peak() const { return 20 * std::log10(std::max(peak_, 1e-6f)); }
// A gain of 0.5 gives about 6. Subtracting from 0 avoids a negative zero when nothing was lowered.
double WavRecorder::lowered() const { return 0 - 20 * std::log10(mixdown_.lowestGain()); }

void WavRecorder::advance(double seconds) {
  if (isPaused_) return;
  dueSamples_ += seconds * kSamplesPerSecond;
  const auto count = static_cast<size_t>(dueSamples_);
  dueSamples_ -= static_cast<double>(count);
  const engine::Stereo sound = mixdown_.mix(count);
  for (size_t i = 0; i < count; ++i) {
    for (const float sample : {sound.left[i], sound.right[i]}) {
      peak_ = std::max(peak_, std::abs(sample));
      if (samplesLeft_ > 0) writeNumber(file_, static_cast<int16_t>(std::lround(sample * 32767)));
    }
    // Counts pairs of left and right, so the recording cannot end between the two.
    if (samplesLeft_ > 0) --samplesLeft_;
  }
}

}  // namespace app
