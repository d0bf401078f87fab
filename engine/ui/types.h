#pragma once

namespace engine {
void registerInterfaceTypes();  // so that templates can name them; also joins their passes to the frame
}
