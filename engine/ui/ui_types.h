#pragma once

namespace engine {
void registerInterfaceTypes();  // call it before templates use them
}
