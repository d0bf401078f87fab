/*
 * Maps a position in a row of sounds to a pitch factor.
 */
#include "game/shell/climbing_note.h"

#include <iterator>

#include "game/shell/sound.h"

namespace game {

float ClimbingNote(int32_t step) {
  static constexpr int32_t kScaleSteps[] = {0, 1, 2, 4, 5, 7};  // of a major scale
  constexpr auto kStepCount = static_cast<int32_t>(std::size(kScaleSteps));
  // Step 6 gives index 3, 7 gives 4, 8 gives 5.
  return ShiftAudioPitch(kScaleSteps[step < kStepCount ? step : kStepCount - 3 + step % 3]);
}

}  // namespace game
