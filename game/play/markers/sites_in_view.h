// Keeps bubbles of neighbours away from construction sites and from buildings that were just finished.
#pragma once

#include <map>

#include "engine/scene/object.h"
#include "game/data/records/tile_coordinates.h"
#include "game/ui/context/overlay_place.h"

namespace game {

class CitySystems;
class GameboardViewCity;

class SitesInView {
 public:
  void Update(const CitySystems& systems,
              const GameboardViewCity& view);  // call each frame, after the camera has moved

 private:
  struct Site {
    OverlayPlace place;
    double until = 0;
    engine::Ref<engine::SceneObject> object;
    float roofHeight = 0;  // measured only when `object` changes
  };
  std::map<int32_t, Site> sites_;
};

}  // namespace game
