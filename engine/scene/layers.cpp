/*
 * Turns the name of a layer into its number through a fixed table, for example "Held" into 18.
 */
#include "engine/scene/layers.h"

#include <algorithm>
#include <utility>

namespace engine {

int findLayer(std::string_view name) {
  // A constant added to `Layer` is not found by name until it is also listed here; case must
  // match.
  static constexpr std::pair<std::string_view, int> kNames[] = {{"Board", Layer::Board},
                                                                {"Interface", Layer::Interface},
                                                                {"InputBlocker", Layer::InputBlocker},
                                                                {"Overlay", Layer::Overlay},
                                                                {"Held", Layer::Held}};
  const auto* found = std::ranges::find(kNames, name, &std::pair<std::string_view, int>::first);
  return found == std::end(kNames) ? -1 : found->second;
}

}  // namespace engine
