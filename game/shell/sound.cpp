#include "game/shell/sound.h"

#include <cmath>

namespace game {

base::Event<const AudioRequest&>& AudioRaised() {
  static base::Event<const AudioRequest&> raised;
  return raised;
}

void RaiseAudio(const AudioRequest& request) {
  if (!request.id.empty()) AudioRaised().raise(request);
}

float ShiftAudioPitch(int32_t step) {
  const int32_t halfTones = step <= 2 ? 2 * step : step <= 6 ? 2 * step - 1 : 12;
  return std::pow(1.05946f, static_cast<float>(halfTones));
}

}  // namespace game
