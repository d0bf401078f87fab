#include "engine/sound/mixdown.h"

#include <algorithm>
#include <cmath>

namespace engine {

namespace {

constexpr float kSilentVolume = 1e-5f;  // the game fades to tiny numbers, from which no step leads to 0

// A clip that was unpacked before. Copied, as the game may unload it at any time.
class UnpackedClip final : public SoundDecoder {
 public:
  explicit UnpackedClip(const AudioClip& clip) : samples_(clip.samples()) { format_ = clip.format(); }

  int read(int16_t* to, int frames) override {
    const size_t count = std::min(static_cast<size_t>(frames * format_.channels), samples_.size() - at_);
    std::copy_n(samples_.begin() + static_cast<long>(at_), count, to);
    at_ += count;
    return static_cast<int>(count) / format_.channels;
  }
  void seek(int64_t frame) override { at_ = std::min(static_cast<size_t>(frame * format_.channels), samples_.size()); }

 private:
  const std::vector<int16_t> samples_;
  size_t at_ = 0;
};

std::unique_ptr<SoundDecoder> samplesOf(const AudioClip& clip) {
  if (clip.loaded()) return std::make_unique<UnpackedClip>(clip);
  clip.prepare();  // for the next time
  return clip.open();
}

}  // namespace

class Mixdown::Voice {
 public:
  explicit Voice(const VoiceState& state)
      : id_(state.id), playId_(state.playId), decoder_(samplesOf(*state.clip)), channels_(decoder_->format().channels) {
    read_ = std::lround(state.time * static_cast<float>(decoder_->format().rate));
    if (read_ > 0) decoder_->seek(read_);
    // A sound that begins in the middle would click.
    gain_ = read_ > 0 || state.loop ? 0 : state.gain;
    change(state);
    waitsForMusic_ = !decoder_->ready();
    if (!waitsForMusic_) readAhead();
  }

  bool is(const VoiceState& state) const { return !isLeaving_ && state.id == id_ && state.playId == playId_; }
  bool isOver() const { return isOver_ && isLeaving_; }

  void change(const VoiceState& state) {
    step_ = std::clamp(state.pitch, .01f, 8.0f) * static_cast<float>(decoder_->format().rate) / kSamplesPerSecond;
    loops_ = state.loop;
    follow(state.time);
    if (state.gain != target_) fade(state.gain);
  }

  // Near the end of a clip it plays out, as the clocks of the game and the sound card differ slightly.
  void leave() {
    if (std::exchange(isLeaving_, true)) return;
    const SoundFormat& format = decoder_->format();
    const double left = static_cast<double>(format.frames) - place();
    if (loops_ || left > format.rate * .2) fade(0);
  }

  void addTo(Stereo& sum) {
    if (waitsForMusic_ && !decoder_->ready()) {
      if (read_ > 0) at_ += step_ * static_cast<double>(sum.left.size());  // a beginning is not cut off
      return;
    }
    waitsForMusic_ = false;
    for (size_t i = 0; i < sum.left.size() && !isOver_; ++i, at_ += step_) {
      if (!readAhead() || (isLeaving_ && gain_ == 0)) isOver_ = true;
      if (isOver_) return;
      gain_ = gainStep_ > 0 ? std::min(target_, gain_ + gainStep_) : std::max(target_, gain_ + gainStep_);
      const auto whole = static_cast<size_t>(at_);
      const float part = static_cast<float>(at_ - static_cast<double>(whole)), loudness = gain_ / 32768;
      const int16_t* frame = samples_.data() + whole * static_cast<size_t>(channels_);
      const auto value = [&](int channel) {
        return loudness * (static_cast<float>(frame[channel]) * (1 - part) +
                           static_cast<float>(frame[channels_ + channel]) * part);
      };
      sum.left[i] += value(0);
      sum.right[i] += value(channels_ - 1);
    }
  }

 private:
  void fade(float to) {
    constexpr float kFadeSamples = .02f * kSamplesPerSecond;  // at once it would click
    target_ = to;
    gainStep_ = (to - gain_) / kFadeSamples;
  }

  double place() const {  // frames of the clip
    return static_cast<double>(read_ - static_cast<int64_t>(samples_.size()) / channels_) + at_;
  }

