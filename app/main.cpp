#include <iostream>

#include "app/city.h"
#include "app/options.h"
#include "app/services.h"
#include "base/error/error.h"
#include "engine/app/replay.h"
#include "game/proof/panel.h"

int main(int count, char** words) {
  app::Options options;
  try {
    options = app::readOptions(count, words);
  } catch (const base::Error& error) {
    std::cerr << error.message() << "\n\n" << app::kHelp;
    return 2;
  }
  try {
    const std::string content = app::contentFolder(words[0]);
    const auto services = app::startServices(options.dataFolder, content);
    std::optional<app::City> city;
    std::shared_ptr<engine::SceneLoad> first;
    base::Subscription fingers;
    engine::runGame(options, [&](engine::App& game) {
      if (!options.fingers.empty()) fingers = engine::replayFingers(game, options.fingers);
      game::proof::registerProofTypes();
      city.emplace(game, app::CityPlaces{content, options.dataFolder, services ? services->port() : 0});
      first = game.scenes().load("Tallmast");
      if (options.straight) city->Enter();
    });
    if (!first->done()) throw base::BadOperation("The first scene was not reached.");
    return 0;
  } catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    return 1;
  }
}
