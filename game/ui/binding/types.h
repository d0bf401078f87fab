#pragma once

namespace game {
void registerBindingTypes();  // makes the binders available to templates
}
