// From the street of the first scene into the player's own city: the session starts behind it, and the button "Play"
// goes there once the city stands.
#pragma once

#include <memory>
#include <string>

#include "engine/scene/app.h"

namespace app {

struct CityPlaces {
  std::string content;  // where the build has put it
  std::string player;   // the player's own files
  int servicesPort = 0;
};

class City {
 public:
  City(engine::App& game, const CityPlaces& places);
  ~City();
  void Enter();  // as soon as it stands

 private:
  struct Parts;
  std::unique_ptr<Parts> parts_;
};

}  // namespace app
