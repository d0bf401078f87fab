/*
 * Serves the interface's sound settings from an asset that is kept once loaded; while loading
 * fails, each call tries again and returns the defaults.
 */
#include "game/view/audio/game_audio_settings.h"

#include "engine/scene/assets.h"

namespace game {

const GameAudioSettings& GameAudioSettings::GetSettings() {
  static const GameAudioSettings defaults;
  static engine::Ref<GameAudioSettings> loaded;
  if (!loaded) loaded = engine::load<GameAudioSettings>("GameAudioSettings");
  return loaded ? *loaded : defaults;
}

}  // namespace game
