#pragma once

namespace engine {
void registerMotionTypes();  // call it before templates use them
}
