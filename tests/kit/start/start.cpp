#include "tests/kit/start/start.h"

#include "engine/draw/camera.h"
#include "engine/ui/theme.h"
#include "game/entry/types.h"
#include "game/social/compliance/consent.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/line/line.h"

namespace kit {

Start::Start(int servicesPort) {
  const std::string content(base::folderOf(base::folderOf(shippedDefinitions())));
  places = {player.path(), base::joinPath(content, "program"), base::joinPath(content, "packaged"), servicesPort};
  game::registerGameTypes();
  engine::setScreenSize({1080, 1920});
  sdk::Config::SetCurrent(std::make_shared<sdk::Config>());
}

Start::~Start() { interface.reset(); }

void Start::end() {
  interface.reset();
  stage.restart();
}

void Start::begin() {
  end();
  interface.emplace(*stage.app);
  game::Places::Current() = places;
  game::AgreesUnasked() = agreed;
  stage.app->assets().addFolder(places.program);
  engine::Theme::use("ui/theme");
  stage.app->scenes().load("Tallmast");
}

game::ModelRoot& Start::play() {
  begin();
  run([] {
    const game::GameComponent* game = game::GameComponent::Instance();
    return game && game->DLCStartupComplete.Value();
  });
  sdk::Config::SetCurrent(std::make_shared<sdk::Config>());
  return game::ModelRoot::Instance();
}

}  // namespace kit