  // Each gap of a busy sound card delays the voice: it catches up slowly enough that its pitch does not seem to change.
  void follow(float time) {
    constexpr double kCatchUpSpeed = .005, kMaxDelaySamples = .03 * kSamplesPerSecond;
    const SoundFormat& format = decoder_->format();
    const double delay = std::remainder(static_cast<double>(time) * format.rate - place(), format.frames);
    delayFrames_ += (delay - delayFrames_) / 64;  // frames and the sound card's buffers come at different times
    if (std::abs(delayFrames_) > kMaxDelaySamples) {
      step_ *= 1 + std::copysign(kCatchUpSpeed, delayFrames_);
      isCatchingUp_ = true;
    } else if (std::exchange(isCatchingUp_, false)) {
      at_ = std::round(at_);  // between two samples it would sound duller
    }
  }

  // Reads until the sample after `at_` is known. False at the end.
  bool readAhead() {
    constexpr int kPieceFrames = 1024;
    bool hasRestarted = false;
    while (at_ + 1 >= static_cast<double>(samples_.size()) / channels_) {
      const size_t used = std::min(static_cast<size_t>(at_) * static_cast<size_t>(channels_), samples_.size());
      samples_.erase(samples_.begin(), samples_.begin() + static_cast<long>(used));
      at_ -= static_cast<double>(used) / channels_;
      const size_t oldSize = samples_.size();
      samples_.resize(oldSize + static_cast<size_t>(kPieceFrames * channels_));
      const int framesRead = decoder_->read(samples_.data() + oldSize, kPieceFrames);
      samples_.resize(oldSize + static_cast<size_t>(framesRead * channels_));
      read_ += framesRead;
      decoder_->ready();  // a worker computes what follows
      if (framesRead > 0) {
        hasRestarted = false;
        continue;
      }
      if (!loops_ || std::exchange(hasRestarted, true)) return false;  // a damaged file may hold no sound at all
      decoder_->seek(read_ = 0);
    }
    return true;
  }

  const uint64_t id_;
  const uint32_t playId_;
  const std::unique_ptr<SoundDecoder> decoder_;
  const int channels_;
  std::vector<int16_t> samples_;  // the next ones; `at_` counts from the first of them
  double at_ = 0, step_ = 1, delayFrames_ = 0;
  int64_t read_ = 0;  // frames of the clip
  float gain_ = 0, target_ = 0, gainStep_ = 0;
  bool waitsForMusic_ = false;  // a worker still computes the music with which the voice begins
  bool loops_ = false, isLeaving_ = false, isOver_ = false, isCatchingUp_ = false;
};

Mixdown::Mixdown() : limiter_(.88f, .003) {
  const std::vector<float> silence(limiter_.neededFor(0));
  limiter_.add({silence, silence});
}
Mixdown::~Mixdown() = default;

void Mixdown::play(std::span<const VoiceState> states) {
  std::vector<VoiceState> audible;  // without muted music, which costs nothing and resumes at its position
  for (VoiceState state : states) {
    if (state.gain < kSilentVolume) state.gain = 0;
    if (state.gain > 0 || !state.clip->isLong()) audible.push_back(state);
  }
  // Only this thread changes the list. New voices are opened before the sound card has to wait.
  std::vector<std::unique_ptr<Voice>> added, over;  // freed after the lock: the sound card does not wait
  for (const VoiceState& state : audible) {
    if (std::ranges::none_of(voices_, [&](const auto& voice) { return voice->is(state); }))
      added.push_back(std::make_unique<Voice>(state));
  }
  const std::lock_guard lock(mutex_);
  for (auto& voice : voices_) {
    const auto state = std::ranges::find_if(audible, [&](const VoiceState& candidate) { return voice->is(candidate); });
    if (state == audible.end()) {
      voice->leave();
    } else {
      voice->change(*state);
    }
  }
  const auto firstEnded =
      std::partition(voices_.begin(), voices_.end(), [](const auto& voice) { return !voice->isOver(); });
  std::move(firstEnded, voices_.end(), std::back_inserter(over));
  voices_.erase(firstEnded, voices_.end());
  std::ranges::move(added, std::back_inserter(voices_));
}

Stereo Mixdown::mix(size_t samples) {
  Stereo sum{std::vector<float>(samples), std::vector<float>(samples)};
  {
    const std::lock_guard lock(mutex_);
    for (auto& voice : voices_) voice->addTo(sum);
  }
  limiter_.add(sum);
  return limiter_.take(samples);
}

void Mixdown::clear() {
  const std::lock_guard lock(mutex_);
  voices_.clear();
}

}  // namespace engine
