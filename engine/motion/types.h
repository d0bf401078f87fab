#pragma once

namespace engine {
void registerMotionTypes();  // so that templates can name them
}
