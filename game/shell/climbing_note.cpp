#include "game/shell/climbing_note.h"

#include <iterator>

#include "game/shell/sound.h"

namespace game {

float ClimbingNote(int32_t step) {
  static constexpr int32_t kSteps[] = {0, 1, 2, 4, 5, 7};  // of a major scale
  constexpr auto kAll = static_cast<int32_t>(std::size(kSteps));
  return ShiftAudioPitch(kSteps[step < kAll ? step : kAll - 3 + step % 3]);
}

}  // namespace game
