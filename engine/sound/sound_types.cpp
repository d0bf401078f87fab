/*
 * Registers the sound component, the mixer asset and the sound file endings; all three endings are
 * read by `readClip`, which puts the file's name in front of a format error.
 */
#include "engine/sound/sound_types.h"

#include "base/error/error.h"
#include "engine/sound/audio_source.h"

namespace engine {

static std::unique_ptr<Asset> readClip(const std::string& file, std::string bytes) {
  try {
    return std::make_unique<AudioClip>(std::move(bytes));
  } catch (const base::BadFormat& error) {
    throw base::BadFormat(file + ": " + error.message());
  }
}

void registerSoundTypes() {
  registerComponent<AudioSource>();
  registerAsset<AudioMixer>();
  registerAssetFile(".wav", readClip);
  registerAssetFile(".ogg", readClip);
  registerAssetFile(".song", readClip);
}

}  // namespace engine
