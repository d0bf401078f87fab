#pragma once

namespace engine {
void registerSoundTypes();  // call it before templates use them
}
