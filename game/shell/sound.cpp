#include "game/shell/sound.h"

namespace game {

base::Event<const AudioRequest&>& AudioRaised() {
  static base::Event<const AudioRequest&> raised;
  return raised;
}

void RaiseAudio(const AudioRequest& request) {
  if (!request.id.empty()) AudioRaised().raise(request);
}

}  // namespace game
