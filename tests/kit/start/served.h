// The game as a player starts it, with its own services:
//
//   struct Asking : kit::ServedGame { ... };
//   TEST_F(Asking, ...) { const ModelRoot& root = logIn(); ... }
#pragma once

#include <gtest/gtest.h>

#include "backend/services/table.h"
#include "engine/device/preferences.h"
#include "game/account/client_packages.h"
#include "tests/kit/game_server/link.h"
#include "tests/kit/start/start.h"

namespace kit {

class ServedGame : public testing::Test {
 protected:
  ServedGame() { engine::openPreferences(game.player.file("preferences.json")); }
  ~ServedGame() override {
    game.end();
    engine::openPreferences({});
  }

  game::ModelRoot& logIn() {
    game::ModelRoot& root = game.play();
    game.run([&] { return root.ClientPackages->LoggedIn.Value(); });
    return root;
  }
  template <class T>
  T wait(const base::Task<T>& task, Place place = Place::current()) {
    game.run([&] { return task.ended(); }, place);
    return task.value();
  }

  backend::Backend backend{{.definitions = shippedDefinitions()}, backend::allServices()};
  Start game{backend.address()};
};

}  // namespace kit
