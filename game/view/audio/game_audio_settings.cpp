#include "game/view/audio/game_audio_settings.h"

#include "engine/scene/assets.h"

namespace game {

const GameAudioSettings& GameAudioSettings::GetSettings() {
  static const GameAudioSettings usual;
  static engine::Ref<GameAudioSettings> read;
  if (!read) read = engine::load<GameAudioSettings>("GameAudioSettings");
  return read ? *read : usual;
}

}  // namespace game
