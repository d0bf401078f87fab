#include "engine/scene/layers.h"

#include <string>
#include <unordered_map>

#include "base/error/error.h"

namespace engine {

static std::unordered_map<std::string, int>& names() {
  static std::unordered_map<std::string, int> all = {{"Board", Layer::Board},
                                                     {"Interface", Layer::Interface},
                                                     {"InputBlocker", Layer::InputBlocker},
                                                     {"Overlay", Layer::Overlay},
                                                     {"Held", Layer::Held}};
  return all;
}

int findLayer(std::string_view name) {
  const auto found = names().find(std::string(name));
  return found == names().end() ? -1 : found->second;
}

void nameLayer(std::string_view name, int layer) {
  if (layer < 0 || layer > 31) throw base::OutOfRange("There are 32 layers.");
  names()[std::string(name)] = layer;
}

}  // namespace engine
