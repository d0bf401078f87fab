#pragma once

namespace game {
void registerBindingTypes();  // so that templates can name the binders
}
