#pragma once

namespace game {
void RegisterBindingTypes();  // makes the binders available to templates
}
