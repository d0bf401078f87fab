#pragma once

#include <string_view>

#include "engine/sound/decoder.h"

namespace engine {

// Throws BadFormat.
std::unique_ptr<SoundDecoder> decodeSong(std::string_view score);

}  // namespace engine
