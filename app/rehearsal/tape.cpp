#include "app/rehearsal/tape.h"

#include <algorithm>
#include <cmath>

#include "base/error/error.h"

namespace app {

namespace {
constexpr int kRate = 44100;
constexpr float kRamp = .02f * kRate;     // samples in which a sound card reaches a new volume
constexpr int64_t kPiece = 1 << 14;       // frames decoded at once
constexpr int64_t kPlaysOut = kRate / 5;  // a stopped voice this close to its end is heard to the end
constexpr size_t kHead = 44;

template <class T>
void number(std::ofstream& file, T value) {
  file.write(reinterpret_cast<const char*>(&value), sizeof value);
}
}  // namespace

Tape::Tape(std::string file, double seconds)
    : file_(file, std::ios::binary), left_(static_cast<size_t>(seconds * kRate)) {
  if (!file_) throw base::IoError(base::IoKind::Other, "Cannot write " + file);
  file_.write(std::string(kHead, '\0').data(), kHead);
  engine::setSoundOutput(this);
}

Tape::~Tape() {
  engine::setSoundOutput(nullptr);
  const auto size = static_cast<uint32_t>(file_.tellp());
  file_.seekp(0);
  file_ << "RIFF", number(file_, size - 8), file_ << "WAVEfmt ", number(file_, uint32_t{16});
  number(file_, uint16_t{1}), number(file_, uint16_t{2}), number(file_, uint32_t{kRate});
  number(file_, uint32_t{kRate * 4}), number(file_, uint16_t{4}), number(file_, uint16_t{16});
  file_ << "data", number(file_, static_cast<uint32_t>(size - kHead));
}

double Tape::peak() const { return 20 * std::log10(std::max(peak_, 1e-6f)); }

void Tape::play(std::span<const engine::VoiceState> voices) {
  for (auto& [id, voice] : voices_) voice.ends = true;
  for (const engine::VoiceState& state : voices) {
    Voice& voice = voices_[state.id];
    if (!voice.decoder || voice.state.take != state.take) {
      if (voice.decoder) ending_.push_back(std::move(voice));
      voice = {.state = state, .decoder = state.clip->open(), .gain = state.gain};
      voice.at = static_cast<double>(state.time) * state.clip->format().rate;
      voice.from = static_cast<int64_t>(voice.at);
      voice.decoder->seek(voice.from);
    }
    voice.state = state;
    voice.ends = false;
  }
  for (auto at = voices_.begin(); at != voices_.end();) {
    if (at->second.ends) ending_.push_back(std::move(at->second));
    at = at->second.ends ? voices_.erase(at) : std::next(at);
  }
}

void Tape::mix(Voice& voice, std::vector<float>& into) const {
  const engine::SoundFormat& format = voice.decoder->format();
  const int channels = format.channels;
  const double step = static_cast<double>(voice.state.pitch) * format.rate / kRate;
  const bool cut = voice.ends && (voice.state.loop || static_cast<double>(format.frames) - voice.at > kPlaysOut);
  const float target = cut ? 0 : voice.state.gain, change = (target - voice.gain) / kRamp;
  for (size_t i = 0; i < into.size() && !voice.over; i += 2) {
    auto whole = static_cast<int64_t>(voice.at);
    while (whole >= voice.from + static_cast<int64_t>(voice.samples.size()) / channels) {
      voice.from += static_cast<int64_t>(voice.samples.size()) / channels;
      voice.samples.resize(static_cast<size_t>(kPiece * channels));
      const int got = voice.decoder->read(voice.samples.data(), kPiece);
      voice.samples.resize(static_cast<size_t>(got * channels));
      if (got > 0) continue;
      if (!voice.state.loop) {
        voice.over = true;
        return;
      }
      voice.decoder->seek(0);
      voice.at -= static_cast<double>(voice.from);
      voice.from = 0;
      whole = static_cast<int64_t>(voice.at);
    }
    voice.gain = change > 0 ? std::min(target, voice.gain + change) : std::max(target, voice.gain + change);
    const auto place = static_cast<size_t>((whole - voice.from) * channels);
    into[i] += voice.gain * static_cast<float>(voice.samples[place]) / 32768;
    into[i + 1] += voice.gain * static_cast<float>(voice.samples[place + static_cast<size_t>(channels) - 1]) / 32768;
    voice.at += step;
  }
  if (cut && voice.gain == 0) voice.over = true;
}

void Tape::passes(double seconds) {
  if (paused_) return;
  owed_ += seconds * kRate;
  std::vector<float> sum(2 * static_cast<size_t>(owed_));
  owed_ -= std::floor(owed_);
  for (auto& [id, voice] : voices_) mix(voice, sum);
  for (Voice& voice : ending_) mix(voice, sum);
  std::erase_if(ending_, [](const Voice& voice) { return voice.over; });
  for (const float sample : sum) peak_ = std::max(peak_, std::abs(sample));
  const size_t fits = std::min(left_, sum.size() / 2);
  left_ -= fits;
  for (size_t i = 0; i < 2 * fits; ++i)
    number(file_, static_cast<int16_t>(std::lround(std::clamp(sum[i], -1.f, 1.f) * 32767)));
}

}  // namespace app
