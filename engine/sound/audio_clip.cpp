#include "engine/sound/audio_clip.h"

namespace engine {

AudioClip::AudioClip(std::string bytes) : bytes_(std::make_shared<const std::string>(std::move(bytes))) {
  format_ = open()->format();
}

const std::vector<int16_t>& AudioClip::samples() const {
  if (samples_.empty()) {
    samples_.resize(static_cast<size_t>(format_.frames * format_.channels));
    const int count = open()->read(samples_.data(), static_cast<int>(format_.frames));
    samples_.resize(static_cast<size_t>(count * format_.channels));
  }
  return samples_;
}

}  // namespace engine
