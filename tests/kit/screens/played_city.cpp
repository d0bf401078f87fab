#include "tests/kit/screens/played_city.h"

#include "engine/draw/camera.h"
#include "engine/ui/theme.h"
#include "game/entry/game_component.h"
#include "game/entry/types.h"
#include "game/play/player_city.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/line/line.h"

namespace kit {

PlayedCity::PlayedCity() {
  const std::string content(base::folderOf(base::folderOf(shippedDefinitions())));
  game::registerGameTypes();
  for (const char* part : {"built-in", "clips", "delivered"})
    stage.app->assets().addFolder(base::joinPath(content, part));
  engine::Theme::use("ui/theme");
  engine::setScreenSize({1080, 1920});
  texts.emplace(base::joinPath(content, "built-in"), base::joinPath(content, "text"));
  auto& session = engine::makeObject("Game").add<game::GameComponent>();
  session.Begin({shippedDefinitions(), folder.path(), 0});
  sdk::Config::SetCurrent(std::make_shared<sdk::Config>());
  while (!session.Root()) stage.frame();
  root = session.Root();
  const auto scene = stage.app->scenes().load("City");
  while (!scene->done()) stage.frame();
  stage.app->world().first<game::PlayerCity>()->Show(*root, *texts);
  stage.frames(10);
}

engine::SceneObject* PlayedCity::find(std::string_view path) {
  return stage.app->world().find("Interface")->find(path);
}

}  // namespace kit
