/*
 * Passes audio requests to the listeners of one shared event, and computes pitch factors for notes
 * of a scale.
 */
#include "game/shell/sound.h"

#include <cmath>
#include <iterator>

namespace game {

base::Event<const AudioRequest&>& AudioRaised() {
  static base::Event<const AudioRequest&> raised;
  return raised;
}

void RaiseAudio(const AudioRequest& request) {
  if (!request.id.empty()) AudioRaised().raise(request);
}

float ShiftAudioPitch(int32_t step) {
  // Steps 0 to 7 give 0, 2, 4, 5, 7, 9, 11 and 12 half tones; higher steps stay at 12.
  const int32_t halfTones = step <= 2 ? 2 * step : step <= 6 ? 2 * step - 1 : 12;
  return std::pow(1.05946f, static_cast<float>(halfTones));
}

float ClimbingNote(int32_t step) {
  static constexpr int32_t kScaleSteps[] = {0, 1, 2, 4, 5, 7};  // of a major scale
  constexpr auto kStepCount = static_cast<int32_t>(std::size(kScaleSteps));
  // Steps 6, 7 and 8 take the indexes 3, 4 and 5, and then the three repeat. The step must not be
  // negative.
  return ShiftAudioPitch(kScaleSteps[step < kStepCount ? step : kStepCount - 3 + step % 3]);
}

}  // namespace game
