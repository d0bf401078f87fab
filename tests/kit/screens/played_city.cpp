#include "tests/kit/screens/played_city.h"

namespace kit {

PlayedCity::PlayedCity() : root(&play()) { stage.frames(60); }  // until the loading screen has gone

engine::SceneObject* PlayedCity::find(std::string_view path) {
  return stage.app->world().find("Interface")->find(path);
}

}  // namespace kit
