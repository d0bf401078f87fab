#pragma once

namespace engine {
void registerDrawTypes();  // so that templates can name them
}
