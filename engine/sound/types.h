#pragma once

namespace engine {
void registerSoundTypes();  // so that templates can name them
}
