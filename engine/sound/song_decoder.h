#pragma once

#include <string_view>

#include "engine/sound/decoder.h"

namespace engine {

// Samples of a score, which workers compute shortly before they are played. Throws BadFormat.
std::unique_ptr<SoundDecoder> decodeSong(std::string_view score);

}  // namespace engine
